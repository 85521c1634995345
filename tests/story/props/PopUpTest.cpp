// The pop-ups, the sign and the two games, from their commands to the moment at which the story goes on.

#include "PropFixture.h"
#include "app/texts/BlockedTextLogic.h"
#include "engine/ui/Material.h"
#include "hotfix/ScriptManager.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/props/InputPopUps.h"
#include "story/stage/props/TypedPopUps.h"
#include "story/stage/props/UISign.h"
#include "story/stage/props/games/UIEliminate.h"
#include "story/stage/props/games/UIMaze.h"
#include "story/stage/props/phone/PhonePopUps.h"
#include "story/stage/props/phone/UIPhoneSocial.h"

namespace {

using testing::ElementsAre;

// Tests that open story pop-ups, either with Do and a command's JSON or by calling ZelGameUILogic
// directly, then touch them and let time pass. What they check is whether the story is still held,
// how often it was told to go on, and what was saved. A command reports its end through the event
// that PropTest counts, while a direct call is given a callback that raises the same counter, so
// both can be read from advances. Delays matter throughout, because many expectations hold only
// between two moments.
class PopUps : public PropTest {
protected:
    PopUps() { Quelba::ScriptManager::instance->Init(); }

    // Sets the value directly instead of sending keys, so the rules tested are those that apply on
    // confirming. The 0.6 s let the pop-up close or the message box arrive.
    void Enter(const std::string& layout, const std::string& text) {
        The<engine::InputField>(layout + "/_input_field").SetValue(text);
        Tap(layout + "/_ok_btn", 0.6);
    }
    // Of each object of a list, whether it is shown: "010".
    static std::string Marks(const std::vector<engine::Ref<engine::SceneObject>>& objects) {
        // Reads each object's own flag, not whether it is visible on screen, so a hidden parent
        // does not turn the marks to zeros.
        std::string marks;
        for (const auto& each : objects) marks += each->ActiveSelf() ? '1' : '0';
        return marks;
    }
};

// Runs the whole table twice, so that each pop-up is also opened after an earlier use has closed
// it, and state left behind by the first use would show.
TEST_F(PopUps, EachHoldsTheStoryAndLetsItGoOnOnceHoweverOftenItIsTapped) {
    const struct {
        const char *command, *parameters, *layout;
        // Parts to tap, in this order, until the story goes on: the gift box has to be opened at
        // "closed" before "go" can end it.
        std::vector<const char*> ways;
        // The answer expected from Do. Only the typewriter and warning rows set it to false.
        bool marksPlace = true;
    } cases[] = {
        {"open.letter", R"({"c": ["Dear you,", "Me"]})", "Letter", {"btn_read"}},
        {"open.newpaper", R"({"content": "Rain"})", "NewsPaper", {"btn_read"}},
        {"open.punchcard", R"({"s": 60})", "PunchCard", {"btn_punchCard"}},
        {"open.giftBox", "{}", "Box", {"closed", "go"}},
        {"open.typeText", R"({"openTypeTextC": "Stop it"})", "BlackTypeWrite", {"Image"}, false},
        {"effect.warningText", R"({"effectWarningTextC": "No"})", "WarningText", {"anyImageBG"}, false},
        {"effect.warningText",
         R"({"effectWarningTextC": "No", "effectWarningTextSb": true})",
         "WarningText",
         {"okBtn"},
         false},
        {"open.inputName", R"({"n": "Moth"})", "InputChName", {"_ok_btn"}},
        {"open.inputVar", R"({"n": "word", "defaultStr": "Sorry", "length": 0})", "InputVar", {"_ok_btn"}},
        {"open.phoneMail", "{}", "PhoneMail", {"card"}},
        {"open.phoneNews", "{}", "PhoneNews", {"image"}},
        {"open.phoneDynamic", R"({"arr": [{"c": "Buns"}]})", "PhoneDynamic", {"msgText"}},
        {"open.maze", R"({"op": true, "position": "1"})", "UIMaze", {"item_maze[1]", "go"}},
        {"open.eliminate", R"({"op": true, "position": "1"})", "UIEliminate", {"go"}},
    };
    for (int use = 0; use < 2; ++use)
        for (const auto& each : cases) {
            SCOPED_TRACE(each.command);
            // The fixture lives through all rows, so the count has to start from zero for each of
            // them.
            advances = 0;
            EXPECT_EQ(Do(each.command, each.parameters), each.marksPlace);
            // Together with the 0.4 s inside Do this makes 2.4 s, enough for short texts to be
            // typed and for early taps to be accepted again.
            Pass(2);
            EXPECT_TRUE(Held() && Shown(each.layout) && advances == 0);
            for (const char* way : each.ways) {
                // The spot is worked out once, before the first tap. Later taps must land on the
                // same place even when the pop-up is already leaving, which is where a second
                // advance could come from.
                const engine::Vec2 spot = MiddleOf(fmt::format("{}/{}", each.layout, way));
                for (int taps = 0; taps < 10; ++taps, Pass(0.05))
                    for (const auto kind : {engine::RawInput::Down, engine::RawInput::Up})
                        engine.pointers->Feed({kind, spot});
            }
            // Ten taps on each way, 0.05 s apart, still count as one.
            EXPECT_EQ(advances, 1);
            EXPECT_TRUE(ZelGameJLogic::completed && !ZelGameJLogic::animationPlaying);
            EXPECT_FALSE(Shown(each.layout));
        }
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(PopUps, ATapThatWasMeantForTheLineBeforeClosesNothing) {
    ZelGameUILogic::ShowPhoneEmail("Teo", "Hello", [&] { ++advances; });
    for (int taps = 0; taps < 4; ++taps) Tap("PhoneMail/card", 0.05);
    Pass(1);
    EXPECT_EQ(advances, 0);
}

TEST_F(PopUps, TheTypewriterShowsAllAtTheFirstTapAndThenLeavesTimeToRead) {
    Do("open.typeText");
    EXPECT_FALSE(Held()) << "without any parameter";

    Do("open.typeText", R"({"openTypeTextC": "one two three", "openTypeTextOs": "5", "openTypeTextFs": "big"})");
    const engine::Label& label = The<engine::Label>("BlackTypeWrite/typeText");
    // The size given is "big", which is no number, and the label has 48.
    EXPECT_EQ(label.FontSize(), 48);
    // Only the 0.4 s of Do have passed, so typing is still under way and the tap below has
    // something to cut short.
    EXPECT_EQ(label.VisibleCharacters(), 3);
    Tap("BlackTypeWrite/Image", 0.5);
    // A negative count stands for no limit, so the whole text is in view.
    EXPECT_LT(label.VisibleCharacters(), 0);
    // This tap comes 0.5 s after the one that revealed the text and is ignored; the next comes a
    // full second after it and is accepted.
    Tap("BlackTypeWrite/Image", 0.5);
    EXPECT_EQ(advances, 0);
    Tap("BlackTypeWrite/Image");
    EXPECT_EQ(advances, 1);
}

TEST_F(PopUps, AWarningTakesItsSizeAtOnceAndNoTapBeforeItIsTyped) {
    Do("effect.warningText", R"({"effectWarningTextC": "Not a step", "effectWarningTextSb": true,
                                 "effectWarningTextFs": 40, "effectWarningTextOs": 1})");
    const auto& warning = The<WarningTextMono>("WarningText");
    const engine::RectTransform& plate = warning.okImageBg->Transform();
    // Measured 0.4 s after the command, while the text is still being typed: the height of 204
    // must already fit the whole text, or the plate would grow under the reader's eyes.
    EXPECT_EQ(plate.Height(), 54 + 100 + 50);
    // The button is placed from the plate's height: with 204 it sits 304 below the plate's own
    // anchored position.
    EXPECT_EQ(warning.okBtn->Transform().AnchoredPosition().y, plate.AnchoredPosition().y - plate.Height() - 100);
    // The tap comes during typing and is lost, not kept for later: 3 s on, the story has still not
    // moved. Only a new tap after that closes the warning.
    Tap("WarningText/okBtn", 3);
    EXPECT_EQ(advances, 0);
    Tap("WarningText/okBtn");
    EXPECT_EQ(advances, 1);
}

TEST_F(PopUps, ALetterIsIndentedAndSignedOnTheRight) {
    Do("open.letter", R"({"c": ["a", "b", "c"]})");
    const engine::Label& label = The<engine::Label>("Letter/typewriterWidget");
    // The first paragraph stays flush, the following ones start with a tab, and the last is
    // aligned to the right as a signature.
    EXPECT_EQ(label.Text(), "a\n\tb\n\t<align=\"right\">c</align>");
    // Caret positions count characters without tags: a, newline, tab, b puts b at 3, and another
    // newline and tab put c at 6. The tab is therefore one font size wide, rounded because the
    // position is a float.
    EXPECT_EQ(std::round(label.Lines().CaretAt(3).x), label.FontSize());
    // The signature has to start within one font size of the right edge.
    EXPECT_GT(label.Lines().CaretAt(6).x, label.Transform().Width() - label.FontSize());
}

TEST_F(PopUps, TheReadingBarLiesUnderWhatAChapterBeginsWithButOverAWarning) {
    // The bar is opened after the pop-up, so the order cannot simply follow from which came last.
    // Both are put away before returning, so that the next call starts without them.
    const auto isOverBar = [&](const char* command, const char* parameters, const char* layout) {
        Do(command, parameters);
        ui.OpenPanel(UI::EUIPanel::UIFrameFront);
        Pass(0.5);
        // Among siblings the one with the higher index is drawn later and so lies on top.
        const bool over = Part(layout).SiblingIndex() > Part("UIFrameFront").SiblingIndex();
        ui.RemovePanel(UI::EUIPanel::UIFrameFront);
        ZelGameUILogic::CloseUI(layout);
        return over;
    };
    EXPECT_TRUE(isOverBar("open.letter", R"({"c": ["Dear you,", "Me"]})", "Letter"));
    EXPECT_FALSE(isOverBar("effect.warningText", R"({"effectWarningTextC": "No"})", "WarningText"));
}

TEST_F(PopUps, ANewspaperOfTwoPartsHasItsHeadlineAlone) {
    // An asterisk in the text is shown as a space. With two parts the second goes to the label in
    // the middle and the panel stays hidden.
    ZelGameUILogic::ShowNewsPaper({"No*news", "BRIDGE*NIGHT"}, {});
    EXPECT_EQ(Text("NewsPaper/txt_paper") + "/" + Text("NewsPaper/textOnlyMid"), "No news/BRIDGE NIGHT");
    EXPECT_FALSE(Shown("NewsPaper/panel"));
    // The number of parts decides, not whether they are filled: three parts bring the panel back
    // although two are empty. The paper is not closed in between, so the earlier layout has to be
    // undone.
    ZelGameUILogic::ShowNewsPaper({"", "BRIDGE", ""}, {});
    EXPECT_TRUE(Shown("NewsPaper/panel") && !Shown("NewsPaper/textOnlyMid"));
}

TEST_F(PopUps, TheClockRunsAndItsHandComesWhenNobodyTouchesIt) {
    const auto time = [&] { return Text("PunchCard/txt_hour") + ":" + Text("PunchCard/txt_minute"); };
    // Hours and minutes are padded to two digits, a large hour is kept as it is, a part that is no
    // number becomes 00, and a third part does not appear in the text.
    for (const auto& [given, shown] :
         {std::pair("1:30", "01:30"), {"40000", "40000:00"}, {"x:5", "00:05"}, {"0:59:59", "00:59"}}) {
        ZelGameUILogic::ShowPunchCard(given, {});
        EXPECT_EQ(time(), shown);
    }
    // Goes on from the last value of the loop, 0:59:59. Within 3.1 s the minute rolls over and
    // carries into the hour, and the hand has come.
    Pass(3.1);
    EXPECT_EQ(time(), "01:00");
    EXPECT_TRUE(Shown("PunchCard/obj_touchHelper"));
    // A touch sends the hand away and starts its wait afresh: after 2.8 s, less than the 3.1 s
    // above, it is still hidden.
    Tap("PunchCard/txt_hour", 2.8);
    EXPECT_FALSE(Shown("PunchCard/obj_touchHelper"));
}

TEST_F(PopUps, AMailNamesCharactersAndGoesWithTwoTapsOrByItself) {
    const char* const mail = R"({"openPhoneMailMsg": "{teo}, {Teo} and {{mira}} {"})";
    Do("open.phoneMail", mail);
    // Names are looked up exactly, so {teo} is replaced and {Teo} stays. In {{mira}} only the
    // inner pair is used up, and a brace that is never closed is left alone.
    EXPECT_EQ(Text("PhoneMail/msgText"), "Teo, {Teo} and {Mira} {");
    // One tap does not close the mail, and 9 s later it is still there. By 10.5 s after the
    // command it has gone by itself.
    Tap("PhoneMail/card", 9);
    EXPECT_EQ(advances, 0);
    Pass(1.1);
    EXPECT_EQ(advances, 1);

    Do("open.phoneMail", mail);
    // The second tap comes 2.5 s after the first and closes the mail well before it would go by
    // itself.
    Tap("PhoneMail/card", 2.5);
    Tap("PhoneMail/card");
    EXPECT_EQ(advances, 2);

    // Forty times "word " makes 200 characters. Such a mail is still there after 19 s and gone by
    // 28 s, so the stay grows with the length of the text.
    std::string words;
    while (words.size() < 200) words += "word ";
    ZelGameUILogic::ShowPhoneEmail("Teo", words, [&] { ++advances; });
    Pass(19);
    EXPECT_EQ(advances, 2);
    Pass(9);
    EXPECT_EQ(advances, 3);
}

TEST_F(PopUps, AFeedHoldsItsOwnPostsAndWaitsForEverForTwoTaps) {
    // Shows a feed and joins the texts of its posts in order, with " scrolls" added when they do
    // not fit. Successive calls do not close the feed, so posts left from the call before would
    // turn up in the result.
    const auto posts = [&](const std::string& json) {
        ZelGameUILogic::ShowPhoneDynamic(json, [&] { ++advances; });
        std::string texts;
        for (const auto* post : Part("PhoneDynamic").GetAll<DynamicMsgItemUI>()) texts += post->msgText->Text();
        return texts + (The<OverflowView>("PhoneDynamic/scroll").Overflows() ? " scrolls" : "");
    };
    EXPECT_EQ(posts(R"([{"c": "a"}, {"c": "b"}, {"c": "c"}, {"c": "d"}, {"c": "e"}, {"c": "f"}])"), "abcdef scrolls");
    // The empty object adds no text and does not stop the posts after it.
    EXPECT_EQ(posts(R"([{"c": "z"}, {}, {"c": "y"}])"), "zy");
    // Valid JSON that is not an array gives an empty feed without a log entry, whereas the broken
    // JSON below gives an empty feed and exactly one.
    EXPECT_EQ(posts(R"({"c": "a"})"), "");
    EXPECT_THAT(log, testing::IsEmpty());
    EXPECT_EQ(posts("[{"), "");
    EXPECT_EQ(log.size(), 1u);
    // Longer than a short mail takes to go by itself; the feed must still be there and needs both
    // taps.
    Pass(11);
    Tap("PhoneDynamic/scroll", 2.5);
    EXPECT_EQ(advances, 0);
    Tap("PhoneDynamic/scroll");
    EXPECT_EQ(advances, 1);
}

TEST_F(PopUps, ATapThatStopsAScrollingFeedIsNoneToPutItAway) {
    ZelGameUILogic::ShowPhoneDynamic(
        R"([{"c": "a"}, {"c": "b"}, {"c": "c"}, {"c": "d"}, {"c": "e"}, {"c": "f"}, {"c": "g"}, {"c": "h"}, {"c": "i"}, {"c": "j"}, {"c": "k"}, {"c": "l"}])",
        [&] { ++advances; });
    Pass(1);
    const engine::Vec2 spot = MiddleOf("PhoneDynamic/scroll");
    // Two rounds, because two taps are what puts a feed away: if the stopping taps counted, the
    // second round would close it.
    for (int round = 0; round < 2; ++round) {
        engine.pointers->Feed({engine::RawInput::Down, spot});
        Pass(0.02);
        for (int i = 1; i < 8; ++i) {
            // Screen y grows downwards, so subtracting moves the finger up, in seven steps of 20
            // pixels.
            engine.pointers->Feed({engine::RawInput::Move, spot - engine::Vec2{0, 20.f * i}});
            Pass(0.02);
        }
        // Released where the last move ended, 7 * 20 = 140, so the release itself adds no jump.
        engine.pointers->Feed({engine::RawInput::Up, spot - engine::Vec2{0, 140}});
        // Short enough that the feed is still gliding when the tap reaches it.
        Pass(0.1);
        Tap("PhoneDynamic/scroll", 1.5);
    }
    EXPECT_EQ(advances, 0);
}

TEST_F(PopUps, ASocialPostReplacesTheOneBeforeAndTakesNoTouch) {
    for (const char* posts :
         {R"([{"content": "old"}, {"content": "1"}, {"content": "2"}, {"content": "3"}])",
          R"([{"content": "new", "nickname": "Guild"}, {"content": "a"}, null, {"content": "b"}])"}) {
        ZelGameUILogic::HideUI(UI::EUIPanel::UIPhoneSocial);
        // Do passes its node straight to ExeCommand, so the current node has to be set here by
        // hand.
        ZelGameJLogic::currentNode = Command("open.phoneSocial", posts);
        EXPECT_TRUE(Do("open.phoneSocial", posts));
        Pass(0.5);
    }
    const auto& view = The<UIPhoneSocial>("UIPhoneSocial");
    // The first entry is the post itself and the rest are comments under it.
    EXPECT_EQ(view.topPanel->m_NickName->Text() + ": " + view.topPanel->m_Content->Text(), "Guild: new");
    const auto rows = view.commentPanel->GetAll<UIPhoneSocialItem>();
    // Three entries follow the post, but null makes no row. The three comments of the earlier post
    // must be gone as well.
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0]->Transform().LocalPosition().y, -130);
    // Rows are 260 apart, so the null entry leaves no gap either.
    EXPECT_EQ(rows[1]->Transform().LocalPosition().y, -390);
    // The story is not held, and nothing at this spot catches a touch, so taps reach what lies
    // beneath.
    EXPECT_FALSE(Held() || engine.pointers->GraphicAt(MiddleOf("UIPhoneSocial/SayBack")));
}

