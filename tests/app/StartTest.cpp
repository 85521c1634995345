/*
 * Runs the app from its start, mostly by ticking the engine by hand, and checks what the reader
 * meets: launches, the back key, lost connections, sound, device ids and server settings. The App
 * helper owns the engine and the services, and its methods feed keys, let time pass and read the
 * open message box through the UI manager. Much of the app's state is static and outlives an App,
 * so several tests put values back or set them before use. Tests about remembered values start a
 * second App on the same folder, so that what they see must have come from the disk.
 */
#include <SDL.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "app/EventManager.h"
#include "app/SystemLogic.h"
#include "app/audio/AudioManager.h"
#include "app/start/MainLogic.h"
#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "engine/platform/Window.h"
#include "engine/ui/Canvas.h"
#include "hotfix/ScriptManager.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "screens/library/home/UIMain.h"
#include "story/player/GameLogic.h"
#include "ui/popups/UIMessageBox.h"
#include "ui/popups/UINotice.h"

namespace {

using testing::HasSubstr;

// The whole app without a display, and without a server.
struct App {
    // The body runs once the engine and the services exist, and the start screen needs both. The
    // default screen is a tall one, 2340 / 1080 = 2.17, which the device tests count on.
    explicit App(const std::string& data = {}, engine::Vec2 screen = {1080, 2340})
        : engine({.dataFolder = data, .assetFolder = BINARY_DIR "/assets", .screen = screen}) {
        std::ranges::fill(Config::ports, 1);  // nobody answers there
        StartAppMono::Start(engine.scene.Root());
    }
    // The flag is static, so a test that ends inside a story would otherwise leave the next one
    // there.
    ~App() { GameLogic::inGame = false; }

    // Time here is simulated: Pass(1.2) is 24 frames of 0.05 s and returns as soon as they are
    // computed. The 0.001 keeps a rounding error in the sum from adding one frame more.
    void Pass(double seconds) {
        for (double passed = 0; passed < seconds - 0.001; passed += 0.05) engine.Tick(0.05f);
    }
    // The key is handled in the frame that follows, so two calls in a row are two presses 0.05 s
    // apart.
    void Back() {
        engine.pointers->Feed({.kind = engine::RawInput::Key, .key = engine::Keys::Back});
        engine.Tick(0.05f);
    }
    // The title of the box that is open, or loads.
    std::string Box() const {
        const UI::UIManager& ui = *UI::UIManager::instance;
        // The controller is asked for its title once the panel is known to be open; an empty text
        // stands for no box.
        return ui.IsOpen(UI::EUIPanel::UIMessageBox) ? ui.GetController<UI::CtrlMessageBox>()->infomation.title : "";
    }
    // Hides the panel without calling okAction, so what the box offers does not happen.
    void CloseBox() { UI::UIManager::instance->HidePanel("UIMessageBox"); }

