// The tab "Me", the profile editor and its pickers, logged in at the local server.

#include "app/texts/BlockedTextLogic.h"
#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "net/NetManager.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "resource/ResourceManager.h"
#include "screens/library/home/UIMain.h"
#include "screens/user/profile/UIChoiceHead.h"
#include "screens/user/profile/UIMainUser.h"
#include "screens/user/profile/UIUC_Edit.h"
#include "screens/user/profile/UIUC_Position_New.h"
#include "sdk/UserSdk.h"
#include "services/books/LibraryFixture.h"
#include "story/player/ZelGameFontLogic.h"
#include "ui/popups/UINotice.h"

using testing::ElementsAre;
using UI::EUIPanel;

// Runs the profile screens against the local server, so a change goes out, is answered and only
// then shows in the player's data. Tests wait or settle before they look at the result. The tab is
// held by a reference that has to be renewed whenever the home screen is made anew.
class ProfileTest : public LibraryTest {
protected:
    static constexpr int kChange = 1008;

    void SetUp() override {
        GoHome();
        // The tab shows an avatar, so the pictures have to be loaded before it is built.
        ASSERT_TRUE(Wait([] { return PlayerLogic::instance->headAtlas != nullptr; }));
        OpenTab();
    }

    void OpenTab() {
        // Removed and not just closed, so that the tab is built from the current data and nothing
        // of the old one is left.
        ui.RemovePanel(EUIPanel::UIMain);
        ui.OpenPanel_Main(UIMain::kMe);
        ASSERT_TRUE(Wait([] { return IsOpen(EUIPanel::UIMain); }));
        Pass(0.1);
        tab = core::As<UIMainUser>(ui.GetPanel<UIMain>(EUIPanel::UIMain)->view.at(UIMain::kMe).Get());
    }

    // Makes the session look signed in by changing the local data; the server is not asked. The
    // tab does not notice by itself and has to be refreshed.
    void SignIn(const std::string& name = "Robin") {
        UserLogic::instance->userData->platformId = static_cast<std::uint16_t>(LoginType::Google);
        player.SetName(name);
        player.SetImgUrl("w2");
        tab->Refresh();
    }

    template <class View>
    View& Open(EUIPanel panel) {
        ui.OpenPanel(panel);
        EXPECT_TRUE(Wait([&] { return IsOpen(panel); }));
        Pass(0.1);
        return *ui.GetPanel<View>(panel);
    }

    // Leaving the field is what hands in the text. A test that stops after SetValue has a reader
    // who is still writing.
    static void Type(engine::InputField& field, const std::string& text) {
        field.Focus();
        field.SetValue(text);
        field.StopEditing();
    }

    static void Change(ChangeUserInfoType kind, const std::string& value) {
        EventManager::SendEvent(EEvent::SendToServerUserInfo, {kind, value});
    }

    PlayerData& player = *PlayerLogic::playerData;
    engine::Ref<UIMainUser> tab;
};

TEST_F(ProfileTest, AGuestIsOfferedToSignInAndAReaderToEdit) {
    EXPECT_TRUE(tab->btn_signin->Owner().Active());
    EXPECT_FALSE(tab->btn_position->Owner().Active());
    EXPECT_FALSE(tab->historyGroup->Owner().Active());
    EXPECT_TRUE(tab->effectObj->Active());
    EXPECT_EQ(tab->userPart->Height(), 800);
    EXPECT_EQ(tab->txt_introduce->Text(), "Log in to set the profile");
    tab->btn_head->Click();
    EXPECT_TRUE(Wait([] { return IsOpen(EUIPanel::UILogin); }));

    library.bookRecord->Insert(kBook, library.Get(kBook));
    library.bookCollection->Insert(kBook, library.Get(kBook));
    // Differs from the one book in the collection on purpose: the tab must show the 1 it can
    // count, not this 9.
    player.SetCollectCount(9);
    SignIn("<b>Robin</b>");
    EXPECT_FALSE(tab->btn_signin->Owner().Active());
    EXPECT_TRUE(tab->btn_position->Owner().Active());
    EXPECT_TRUE(tab->historyGroup->Owner().Active());
    EXPECT_FALSE(tab->effectObj->Active());
    EXPECT_EQ(tab->userPart->Height(), 720);
    // A name is shown as it was written. Its tags must not act as markup, or a reader could style
    // the page with a name.
    EXPECT_EQ(tab->txt_name->PlainText(), "<b>Robin</b>");
    EXPECT_EQ(tab->txt_collect->Text(), "1");
    tab->btn_head->Click();
    EXPECT_TRUE(Wait([] { return IsOpen(EUIPanel::UIViewEdit); }));

    SignIn("");  // not every network tells it
    EXPECT_EQ(tab->txt_name->PlainText(), "UID" + UserLogic::instance->userData->userId());
}