// --- What the reader writes

TEST_F(PopUps, ANameIsCleanedAndNeverCountsAsATag) {
    BlockedTextLogic::Instance->Load(R"([{"word": "darn"}])");
    // An empty entry takes the name offered in "n", the emoji is dropped, and the curly apostrophe
    // becomes a straight one. Text that looks like a tag is shown letter by letter, and a blocked
    // word is starred whatever its case.
    for (const auto& [typed, shown] : {std::pair("", "mira"),
                                       {"Wilhelmina🎉", "Wilhelmina"},
                                       {"O’Neill", "O'Neill"},
                                       {"<b>Ann<i>", "<b>Ann<i>"},
                                       {"Darn it", "**** it"}}) {
        Do("open.inputName", R"({"n": "mira", "openInputNameSn": true})");
        Enter("InputChName", typed);
        // Reads the name back through a mail, which is where a tag inside it would take effect.
        ZelGameUILogic::ShowPhoneEmail("", "{mira}", {});
        std::string seen = Text("PhoneMail/msgText");
        // U+2060 has no width and takes three bytes in UTF-8. It is removed so that only what the
        // reader sees is compared.
        for (std::size_t at; (at = seen.find("\u2060")) != seen.npos;) seen.erase(at, 3);
        EXPECT_EQ(seen, shown);
        // Compared with the unstripped text, so the stored name already contains the invisible
        // characters.
        EXPECT_EQ(ZelGameCharacterLogic::displayName, Text("PhoneMail/msgText"));
        ZelGameUILogic::CloseUI("PhoneMail");
    }
    // One for each name entered; the mails got an empty callback and add nothing.
    EXPECT_EQ(advances, 5);
}