    // Declared before the services, so it is built before them and destroyed after them.
    engine::Engine engine;
    Services services;
};

// Both rounds use one folder, so the second launch can be counted as 2 only if the first was saved
// there.
TEST(Start, CountsLaunchesAndTakesTheLastServer) {
    TemporaryFolder folder;
    for (const int launch : {1, 2}) {
        App app(folder.path);
        EXPECT_EQ(MainLogic::appLaunchCount, launch);
        EXPECT_EQ(Config::connectServerIndex, 7);
        EXPECT_EQ(MainLogic::downServerPath, Config::serverInfoList.begin()[7].second.abServerPath + "android");
        EXPECT_EQ(MainLogic::downServerUIVersionPath(), MainLogic::downServerPath + "/UI_10013");
        // Index 8 is not kept: UpdateConfig chooses 7 again, as the start did.
        Config::connectServerIndex = 8;
        Config::UpdateConfig();
        EXPECT_EQ(Config::connectServerIndex, 7);
    }
}

TEST(Start, TheBackKeyLeavesOnlyWhenPressedTwice) {
    App app;
    // That nobody answers is told by another thread, and must not come in between.
    for (int i = 0; i < 20'000 && app.Box().empty(); ++i) {
        // The answer comes in real time, which simulated frames do not bring nearer, so the loop
        // really sleeps. It gives up after 20,000 rounds, at least 20 s.
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        app.Pass(0.05);
    }
    // Presses 1.2 s apart are two single ones, so nothing is asked to quit.
    app.Back();
    app.Pass(1.2);
    app.Back();
    app.Pass(1.2);
    EXPECT_FALSE(app.engine.QuitAsked());

    // While the app still loads, nothing can be lost.
    LoginLogic::instance->isResourcesReady = true;
    // The box about the connection must go first, or Box() would go on giving its title.
    app.CloseBox();
    // Once the resources are ready, the first press gives a notice, and the second asks in a box
    // instead of quitting.
    app.Back();
    EXPECT_EQ(UI::UIManager::instance->GetController<UI::CtrlNotice>("UINotice")->content, "Notice_BackAgain");
    app.Back();
    EXPECT_EQ(app.Box(), "Close Vorelle?");
    EXPECT_FALSE(app.engine.QuitAsked());

    app.CloseBox();
    GameLogic::inGame = true;
    app.Back();
    app.Back();
    EXPECT_EQ(app.Box(), "Leave this story?");
    int left = 0;
    // Removes the app's own listeners, so that the answer to the box is counted here and does not
    // really lead home.
    EventManager::ClearStaticHandler(EEvent::CTRL_ReturnHome);
    EventManager::AddStaticHandler([&left](int, const EventArgs&) { ++left; }, {EEvent::CTRL_ReturnHome});
    UI::UIManager::instance->GetController<UI::CtrlMessageBox>("UIMessageBox")->okAction();
    EXPECT_EQ(left, 1);

    // Back to the state of loading, where a double press quits without a question.
    GameLogic::inGame = false;
    LoginLogic::instance->isResourcesReady = false;
    app.Back();
    app.Back();
    EXPECT_TRUE(app.engine.QuitAsked());
}

TEST(Start, AStoryStandsWhileItsReaderIsInAnotherWindow) {
    App app;
    // The second round shows that coming back lifts the pause again.
    for (const bool left : {true, false}) {
        app.engine.Pause(left);
        EXPECT_EQ(GameLogic::Stands(), left);
    }
}

TEST(Start, OnAWideScreenThePanelsStandInAColumnAndTheStageTakesAll) {
    App app({}, {1600, 900});
    app.engine.scene.Root().Add<engine::CanvasScaler>();
    UI::UIManager& ui = *UI::UIManager::instance;
    // The stage keeps the shape of the screen, 3840 / 2160 = 1600 / 900, while the panels get an
    // upright column of 996 by 1770. The last false checks that the column returns after a stage.
    for (const bool stage : {false, true, false}) {
        ui.ChangeCanvasMatch(stage);
        EXPECT_NEAR(ui.Resolution().x, stage ? 3840 : 996, 0.01);
        EXPECT_NEAR(ui.Resolution().y, stage ? 2160 : 1770, 0.01);
    }
}

TEST(Start, TheBackKeyLeavesABoxThatWaitsForItsAnswer) {
    App app;
    LoginLogic::instance->isResourcesReady = true;
    UI::UIManager::instance->OpenPanel_MessageBox("Tips", "", {}, {}, 0);
    app.Pass(0.05);
    EXPECT_EQ(app.Box(), "That did not work");  // although the server gave no text
    // This box must take the place of the one that is already open.
    LoginLogic::instance->ForceCloseaAndTryConnect();
    app.Pass(0.05);
    EXPECT_EQ(app.Box(), "You were signed out");
    app.Back();
    app.Back();
    // The failed connection is reported by another thread and may come at any moment, so its title
    // is accepted too. An empty title would mean that the back key had closed the box.
    EXPECT_THAT(app.Box(), testing::AnyOf("You were signed out", "Vorelle cannot be reached"));
}

TEST(Start, WithoutANetworkTheReaderIsToldUnlessTheServerIsOnThisDevice) {
    for (const bool isLocal : {false, true}) {
        App app;
        // Static, so that the lambda below can read it without a capture. It keeps its value
        // between the rounds and has to be reset, or the second round would begin connected.
        static bool connected;
        connected = false;
        // Stands in for the question about the device's own address; an empty text means that
        // there is no network.
        StartAppMono::instance->network = [] { return std::string(connected ? "192.0.2.7" : ""); };
        // Set after the start of the app, to an address that is not this device's. In the other
        // round the address stays as the start chose it, and no box may appear.
        if (!isLocal) Config::choiceServerAddress = "192.0.2.1:1";
        app.Pass(0.2);
        EXPECT_EQ(app.Box() == "You are offline", !isLocal);
        connected = true;
        // A little over a second, so that the app has time to notice the network.
        app.Pass(1.1);
        EXPECT_TRUE(NetManager::isReachable);
    }
}

// Runs as a routine inside the app while Window::Loop drives the frames, and plays the part of the
// window system. The sound is held by reference and must outlive the routine. A loss of focus
// silences it, a second loss changes nothing, and the first return lets it play. After the
// deliberate pause, another return must not start it.
engine::Routine LeaveAndComeBack(const AudioChannel& sound) {
    const struct {
        SDL_WindowEventID event;
        bool plays;
    } steps[] = {{SDL_WINDOWEVENT_FOCUS_LOST, false},
                 {SDL_WINDOWEVENT_FOCUS_LOST, false},
                 {SDL_WINDOWEVENT_FOCUS_GAINED, true},
                 {SDL_WINDOWEVENT_FOCUS_GAINED, false}};
    co_await engine::NextFrame{};
    co_await engine::NextFrame{};  // what the window says of its opening is over
    for (const auto& [event, plays] : steps) {
        SDL_Event told{};
        told.type = SDL_WINDOWEVENT;
        told.window.event = event;
        // SDL copies the event into its queue, so a local variable will do.
        SDL_PushEvent(&told);
        // Gives the loop a frame in which to take the event before the sound is checked.
        co_await engine::NextFrame{};
        EXPECT_EQ(sound.Playing(), plays) << event;
        if (plays) AudioManager::PauseBackGroundMusic();  // on purpose: the next return must leave it so
    }
    // Ends Window::Loop, which the test is waiting in.
    engine::Engine::Get().Quit();
}

TEST(Start, TheSoundPausesWhileTheWindowIsLeftAndResumesOnce) {
    // Has to come before the window is made. The override priority also beats a driver named in
    // the environment.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    App app;
    engine::Window window(app.engine, {.width = 100, .height = 200});
    const std::string piece = core::Files::Read(SOURCE_DIR "/tests/drive/quiet_water.ogg").value();
    AudioManager::PlayMusicVal(engine::SoundClip::Decode(piece, "piece"), 2);
    // Set to false first, so that the true at the end must come from this run.
    NetManager::retryWithoutTip = false;
    // Started before Loop, whose frames then carry it on.
    StartAppMono::instance->Run(LeaveAndComeBack(*engine::SceneObject::Find("AudioMusic")->Get<AudioChannel>()));
    window.Loop();
    EXPECT_TRUE(NetManager::retryWithoutTip);  // there is no connection
}

TEST(Start, EventOfAStartedServiceIsCounted) {
    App app;
    EventManager::SendEvent(EEvent::CTRL_LogicInit, {""});
    // Neither an empty text nor an empty value names a service, so of these three events one is
    // counted.
    EventManager::SendEvent(EEvent::CTRL_LogicInit, {core::Any()});
    EventManager::SendEvent(EEvent::CTRL_LogicInit, {"books"});
    EXPECT_EQ(MainLogic::instance->initCompletedCount, 1);
    // SendOrFail passes the handler's failure on, which shows that a number or a missing argument
    // is refused and not counted.
    EXPECT_THROW(EventManager::SendOrFail(EEvent::CTRL_LogicInit, {5}), std::exception);
    EXPECT_THROW(EventManager::SendOrFail(EEvent::CTRL_LogicInit), std::exception);
}

TEST(Start, ScriptsReachBothTablesOfTheBus) {
    App app;
    std::string heard;
    // Makes a handler that writes its name and the first argument, so the text shows who heard
    // what, and in which order.
    const auto note = [&heard](const char* name) {
        return GlobalEventHandler([&heard, name](int, const EventArgs& args) { heard += name + args.at(0).ToText(); });
    };
    EventManager::instance->AddHandler(note("own"), {EEvent::Refresh_Activity});
    EventManager::AddStaticHandler(note("all"), {EEvent::Refresh_Activity});
    // The first event reaches both tables, own before all. ClearAllHandler empties the bus's own
    // table, so 2 is heard by all alone, and after ClearStaticHandler nobody hears 3. Scripts may
    // give the event as a number: 1450 is Refresh_Activity.
    Quelba::ScriptManager::instance->Execute(R"(
        var EventManager = importType("EventManager")
        var bus = EventManager.instance
        bus.SendEv(importType("EEvent").Refresh_Activity, 1)
        bus.ClearAllHandler()
        bus.SendEv(1450, 2)
        EventManager.ClearStaticHandler(1450)
        bus.SendEv(1450, 3))");
    EXPECT_EQ(heard, "own1all1all2");
}

TEST(Start, ScriptsWaitForTheNextFrame) {
    App app;
    Quelba::ScriptManager::instance->Execute(R"(
        importType("CoroutineManager").StartCoroutine(null, () => {
            importType("EventManager").SendEvent(1002, "script")
        }))");
    // Execute has returned, yet the routine's body has not run; the frames of Pass run it. Event
    // 1002 raises the same count as CTRL_LogicInit.
    EXPECT_EQ(MainLogic::instance->initCompletedCount, 0);
    app.Pass(0.1);
    EXPECT_EQ(MainLogic::instance->initCompletedCount, 1);
}

TEST(Device, TallScreensAreKnownAndExceptionsKept) {
    struct Case {
        engine::Vec2 screen;
        std::string exceptions;
        bool before, after;
    };
    // A ratio of 2.17 counts as tall and one of 2.0 does not. The exceptions are separated by
    // commas and compared without regard to case, so "my PHONE" excludes the model "My Phone". The
    // whole name has to match, so "my phone 2" does not.
    const Case cases[] = {{{1080, 2340}, "", true, true},
                          {{1080, 2160}, "", false, false},
                          {{1080, 2340}, "Other,my PHONE", true, false},
                          {{1080, 2340}, "my phone 2", true, true}};
    for (const Case& each : cases) {
        SCOPED_TRACE(each.exceptions);
        TemporaryFolder folder;
        core::Files::Write(folder.path + "/settings.json", "{\"currentDeviceModel\": \"My Phone\"}");
        {
            // The inner block ends this App before the next one starts on the same folder.
            App app(folder.path, each.screen);
            EXPECT_EQ(SystemLogic::instance->GetIsStrange(), each.before);
            SystemLogic::instance->SetScreenState(each.exceptions);
            EXPECT_EQ(SystemLogic::instance->GetIsStrange(), each.after);
        }
        // SetScreenState is not called here, so the result must have been saved.
        App next(folder.path, each.screen);
        EXPECT_EQ(SystemLogic::instance->GetIsStrange(), each.after);
    }
}

TEST(Device, ItsIdIsMadeOnceAndStaysSecret) {
    TemporaryFolder folder;
    std::string id;
    for (int start = 0; start < 2; ++start) {
        App app(folder.path);
        EXPECT_GE(SystemLogic::instance->deviceId().size(), 16u);
        // In the first round id is still empty and the check compares two empty texts; in the
        // second it demands the id of the first start.
        EXPECT_EQ(start == 0 ? "" : SystemLogic::instance->deviceId(), id);
        id = SystemLogic::instance->deviceId();
        EXPECT_THAT(id, testing::Not(HasSubstr(SystemLogic::instance->deviceMark())));
        // Lets the app run for a few frames, so that there are files to search below.
        app.Pass(0.3);
    }
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path))
        if (entry.is_regular_file() && entry.path().filename() != "settings.json" &&
            entry.path().filename() != "device-id") {
            // Besides the two files that keep the id, nothing under the data folder may contain
            // it, logs included.
            EXPECT_THAT(*core::Files::Read(entry.path()), testing::Not(HasSubstr(id))) << entry.path();
        }

    // The file device-id is intact here and wins, both over settings that are empty and over
    // settings that name another id.
    for (const char* damaged : {"", "{\"deviceId\": \"another\"}"}) {
        core::Files::Write(folder.path + "/settings.json", damaged);
        App app(folder.path);
        EXPECT_EQ(SystemLogic::instance->deviceId(), id) << damaged;
    }
    // As a power cut may leave it.
    for (const std::string& damaged :
         {std::string(), id.substr(0, 16), id.substr(0, 31) + "?", std::string(32, '\0')}) {
        // Now the copy in settings.json has to serve, which the loop above must have put right
        // after "another". The damaged file is then expected to hold the id again.
        core::Files::Write(folder.path + "/device-id", damaged);
        App app(folder.path);
        EXPECT_EQ(SystemLogic::instance->deviceId(), id) << damaged;
        EXPECT_EQ(core::Files::Read(folder.path + "/device-id"), id) << damaged;
    }
    // Some platforms give ids of another form.
    core::Files::Write(folder.path + "/settings.json", "{}");
    core::Files::Write(folder.path + "/device-id", "phone-7");
    for (int start = 0; start < 2; ++start) {
        App app(folder.path);
        EXPECT_EQ(SystemLogic::instance->deviceId(), "phone-7");
        // The second start finds no such file, so it must take the id from the settings, where the
        // first start left it.
        core::Files::Remove(folder.path + "/device-id");
    }
}

