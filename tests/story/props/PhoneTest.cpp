// The phone as a stage, the text-only view, and that every prop has room for its words.

#include "PropFixture.h"
#include "hotfix/ScriptManager.h"
#include "story/forscripts/SceneObjectWrapper.h"
#include "story/forscripts/StageTwitterBox.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/StageMono.h"
#include "story/stage/choices/OviBranchOptionWidget.h"
#include "story/stage/phone/StagePhone.h"
#include "story/stage/text/TextReadMono.h"
#include "ui/Situations.h"

namespace {

// Plays short stories on the phone and in the text-only view, then checks that props fit on
// several screens. Lines puts its nodes straight into the static dictionary of ZelDataManager,
// where Node() finds them by key. A phone test writes its lines, opens one kind of phone and runs
// the keys in turn; Pass() lets time go by, and advances tells how often the story was moved on
// without a tap. The props at the end need no story lines and take their content from named
// situations.
class Lines : public PropTest {
protected:
    // Lines are written "teo: Hello", "teo? A thought" or "Narration"; their keys count from 1.
    void Write(const std::vector<std::string>& lines) {
        for (const std::string& line : lines) {
            // The first colon or question mark ends the name, so narration must contain neither.
            const std::size_t mark = line.find_first_of(":?");
            // Counts on from what is there, which works as long as the keys have no gaps.
            const int key = static_cast<int>(ZelDataManager::data->jdataDict.size()) + 1;
            // The words are pasted into JSON as they are, so they may hold no quotes or
            // backslashes. The +2 skips the mark and its blank: "teo: " gives an empty message,
            // whereas "teo:" would make substr throw.
            const std::string block = mark == line.npos
                                          ? fmt::format(R"("t": "n", "n": {{"m": "{}"}})", line)
                                          : fmt::format(R"("t": "cd", "cd": {{"m": "{}", "c": {{"n": "{}"}}}})",
                                                        line.substr(mark + 2), line.substr(0, mark));
            const auto node = std::make_shared<ZelJDNode>(
                core::Json::Parse(fmt::format(R"({{"k": "{}", "ne": "{}", {}}})", key, key + 1, block)));
            node->ParseJson();
            // Set by hand, because the JSON built above has no entry for it.
            node->monologue = mark != line.npos && line[mark] == '?';
            ZelDataManager::data->jdataDict[node->key] = node;
        }
    }
    static ZelJDNode& Node(int key) { return *ZelDataManager::GetJNodeByKey(std::to_string(key)); }
    // Adds a choice of four options; its key is the answer.
    static int WriteChoice(const std::string& question, const std::string& option) {
        // A choice takes five keys. After four lines the question is 5 and its options are 6 to 9;
        // the next choice would be 10.
        const int key = static_cast<int>(ZelDataManager::data->jdataDict.size()) + 1;
        const auto write = [](int at, const std::string& block) {
            const auto node =
                std::make_shared<ZelJDNode>(core::Json::Parse(fmt::format(R"({{"k": "{}", {}}})", at, block)));
            node->ParseJson();
            ZelDataManager::data->jdataDict[node->key] = node;
        };
        // The question refers to its options by key, so they must be written under exactly the
        // four numbers that follow.
        write(key, fmt::format(R"("t": "b", "b": {{"m": "{}", "bo": ["{}", "{}", "{}", "{}"]}})", question, key + 1,
                               key + 2, key + 3, key + 4));
        for (int i = 1; i <= 4; ++i) write(key + i, fmt::format(R"("t": "bo", "bo": {{"m": "{}"}})", option));
        return key;
    }
    // The nodes are static and would outlive the fixture; the next test counts its keys from 1
    // only if none are left.
    ~Lines() override { ZelDataManager::Exit(); }
};

class Phone : public Lines {
protected:
    using enum ZelPhoneStage::EPhoneType;