TEST_F(PopUps, TheEnterKeyConfirmsAnEntryThatIsInSight) {
    const auto enter = [&] {
        engine.pointers->Feed({.kind = engine::RawInput::Key, .key = engine::Keys::Enter});
        Pass(0.6);
    };
    Do("open.inputName", R"({"n": "mira", "openInputNameSn": true})");
    Pass(1);
    // Gives the field the focus. The reward panel then opens over it, and Enter must not confirm
    // an entry that is covered.
    Tap("InputChName/_input_field", 0.1);
    The<engine::InputField>("InputChName/_input_field").SetValue("Ann");
    ui.OpenPanel(UI::EUIPanel::UIReward);
    Pass(0.5);
    enter();
    EXPECT_EQ(advances, 0) << "a gift lies over it";
    ui.ClosePanel(UI::EUIPanel::UIReward);
    // Focuses the field again after the panel has closed; the text set before has been kept, as
    // the name below shows.
    Tap("InputChName/_input_field", 0.1);
    enter();
    EXPECT_EQ(ZelGameCharacterLogic::displayName, "Ann");
    EXPECT_EQ(advances, 1);
}

TEST_F(PopUps, AnEntryThatIsRefusedIsExplainedAndKept) {
    // Collects all words of the message box and removes it, so that the next refusal has to open
    // its own.
    const auto boxSays = [&] {
        std::string words;
        for (const auto* label : Part("UIMessageBox").GetAll<engine::Label>()) words += label->PlainText();
        ui.RemovePanel(UI::EUIPanel::UIMessageBox);
        Pass(0.5);
        return words;
    };
    // With an empty "n" there is no name to fall back on, so an empty entry is refused instead of
    // being replaced.
    Do("open.inputName", R"({"n": ""})");
    Enter("InputChName", "");
    EXPECT_THAT(boxSays(), testing::HasSubstr("Write something first"));
    // The last name writes its accent as a separate combining character. The escape takes exactly
    // four hex digits, so the e after it is a letter of its own.
    for (const char* name : {"灯笼", "Zoë", "Rene\u0301e "}) {
        Enter("InputChName", name);
        EXPECT_THAT(boxSays(), testing::HasSubstr("letters A to Z")) << name;
        // The refused text stays as typed, trailing space included, so the reader can correct it.
        EXPECT_EQ(The<engine::InputField>("InputChName/_input_field").Value(), name);
        EXPECT_TRUE(Held());
    }
}

