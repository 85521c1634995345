#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "app/AudioManager.h"
#include "app/BlockedTextLogic.h"
#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "app/LanguageLogic.h"
#include "app/MainLogic.h"
#include "app/Services.h"
#include "app/StartAppMono.h"
#include "app/SystemLogic.h"
#include "core/Log.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "hotfix/ScriptManager.h"
#include "net/LoginLogic.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "screens/library/UIMain.h"
#include "story/player/GameLogic.h"
#include "ui/UIMessageBox.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The whole app without a display. `assets` may be a folder of its own.
struct App {
    explicit App(const std::string& data = {}, const std::string& assets = BINARY_DIR "/assets",
                 engine::Vec2 screen = {1080, 2340})
        : engine({.dataFolder = data, .assetFolder = assets, .screen = screen}) {
        StartAppMono::Start(engine.scene.Root());
    }
    ~App() { GameLogic::inGame = false; }

    void Pass(double seconds) {
        for (double passed = 0; passed < seconds - 0.001; passed += 0.05) engine.Tick(0.05f);
    }
    void Back() {
        engine.pointers->Feed({.kind = engine::RawInput::Key, .key = engine::Keys::Back});
        engine.Tick(0.05f);
    }
    // The title of the box that is open.
    std::string Box() const {
        auto* box = UI::UIManager::instance->GetController<UI::CtrlMessageBox>("UIMessageBox");
        return box && box->IsShow() ? box->infomation.title : "";
    }
    void CloseBox() { UI::UIManager::instance->HidePanel("UIMessageBox"); }

    engine::Engine engine;
    Services services;
};

TEST(Start, CountsLaunchesAndTakesTheLastServer) {
    TemporaryFolder folder;
    for (const int launch : {1, 2}) {
        App app(folder.path);
        EXPECT_EQ(MainLogic::appLaunchCount, launch);
        EXPECT_EQ(Config::connectServerIndex, 7);
        EXPECT_EQ(MainLogic::downServerPath, Config::serverInfoList[7].abServerPath + "android");
        EXPECT_EQ(MainLogic::downServerUIVersionPath(), MainLogic::downServerPath + "/UI_10013");
        Config::connectServerIndex = 8;
        Config::UpdateConfig();
        EXPECT_EQ(Config::connectServerIndex, 7);
    }
}

TEST(Start, TheBackKeyLeavesOnlyWhenPressedTwice) {
    App app;
    app.Back();
    app.Pass(1.2);
    app.Back();
    app.Pass(1.2);
    EXPECT_FALSE(app.engine.QuitAsked());

    // While the app still loads, nothing can be lost.
    LoginLogic::instance->isResourcesReady = true;
    app.CloseBox();
    app.Back();
    app.Back();
    EXPECT_EQ(app.Box(), "Close Vorelle?");
    EXPECT_FALSE(app.engine.QuitAsked());

    GameLogic::inGame = true;
    app.Back();
    app.Back();
    EXPECT_EQ(app.Box(), "Leave this story?");
    int left = 0;
    EventManager::ClearStaticHandler(EEvent::CTRL_ReturnHome);
    EventManager::AddStaticHandler([&left](int, const EventArgs&) { ++left; }, {EEvent::CTRL_ReturnHome});
    UI::UIManager::instance->GetController<UI::CtrlMessageBox>("UIMessageBox")->okAction();
    EXPECT_EQ(left, 1);

    GameLogic::inGame = false;
    LoginLogic::instance->isResourcesReady = false;
    app.Back();
    app.Back();
    EXPECT_TRUE(app.engine.QuitAsked());
}

TEST(Start, TheSoundPausesWhileTheWindowIsLeft) {
    App app;
    AudioManager::PlaySound("U_006", true);
    const auto& sound = *engine::SceneObject::Find("AudioSound")->Get<AudioChannel>();
    app.engine.Focus(false);
    app.engine.Pause(true);
    EXPECT_FALSE(sound.Playing());
    NetManager::retryWithoutTip = false;
    app.engine.Pause(false);
    EXPECT_FALSE(sound.Playing());
    app.engine.Focus(true);
    EXPECT_TRUE(sound.Playing());
    EXPECT_TRUE(NetManager::retryWithoutTip);  // there is no connection
}

TEST(Start, EventOfAStartedServiceIsCounted) {
    App app;
    EventManager::SendEvent(EEvent::CTRL_LogicInit, {""});
    EventManager::SendEvent(EEvent::CTRL_LogicInit, {core::Any()});
    EventManager::SendEvent(EEvent::CTRL_LogicInit, {"books"});
    EXPECT_EQ(MainLogic::instance->initCompletedCount, 1);
    EXPECT_THROW(EventManager::SendEvent(EEvent::CTRL_LogicInit, {5}), std::exception);
    EXPECT_THROW(EventManager::SendEvent(EEvent::CTRL_LogicInit), std::exception);
}