    void Open(ZelPhoneStage::EPhoneType type, const std::string& other = "teo") {
        // Opening starts afresh each time, so one test can go through several kinds of phone with
        // the same lines.
        stage.Init();
        const auto call = std::make_shared<ZelPhoneStage>();
        call->eStage = EStage::Phone;
        call->eType = type;
        call->selfCharacterName = "mira";
        call->targetCharacterName = other;
        stage.ShowStage(call, false);
    }
    // The usual 0.3 seconds are well below the second or so after which a message moves the story
    // on, so Run() by itself does not trigger that.
    void Run(int key, double thenWait = 0.3) {
        stage.RunNode(Node(key));
        Pass(thenWait);
    }
    // The variant and the text of each row that is shown.
    std::string Rows() {
        std::string rows;
        for (const StageSmsBox* row : phone.Owner().GetAll<StageSmsBox>())
            for (const auto& variant : {row->self, row->selfThink, row->target, row->targetThink, row->narractive})
                if (variant->Active()) rows += variant->name + " " + row->m_Message->Text() + "; ";
        return rows;
    }

    // Must be declared before phone, which is reached through it.
    StageMono& stage = *ZelGameUILogic::LoadRes("StageMono", UI::PanelType::Base)->Get<StageMono>();
    StagePhone& phone = *stage.phone;
};

TEST_F(Phone, OnlyTheOtherSideWritesOnWithoutATap) {
    Write({"Night", "mira: Who", "mira? Him", "teo: Me", "teo? Her", "teo: ", "teo: Bye"});
    for (const auto type : {Sms, Twitter}) {
        Open(type);
        std::string goesOn;
        for (int key = 1; key <= 7; ++key) {
            // Counted per line, so that the string below has one number for each key.
            advances = 0;
            // The 0.9 seconds here and the 0.2 below enclose the moment at which a message moves
            // on: not yet at 0.9, done by 1.1.
            Run(key, 0.9);
            EXPECT_EQ(advances, 0);
            goesOn += ZelGameJLogic::animationPlaying ? "ignores taps" : "";
            Pass(0.2);
            goesOn += std::to_string(advances) + ",";
            EXPECT_TRUE(stage.GetCompleted() && !ZelGameJLogic::animationPlaying);
        }
        // Narration and mira's lines wait for a tap. Those of teo ignore taps at first and then go
        // on alone, the empty one included.
        EXPECT_EQ(goesOn, "0,0,0,ignores taps1,ignores taps1,ignores taps1,ignores taps1,");
        // The empty message has moved the story on but shows no row.
        EXPECT_EQ(Rows(), "narractive Night; self Who; selfThink Him; target Me; targetThink Her; target Bye; ");
    }
    Open(Sms);
    EXPECT_EQ(Rows(), "");
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(Phone, WhoIsNamedDuringAChatHasThatNameAtItsHead) {
    Write({"teo: One", "teo: Two"});
    Open(Sms);
    Run(1);
    // Renamed between two messages: the head must take up the new name with the next row, not keep
    // the one from opening.
    ZelResourceManager::bookInfoObject->GetCharacterDef("teo")->displayName = "Firefly";
    Run(2);
    EXPECT_EQ(Text("smsCharacterNameText"), "Firefly");
}

TEST_F(Phone, PuttingItAwayLeavesNoRowToMoveTheStory) {
    Write({"teo: One", "teo: Two"});
    Open(Sms);
    Run(1);
    // Comes after 0.3 seconds, while the row is still waiting to move the story on; the second
    // that follows would let it do so.
    phone.Hide({});
    Pass(1);
    EXPECT_FALSE(advances > 0 || ZelGameJLogic::animationPlaying);
}

TEST_F(Phone, MessagesAndMailsWaitForAReaderWhoLooksAtSomethingElse) {
    using enum UI::EUIPanel;
    Write({"teo: One", "teo: Two"});
    for (const auto panel : {UISetInGame, UIHistoryBack, UIPauseAndRecommend, UIMessageBox}) {
        SCOPED_TRACE(UI::NameOf(panel));
        advances = 0;
        Open(Sms);
        Run(1);
        ui.OpenPanel(panel);
        // About twice the time a message normally waits, so a clock that ran on behind the panel
        // would show up here.
        Pass(2);
        EXPECT_EQ(advances, 0);
        ui.ClosePanel(panel);
        // Long enough for a whole wait, whether it starts again or goes on from where it was.
        Pass(1.1);
        EXPECT_EQ(advances, 1);

        Do("open.phoneMail");
        ui.OpenPanel(panel);
        // A mail stays for about ten seconds. Eleven under a panel must not use them up, and 10.2
        // after closing must.
        Pass(11);
        EXPECT_TRUE(Shown("PhoneMail"));
        ui.ClosePanel(panel);
        Pass(10.2);
        EXPECT_EQ(advances, 2);
        // Puts the phone away before the next panel is tried.
        phone.Hide({});
    }
}

TEST_F(Phone, ALongChatKeepsItsNewestRowInViewAndStillPassesTapsOn) {
    Write(std::vector<std::string>(20, "mira: Again"));
    Open(Sms);
    for (int key = 1; key <= 20; ++key) Run(key);
    const engine::Rect newest = phone.smsList->content->Children().back()->Transform().WorldRect();
    // World y grows upwards, so the newest row begins 150 above the lower edge of the list,
    // however many rows came before it.
    EXPECT_NEAR(newest.y - phone.smsList->Transform().WorldRect().y, 150, 1);

    int taps = 0;
    EventManager::AddStaticHandler({&guard, [&](int, const EventArgs&) { ++taps; }}, {EEvent::Stage_OnClick});
    // Taps the list itself, which also takes drags and must not swallow a plain tap.
    Tap("smsList");
    EXPECT_EQ(taps, 1);
}

TEST_F(Phone, ACallShowsOneLineAtATimeAndCountsItsSeconds) {
    Write({"teo: Hello", "mira: You", "teo? Tired", "mira? Alive", "Silence"});
    Open(Tel);
    const char* const seen[] = {"Teo|00:01|Hello|Teo|", "Teo|00:02|You|Mira|head", "Teo|00:03|Tired|",
                                "Teo|00:04|Alive|Mira|head", "Teo|00:05|Silence|"};
    for (int key = 1; key <= 5; ++key) {
        // Slightly over a second per line: five lines take 5.1 seconds, so the clock shows each
        // second from 00:01 to 00:05 once.
        Run(key, 1.02);
        std::string texts;
        // Reads all labels in the order of the scene, so a line left over from the previous
        // speaker would appear in the string.
        for (const engine::Label* label : phone.Owner().GetAll<engine::Label>()) texts += label->Text() + "|";
        EXPECT_EQ(texts + (Shown("AvatarB") ? "head" : ""), seen[key - 1]);
    }
    // In a call teo's lines do not move the story on, unlike in a chat.
    EXPECT_EQ(advances, 0);
}

TEST_F(Phone, APlainPostShowsOneSideAndIsAsHighAsItsText) {
    // The height of 10 is far too small on purpose: the post has to replace it with one that fits
    // its text.
    const auto layout = engine::LayoutFile::Parse(R"(<StageTwitterBox width="600" height="10">
        <Image name="self"><Label name="contentText" style="body"/></Image>
        <Image name="target"><Label name="contentText" style="body"/></Image></StageTwitterBox>)",
                                                  "test");
    StageTwitterBox& post = *layout->Make(nullptr).Get<StageTwitterBox>();
    post.ShowMessage(false, "Two\nlines");
    EXPECT_TRUE(post.target->Active() && !post.self->Active());
    // Two lines of text and 60 around them.
    EXPECT_EQ(post.Transform().Height(), 2 * post.m_Message->LineHeight() + 60);
}

TEST_F(Phone, AStrangerIsNamedInTheLogAndTheCallGoesOn) {
    Open(Tel, "nobody");
    // The stage must complete even without a known character, or the story would stand still at
    // this call.
    EXPECT_TRUE(Shown("telPortrait/defaultHead") && stage.GetCompleted());
    EXPECT_THAT(log, testing::ElementsAre(testing::HasSubstr("nobody")));
}

TEST_F(Phone, AChoiceMakesRoomInAChatAndLeavesItEmpty) {
    Write({"mira: a", "mira: b", "mira: c", "mira: d"});
    WriteChoice("Well", "Yes");
    Open(Sms);
    for (int key = 1; key <= 5; ++key) Run(key, 0.1);
    // Just after the choice has begun, neither may be true: the stage is still busy and the bar at
    // the bottom has already gone.
    EXPECT_FALSE(stage.GetCompleted() || Shown("smsPanel/Bottom"));
    Pass(1);
    EXPECT_TRUE(stage.GetCompleted() && phone.m_CurrentBranch);
    // Of the four messages the newest stays, and the others make room for the options.
    EXPECT_EQ(Rows(), "self d; ");
    stage.ExitSelectMono({});
    // Leaving the choice clears the chat, brings back the bar and puts the question away.
    EXPECT_TRUE(Rows().empty() && Shown("smsPanel/Bottom") && !phone.narrative->Owner().Active());
}

TEST_F(Phone, FourOptionsStandInsideItAndCoverNoCallersNameByHalf) {
    const std::string longOption = "Tell me first who else knows about the key, the letter and the boat";
    std::vector<int> choices;
    for (const char* question : {"", "And now?"})
        for (const std::string& option : {std::string("Yes"), longOption})
            choices.push_back(WriteChoice(question, option));
    // One short and one tall screen, 9:16 and 9:21.
    for (const engine::Vec2 pixels : {engine::Vec2{720, 1280}, {1080, 2520}}) {
        engine.Resize(pixels);
        for (const auto& [type, panel] :
             {std::pair{Tel, "telPanel"}, {Video, "videoPanel"}, {Sms, "smsPanel"}, {Twitter, "twitterPanel"}}) {
            Open(type);
            for (const int key : choices) {
                SCOPED_TRACE(fmt::format("{} at {} x {}, choice {}", panel, pixels.x, pixels.y, key));
                Run(key, 3);
                // Asserts, because the branch is followed right below.
                ASSERT_TRUE(phone.m_CurrentBranch);
                const engine::Rect screen = Part(std::string(panel) + "/Image").Transform().WorldRect();
                const auto buttons = phone.m_CurrentBranch->Owner().GetAll<OviBranchOptionWidget>();
                EXPECT_EQ(buttons.size(), 4u);
                for (const OviBranchOptionWidget* button : buttons)
                    EXPECT_GT(button->Transform().WorldRect().y, screen.y + 30);
                // The upper edge of the choice: the question's box if it has a picture, otherwise
                // the first button.
                const engine::Rect top =
                    (phone.narrative->Get<engine::Image>()->Enabled() ? phone.narrative->Transform()
                                                                      : buttons.front()->Transform())
                        .WorldRect();
                for (const auto& label : {phone.telCharacterNameText, phone.telCharacterTimeText}) {
                    // A shown label must have its lower edge at or above the choice. Labels that
                    // are switched off pass, which covers the phones without a caller's name.
                    EXPECT_TRUE(!label->Owner().Active() || label->Transform().WorldRect().y >= top.Top());
                }
                // The choice has to be closed before the next one is run on the same phone.
                stage.ExitSelectMono({});
                Pass(0.5);
            }
        }
    }
}

// --- Without the stage

class TextOnly : public Lines {
protected:
    TextOnly() {
        // Decides who stands on the right, so it is set before any line is added.
        ZelGameCharacterLogic::protagonist = "mira";
        view.Init();
        view.Show();
    }
    // Follows the row unchecked, so the index must be near the visible part; the list does not
    // keep rows for all its lines.
    float Top(int index) { return view.scrollView->RowOf(index)->Transform().WorldRect().Top(); }