TEST_F(PopUps, AVariableOffersItsOwnValueAndNotThatOfTheOneBefore) {
    Quelba::ScriptManager::instance->Execute("tab = { first = 'a', second = 'b' }");
    // Both are confirmed empty. The first takes its defaultStr, which may hold characters that a
    // name may not; the second has none and must keep its script value "b", not inherit the first
    // one's default.
    for (const char* input : {R"({"n": "first", "defaultStr": "Don’t go, Zoë"})", R"({"n": "second"})"}) {
        Do("open.inputVar", input);
        Enter("InputVar", "");
    }
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("first") + ZelGameScriptLogic::GetVariousValue("second"),
              "Don’t go, Zoëb");
    EXPECT_EQ(advances, 2);
}

// --- The sign

TEST_F(PopUps, ASignIsSavedByItsKindAndDecidesWhetherTheStoryWaits) {
    // The rows build on each other, since what is saved carries over. A picture replaces the icon,
    // while an empty image or an unknown kind leaves " sea|3" as it was. The icon "close" clears
    // both.
    const struct {
        const char *kind, *image, *parameter;
        int advances;
        bool marksPlace, blocks;
        const char* saved;  // icon and picture
    } cases[] = {
        {"icon", "key&A*KEY", "0", 0, true, true, "key&A*KEY|0 "},
        {"icon", "key", "1", 1, true, false, "key|1 "},
        {"picture", "sea", "3", 0, true, false, " sea|3"},
        {"picture", "", "1", 1, false, false, " sea|3"},
        {"poster", "sea", "1", 0, true, false, " sea|3"},
        {"picture", "sea", "", 0, true, true, " sea|"},
        {"icon", "close", "0", 1, true, false, " "},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.saved);
        advances = 0;
        EXPECT_EQ(
            Do("open.anim", fmt::format(R"({{"openAnimType": "{}", "openAnimNamepath": "{}", "openAnimParam": "{}"}})",
                                        each.kind, each.image, each.parameter)),
            each.marksPlace);
        // Read 0.4 s after the command, so a 1 means that the story went on almost at once.
        EXPECT_EQ(advances, each.advances);
        EXPECT_EQ(Saved("icon") + " " + Saved("picture"), each.saved);
        // A graphic under the middle of the sign means that it catches touches and keeps them from
        // what lies below.
        EXPECT_EQ(engine.pointers->GraphicAt(MiddleOf("UISign")) != nullptr, each.blocks);
        // By 1.1 s after the command none of the signs holds the story or catches touches any
        // more.
        Pass(0.7);
        EXPECT_FALSE(Held() || engine.pointers->GraphicAt(MiddleOf("UISign")));
    }
    EXPECT_FALSE(Shown("UISign"));
}