TEST_F(ProfileTest, EachAnswerAppliesItsOwnChangeAlsoAfterTheTabWasMadeAnew) {
    SignIn();
    // Four changes are under way at once. The second is refused, and its answer must not be taken
    // for that of the avatar or the region after it.
    Change(ChangeUserInfoType::Name, "Ines");
    Change(ChangeUserInfoType::Introduce, std::string(600, 'x'));  // which the server refuses
    Change(ChangeUserInfoType::Head, "m1");
    Change(ChangeUserInfoType::Position, "Portugal");
    // Nothing is applied before the server has agreed.
    EXPECT_EQ(player.name(), "Robin");
    OpenTab();
    Settle();
    EXPECT_EQ(tab->txt_name->Text(), "Ines");
    EXPECT_EQ(player.introduce, "");
    EXPECT_EQ(tab->img_head->SpriteName(), "avatars/m1");
    EXPECT_EQ(tab->txt_position->Text(), "Portugal");
}

TEST_F(ProfileTest, AChangeAlsoReachesTheServerWhileThereIsNoTab) {
    SignIn();
    ui.RemovePanel(EUIPanel::UIMain);
    Pass(0.1);
    // Asked directly, as the screen that usually passes changes on is gone.
    ProfileLogic::instance->Request(ChangeUserInfoType::Name, "Ines");
    Settle();
    EXPECT_EQ(player.name(), "Ines");
    EXPECT_EQ(Received(kChange), 1);
}

TEST_F(ProfileTest, AChangeThatWasLostIsSentAgainAndTakesNoLaterAnswer) {
    SignIn();
    // A short wait for the answer makes the lost change go out again soon. It is set back
    // afterwards, so that slow answers later on are not taken for lost ones.
    Questions::patience = std::chrono::milliseconds(100);
    server->Tell("swallow 1008");
    Change(ChangeUserInfoType::Introduce, "lost");
    // The first request was swallowed, so this can come true only through a second one.
    ASSERT_TRUE(Wait([&] { return player.introduce == "lost"; }));
    Questions::patience = std::chrono::seconds(10);

    server->Tell("stop");
    ASSERT_TRUE(Wait([] { return !NetManager::NetIsOpen(); }));
    // Both are made without a connection. The later name is the one expected, and it has to win
    // once the server is back.
    for (const char* name : {"Ines", "Ada"}) Change(ChangeUserInfoType::Name, name);
    EXPECT_EQ(ProfileLogic::instance->Expected(ChangeUserInfoType::Name), "Ada");
    Tick();
    server->Tell("start");
    ASSERT_TRUE(Wait([&] { return player.name() == "Ada"; }));
}

TEST_F(ProfileTest, AChangeThatWasLostIsNotMadeInTheNextReadersProfile) {
    SignIn();
    server->Tell("swallow 1008");
    Change(ChangeUserInfoType::Name, "Ines");
    Settle();
    UserData& user = *UserLogic::instance->userData;
    const std::string first = user.userId();
    // Stands for another reader signing in. With no patience left, the lost change is overdue at
    // the very next tick, which is when it would go out under the wrong ID.
    user.SetUserId("another");
    Questions::patience = std::chrono::milliseconds(0);
    Tick();
    Questions::patience = std::chrono::seconds(10);
    // With the first reader back, the change must still not appear: it was given up and not merely
    // held back.
    user.SetUserId(first);
    Settle();
    EXPECT_EQ(Received(kChange), 0);
}

TEST_F(ProfileTest, ARefusedNameStaysInTheEditorToBeChanged) {
    SignIn();
    auto& editor = Open<UIUC_Edit>(EUIPanel::UIViewEdit);
    server->Tell("refuse 1008 400 1 This name is taken.");
    Type(*editor.input_name, "Ines");
    // The cursor stays in this field while the refusal comes in, so refreshing the editor must not
    // overwrite the unfinished text.
    editor.input_bio->Focus();
    editor.input_bio->SetValue("Half a sen");
    Settle();
    EXPECT_EQ(editor.input_name->Value(), "Ines");
    EXPECT_EQ(editor.input_bio->Value(), "Half a sen") << "what is being written stays";
    EXPECT_EQ(ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content, "This name is taken.");
}

