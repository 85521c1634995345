// The main stage and the panels around it, under the real runner but without a server. What is paid for is in
// test_stage.py.

#include "app/start/StartAppMono.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "engine/ui/Canvas.h"
#include "hotfix/ScriptManager.h"
#include "net/account/PlayerLogic.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/state/ZelGameUIData.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/ui/ZelGameCommandLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/scene/SceneFixture.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/StageMono.h"
#include "story/stage/background/BackGroundMono.h"
#include "story/stage/background/effects/BlurEffectMono.h"
#include "story/stage/characters/OviCharacter.h"
#include "story/stage/choices/OviBranchOptionWidget.h"
#include "story/stage/fitting/OverflowView.h"
#include "story/stage/hud/UIClick.h"
#include "story/stage/hud/UIFrameFront.h"
#include "story/stage/hud/UIHistoryBack.h"
#include "story/stage/hud/UISetInGame.h"
#include "story/stage/phone/StagePhone.h"
#include "story/stage/text/TextReadMono.h"
#include "ui/UIManager.h"

namespace {

using core::Json;
using Runner = ZelGameJLogic;
using Nodes = std::vector<Json>;

// The value of "t" is also the name of the member that holds the body, here "n".
Json Narration(const std::string& text) { return Json::Object({{"t", "n"}, {"n", Json::Object({{"m", text}})}}); }
Json Speech(const std::string& speaker, const std::string& text, bool thought = false) {
    return Json::Object(
        {{"t", "cd"}, {"cd", Json::Object({{"m", text}, {"ml", thought}, {"c", Json::Object({{"n", speaker}})}})}});
}
// The first nodes of a chapter: a question with what `more` says, and an option for each price.
Nodes Choice(const std::string& question, Json more, const std::string& answer, std::vector<std::string> prices) {
    // The question takes the first place at once but is filled in last, since it lists the keys of
    // its options.
    Nodes nodes(1);
    Json keys = Json::Array();
    for (const std::string& price : prices) {
        nodes.push_back(Json::Object({{"t", "bo"}, {"bo", Json::Object({{"m", answer}, {"p", price}})}}));
        // The size after the push is the key that Play will give to this option: the first gets 2,
        // the second 3.
        keys.Add(std::to_string(nodes.size()));
    }
    nodes.front() = Json::Object({{"t", "b"}, {"b", more.Set("m", question).Set("bo", keys)}});
    return nodes;
}
Json AskedBy(const std::string& speaker) { return Json::Object({{"c", Json::Object({{"n", speaker}})}}); }

std::string Repeated(const std::string& text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

// Starts the user interface and the story runner once for each test. A test then builds a chapter
// with Play, moves it with Tap and Pass, and looks at the scene through Main, Opened and All. Play
// can be called again within a test and replaces the chapter and its stage.
class Stage : public SceneFixture {
protected:
    Stage() {
        engine.scene.Root().Add<engine::CanvasScaler>();
        CoroutineManager::Init(*StartAppMono::MakeCanvas(engine.scene.Root()).Get<engine::Canvas>());
        Quelba::ScriptManager::instance->Init();
        // These variables serve as prices in the tests: "seven" costs 7 and "diamondCH" costs 30.
        Quelba::ScriptManager::instance->Execute("tab = { seven = 7, diamondCH = 30 }");
        LanguageLogic::ReadData();
        ui.Init();
        Runner::Init();
        ZelGameFontLogic::Init();
        ZelGameUILogic::Init();
        ZelGameSceneLogic::RunPre();
        ZelGameSceneLogic::UpdateCurrentScene();
    }

    // Runs the first of these nodes. Their keys count from 1.
    void Play(Nodes nodes) {
        Json content = Json::Array();
        for (int key = 1; Json & node : nodes) {
            // Overwrites any key or successor a node brought. The last node also names a
            // successor, one that no node has, so going on from it ends the chapter.
            content.Add(node.Set("k", std::to_string(key)).Set("li", key).Set("ne", std::to_string(key + 1)));
            ++key;
        }
        // The stage of an earlier Play goes first. References into it must not be used after this,
        // so tests fetch the parts again.
        if (Runner::stageMono) Runner::stageMono->Owner().Destroy();
        Runner::Reset(false);
        ZelDataManager::Reset();
        // A failed ASSERT leaves Play but not the test that called it, which then goes on without
        // a running chapter.
        ASSERT_TRUE(ZelDataManager::ParseJson(Json::Object({{"content", content}}).ToJson()));
        ZelGameUILogic::PreLoadUIMemRes({});
        ZelGameUILogic::RunPre();
        EventManager::SendEvent(EEvent::Change_UIMatchToHeight);
        Runner::runState = GameRunState::Playing;
        Runner::completed = true;
        // The stage is brought up for the first node before that node runs, since the node's
        // action needs a stage to show itself on.
        Runner::UpdateCurrentStage(*ZelDataManager::GetJNodeByKey("1"));
        Runner::RunActionByKey("1");
    }
    // Lets a moment pass after the click, so that checks right behind a Tap see its first effects
    // but not the end of a fade.
    void Tap() {
        Runner::OnClickNext();
        Pass(0.03);
    }
    // Needs a Play before it, as the stage is made there.
    static StageMain& Main() { return *Runner::stageMono->main; }
    template <class View>
    View& Opened(UI::EUIPanel panel) {
        ui.OpenPanel(panel);
        Pass(0.3);
        // at() throws if the panel did not bring such a view, which fails the test instead of
        // reading past the end.
        return *All<View>().at(0);
    }
    template <class Part>
    std::vector<Part*> All() {
        // Gathers the parts anew from the whole scene at each call, so a list must be fetched
        // again once the stage has changed.
        return engine.scene.Root().GetAll<Part>();
    }

    UI::UIManager& ui = *UI::UIManager::instance;
};

TEST_F(Stage, WordsAreTypedOneForEachFrameAtMostAndTagsNeverShow) {
    Play({Narration("")});
    Pass(0.5);
    OviTypewriterWidget& writer = *Main().narrative->narrativeText;
    int sounds = 0, ends = 0;
    // Counts the calls while the text is typed; `complete` below counts how often the end is
    // reported.
    writer.writeOneAction = [&] { ++sounds; };
    writer.complete = [&] { ++ends; };
    writer.PlayText("Één  <color=red>b</color> 灯");
    std::vector<int> shown;
    for (; writer.playing; engine.Tick(0.2f)) shown.push_back(writer.Text().VisibleCharacters());
    // One word comes with each tick, though 0.2 s is far longer than the typing interval. Één
    // makes 3 characters, the empty word between the two spaces brings the count to 4, b to 6 and
    // 灯 to 8. Tags count for nothing.
    EXPECT_THAT(shown, testing::ElementsAre(3, 4, 6, 8));
    // The text has already ended by itself, so finishing it again must not report a second end.
    writer.CompleteCurrentText();
    // Four steps but three sounds: the empty word between the two spaces is silent.
    EXPECT_EQ(sounds, 3);
    EXPECT_EQ(ends, 1);
}

TEST_F(Stage, TapsWaitForTheReadingDelayThenFinishTheLineThenGoOn) {
    // The delay of the second line is no number. It must neither stop the line nor hold back the
    // tap that follows it.
    Play({Speech("Ann", Repeated("word ", 60)), Speech("Ann", "Two").Set("delay", "soon"), Narration("Three")});
    Pass(1.3);
    // This tap comes too early and changes nothing: the line is still being typed.
    Tap();
    const engine::Ref<OviCharacter> ann = Main().currentCharacter;
    EXPECT_TRUE(ann->playing());
    Pass(0.3);
    // The same tap 0.3 s later finishes the line, but the story stays at node 1 until one more
    // tap.
    Tap();
    EXPECT_FALSE(ann->playing());
    EXPECT_EQ(Runner::currentNode->key, "1");

    Tap();
    EXPECT_EQ(Main().currentText, "Two");
    EXPECT_EQ(engine::AlphaOf(ann->dialog->Owner()), 1) << "she stays for her second line";
    Pass(0.2);
    Tap();
    EXPECT_FALSE(Main().narrative->Owner().Active()) << "the box waits until she has left";
    // Long enough for her to leave and for the narrator's box to fade in behind her.
    Pass(0.7);
    EXPECT_FALSE(ann->Owner().Active());
    EXPECT_EQ(engine::AlphaOf(Main().narrative->Owner()), 1);
}

TEST_F(Stage, FramesFitTheirTextAndPlatesTheirName) {
    // Plays a single line and measures the first frame found, so each call works on a new stage.
    const auto height = [this](Json line) {
        Play({std::move(line)});
        Pass(0.6);
        return All<StoryFrame>().at(0)->Transform().Height();
    };
    // Two lines of 62 plus the frame's own margin: 124 + 60 = 184 for narration, 124 + 150 = 274
    // for a thought and 124 + 110 = 234 for speech.
    EXPECT_EQ(height(Narration("One<br>Two")), 2 * 62 + 60);
    EXPECT_EQ(height(Speech("Ann", "One<br>Two", true)), 2 * 62 + 150);
    EXPECT_EQ(height(Speech("Ann", "One<br>Two")), 2 * 62 + 110);

    OviCharacterDialog& frame = *Main().currentCharacter->dialog;
    // The short name gets the narrowest plate, 260, and the long one stops at the widest, 480.
    for (const auto& [name, width] : {std::pair<std::string, float>{"Al", 260}, {Repeated("<b>W", 20), 480}}) {
        frame.SetName(name);
        EXPECT_EQ(frame.nameImage()->Transform().Width(), width);
    }
    // A name is not read as markup: what looks like a tag in it stays among its letters.
    EXPECT_THAT(frame.nameText->PlainText(), testing::HasSubstr("b>W"));
}

TEST_F(Stage, NothingIsCutOffAndNoFaceIsCovered) {
    // Heights on a screen of 2160 units, scaled below to the real one. On a screen 1920 units high
    // the chin stands at 1920 * 1045 / 2160, about 929.
    constexpr float kChin = 1045, kBelowTheBar = 1840;  // over the foot of the screen
    const std::string line = Repeated("The bridge carries anyone who owes nothing. 纸桥只承载无所亏欠的人。종이 🏮", 10);
    const std::string answer = Repeated("Tell him everything 今夜は灯籠祭り 🏮 ", 3);
    // An empty price is free; 12000 is there for the width of its digits.
    const std::vector<std::string> five{"", "6", "12000", "", ""};
    // Speech, thought and narration come first, then questions with a short and a long text. The
    // last asks for pictures with four options, a number for which
    // PicturesWithoutAPlaceAreOfferedAsTextsAndEveryQuestionIsShown expects none in this size of
    // choice or the next.
    const Nodes cases[] = {{Speech("Ann", line)},
                           {Speech("Ann", line, true)},
                           {Narration(line)},
                           Choice("Well?", AskedBy("Ann"), answer, five),
                           Choice(line, AskedBy("Ann"), answer, five),
                           Choice(line, Json::Object(), answer, five),
                           Choice(line, Json::Object({{"type", "selectImage"}}), "A coin", {"", "6", "", ""})};
    // Two of the sizes, 1080 x 1920 and 720 x 1280, have the same shape and differ in pixels
    // alone.
    for (const engine::Vec2 pixels : {engine::Vec2{996, 2160}, {1080, 1920}, {720, 1280}, {1080, 2400}}) {
        engine.Resize(pixels);
        ui.ChangeScreenIsStrange();
        for (const Nodes& nodes : cases) {
            SCOPED_TRACE(fmt::format("case {} at {} x {}", &nodes - cases, pixels.x, pixels.y));
            // The stage is built after the resize, so this test covers layouts made for a size.
            // Changing the size under a standing stage is covered by
            // AWindowThatChangesItsSizeShowsTheStageAsOneThatWasOpenedSo.
            Play(nodes);
            Pass(3.2);
            // Each node behind the first is an option, so a chapter of one line must show none.
            EXPECT_EQ(All<OviBranchOptionWidget>().size(), nodes.size() - 1);
            const engine::Rect screen = engine.scene.Root().Transform().WorldRect();
            // With a character on the stage the limit is the chin, otherwise the lower edge of the
            // bar.
            const float top =
                screen.y + (screen.Top() - screen.y) / 2160 * (Main().currentCharacter ? kChin : kBelowTheBar);
            for (const OverflowView* window : All<OverflowView>()) {
                const engine::Rect place = window->Transform().WorldRect();
                EXPECT_TRUE(place.x >= screen.x && place.Right() <= screen.Right()) << window->Name();
                EXPECT_TRUE(place.y >= screen.y && place.Top() <= top) << window->Name();
                // A window that cannot be scrolled must hold its whole content. The 1 allows for
                // rounding.
                EXPECT_TRUE(window->vertical || window->content->Height() <= window->Transform().Height() + 1);
            }
            for (const engine::Label* label : Main().Owner().GetAll<engine::Label>()) {
                const engine::Vec2 text = label->Lines().Size(), room = label->Transform().Size();
                EXPECT_TRUE(text.x <= room.x + 1 && text.y <= room.y + 1) << label->Name();
                // The size alone would not show a text that was cut to fit, so the bytes that are
                // drawn are compared with those of the plain text.
                EXPECT_GE(label->Lines().VisibleBytes(), label->PlainText().size()) << label->Name();
            }
        }
    }
}

TEST_F(Stage, ALongTextIsReadPageByPageBeforeTheStoryGoesOn) {
    const Json call = Json::Parse(
        R"({"t": "cmd", "cmd": {"m": "stage", "a": "phone", "p": {"stagePhoneT": "Tel", "self": "ann", "tag": "bo"}}})");
    // 40 times 44 characters, 1760 in all: too long for one page in any of these frames, which the
    // search for an overflowing window below relies on.
    const std::string text = Repeated("The bridge carries anyone who owes nothing. ", 40);
    const Nodes cases[] = {{Speech("Ann", text)},      {Speech("Ann", text, true)},       {Narration(text)},
                           {call, Speech("bo", text)}, {call, Speech("ann", text, true)}, {call, Narration(text)}};
    // Taps leaves 2 s between taps, HastyTaps adds a second one 0.1 s after each, and AutoPlay
    // turns the pages without any.
    enum Way { Taps, HastyTaps, AutoPlay };
    for (const Nodes& nodes : cases) {
        for (const Way way : {Taps, HastyTaps, AutoPlay}) {
            SCOPED_TRACE(fmt::format("case {}, way {}", &nodes - cases, static_cast<int>(way)));
            Nodes all = nodes;
            all.push_back(Narration("Two"));
            Play(all);
            if (nodes.size() > 1) Tap();
            Pass(1.5);
            Runner::SetAutoPlayAction(way == AutoPlay, 2);
            const auto wait = [this](double seconds) {
                // Calls Breathe before each frame, 60 to the second, so wait(2) gives the runner
                // 120 turns. Rounding keeps a product just below a whole number from losing a
                // frame.
                for (int frames = std::lround(seconds * 60); frames > 0; --frames, Pass(1 / 60.)) Runner::Breathe();
            };
            wait(1);  // between two turns of auto-play
            const std::string key = Runner::currentNode->key;
            float seen = 0, whole = 1;
            // The limit of 20 pages ends the loop if the story never goes on; the check behind the
            // loop then fails.
            for (int pages = 0; pages < 20 && Runner::currentNode->key == key; ++pages) {
                const auto windows = All<OverflowView>();
                // The first star gives the element found, the second what it points to. There must
                // be a window that overflows, or there is nothing to point to.
                const OverflowView& window = **std::ranges::find_if(windows, &OverflowView::Overflows);
                const float from = window.content->AnchoredPosition().y, height = window.Transform().Height();
                const float line = window.content->Get<engine::Label>()->LineHeight();
                // A page starts at a whole line and the window holds whole lines, so no line is
                // cut in half. std::remainder measures to the nearest multiple: with lines of 62
                // an offset of 61.8 gives -0.2, not 61.8.
                EXPECT_LT(std::abs(std::remainder(from, line)) + std::abs(std::remainder(height, line)), 1);
                // A page may repeat some of the one before but must not begin below its end, or
                // lines would be skipped. This is what a second, hasty tap could break.
                EXPECT_LE(from, seen + 1);
                seen = from + height;
                whole = window.content->Height();
                if (way != AutoPlay) Tap();
                if (way == HastyTaps) Pass(0.1), Tap();
                wait(2);
            }
            EXPECT_NE(Runner::currentNode->key, key);
            // The last page must have reached the end of the text before the story went on.
            EXPECT_GE(seen, whole - 1);
        }
    }
}

TEST_F(Stage, AFingerThatHasScrolledALineLeavesTheNextOneAlone) {
    using engine::RawInput;
    const std::string text = Repeated("The bridge carries anyone who owes nothing. ", 40);
    // The next line is tried both long, where a late finger could scroll it, and short, where it
    // fits.
    for (const std::string& next : {text, std::string("Two")}) {
        Play({Narration(text), Narration(next), Narration("Three")});
        Pass(2);
        const OverflowView& window = *Main().narrative->textWindow;
        const engine::Vec2 middle = engine.pointers->ToPixels(window.Transform().WorldRect().Center());
        const auto touch = [&](RawInput::Kind kind, float up) {
            // Pixels count downwards, so a finger that moves up gets a smaller y.
            engine.pointers->Feed({kind, middle - engine::Vec2{0, up}});
            Pass(0.1);
        };
        Tap();
        Tap();
        Pass(1);
        touch(RawInput::Down, 0);
        touch(RawInput::Move, 50);
        touch(RawInput::Move, 100);
        EXPECT_GT(window.content->AnchoredPosition().y, 100);
        // The story goes on while the finger is still down.
        Runner::AutoNextAction();
        Pass(2);
        for (const auto kind : {RawInput::Move, RawInput::Up}) {
            // The same finger moves once more and is then lifted. Neither may scroll the new line,
            // which began at 0.
            touch(kind, 101);
            Pass(1);
            EXPECT_EQ(window.content->AnchoredPosition().y, 0);
        }
        // Lifting the finger is not a tap either, so the second line still stands.
        EXPECT_EQ(Runner::currentNode->key, "2");
        // Taps of a new kind must work again: the long line needs several for its pages, and 12 is
        // the limit.
        for (int taps = 0; taps < 12 && Runner::currentNode->key == "2"; ++taps, Pass(2)) Tap();
        EXPECT_EQ(Runner::currentNode->key, "3");
    }
}

TEST_F(Stage, AutoPlayGivesTheLineBehindAChoiceItsWholeTime) {
    Nodes nodes = Choice("Well?", Json::Object(), "Yes", {""});
    // The question is node 1 and its option node 2, so these lines become 3 and 4.
    nodes.insert(nodes.end(), {Narration("Three"), Narration("Four")});
    Play(nodes);
    Runner::SetAutoPlayAction(true, 5);
    const auto wait = [this](double seconds) {
        for (int frames = std::lround(seconds * 60); frames > 0; --frames, Pass(1 / 60.)) Runner::Breathe();
    };
    wait(5);
    // Runs the option's node directly, in place of a tap on it. The 5 s spent on the question must
    // not count for the line behind: after 4 s it still stands, after 8 s it has gone.
    Runner::RunActionByKey("2");
    wait(4);
    EXPECT_EQ(Runner::currentNode->key, "3");
    wait(4);
    EXPECT_EQ(Runner::currentNode->key, "4");
    // Auto-play is a static state of the runner and would otherwise stay on for later tests.
    Runner::SetAutoPlayAction(false, 5);
}

TEST_F(Stage, AShortLineInACallStandsInItsFrameAlsoWhenTheOneBeforeWasStillTurningItsPage) {
    const Json call = Json::Parse(
        R"({"t": "cmd", "cmd": {"m": "stage", "a": "phone", "p": {"stagePhoneT": "Tel", "self": "ann", "tag": "bo"}}})");
    // The long text needs several pages, so the short line arrives after pages have been turned.
    Play({call, Narration(Repeated("word ", 400)), Narration("Two")});
    // A tap about every 0.18 s comes while the page before is still moving.
    while (Runner::currentNode->key != "3") {
        Tap();
        Pass(0.15);
    }
    Pass(1);
    const auto& view = *Runner::stageMono->phone->narractiveText->Owner().GetInParents<OverflowView>();
    // The offset of the turned page must not carry over, or the short line would stand outside its
    // frame.
    EXPECT_EQ(view.content->AnchoredPosition().y, 0);
}

Json Command(const char* module, const char* action, const char* parameters = "{}") {
    return Json::Object(
        {{"t", "cmd"}, {"cmd", Json::Object({{"m", module}, {"a", action}, {"p", Json::Parse(parameters)}})}});
}
Json Phone(const char* type, const char* other) {
    // Doubled braces are plain braces to fmt. The formatted string lives until Command returns,
    // and Command has parsed it by then.
    return Command("stage", "phone",
                   fmt::format(R"({{"stagePhoneT": "{}", "self": "ann", "tag": "{}"}})", type, other).c_str());
}
const Json kChat = Phone("Sms", "bo"), kHome = Command("stage", "main");

TEST_F(Stage, APhoneAsksForItsNextLineWhicheverWayItCameUp) {
    const Json again = Command("game", "jumpKey", R"({"key": "1"})");
    // The phone command leads to its line without a tap, hence "2" with no taps. In the chat that
    // jumps back to its own beginning, each of the two taps adds a row to the first: 3. A second
    // command for the same chat goes on by itself and keeps the rows, which gives "4" and 2. Calls
    // and videos have no message rows.
    const struct {
        Nodes nodes;
        const char *key, *target;  // of the line that stands there in the end, after `taps`
        int taps = 0;
        std::size_t rows = 1;
    } cases[] = {
        {{Phone("Sms", "bo"), Speech("bo", "One"), kHome}, "2", "bo"},
        {{Phone("Twitter", "bo"), Speech("bo", "One"), kHome}, "2", "bo"},
        {{Phone("Tel", "bo"), Speech("bo", "One"), kHome}, "2", "bo", 0, 0},
        {{Phone("Video", "bo"), Speech("bo", "One"), kHome}, "2", "bo", 0, 0},
        {{Phone("Sms", "bo"), Speech("ann", "Ask me again"), again}, "2", "bo", 2, 3},
        {{Phone("Sms", "bo"), Speech("bo", "One"), Phone("Sms", "bo"), Speech("bo", "Two"), kHome}, "4", "bo", 0, 2},
        // Another phone hides what is there, so that is read first.
        {{Phone("Sms", "bo"), Speech("bo", "One"), Phone("Sms", "cy"), Speech("cy", "Two"), kHome}, "2", "bo"},
        {{Phone("Sms", "bo"), Speech("bo", "One"), Phone("Sms", "cy"), Speech("cy", "Two"), kHome}, "4", "cy", 1},
        {{Phone("Video", "bo"), Speech("bo", "One"), Phone("Sms", "bo"), Speech("bo", "Two"), kHome}, "4", "bo", 1},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(fmt::format("case {}", &each - cases));
        Play(each.nodes);
        // Long enough for a phone to come up and its line to start, and for a second line in the
        // same chat.
        Pass(4);
        for (int taps = each.taps; taps > 0; --taps, Pass(2)) Tap();
        EXPECT_EQ(Runner::currentNode->key, each.key);
        EXPECT_EQ(Runner::stageMono->phone->targetCharacterName, each.target);
        EXPECT_EQ(All<StageSmsBox>().size(), each.rows);
    }
}

Json Sign(const char* waits) {
    return Command(
        "open", "anim",
        fmt::format(R"({{"openAnimType": "icon", "openAnimNamepath": "key", "openAnimParam": "{}"}})", waits).c_str());
}

TEST_F(Stage, ASignHangsOverWhatIsUpAndBehindAPhoneThatComesLater) {
    Play({Sign("1"), kChat, Speech("ann", "One"), Sign("1"), Speech("ann", "Two"), kHome, Narration("Three")});
    const auto behind = [this] {
        Pass(2);
        // Builds the state up again from what is saved; the sign must keep its place through that.
        ZelGameUILogic::UpdateCurrentUI();  // as for who returns here
        return Runner::currentNode->key + " " + ZelGameUILogic::GetStageObject("UISign")->Parent()->name;
    };
    // The first sign was there before the phone and stays below it. The second appears during the
    // chat and hangs in the phone's "signs". With the phone gone, the sign is back in "Bottom".
    EXPECT_EQ(behind(), "3 Bottom");
    Tap();
    EXPECT_EQ(behind(), "5 signs");
    Tap();
    EXPECT_EQ(behind(), "7 Bottom");
}

TEST_F(Stage, ThePlaceIsOutOfFocusFromTheFirstOfTwoChatsToTheLast) {
    Play({Command("background", "set", R"({"n": "Red"})"), kChat, Speech("bo", "One"), Phone("Sms", "cy"),
          Speech("cy", "Two"), kHome});
    Pass(4);
    const BlurEffectMono& blur = *ZelGameSceneLogic::GetSceneMonoByName("BGMain")->blurEffect;
    // A blur that is switched off counts as 0, whatever strength it still holds.
    const auto strength = [&] { return blur.ActiveAndEnabled() ? blur._blur : 0; };
    EXPECT_EQ(strength(), 200);
    Tap();
    // Read right after the tap and once more 4 s later, so that a short gap between the two chats
    // would show as well.
    EXPECT_EQ(strength(), 200);
    Pass(4);
    EXPECT_EQ(strength(), 200);
    Tap();
    EXPECT_EQ(strength(), 0);
}

TEST_F(Stage, TheLastMessageOfAChatStaysUntilATap) {
    const Json place = Command("background", "set", R"({"n": "Red"})"),
               note = Json::Object({{"t", "cmt"}, {"cmt", Json::Object()}});
    // The nodes in `behind` follow the chat and its first message, so they begin at key 3 and a
    // jump to "5" leads to the third of them. `messages` is the number of rows before the deciding
    // tap: 2 where another message of the chat follows without one.
    const struct {
        Nodes behind;
        std::size_t messages = 1;
    } cases[] = {{{kHome}},
                 {{note, place, kHome}},
                 {{note}},  // the chapter ends
                 {{Command("game", "bookReadEnd"), Speech("bo", "Unread")}},
                 {{Command("game", "jumpKey", R"({"key": "5"})"), Speech("bo", "Unread"), kHome}},
                 {{Command("game", "jumpKey", R"({"key": "5"})"), kHome, Speech("bo", "Two"), kHome}, 2},
                 {{place, note, Speech("bo", "Two"), kHome}, 2}};
    int ends = 0;
    EventManager::AddStaticHandler({&guard, [&](int, const EventArgs&) { ++ends; }}, {EEvent::Stage_End});
    // The chat is over when the main stage is back or when the chapter has reported its end.
    const auto hasLeft = [&] { return Runner::stageMono->curStage == EStage::Main || ends > 0; };
    const auto wait = [this](double seconds) {
        for (int frames = std::lround(seconds * 60); frames > 0; --frames, Pass(1 / 60.)) Runner::Breathe();
    };
    for (const bool byItself : {false, true}) {
        for (const auto& each : cases) {
            SCOPED_TRACE(fmt::format("case {}, auto-play {}", &each - cases, byItself));
            Nodes nodes{kChat, Speech("bo", "One")};
            nodes.insert(nodes.end(), each.behind.begin(), each.behind.end());
            Play(nodes);
            // The count starts after Play, so an end from the case before does not count for this
            // one.
            ends = 0;
            Tap();
            wait(4);
            EXPECT_EQ(All<StageSmsBox>().size(), each.messages);
            // After 4 s the chat must still be up, though what follows needs no reader: commands,
            // notes or the end wait for the tap.
            EXPECT_FALSE(hasLeft());
            Runner::SetAutoPlayAction(byItself, 1);
            // With auto-play at 1 s, waiting 1.5 s must do what the tap does.
            byItself ? wait(1.5) : Tap();
            EXPECT_TRUE(hasLeft());
            Runner::SetAutoPlayAction(false, 1);
        }
    }
}

TEST_F(Stage, AConditionIsAskedOnceAndWhenItsTurnHasCome) {
    // pays() counts its own calls in `asked`, which shows how often a condition was evaluated.
    // Variables can come back as text, so they pass through toNumber before they are added or
    // compared.
    ZelGameScriptLogic::RunForBook(
        "tab = { coins = 0, asked = 0 }\n"
        "function pays() { tab.asked = toNumber(tab.asked) + 1 return toNumber(tab.coins) > 0 }",
        "common");
    const Json pays = Json::Parse(R"([{"fn": "pays", "p": []}])");
    const Json coin = Json::Parse(R"({"t": "l", "l": [{"n": "+=", "p": ["coins", 1]}]})");
    // The coin is node 3 and the first condition is on node 4. Asked before node 3 had run, it
    // would fail and the message would be missing. kHome is shared by the tests, so the condition
    // goes on a copy.
    Play({kChat, Speech("bo", "Here is a coin."), coin, Speech("bo", "You have it now.").Set("pre", pays),
          Json(kHome).Set("pre", pays)});
    Tap();
    Pass(4);
    EXPECT_EQ(All<StageSmsBox>().size(), 2);
    // Looking ahead to the next node must not ask its condition a second time.
    Runner::GetNextNode();
    Tap();
    EXPECT_EQ(Runner::currentNode->key, "5");
    // Once for the message and once for the way home.
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("asked"), "2");
}

TEST_F(Stage, AListOfLinesShowsWhoTheReaderWasInEach) {
    const auto role = [](const std::string& name) {
        return Json::Object(
            {{"t", "cmd"},
             {"cmd", Json::Object({{"m", "character"}, {"a", "role"}, {"p", Json::Object({{"n", name}})}})}});
    };
    ZelResourceManager::bookInfoObject =
        std::make_shared<BookInfoObject>(Json::Parse(R"({"characters": [{"name": "ann"}, {"name": "bo"}]})"));
    Json content = Json::Array();
    // Role changes stand at keys 1 and 3, lines at 2, 4 and 5. So ann is the reader in the first
    // line and bo in the other two.
    for (int key = 1;
         Json node : {role("ann"), Speech("ann", "I"), role("bo"), Speech("ann", "You"), Speech("bo", "I")}) {
        content.Add(node.Set("k", std::to_string(key)).Set("li", key));
        ++key;
    }
    ASSERT_TRUE(ZelDataManager::ParseJson(Json::Object({{"content", content}}).ToJson()));
    GameLogic::onlyTextRead = true;
    // The role at the start must not matter, because the role commands before each line decide it.
    for (const std::string before : {"bo", ""}) {  // as the server tells, or does not
        ZelGameCharacterLogic::protagonist = before;
        TextReadLogic::Start();
        TextReadLogic::SetFrontNode(ZelDataManager::GetJNodeByKey("5"));
        TextReadLogic::SyncTextItem(true);
        EXPECT_EQ(ZelGameCharacterLogic::protagonist, "bo");
        Pass(0.1);
        // A map sorts by height from the lowest row up, so the newest line comes first. Rows at
        // the same height would fall together and leave fewer than three entries.
        std::map<float, TextReadLogic::ETRItem> sides;  // by height
        for (const TextReadItemMono* row : All<TextReadItemMono>())
            sides[row->Transform().WorldPosition().y] = row->itemPos;
        using enum TextReadLogic::ETRItem;
        // From below: bo speaks as the reader, ann as somebody else, and ann as the reader.
        EXPECT_THAT(sides, testing::ElementsAre(testing::Pair(testing::_, Right), testing::Pair(testing::_, Left),
                                                testing::Pair(testing::_, Right)));
        // Without this the second round would find the rows of the first as well.
        TextReadLogic::m_TrMono->Owner().Destroy();
    }
    // The flag is static, so it is put back for the tests that follow.
    GameLogic::onlyTextRead = false;
}

TEST_F(Stage, AWindowThatChangesItsSizeShowsTheStageAsOneThatWasOpenedSo) {
    // The list goes from tall to wide and back, and repeats sizes, so a value left over from an
    // earlier size would show.
    const engine::Vec2 sizes[] = {{996, 2160}, {1600, 1200}, {720, 1280}, {1080, 2400}, {1600, 1200}, {996, 2160}};
    std::vector<std::pair<engine::Vec2, float>> resized, opened;  // with where the figures stand
    const auto seen = [this] {
        Pass(0.1);
        return std::pair(ui.Resolution(), Main().m_CharacterTr->AnchoredPosition().y);
    };
    Play({Narration("One")});
    for (const engine::Vec2 pixels : sizes) {
        engine.Resize(pixels);
        resized.push_back(seen());
    }
    // The same sizes again, but here each gets a stage built after the change. Both lists must
    // agree exactly.
    for (const engine::Vec2 pixels : sizes) {
        engine.Resize(pixels);
        Play({Narration("One")});
        opened.push_back(seen());
    }
    EXPECT_EQ(resized, opened);
}

TEST_F(Stage, TheDefaultOption) {
    // Options count from 1. The first without a price is taken, and "0" does not pass for that: 6,
    // 0 and none give 3. If each has a price it is the first option, and "di" overrules the
    // search.
    const struct {
        std::vector<std::string> prices;
        const char* more;
        int index;
    } cases[] = {{{"6", "0", ""}, "{}", 3}, {{"6", "seven"}, "{}", 1}, {{"", "6"}, R"({"di": 2})", 2}};
    for (const auto& each : cases) {
        Play(Choice("Well?", Json::Parse(each.more), "Yes", each.prices));
        Pass(1.5);
        EXPECT_EQ(Main().m_CurrentBranch->defaultSelectIndex, each.index);
    }
}

TEST_F(Stage, PricesAreNumbersVariablesOrPaidAlready) {
    // Key 5 is the fourth option, as the question is node 1. Its price of 9 is marked as paid
    // before Play, so the entry must also survive the reset there.
    auto& row = Runner::eventOptioneDict["5"] = std::make_shared<GameLogic::EventOption>();
    row->AddEvent("p", "9");
    Play(Choice("Well?", Json::Object(), "Yes", {"6", "seven", "abc", "9"}));
    Pass(2.4);
    EXPECT_TRUE(All<OviBranchOptionWidget>().at(0)->touchLock) << "it is still on its way";
    Pass(0.7);
    std::vector<int> prices;
    for (const OviBranchOptionWidget* option : All<OviBranchOptionWidget>()) prices.push_back(option->payDiamond);
    // A number stays as it is, "seven" is looked up as 7, an unknown name costs 0, and so does
    // what has been paid.
    EXPECT_THAT(prices, testing::ElementsAre(6, 7, 0, 0));
    // The paid option costs 0 but still shows its price image.
    EXPECT_TRUE(All<OviBranchOptionWidget>().back()->payMoneyImageForText->Owner().Active());
    EXPECT_TRUE(UI::CtrlFrameFront::showDiamond);
}

TEST_F(Stage, APaidOptionGetsItsAnswerBehindAListenerThatEndsTheEvent) {
    // A listener that throws must not keep the answer from the option that waits for it.
    EventManager::AddStaticHandler([](int, const EventArgs&) { throw std::runtime_error("a slip"); },
                                   {EEvent::CheckUserPayState});
    // 9 diamonds cover the price of 6.
    PlayerLogic::playerData->bank->UpdateCurrency(Json::Object({{"freeDiamond", 9}}));
    Play(Choice("Well?", Json::Object(), "Yes", {"6"}));
    Pass(3.2);
    OviBranchOptionWidget& option = *All<OviBranchOptionWidget>().at(0);
    option.ExecClicked();
    // Checked first, because the later check would prove nothing if the option had never waited.
    ASSERT_TRUE(option.isWaittingCallBack);
    Pass(0.1);
    EXPECT_FALSE(option.isWaittingCallBack);
}

TEST_F(Stage, ATapMeantForTheLineBeforePicksNoPicture) {
    Play(Choice("Which?", Json::Object({{"type", "selectImage"}}), "This", {"6", ""}));
    // Stops within 0.1 s of the options' arrival, so the locks are seen before they open. 40 turns
    // make 4 s at most.
    for (int i = 0; i < 40 && All<OviBranchOptionWidget>().empty(); ++i) Pass(0.1);
    const auto options = All<OviBranchOptionWidget>();
    ASSERT_EQ(options.size(), 2u);
    EXPECT_TRUE(options[0]->touchLock && options[1]->touchLock);
    // Asks whether a tap in the middle of the option would be taken, without making one.
    const auto takesTap = [&](std::size_t index) {
        engine::Pointers& pointers = *engine::Engine::Get().pointers;
        return pointers.TakesTap(pointers.ToPixels(options[index]->Transform().WorldRect().Center()));
    };
    Pass(0.5);
    EXPECT_FALSE(options[0]->touchLock || options[1]->touchLock);
    // 0.5 s after they appear both locks are open, but the option with a price still refuses a
    // tap. The free one takes it, and 0.6 s later both do.
    EXPECT_FALSE(takesTap(0)) << "its price was hardly seen";
    EXPECT_TRUE(takesTap(1));
    Pass(0.6);
    EXPECT_TRUE(takesTap(0));
}

TEST_F(Stage, PicturesWithoutAPlaceAreOfferedAsTextsAndEveryQuestionIsShown) {
    const Json pictures = Json::Object({{"type", "selectImage"}});
    for (const std::size_t count : {2, 1, 3, 5}) {
        // As many empty prices as options, so each one is free.
        Play(Choice("Which?", pictures, "This", std::vector<std::string>(count)));
        Pass(3.2);
        const auto options = All<OviBranchOptionWidget>();
        ASSERT_EQ(options.size(), count);
        // Two or three options are shown as pictures; one or five become texts, and the picture
        // view's own question is then hidden.
        EXPECT_EQ(options.front()->m_IsImage, count == 2 || count == 3);
        EXPECT_EQ(Main().imageSelect->descriptionText->Owner().Active(), options.front()->m_IsImage);
        Runner::stageMono->ExitSelectMono();
        // The old options need this time to leave; the next round counts what is in the scene.
        Pass(0.6);
        EXPECT_THAT(All<OviBranchOptionWidget>(), testing::IsEmpty());
    }
}

TEST_F(Stage, AFrameColourIsRestoredAndAnUnknownOneChangesNoPicture) {
    ZelGameUILogic::ParseServerToUI("uistage", Json::Object({{"uicolor", "teal"}}));
    std::string saved;
    // A value that is no colour is not saved at all.
    EXPECT_FALSE(ZelGameUILogic::m_data().TryParse("uistage", saved));
    Play({Narration("One")});
    const engine::SpriteRef own = Main().narrative->Get<engine::Image>()->GetSprite();
    ZelGameUILogic::UpdateCurrentUI();
    // The frame keeps a usable colour instead of the unknown one, and the picture checked below
    // stays the stage's own.
    EXPECT_EQ(ZelGameUILogic::currentUIFrameData->color, engine::Color::Hex(0xA093F6));
    EXPECT_EQ(Main().narrative->Get<engine::Image>()->GetSprite(), own);

    UIFrameData style;
    style.SetHexColor("F00");
    // The short form doubles each digit: F00 becomes FF0000.
    EXPECT_EQ(style.color, engine::Color::Hex(0xFF0000));
}

TEST_F(Stage, OutfitCandidatesBringTheirPriceAndTheirWholeLook) {
    SelectModelCmdData data;
    ZelGameCommandLogic::GetDataListJson(Json::Parse(R"({"n": "Ann", "style": "ball", "dressSelectPart": "Clothes",
        "dressSelectValue": [{"n": "coat", "cost": 0}, {"n": "gown", "cost": "diamondCH", "h": "tied"}]})"),
                                         data);
    // The line below takes the second entry, so a shorter list must end the test here.
    ASSERT_EQ(data.list.size(), 2u);
    const SelectModelData& gown = *data.list[1];
    // A cost may be a number or the name of a variable, here diamondCH with 30.
    EXPECT_EQ(std::tuple(data.list[0]->cost, gown.cost, gown.effect), std::tuple(0, 30, 1));
    EXPECT_EQ(std::tuple(gown.character->clothes, gown.character->hair), std::tuple("gown", "tied"));