TEST_F(PopUps, ASignsPictureSlidesTheWayThatItsPresetSays) {
    const auto slides = [&](const char* preset) {
        ZelGameUILogic::ShowUISign("picture", "sea", preset);
        Pass(0.1);
        // Taken after 0.1 s, when the slide has begun, and compared with the place a second later;
        // a positive result is a move to the right.
        const float before = Part("UISign/img_picture").Transform().LocalPosition().x;
        Pass(1);
        return Part("UISign/img_picture").Transform().LocalPosition().x - before;
    };
    EXPECT_GT(slides("2"), 0);
    EXPECT_LT(slides("5"), 0);
    EXPECT_EQ(The<UISign>("UISign").rects[1]->AnchoredPosition().y, 350);
}

// --- The games

TEST_F(PopUps, TheMapRemembersWhereTheReaderHasBeen) {
    // Opens the map at a place, notes how it looks, then goes on through that place. The result
    // holds the marks of the handles first, then those of the four places, with " blurred" added
    // where the icon is.
    const auto visit = [&](int place) {
        Do("open.maze", fmt::format(R"({{"op": true, "paths": ["quay"], "position": "{}"}})", place));
        std::vector<std::string> seen{Marks(The<UIMaze>("UIMaze").handles)};
        for (const auto& each : The<UIMaze>("UIMaze").item_maze)
            seen.push_back(Marks(each->obj_status) +
                           (each->img_icon->GetMaterial()->Number("_Blur") > 0 ? " blurred" : ""));
        // Place 3 is never the one asked for in this test, so tapping it must open no details.
        Tap("UIMaze/item_maze[3]", 0.4);
        EXPECT_FALSE(Shown("UIMaze/item_detail"));
        Tap(fmt::format("UIMaze/item_maze[{}]", place), 0.4);
        Tap("UIMaze/go", 0.4);
        return seen;
    };
    EXPECT_THAT(visit(2), ElementsAre("001", "001 blurred", "001 blurred", "110", "001 blurred"));
    // One flag for each of the four places, then the number of the current one: place 2 has been
    // seen and is where the reader is.
    EXPECT_EQ(Saved("maze"), "0,0,1,0,2");
    // Place 2 is now marked "100" and no longer blurred, because it was visited before; places 1
    // and 3 are still blurred.
    EXPECT_THAT(visit(0), ElementsAre("000", "110", "001 blurred", "100", "001 blurred"));
    EXPECT_EQ(Saved("maze"), "1,0,1,0,0");

    // A saved value that is too short counts as far as it goes: place 0 stays visited and the
    // missing flags are filled with 0.
    Saved("maze") = "1";
    visit(1);
    EXPECT_EQ(Saved("maze"), "1,1,0,0,1");
    // Closing the map forgets the places, so place 0 is blurred again on the next visit. It also
    // lets the story go on, which makes five advances with the four visits.
    Do("open.maze", R"({"op": false})");
    EXPECT_EQ(Saved("maze"), "");
    EXPECT_THAT(visit(1), ElementsAre("000", "001 blurred", "110", "001 blurred", "001 blurred"));
    EXPECT_EQ(advances, 5);
}

