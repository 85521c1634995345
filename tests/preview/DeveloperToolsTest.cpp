/*
 * Works the developers' tools as their user would and compares what they show: the chapter
 * debugger, the art preview, the ping, the script consoles and the trial classes that scripts can
 * take over. Typically a test opens a view, sets a value or clicks, lets frames pass and then
 * reads texts, sizes or log lines, because views catch up only in a frame. The tools share static
 * state, such as the current node, the network flag and the redirected methods, which the fixture
 * resets after each test.
 */
#include "app/Config.h"
#include "hotfix/ScriptManager.h"
#include "net/NetManager.h"
#include "preview/art/PreviewNodes.h"
#include "preview/dev/DevLayout.h"
#include "preview/dev/GMToolLogic.h"
#include "preview/dev/PingManager.h"
#include "preview/dev/UIDebuger.h"
#include "preview/trials/HotFixTest.h"
#include "preview/trials/HotFixTest2.h"
#include "preview/trials/ScriptConsoles.h"
#include "script/Script.h"
#include "script/host/MethodRedirect.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ZelGameJLogic.h"
#include "ui/PanelFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;

class DeveloperTools : public UI::PanelTest {
protected:
    DeveloperTools() {
        core::Log::onLine.Add(&guard, [this](core::LogKind, const std::string& line) { lines.push_back(line); });
    }
    // All of this is static and outlives the test. A node left here would belong to an earlier
    // chapter, and redirected methods would go on calling the script.
    ~DeveloperTools() override {
        Config::printLog = core::Log::printLines = false;
        NetManager::isReachable = true;
        ZelGameJLogic::currentNode = nullptr;
        Quelba::MethodRedirect::Clear();
    }
    void Listen() {
        Config::printLog = core::Log::printLines = true;
        lines.clear();
    }
    static void OpenChapter(int nodes) {
        std::string content;
        for (int i = 0; i < nodes; ++i)
            content +=
                fmt::format(R"({}{{"k":"{}","li":{},"t":"cmt","cmt":{{"m":"note {}"}}}})", i ? "," : "", i, i * 3, i);
        ASSERT_TRUE(ZelDataManager::ParseJson(R"({"info":{"start":"0"},"download":[],"content":[)" + content + "]}"));
    }
    std::vector<std::string> lines;
};

TEST_F(DeveloperTools, TheDebuggerFollowsALongChapterWithAFewRows) {
    OpenChapter(3000);
    ZelGameJLogic::currentNode = ZelDataManager::GetJNodeByLine(6000);
    GMToolLogic::Instance->OpenDebugerView();
    // The second call must find the open view and not add another.
    GMToolLogic::Instance->OpenDebugerView();
    ASSERT_EQ(engine.scene.Root().GetAll<UIDebuger>().size(), 1u);
    UIDebuger& view = *GMToolLogic::Instance->view;
    // The marked row is the one whose background has almost no blue. A frame passes first, in
    // which the view follows currentNode.
    const auto marked = [&] {
        Pass(0.05);
        std::vector<std::string> texts;
        for (const ItemLine* row : view.Owner().GetAll<ItemLine>())
            if (row->background->GetColor().b < 0.1f) texts.push_back(row->txt_line->Text());
        return texts;
    };
    EXPECT_THAT(marked(), ElementsAre("# note 2000"));
    // One step on, a few back, a jump to near the start and one to the last node. The few rows are
    // used again each time, so a row left over would show as a second mark or a wrong text.
    for (const int index : {2001, 1996, 12, 2999}) {
        ZelGameJLogic::currentNode = ZelDataManager::GetJNodeByLine(index * 3);
        EXPECT_THAT(marked(), ElementsAre(fmt::format("# note {}", index)));
    }
    EXPECT_LT(view.items.size(), 20u);

    OpenChapter(2);
    ZelGameJLogic::currentNode = ZelDataManager::GetJNodeByLine(3);
    EXPECT_THAT(marked(), ElementsAre("# note 1"));
    EXPECT_EQ(view.Owner().GetAll<ItemLine>().size(), 2u);
    view.slider_resizeWidth->SetValue(0.1f);
    EXPECT_FLOAT_EQ(view.content->Width(), 0.3f * view.uiwidth);
}