TEST(Device, SettingsThatCannotBeReadKeepNobodyOutWhoseIdIsKnown) {
    TemporaryFolder folder;
    const std::string settings = folder.path + "/settings.json", id(32, 'a');
    // A link to itself exists but cannot be opened, which is not the same as a missing file: an id
    // may be in there, and the app must not simply make a new one.
    std::filesystem::create_symlink(settings, settings);
    {
        App app(folder.path);
        app.Pass(0.3);
        EXPECT_EQ(app.Box(), "Nothing can be saved");
        core::Files::Write(settings, "{\"deviceId\": \"" + id + "\"}");
        // Pressing ok tries again, and by now the settings can be read.
        UI::UIManager::instance->GetController<UI::CtrlMessageBox>()->okAction();
        EXPECT_EQ(SystemLogic::instance->deviceId(), id);
    }
    // The same obstacle once more, but the folder now knows the id from the first App, so no box
    // may appear.
    std::filesystem::remove(settings);
    std::filesystem::create_symlink(settings, settings);
    App app(folder.path);
    app.Pass(0.3);
    EXPECT_NE(app.Box(), "Nothing can be saved");
    EXPECT_EQ(SystemLogic::instance->deviceId(), id);
    EXPECT_FALSE(std::filesystem::is_symlink(settings)) << "others are kept";
}