TEST_F(PopUps, AMapWithoutItsPlaceStillLetsTheReaderOn) {
    // The map has places 0 to 3. With 7 there would be nothing to tap, so the story goes on at
    // once and the log names the number.
    Do("open.maze", R"({"op": true, "position": "7"})");
    EXPECT_EQ(advances, 1);
    EXPECT_THAT(log, ElementsAre(testing::HasSubstr("7")));
}

TEST_F(PopUps, TheThumbnailOfTheMapOpensItsPlaceAndClosesAgain) {
    ZelGameUILogic::ShowUIMaze(0, 0, [&] { ++advances; });
    Pass(0.1);
    // As a thumbnail the map leaves the middle of the screen open to touches.
    EXPECT_FALSE(engine.pointers->GraphicAt(MiddleOf("UIMaze")));
    Tap("UIMaze/item_simple", 0.4);
    Tap("UIMaze/btn_single", 0.4);
    // Opening and closing it from the thumbnail is no answer to a command, so the callback is not
    // called.
    EXPECT_FALSE(Shown("UIMaze") || advances > 0);

    ZelGameUILogic::ShowUIMaze(0, 1, {});
    // No time is passed before this check: the map has to be fully opaque at once, whereas closing
    // it is given 0.4 s.
    EXPECT_EQ(engine::AlphaOf(Part("UIMaze")), 1);
    ZelGameUILogic::CloseUIMaze();
    Pass(0.4);
    EXPECT_FALSE(Shown("UIMaze"));
}