TEST(Start, ScriptsReachBothTablesOfTheBus) {
    App app;
    std::string heard;
    const auto note = [&heard](const char* name) {
        return GlobalEventHandler([&heard, name](int, const EventArgs& args) { heard += name + args.at(0).ToText(); });
    };
    EventManager::instance->AddHandler(note("own"), {EEvent::Refresh_Activity});
    EventManager::AddStaticHandler(note("all"), {EEvent::Refresh_Activity});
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

TEST(Start, DamagedFilesAreToldAndDoNotStopTheApp) {
    struct Case {
        const char* file;
        std::optional<std::string> content;
        const char* told;
    };
    const Case cases[] = {{"config.json", "{\"servers\": [", "config.json"},
                          {"config.json", std::nullopt, "config.json"},
                          {"texts/language.json", "[{\"key\": \"Mess", "texts of the app"},
                          {"texts/language.json", "{}", "texts of the app"},
                          {"texts/language.json", std::nullopt, "texts of the app"},
                          {"texts/blockedtext.json", "no JSON", "blocked words"},
                          {"texts/blockedtext.json", std::nullopt, "blocked words"}};
    for (const Case& each : cases) {
        SCOPED_TRACE(std::string(each.file) + ": " + each.content.value_or("missing"));
        TemporaryFolder folder;
        const std::string assets = folder.path + "/assets";
        std::filesystem::create_directory(assets);
        std::filesystem::copy(BINARY_DIR "/assets/texts", assets + "/texts", std::filesystem::copy_options::recursive);
        for (const char* name : {"layouts", "sounds", "fonts"})
            std::filesystem::create_directory_symlink(std::string(BINARY_DIR "/assets/") + name, assets + "/" + name);
        core::Files::Write(assets + "/config.json", *core::Files::Read(BINARY_DIR "/assets/config.json"));
        core::Files::Remove(assets + "/" + each.file);
        if (each.content) core::Files::Write(assets + "/" + each.file, *each.content);
        core::Files::Write(folder.path + "/data/settings.json", "{\n\"MusicValue\":0.5,\n\"Sound");

        App app(folder.path + "/data", assets);
        BlockedTextLogic::Instance->Load();
        app.Pass(0.3);
        EXPECT_EQ(AudioManager::MusicValume, 0.5f);  // what could be read of the settings
        EXPECT_THAT(LanguageLogic::GetText("Message_Home").value_or(""), HasSubstr("Leave this story?"));
        EXPECT_EQ(BlockedTextLogic::Instance->DetectionOfBlockedText("fine"), "fine");
        EXPECT_THAT(core::Files::Read(folder.path + "/data/log.txt").value_or(""), HasSubstr(each.told));
    }
}

TEST(Device, TallScreensAreKnownAndExceptionsKept) {
    struct Case {
        engine::Vec2 screen;
        std::string exceptions;
        bool before, after;
    };
    const Case cases[] = {{{1080, 2340}, "", true, true},
                          {{1080, 2160}, "", false, false},
                          {{1080, 2340}, "Other,my PHONE", true, false},
                          {{1080, 2340}, "my phone 2", true, true}};
    for (const Case& each : cases) {
        SCOPED_TRACE(each.exceptions);
        TemporaryFolder folder;
        core::Files::Write(folder.path + "/settings.json", "{\"currentDeviceModel\": \"My Phone\"}");
        {
            App app(folder.path, BINARY_DIR "/assets", each.screen);
            EXPECT_EQ(SystemLogic::instance->GetIsStrange(), each.before);
            SystemLogic::instance->SetScreenState(each.exceptions);
            EXPECT_EQ(SystemLogic::instance->GetIsStrange(), each.after);
        }
        App next(folder.path, BINARY_DIR "/assets", each.screen);
        EXPECT_EQ(SystemLogic::instance->GetIsStrange(), each.after);
    }
}

TEST(Device, ItsIdIsMadeOnceAndStaysSecret) {
    TemporaryFolder folder;
    std::string id;
    for (int start = 0; start < 2; ++start) {
        App app(folder.path);
        EXPECT_GE(SystemLogic::instance->deviceId().size(), 16u);
        EXPECT_EQ(start == 0 ? "" : SystemLogic::instance->deviceId(), id);
        id = SystemLogic::instance->deviceId();
        EXPECT_THAT(id, testing::Not(HasSubstr(SystemLogic::instance->deviceMark())));
        app.Pass(0.3);
    }
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path))
        if (entry.is_regular_file() && entry.path().filename() != "settings.json") {
            EXPECT_THAT(*core::Files::Read(entry.path()), testing::Not(HasSubstr(id))) << entry.path();
        }
}

TEST(Device, VersionsAreComparedByTheirNumbers) {
    App app;
    Config::appVersion = "1.2.9";
    const SystemLogic& system = *SystemLogic::instance;
    EXPECT_TRUE(system.CompareVersion("1.2.10"));
    EXPECT_FALSE(system.CompareVersion("1.2.9"));
    EXPECT_FALSE(system.CompareVersion("1.1.99"));
    EXPECT_THROW(system.CompareVersion("1.2"), std::exception);
    EXPECT_THROW(system.CompareVersion("1.2.x"), std::exception);
    Config::appVersion = "1.0.0";
}

TEST(ServerSettings, TakeEffectWhenTheyArrive) {
    App app;
    ConfigLogic& logic = *ConfigLogic::Instance;
    int tips = 0;
    EventManager::AddStaticHandler([&tips](int, const EventArgs&) { ++tips; }, {EEvent::TipMsgGetOk});
    NetProtocol reply;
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

    reply.data = core::Json::Parse(R"({"infoList": [{"infoKey": "mainIndex", "infoValue": "home"}]})");
    logic.OnReceive_Information(reply);
    EXPECT_EQ(UIMain::Index, 0);
    Config::IS_OPEN_SEND_STATICS_LOG = true;
}

}  // namespace