TEST(Device, AReaderWhoCannotBeRememberedIsToldBeforeThereIsAnAccount) {
    TemporaryFolder folder;
    const std::string data = folder.path + "/data";
    // A plain file where the data folder should be, so nothing can be stored below it.
    core::Files::Write(data, "in the way");
    App app(data);
    app.Pass(0.3);
    EXPECT_EQ(app.Box(), "Nothing can be saved");
    core::Files::Remove(data);
    // Taken before the retry, to show that the id already in use is the one written and not a new
    // one.
    const std::string id = SystemLogic::instance->deviceId();
    UI::UIManager::instance->GetController<UI::CtrlMessageBox>()->okAction();
    EXPECT_EQ(core::Files::Read(data + "/device-id"), id);
}

TEST(Device, VersionsAreComparedByTheirNumbers) {
    App app;
    Config::appVersion = "1.2.9";
    // As text "1.2.10" would come before "1.2.9"; by numbers 10 is more than 9. A missing part
    // does not matter in "1.3", and a version with a part that is no number is never newer.
    const std::pair<const char*, bool> cases[] = {{"1.2.10", true}, {"1.2.9", false},   {"1.1.99", false},
                                                  {"1.3", true},    {"1.2.x", false},   {"soon", false},
                                                  {"", false},      {"30000.0.0", true}};
    for (const auto& [version, newer] : cases)
        EXPECT_EQ(SystemLogic::instance->CompareVersion(version), newer) << version;
    // The version is static, so later tests need it back.
    Config::appVersion = "1.0.0";
}