TEST_F(PopUps, TheBookOfNamesStrikesOutRowsOrOneName) {
    ZelGameCharacterLogic::displayName = "Ann";
    // Strikes the position, notes the marks and names of the first three rows, and closes the book
    // again. The book keeps its names from one call to the next.
    const auto strike = [&](const std::string& position, const std::string& names) {
        Do("open.eliminate", fmt::format(R"({{"op": true, "position": "{}", "paths": [{}]}})", position, names));
        std::vector<std::string> seen;
        for (const auto& row : std::span(The<UIEliminate>("UIEliminate").items).first(3))
            seen.push_back(Marks(row->animations) + " " + row->left->text->Text() + "|" + row->right->text->Text());
        Tap("UIEliminate/go");
        return seen;
    };
    // "name" stands for the reader's own name, here Ann. Position 13 marks row 1 with its third
    // animation, and since that strikes one name and not a row, all six saved flags stay 0.
    EXPECT_THAT(strike("13", R"("name|Teo", "Ivo|Lise")"), ElementsAre("0000 Ann|Teo", "0010 Ivo|Lise", "0000 |"));
    EXPECT_EQ(Saved("eliminate"), "0,0,0,0,0,0");
    // "0,2" strikes two whole rows, which are saved. The empty left half of "|Pia" keeps Ann, and
    // row 1 keeps the names from the call before.
    EXPECT_THAT(strike("0,2", R"("|Pia")"), ElementsAre("1000 Ann|Pia", "0000 Ivo|Lise", "1000 |"));
    // Rows struck in an earlier call show the fourth animation instead of the first, so they
    // appear as already struck.
    EXPECT_THAT(strike("10", ""), ElementsAre("0001 Ann|Pia", "0000 Ivo|Lise", "0001 |"));
    EXPECT_EQ(Saved("eliminate"), "1,0,1,0,0,0");
}

}  // namespace