TEST_F(ProfileTest, TheEditorSendsOnlyWhatTheReaderChangedAndMayHave) {
    // With 33 characters it is longer than the 25 the editor allows, and it has an accent that a
    // typed name may not have. It can still come from a social account, so the editor has to cope
    // with it.
    const std::string social = "José Maria de Albuquerque Castelo";
    SignIn(social);
    BlockedTextLogic::Instance->Load();
    ASSERT_TRUE(Wait([] { return !BlockedTextLogic::Instance->BlockedText().empty(); }));
    // In capitals, to show that the case of a blocked word makes no difference.
    const std::string blocked = core::ToUpper(core::ToUtf8(BlockedTextLogic::Instance->BlockedText().front()));
    auto& editor = Open<UIUC_Edit>(EUIPanel::UIViewEdit);
    engine::InputField& name = *editor.input_name;
    const std::string shown = name.Value();
    EXPECT_THAT(shown, testing::StartsWith("José"));

    // Entering and leaving the field changes nothing, so nothing may be sent, even though the name
    // on file is longer than the field allows.
    name.Focus();
    name.StopEditing();
    // Nothing, blanks and a blocked word are each put back to the name shown before, without
    // asking the server.
    for (const std::string& refused : {std::string(), std::string("   "), "A " + blocked}) {
        Type(name, refused);
        EXPECT_EQ(name.Value(), shown) << refused;
    }
    Settle();
    EXPECT_EQ(Received(kChange), 0);

    Type(name, std::string(30, 'n'));
    EXPECT_EQ(editor.txt_number_name->Text(), "25/25");
    Type(name, "Ins ");
    Type(name, "Ins");  // the same again, before the answer
    Settle();
    EXPECT_EQ(player.name(), "Ins");
    // The 25 letters and the first "Ins" were sent. "Ins " is trimmed, so the second one is the
    // same name and is not sent again.
    EXPECT_EQ(Received(kChange), 2);
    Type(name, "Inês");
    EXPECT_TRUE(Confirm("Message_ReInput"));
    EXPECT_EQ(name.Value(), "Inês") << "it can be mended";
    // An empty field falls back to the name the server took last, not to the one the editor opened
    // with.
    Type(name, "");
    EXPECT_EQ(name.Value(), "Ins");

    Type(name, "Other");
    // The name on file is still "Ins" at this moment. Compared with that, nothing would be sent
    // and "Other" would win, so the text has to be compared with the name that is expected.
    Type(name, "Ins");  // back again, before the answer
    Settle();
    EXPECT_EQ(player.name(), "Ins");
}

TEST_F(ProfileTest, ASchoolStaysOnTheDevice) {
    SignIn();
    Type(*Open<UIUC_Edit>(EUIPanel::UIViewEdit).input_school, std::string(61, 's'));
    // The editor is built anew, so the school has to come from where it was stored and not from
    // the old field. It was cut from 61 letters to 50.
    ui.RemovePanel(EUIPanel::UIViewEdit);
    const auto& editor = Open<UIUC_Edit>(EUIPanel::UIViewEdit);
    EXPECT_EQ(editor.input_school->Value(), std::string(50, 's'));
    EXPECT_EQ(editor.txt_number_school->Text(), "50/50");
}

TEST_F(ProfileTest, TheAvatarPickerMarksItsChoiceAndSendsItOnTheWayBack) {
    SignIn();
    const auto tap = [](UIChoiceHead& picker, int place) {
        picker.headParent->Owner().Children().at(place)->Get<engine::Button>()->Click();
    };
    auto& undone = Open<UIChoiceHead>(EUIPanel::UIChoiceHead);
    // Index 1 is the avatar w2 that SignIn set; names count from 1 and places from 0.
    EXPECT_EQ(undone.lastIndex, 1);
    tap(undone, 3);
    EXPECT_EQ(undone.img_head->SpriteName(), "avatars/w4");
    undone.btn_rest->Click();
    EXPECT_EQ(undone.lastIndex, 1);
    EXPECT_EQ(undone.img_head->SpriteName(), "avatars/w2");
    // After the reset there is no change left, so going back sends nothing. The single request
    // counted at the end belongs to the second visit.
    undone.btn_back->Click();

    auto& picker = Open<UIChoiceHead>(EUIPanel::UIChoiceHead);
    picker.manToggle->SetOn(true);
    // The reader's avatar is in the other set, so nothing is marked in this one.
    EXPECT_EQ(picker.lastIndex, -1);
    EXPECT_EQ(std::ssize(picker.headParent->Owner().GetAll<engine::Button>()), picker.manCount);
    tap(picker, 2);
    picker.btn_back->Click();
    Settle();
    EXPECT_EQ(player.imgUrl(), "m3");
    EXPECT_EQ(Received(kChange), 1);
}

