/*
 * Turns the engine's callbacks into the life of the app. Start builds the canvas and the start-up
 * screen, then the component whose OnCreate starts the services and whose OnStart launches the
 * routine that shows the screen. From then on each frame looks after the network, the services and
 * the back key, in that order, while fixed steps drive the timers. A Services object must exist
 * beforehand, since OnCreate uses MainLogic::instance.
 */
#include "app/start/StartAppMono.h"

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/audio/AudioManager.h"
#include "app/start/MainLogic.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "app/time/TimerManager.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "engine/ui/Canvas.h"
#include "net/NetManager.h"
#include "net/account/LoginLogic.h"
#include "net/transport/IoThread.h"
#include "screens/start/UIInitDownLoad.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

engine::SceneObject& StartAppMono::MakeCanvas(engine::SceneObject& root) {
    const auto add = [](const char* name, engine::SceneObject& parent) -> engine::SceneObject& {
        engine::SceneObject& object = engine::SceneObject::Create(name, &parent);
        // Anchors at opposite corners and no extra size make each object fill its parent.
        object.Transform().SetAnchors({0, 0}, {1, 1});
        object.Transform().SetSizeDelta({0, 0});
        return object;
    };
    // The innermost call runs first, which gives root, GameObjectInstance, UIRoot, 2DUI from the
    // outside in.
    engine::SceneObject& panels = add("2DUI", add("UIRoot", add("GameObjectInstance", root)));
    panels.Add<engine::Canvas>();
    UI::UIManager::FillScreen(panels.Transform(), false);
    return panels;
}

StartAppMono& StartAppMono::Start(engine::SceneObject& root) {
    UIInitDownLoad& screen = UIInitDownLoad::Make(MakeCanvas(root));

    engine::SceneObject& start = engine::SceneObject::Create("StartApp", &root);
    // The object stays off until initDownLoad is set, so the app does not come alive without its
    // screen.
    start.SetActive(false);
    StartAppMono& app = start.Add<StartAppMono>();
    app.initDownLoad = screen;
    start.SetActive(true);
    return app;
}

void StartAppMono::OnCreate() {
    instance = this;
    // The configuration comes first because MainLogic::Init builds the download path from it.
    Config::Init();
    CoroutineManager::Init(*this);
    MainLogic::instance->Init();
}

void StartAppMono::OnDestroy() {
    // Another component may have taken the place since; its pointer is left alone.
    if (instance == this) instance = nullptr;
}
void StartAppMono::Exit() { Owner().Destroy(); }

void StartAppMono::OnStart() { CoroutineManager::StartCoroutine(StartDataInit()); }

engine::Routine StartAppMono::StartDataInit() {
    core::Log::Info("StartAppMono StartDataInit Start");
    LanguageLogic::ReadData();
    co_await engine::NextFrame{};

    core::Log::Info("StartAppMono StartDataInit");
    GameLogic::useLocalData = GameLogic::useLocalChapter = false;
    // The reference is tested because a frame has passed and the screen may not be there.
    if (initDownLoad) initDownLoad->Show();
}

void StartAppMono::OnFixedStep(float) { TimerManager::instance->OnUpdate(); }

// A server on this very device needs no network.
void StartAppMono::WatchNetwork(float dt) {
    constexpr float kEvery = 1;  // seconds
    // nextLook begins at 0, so the first frame looks at once, and later ones about once a second.
    if ((nextLook -= dt) > 0) return;
    nextLook = kEvery;
    const std::string& server = Config::choiceServerAddress;
    const bool isLocal = server.find("127.0.0.1") != server.npos || server.find("localhost") != server.npos;
    const std::string current = isLocal ? "none needed" : network();
    // The first look finds no earlier value, which differs even from an empty text, so isReachable
    // gets set in either case. IoThread hears only of later changes to a network that is there:
    // going from "A" to "" just clears isReachable, and going on to "B" sets it and reports the
    // change.
    const std::optional<std::string> last = std::exchange(lastNetwork, current);
    if (last == current) return;
    NetManager::isReachable = !current.empty();
    if (last && !current.empty()) IoThread::instance->OnNetworkChange();
}

void StartAppMono::OnFrame(float dt) {
    // Before the services, so that they see this frame's isReachable.
    WatchNetwork(dt);
    // The back key works also while a service fails in every frame.
    try {
        MainLogic::Breathe();
    } catch (...) {
        CheckBackKey(dt);
        throw;
    }
    CheckBackKey(dt);
}

// The first press opens the notice and starts the timer. A second press at 0.5 seconds sets
// allowQuit, clears the count and asks at once. Without one, the count is cleared when the timer
// passes 1 second, and nothing is asked.
void StartAppMono::CheckBackKey(float dt) {
    constexpr float kWindow = 1;  // seconds for the second press
    if (engine::Engine::Get().pointers->KeyDown(engine::Keys::Back) && ++quitTime == 1 && !AnswerWaits())
        UI::UIManager::instance->OpenPanel_Notice("Notice_BackAgain", UI::NoticeType::Stay, kWindow);
    if (quitTime == 0) return;
    quitTimer += dt;
    if (quitTimer <= kWindow) {
        if (quitTime < 2) return;
        allowQuit = true;
    }
    const bool ask = std::exchange(allowQuit, false);
    quitTime = 0;
    quitTimer = 0;
    if (ask) AskToLeave();
}

// The answer to a box that is open may be the only way on.
bool StartAppMono::AnswerWaits() {
    return UI::UIManager::instance->IsOpen(UI::EUIPanel::UIMessageBox) && LoginLogic::instance->isResourcesReady;
}

void StartAppMono::AskToLeave() {
    // Checked again here, as a box may have opened since the first press.
    if (AnswerWaits()) return;
    UI::UIManager& ui = *UI::UIManager::instance;
    ui.ClosePanel(UI::EUIPanel::UINotice);  // it asked for this press
    // In a game, leaving means going home after a confirmation. Before the resources are ready the
    // app quits without asking; otherwise it asks first.
    if (GameLogic::inGame)
        ui.OpenPanel_MessageBox(
            "Message_Home", "", [] { EventManager::SendEvent(EEvent::CTRL_ReturnHome); }, nullptr, 1);
    else if (!LoginLogic::instance->isResourcesReady)
        LoginLogic::instance->QuitGame();
    else
        ui.OpenPanel_MessageBox(
            "Message_QuitGameTip", "", [] { LoginLogic::instance->QuitGame(); }, nullptr, 1);
}

void StartAppMono::OnPause(bool paused) {
    MainLogic::isAway = paused;
    // Sound comes back in OnFocus, not when the pause ends.
    if (paused) AudioManager::SystemPause();
}

void StartAppMono::OnFocus(bool focused) {
    if (!focused) return;
    if (!MainLogic::OnlyGetNetState()) NetManager::retryWithoutTip = true;
    AudioManager::SystemResume();
}

CLASS_MEMBERS(StartAppMono, engine::Component, PROPERTY(instance), initDownLoad, quitTime, quitTimer, allowQuit, Exit)