    TextReadMono& view = *ZelGameUILogic::LoadRes("TextRead", UI::PanelType::Base)->Get<TextReadMono>();
};

TEST_F(TextOnly, LinesStandBySpeakerAndAnEarlierOneMovesNone) {
    using enum TextReadLogic::ETRItem;
    Write({"Before", "Night", "teo: Up", "mira: Across"});
    for (int key = 2; key <= 4; ++key) view.AddItem(Node(key), false);
    const auto items = view.content->Owner().GetAll<TextReadItemMono>();
    // Asserts, since the items are read by index next.
    ASSERT_EQ(items.size(), 3u);
    EXPECT_THAT((std::vector{items[0]->itemPos, items[1]->itemPos, items[2]->itemPos}),
                testing::ElementsAre(Midden, Left, Right));
    EXPECT_EQ(view.scrollView->Transform().WorldRect().Top() - Top(0), 212) << "just below the bar";
    // Narration reaches 142 down to the next line; the spoken one below it needs 80 more, 222 in
    // all.
    EXPECT_EQ(Top(0) - Top(1), 62 + 60 + 20);
    EXPECT_EQ(Top(1) - Top(2), 62 + 60 + 80 + 20);

    // With true the line goes in front of those already shown.
    view.AddItem(Node(1), true);
    Pass(1);
    EXPECT_EQ(Top(0) - Top(1), 62 + 60 + 20);
}

TEST_F(TextOnly, ItGlidesToItsNewestLineAndATapIsNoDrag) {
    Write(std::vector<std::string>(3000, "Night"));
    // Fills the list first, so that the ten lines added after the base position is set are the
    // stretch to glide over.
    for (int key = 1; key <= 2990; ++key) view.AddItem(Node(key), false);
    view.SetBaseLinePosition();
    for (int key = 2991; key <= 3000; ++key) view.AddItem(Node(key), false);
    view.SetAudoResetPosition(true);
    Pass(3);
    // The last row exists only if the list has arrived there, and the flag must have switched
    // itself off on arrival.
    EXPECT_TRUE(view.scrollView->RowOf(2999) && !view.m_AudoResetPosition);
    // Three thousand lines share fewer than forty objects; one object per line would fail here.
    EXPECT_LT(view.content->Owner().Children().size(), 40u);

    int taps = 0;
    EventManager::AddStaticHandler({&guard, [&](int, const EventArgs&) { ++taps; }}, {EEvent::Stage_OnClick});
    Tap("TextRead");
    // A press that moves 300 before its release. The time passed after each event lets it be
    // handled by itself, and the count must stay at the one real tap.
    for (const auto& [kind, y] :
         {std::pair(engine::RawInput::Down, 600.f), {engine::RawInput::Move, 900}, {engine::RawInput::Up, 900}}) {
        engine.pointers->Feed({kind, {300, y}});
        Pass(0.1);
    }
    EXPECT_EQ(taps, 1);
}

TEST_F(TextOnly, TheBarStaysFiveSecondsFromTheLastCall) {
    // Four seconds are short of the five, so the tap finds the bar still there and its time starts
    // anew.
    Pass(4);
    Tap("TextRead/frontBtn", 4);
    EXPECT_TRUE(Shown("TextRead/frontTr"));
    Pass(1.5);
    EXPECT_FALSE(Shown("TextRead/frontTr"));
}

// --- Room

class Props : public PropTest {
protected:
    // Names, which are plain labels, may end with "…". The story's words are whole, in their place or to be scrolled.
    void ExpectRoomFor(const engine::Label& label) {
        const std::string path = label.Owner().Path();
        const engine::Vec2 text = label.Lines().Size(), room = label.Transform().Size();
        // One unit of tolerance in both directions leaves room for rounding.
        EXPECT_TRUE(text.x <= room.x + 1 && text.y <= room.y + 1) << path << " overflows";
        // Story texts end with these words, so a text that was cut would show fewer bytes than it
        // has.
        if (label.PlainText().ends_with("The end.")) {
            EXPECT_GE(label.Lines().VisibleBytes(), label.PlainText().size()) << path;
        }
        // A label in a scroll view may lie outside the screen, so the view is checked in its
        // place. Rows of the text-only view are not checked for position at all.
        const auto* const scrolled = label.Owner().GetInParents<engine::ScrollView>();
        if (!core::As<TextReadScrollRect>(scrolled)) ExpectOnScreen(scrolled ? scrolled->Owner() : label.Owner());
    }
    void ExpectOnScreen(const engine::SceneObject& part) {
        // Grown by one, so that a part flush with the edge passes.
        const engine::Rect screen = engine.scene.Root().Transform().WorldRect().Grown(1),
                           place = part.Transform().WorldRect();
        EXPECT_TRUE(place.x >= screen.x && place.y >= screen.y && place.Right() <= screen.Right() &&
                    place.Top() <= screen.Top())
            << part.Path() << " leaves the screen";
    }
};

TEST_F(Props, NothingIsCutOff) {
    for (const engine::Vec2 pixels : {engine::Vec2{996, 2160}, {1080, 1920}, {720, 1280}, {1080, 2400}}) {
        engine.Resize(pixels);
        // Follows the change of size, so that the interface adapts to it before anything is shown.
        ui.ChangeScreenIsStrange();
        for (const UI::Situation& situation : UI::Situations::All()) {
            if (!std::string_view(situation.name).starts_with("prop-")) continue;
            SCOPED_TRACE(fmt::format("{} at {} x {}", situation.name, pixels.x, pixels.y));
            situation.show();
            Pass(0.6);
            // Without this an empty scene would pass, as there would be no label to measure.
            EXPECT_FALSE(engine.scene.Root().GetAll<engine::Image>().empty());
            for (const engine::Label* label : engine.scene.Root().GetAll<engine::Label>())
                if (!label->PlainText().empty()) ExpectRoomFor(*label);
            // Put away so that its labels are not measured again with the next situation.
            if (engine::SceneObject* stage = ZelGameUILogic::GetStageObject("StageMono")) stage->SetActive(false);
        }
    }
}

TEST_F(Props, AWrapperRebuildsItsObjectInPlaceWithWhatHangsOnIt) {
    SceneObjectWrapper wrapper;
    // Position and visibility are set while there is no object yet; the wrapper has to remember
    // them and apply them to each one it makes.
    wrapper.SetPosition({30, 40, 0});
    wrapper.SetVisible(false);
    wrapper.NewSceneObject("first");
    // A reference turns false once its object is destroyed, which the checks below rely on.
    const engine::Ref<engine::SceneObject> first = wrapper.sceneObject, kept = engine::SceneObject::Create("kept"),
                                           lost = engine::SceneObject::Create("lost");
    wrapper.AttachSceneObject(kept.Get(), {5, 0, 0});
    wrapper.AttachSceneObject(lost.Get());
    // Destroyed while still attached: the rebuild must skip it, which leaves one child.
    lost->Destroy();
    wrapper.NewSceneObject("second");
    EXPECT_FALSE(first || wrapper.sceneObject->ActiveSelf());
    EXPECT_EQ(wrapper.sceneObject->Children().size(), 1u);
    // The wrapper's 30, 40 and the offset of 5 add up to 35, 40 under the new object too.
    EXPECT_EQ(kept->Transform().WorldPosition(), (engine::Vec3{35, 40, 0}));

    // Without an argument, what hangs on the object survives it; with true, further down, it goes
    // as well.
    wrapper.Destroy();
    EXPECT_TRUE(kept);
    wrapper.NewSceneObject("third");
    wrapper.AttachSceneObject(kept.Get());
    wrapper.Destroy(true);
    EXPECT_FALSE(kept);
}

}  // namespace