TEST_F(DeveloperTools, TheWayBackLeadsToTheLineAbove) {
    ASSERT_TRUE(ZelDataManager::ParseJson(R"({"info":{"start":"1"},"download":[],"content":[
        {"k":"1","li":1,"t":"n","ne":"2","n":{"m":"One."}},
        {"k":"2","li":2,"t":"cmt","ne":"3","cmt":{"m":"No place to be."}},
        {"k":"3","li":3,"t":"n","ne":"end","n":{"m":"Two."}}]})"));
    GMToolLogic::Instance->OpenDebugerView();
    ZelGameJLogic::RunActionByLine(3);
    Pass(0.05);
    GMToolLogic::Instance->view->btn_front->Click();
    EXPECT_EQ(ZelGameJLogic::currentNode->line, 1);
}

TEST_F(DeveloperTools, TheArtPreviewShowsAllOfAPlaceInAWideWindowAndMovesIt) {
    engine.Resize({1600, 900});
    ui.ChangeCanvasMatch(true);
    Layout("Place", R"(<SceneNode><Image name="m_Image"/></SceneNode>)");
    SceneNode& place = *engine.assets->GetLayout("Place")->Make(&ui.UI2DRoot()->Owner()).Get<SceneNode>();
    Pass(0.05);
    place.Show(
        engine::Sprite::Whole(std::make_shared<engine::Texture>(16, 18, std::vector<std::uint8_t>(16 * 18 * 4))));
    const engine::RectTransform& picture = place.m_Image->Transform();
    // Both sides of the 16 by 18 picture grow by 120, which keeps its shape. From 0 to 1 MoveBg
    // shifts it by 1536 in all, with 0.5 in the middle.
    EXPECT_THAT((std::vector{picture.Width(), picture.Height()}), ElementsAre(1920, 2160));
    for (const auto& [pos, x] : {std::pair{0.f, -768.f}, {0.5f, 0.f}, {1.f, 768.f}}) {
        place.MoveBg(pos);
        EXPECT_NEAR(picture.LocalPosition().x, x, 0.1f);
    }
}

TEST_F(DeveloperTools, ThePingIsLostWithTheNetworkAndBackWithIt) {
    // The limits from both sides: 29 is Fast, 30 and 130 are Normal, 131 is Slow. A time of 0 does
    // not count as fast.
    for (const auto& [time, state] : {std::pair{0, PingState::Normal},
                                      {29, PingState::Fast},
                                      {30, PingState::Normal},
                                      {130, PingState::Normal},
                                      {131, PingState::Slow}})
        EXPECT_EQ(PingManager::StateOf(static_cast<float>(time)), state) << time;

    PingManager& ping = *PingManager::Instance();
    ping.IP = "127.0.0.1";
    // Each step passes a frame and then lets the ping breathe. A loss must show after a single
    // one, while the way back is given 70, a little over a second.
    const auto breathe = [&](int frames) {
        while (frames-- > 0) Pass(1 / 60.), ping.Breathe();
    };
    breathe(3);
    EXPECT_GT(ping.pingValue, 0);
    NetManager::isReachable = false;
    breathe(1);
    EXPECT_TRUE(ping.isNetError() && ping.pingValue == -1);
    NetManager::isReachable = true;
    breathe(70);
    EXPECT_TRUE(!ping.isNetError() && ping.pingValue > 0);
}

TEST_F(DeveloperTools, AConsoleShowsWhatAScriptPrintsReturnsOrFailsWith) {
    Example1& console = *MakeDevLayout("Example1")->Get<Example1>();
    const auto run = [&](const char* text) {
        console.Input->SetValue(text);
        console.Run();
        return console.Output->Text();
    };
    // Leaves output behind that the next run has to clear. There, null brings no line of its own.
    run("print(1, 2, 3, 4, 5)");
    EXPECT_EQ(run("print('a', null, 2) return 7"),
              "ScriptValue Call Value: a\nScriptValue Call Value: 2\n=====================\nReturnValue : 7");
    EXPECT_THAT(run("var = "), testing::Not(HasSubstr("ReturnValue")));
    for (engine::Button* sample : console.Grid->GetAll<engine::Button>()) {
        sample->Click();
        // A copy, because run writes into the very field that the text comes from.
        EXPECT_THAT(run(std::string(console.Input->Value()).c_str()), HasSubstr("ReturnValue")) << sample->Name();
    }

    Example2& pad = *MakeDevLayout("Example2")->Get<Example2>();
    pad.Run();
    EXPECT_THAT(pad.Output->Text(), testing::StartsWith("ScriptValue Call Value: hello world\nReturnValue : "));
    pad.Input->SetValue("return 1");
    // What was typed outlives the pad, and the next Example2 starts with it. pad must not be used
    // after this.
    pad.Owner().Destroy();
    EXPECT_EQ(MakeDevLayout("Example2")->Get<Example2>()->text, "return 1");
}