    // The same object is filled again: without a style the two earlier entries must go, and the
    // log names what is lacking.
    ZelGameCommandLogic::GetDataListJson(Json::Parse(R"({"n": "Ann"})"), data);
    EXPECT_THAT(data.list, testing::IsEmpty());
    EXPECT_THAT(log, testing::Contains(testing::HasSubstr("lacks its \"style\"")));
}

// --- Around the stage

TEST_F(Stage, TheBarLeavesAndComesBackButAutoPlayKeepsItsSwitch) {
    auto& bar = Opened<UIFrameFront>(UI::EUIPanel::UIFrameFront);
    const engine::Vec3 place = bar.toggle_autoPlay->Transform().WorldPosition();
    // The bar changes about every 5 s: with the 0.3 s from Opened it is gone at 5.5 s and back at
    // 10.5 s.
    Pass(5.2);
    EXPECT_FALSE(bar.btn_home->Owner().Active());
    Pass(5);
    EXPECT_TRUE(bar.btn_home->Owner().Active());

    bar.toggle_autoPlay->SetOn(true);
    EXPECT_EQ(std::pair(Runner::isAutoPlay, Runner::autoPlaySpeed), std::pair(true, 5.f));
    // With auto-play on the bar leaves again, but the switch stays, since it is the way to turn
    // auto-play off.
    Pass(12);
    EXPECT_FALSE(bar.btn_home->Owner().Active());
    EXPECT_TRUE(bar.toggle_autoPlay->Owner().Active());
    bar.toggle_autoPlay->SetOn(false);
    Pass(0.5);
    // Once it is off, the switch returns to the place it had at first.
    EXPECT_NEAR(bar.toggle_autoPlay->Transform().WorldPosition().y, place.y, 1);

    EventManager::SendEvent(EEvent::CTRL_Show_FrameFront_Top, {true, true});
    // Longer than the 5 s after which the bar left before, yet the title stays.
    Pass(7);
    EXPECT_TRUE(bar.txt_title->Owner().Active());
    EXPECT_FALSE(bar.btn_set->Owner().Active() || bar.toggle_autoPlay->Owner().Active());
    EXPECT_NEAR(bar.txt_title->Transform().WorldPosition().x, bar.Transform().WorldPosition().x, 1);

    // More than 32 bits can hold, so the count must be kept in a wider type: 5000000000 - 6 =
    // 4999999994.
    bar.ShowDiamondCount(5'000'000'000);
    EventManager::SendEvent(EEvent::ConsumeDiamond, {6, 0, std::string()});
    EXPECT_EQ(bar.txt_diamond->Text(), "4999999994");
}

TEST_F(Stage, TheHintOfTheFontsWaitsForTheBadgeOfFreeChoicesAndComesOnce) {
    GameLogic::currentBookId = "one with free choices";
    auto& bar = Opened<UIFrameFront>(UI::EUIPanel::UIFrameFront);
    EXPECT_TRUE(bar.setTipsObj->Active());
    EventManager::SendEvent(EEvent::Stage_Chapters_ShowFreeActivity, {true});
    // Looks once a second for 11 s. The hint's own time does not run out meanwhile: it shows as
    // soon as the badge is gone, and 10 s later it has left for good while the button stays.
    for (int second = 0; second < 11; ++second, Pass(1)) EXPECT_FALSE(bar.setTipsObj->Active());
    EventManager::SendEvent(EEvent::Stage_Chapters_ShowFreeActivity, {false});
    EXPECT_TRUE(bar.setTipsObj->Active());
    Pass(10);
    EXPECT_TRUE(bar.btn_set->Owner().Active() && !bar.setTipsObj->Active());
}

TEST_F(Stage, TheHintComesAtALineThatBeganBeforeItsPanelAndLeavesWithIt) {
    for (const Json& first : {Narration("One"), Sign("0")}) {
        Play({first, Narration("Two")});
        // The panel opens after the node has begun, so it cannot have heard of that beginning
        // through an event.
        auto& hint = Opened<UIClick>(UI::EUIPanel::UIClick);
        Pass(hint.tips_interval + 0.1);
        EXPECT_TRUE(hint.effect_tips->Active());
        Tap();
        EXPECT_FALSE(hint.effect_tips->Active());
        // The panel is removed, so the next round opens a new one that again comes after its line.
        ui.RemovePanel(UI::EUIPanel::UIClick);
    }
}

TEST_F(Stage, AFontIsOnlyTriedUntilTheReaderKeepsIt) {
    Play({Narration("One")});
    const engine::Label& line = Main().narrative->narrativeText->Text();
    // Opens the settings over a paused story, switches on the given fonts in order, closes the
    // panel and returns the questions that ask whether to keep the font. Closing must also let the
    // story go on.
    const auto choose = [&](std::initializer_list<std::size_t> fonts) {
        Runner::PauseEv();
        auto& settings = Opened<UISetInGame>(UI::EUIPanel::UISetInGame);
        settings.fontToggle->SetOn(true);
        for (const std::size_t font : fonts) settings.fontToggleParent->GetAll<engine::Toggle>().at(font)->SetOn(true);
        settings.OnClickClose();
        Pass(0.3);
        EXPECT_TRUE(Runner::isPlaying());
        return All<UIChangeFont>();
    };
    // The last font tried is the one in use, so there is nothing to ask.
    EXPECT_THAT(choose({2, 0}), testing::IsEmpty());
    // Cancelling brings back the font from before; at(0) throws if no question came up.
    choose({2}).at(0)->OnClickCancel();
    EXPECT_EQ(line.Format().style.family, "Linux Libertine");
    choose({2}).at(0)->OnClickOK();
    EXPECT_EQ(line.Format().style.family, "Inter");

    Play(Choice("Which?", Json::Object({{"type", "selectImage"}}), "This", {"", ""}));
    Pass(2);
    // The choice of pictures has a label of its own, which must follow the new font while it is on
    // screen.
    choose({0}).at(0)->OnClickOK();
    EXPECT_EQ(Main().imageSelect->descriptionText->Format().style.family, "Linux Libertine");
}

TEST_F(Stage, AMutedVolumeComesBackLow) {
    auto& settings = Opened<UISetInGame>(UI::EUIPanel::UISetInGame);
    settings.OnClickMusic();
    EXPECT_EQ(std::pair(AudioManager::MusicValume, settings.go_music->Active()), std::pair(0.f, true));
    settings.OnClickMusic();
    // The volume returns at 0.1, not at the value it had before it was muted.
    EXPECT_EQ(std::pair(AudioManager::MusicValume, settings.go_music->Active()), std::pair(0.1f, false));
}

TEST_F(Stage, HistoryOpensAtItsNewestLineAndMakesOnlyTheRowsInView) {
    Nodes lines;
    for (int i = 1; i <= 200; ++i) lines.push_back(Narration("Line " + std::to_string(i)));
    Play(lines);
    for (const int last : {150, 200}) {
        // Begins behind the node that Play or the round before has run: 2 to 150, then 151 to 200.
        for (int key = std::stoi(Runner::currentNode->key) + 1; key <= last; ++key)
            Runner::RunActionByKey(std::to_string(key));
        Opened<UIHistoryBack>(UI::EUIPanel::UIHistoryBack);
        std::vector<std::string> shown;
        for (const auto* row : All<ItemHistoryBackNarrative>()) shown.push_back(row->txt_dialog->Text());
        // The current line is not part of the history yet, so the newest one there is last - 1.
        EXPECT_THAT(shown, testing::Contains("Line " + std::to_string(last - 1)));
        // Far fewer rows than the 149 or 199 lines behind them: rows are made for what is in view.
        EXPECT_LT(shown.size(), 30u);
        ui.ClosePanel(UI::EUIPanel::UIHistoryBack);
        Pass(0.3);
    }
}

TEST_F(Stage, TheMultipleSpeedsUpAllButTheWaits) {
    OviAnimationSettings& times = OviAnimationSettings::instance();
    // The multiple takes effect with Init and not before: 0.05 stays until then and becomes 0.05 /
    // 2 = 0.025.
    times.SetMultiple(2);
    EXPECT_FLOAT_EQ(times.ctypewriterCharInterval(), 0.05f);
    times.Init();
    EXPECT_FLOAT_EQ(times.ctypewriterCharInterval(), 0.025f);
    EXPECT_EQ(std::pair(times.canimationCharactorHideSpeed(), times.textShowWaitDelay), std::pair(2.f, 1.f));
    // The settings are one shared object. Destroying it gives the next user a new one with a
    // multiple of 1.
    OviAnimationSettings::Destroy();
    EXPECT_EQ(OviAnimationSettings::instance().multiple, 1);
}

}  // namespace
