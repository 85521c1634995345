/*
 * Starts the app as a preview. It shares the canvas, the frame work, the back key and the pause
 * handling with StartAppMono, but replaces the creation and start steps, so the preview layout
 * appears instead of the start-up screen. Once the services run, a routine reads the texts, waits
 * and then has the book information checked.
 */
#include "app/start/ViewStartAppMono.h"

#include "app/Config.h"
#include "app/start/MainLogic.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "hotfix/ForScripts.h"
#include "preview/art/ViewDownloadLogic.h"
#include "preview/art/ViewGameLogic.h"
#include "story/player/GameLogic.h"

ViewStartAppMono& ViewStartAppMono::Start(engine::SceneObject& root) {
    engine::SceneObject& panels = MakeCanvas(root);
    ViewStartAppMono& app = engine::SceneObject::Create("StartApp", &root).Add<ViewStartAppMono>();
    const auto screen = engine::Assets::Get().GetLayout("GamePreView");
    if (!screen) throw std::runtime_error("the layout of the preview is missing or broken");
    screen->Make(&panels).SetSiblingIndex(0);
    return app;
}

void ViewStartAppMono::OnCreate() {
    instance = this;
    Config::Init();
    // These switches follow Config::Init and precede MainLogic::Init, so that the services already
    // start with them.
    Config::IS_PREVIEW_STATE = true;
    Config::IS_OPEN_SEND_STATICS_LOG = Config::IS_OPEN_SEND_LOADGMAE_LOG = false;
    GameLogic::useLocalData = false;
    CoroutineManager::Init(*this);
    MainLogic::instance->Init();
    ViewGameLogic::Init();
}

// StartDataInit is not virtual, so this override is needed for the preview's own routine to run.
void ViewStartAppMono::OnStart() { CoroutineManager::StartCoroutine(StartDataInit()); }

engine::Routine ViewStartAppMono::StartDataInit() {
    core::Log::Info("ViewStartAppMono StartDataInit Start");
    LanguageLogic::ReadData();
    co_await engine::Seconds{3.02};
    ViewDownloadLogic::CheckDownloadAllBookInfo();
    core::Log::Info("ViewStartAppMono StartDataInit");
}

// The one wait is what makes this a coroutine; it ends after a frame.
engine::Routine ViewStartAppMono::InitStartupParams() { co_await engine::NextFrame{}; }

CLASS_MEMBERS(ViewStartAppMono, StartAppMono, PROPERTY(instance), InitGameMgr, ADAPTED(InitStartupParams),
              ADAPTED(StartDataInit))