TEST(ServerSettings, TakeEffectWhenTheyArrive) {
    App app;
    ConfigLogic& logic = *ConfigLogic::Instance;
    int tips = 0;
    EventManager::AddStaticHandler([&tips](int, const EventArgs&) { ++tips; }, {EEvent::TipMsgGetOk});
    NetProtocol reply;
    // Switches are read strictly: "false" turns the statistics log off, but "False" leaves the
    // other log on. GetBoolKey takes "1" as true and "TRUE" as false.
    reply.data = core::Json::Parse(R"({"infoList": [
        {"infoKey": "common", "infoValue": "One|Two"}, {"infoKey": "mainIndex", "infoValue": "3"},
        {"infoKey": "openLoadGameTag", "infoValue": "False"}, {"infoKey": "openStaticesLogTag", "infoValue": "false"},
        {"infoKey": "TLfreediamond", "infoValue": "1"}, {"infoKey": "topbook", "infoValue": "TRUE"}]})");
    logic.OnReceive_Information(reply);
    EXPECT_EQ(tips, 1);
    EXPECT_EQ(UIMain::Index, 3);
    EXPECT_TRUE(Config::IS_OPEN_SEND_LOADGMAE_LOG);
    EXPECT_FALSE(Config::IS_OPEN_SEND_STATICS_LOG);
    EXPECT_TRUE(logic.GetBoolKey("TLfreediamond"));
    EXPECT_FALSE(logic.GetBoolKey("topbook"));
    EXPECT_EQ(logic.GetInformation("common"), "One|Two");
    EXPECT_EQ(logic.GetInformation("indexLast"), std::nullopt);

    // A text that is no number gives 0 and does not leave the 3 from before.
    reply.data = core::Json::Parse(R"({"infoList": [{"infoKey": "mainIndex", "infoValue": "home"}]})");
    logic.OnReceive_Information(reply);
    EXPECT_EQ(UIMain::Index, 0);
    // The first reply turned this static switch off; it is put back for later tests.
    Config::IS_OPEN_SEND_STATICS_LOG = true;

    // A code other than 0 marks a refusal: the message is shown as a notice and the data that came
    // along is ignored.
    reply.code = 1;
    reply.msg = "Not now";
    reply.data = core::Json::Parse(R"({"infoList": [{"infoKey": "common", "infoValue": "Three"}]})");
    logic.OnReceive_Information(reply);
    EXPECT_EQ(logic.GetInformation("common"), "One|Two");
    EXPECT_EQ(UI::UIManager::instance->GetController<UI::CtrlNotice>("UINotice")->content, "Not now");
}

}  // namespace