TEST_F(DeveloperTools, ADownloadedLayoutPlacesNoConsole) {
    const std::string own = engine.assets->ReadShipped("layouts/Example1.xml").value();
    const std::string trap = "<Block><Object with='Example2'/></Block>";
    // Four ways to bring in a console: the app's own layout under another name, with, an
    // attribute, and a template. New layouts count only after Reload, and the log is emptied so
    // that the line found belongs to this one.
    for (const std::string& download :
         {own, std::string("<Object with='Button Example1'/>"), std::string("<Object Example2.name='Input'/>"),
          std::string("<Use template='trap'/>")}) {
        layouts = {{"layouts/Downloaded.xml", download}, {"layouts/blocks/trap.xml", trap}};
        engine.assets->Reload();
        log.clear();
        EXPECT_TRUE(MakeDevLayout("Downloaded")->GetAll<engine::ScriptConsole>().empty()) << download;
        EXPECT_THAT(log, testing::Contains(HasSubstr("only a layout that came with the app can place it")));
    }
    // The app's own stands in for what would be dead without its console.
    layouts = {{"layouts/blocks/field-lines.xml", trap}};
    engine.assets->Reload();
    EXPECT_TRUE(MakeDevLayout("Example1")->GetAll<Example2>().empty());
    // Even a download with the same text is not used for this: the app's own layout is, and so the
    // console is there.
    layouts = {{"layouts/Example1.xml", own}};
    engine.assets->Reload();
    EXPECT_TRUE(MakeDevLayout("Example1")->Get<Example1>());
}

TEST_F(DeveloperTools, ScriptsTakeOverTheTrials) {
    Quelba::ScriptManager::instance->Init();
    Listen();
    // Called once before the script and once after it, yet the log has a single line, as the
    // redefined method runs in place of this one. Of HotFixTestMono only Awake is taken over; its
    // constructor and Start still write theirs, Start not before a frame has passed.
    HotFixTest::Test5();
    Quelba::ScriptManager::script->LoadString(R"(
        HotFixTest = { Test5() {} }
        HotFixTestMono = { Awake() { HotFixTestMono.com.ff = "taken" } })");
    HotFixTest::Test5();
    EXPECT_EQ(engine::SceneObject::Create("trial").Add<HotFixTestMono>().ff, "taken");
    Pass(0.02);
    EXPECT_THAT(lines, testing::IsSupersetOf({"HotFixTestMono ctor", "HotFixTestMono Start"}));
    EXPECT_EQ(std::ranges::count(lines, "HotFixTest Test5"), 1);
    EXPECT_EQ(std::ranges::count(lines, "HotFixTestMono awake"), 0);

    Listen();
    HotFixTest2::Test();
    std::erase_if(lines, [](const std::string& line) { return !line.starts_with("Demo") && !line.starts_with("Foo"); });
    EXPECT_THAT(lines, ElementsAre("Demo", "Demo", "Demo: 10", "Foo: 10", "DemoStatic", "FooStatic"));
}

TEST_F(DeveloperTools, ScriptsMakeWhatOnlyTheyUse) {
    Quelba::ScriptManager::instance->Init();
    // Scripts reach these types by name, and results are compared as text. The interval starts at
    // 0, so a quarter of the way to 8 is 2.
    const std::pair<const char*, const char*> cases[] = {
        {"var pool = importType('TaskList')(); pool.Put(importType('IStateTask')()); return pool.count", "1"},
        {"var tasks = importType('TaskManager'); tasks.Run('a', () => {}, true); return tasks.taskDict['a'].state",
         "2"},
        {"var way = importType('FloatInterval')(); way.destination = 8; return way.Lerp(0.25)", "2"},
        {"var pad = importType('Example2'); pad.output = ''; pad.Print('a', 'b'); return pad.output", "a\nb\n"},
    };
    for (const auto& [text, result] : cases)
        EXPECT_EQ(Quelba::ScriptManager::script->LoadString(text).ToUtf8(), result) << text;
}