TEST_F(ProfileTest, ARegionIsACountryOrOneOfItsStatesOrNone) {
    SignIn();
    // Finds a row by the name it shows and throws if there is none, so a missing region is
    // reported by name.
    const auto row = [](const engine::RectTransform& list, const std::string& name) -> ItemArea& {
        for (ItemArea* each : list.Owner().GetAll<ItemArea>())
            if (each->areaName == name) return *each;
        throw std::runtime_error("no row says " + name);
    };
    auto& picker = Open<UIUC_Position_New>(EUIPanel::UIViewEditPos);
    std::vector<std::string> featured;
    for (const AreaInfo& each : picker.list_otherInfo) featured.push_back(each.name);
    // The names of two words hold a no-break space; one with a plain space would not be equal.
    EXPECT_THAT(featured,
                ElementsAre("Australia", "France", "Germany", "Italy", "United\u00A0Kingdom", "United\u00A0States"));
    EXPECT_GT(picker.list_countries.size(), 200u);
    // Over 200 countries are known but fewer than 80 rows are made, so the list does not build a
    // row for each country.
    EXPECT_LT(picker.parent->Owner().GetAll<ItemArea>(true).size(), 80u);
    // "None" has no states and so no way forward.
    EXPECT_FALSE(row(*picker.parent, "None").btn_forward->Owner().Active());

    row(*picker.parent, "Australia").btn_forward->Click();
    row(*picker.secondParent, "Queensland").btn_select->Click();
    Settle();
    EXPECT_EQ(player.position(), "Australia-Queensland");

    // The test goes on with the first reference, so it relies on the picker being kept after a
    // choice and shown again.
    Open<UIUC_Position_New>(EUIPanel::UIViewEditPos);
    row(*picker.parent, "Australia").btn_forward->Click();
    // Looks into the states of Australia and turns back. The country chosen next must not carry
    // anything of it.
    picker.brn_back->Click();
    row(*picker.parent, "Italy").btn_select->Click();
    Settle();
    EXPECT_EQ(player.position(), "Italy");

    Open<UIUC_Position_New>(EUIPanel::UIViewEditPos);
    row(*picker.parent, "None").btn_select->Click();
    Settle();
    EXPECT_EQ(player.position(), "None");
}

TEST_F(ProfileTest, WithoutAListOfRegionsThereIsStillNone) {
    // Puts a list that breaks off in the middle before the real file; other paths give no value
    // and are read as usual. The picker has to open all the same, with the single row "None".
    engine.assets->PutInFront([](std::string_view path) {
        return path == "texts/areaInfos.json" ? std::optional<std::string>("[{\"ID\":") : std::nullopt;
    });
    auto& picker = Open<UIUC_Position_New>(EUIPanel::UIViewEditPos);
    EXPECT_EQ(picker.parent->Owner().GetAll<ItemArea>().size(), 1u);
}

TEST_F(ProfileTest, AFontThatWentWithTheConnectionIsToldAgainAndStandsUntilThen) {
    using Fonts = ZelGameFontLogic;
    // Goes the way of the font panel: open it, pick an index, save.
    const auto keep = [](int font) {
        Fonts::OpenChoiceFontPanel();
        Fonts::tempFontIndex = font;
        Fonts::SaveChoiceFontChange();
    };
    server->Tell("drop");
    keep(2);
    // The server still names the old font, as it has not heard of the choice. The unsent choice
    // has to stand.
    Fonts::SetDataByServer(Fonts::GetFontDisplayNameByIndex(1), 0, 0);
    EXPECT_EQ(Fonts::currentFontIndex, 2);
    ASSERT_TRUE(Wait([] { return Received(1121) > 0; }));
    // Once the server has answered, the choice is no longer pending, and from then on what the
    // server says counts again.
    Settle();
    Fonts::SetDataByServer(Fonts::GetFontDisplayNameByIndex(1), 0, 0);
    EXPECT_EQ(Fonts::currentFontIndex, 1) << "chosen on another device since";
}
