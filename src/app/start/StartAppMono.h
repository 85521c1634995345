#pragma once

// The first component of the scene: the engine's calls to the app as a whole arrive here and become the start of all
// services, their frames, the ticks of the timers, and the back key.

#include <optional>

#include "engine/io/Network.h"
#include "engine/scene/SceneObject.h"

class UIInitDownLoad;

class StartAppMono : public engine::Component {
    CLASS_TYPE(StartAppMono)

public:
    static inline StartAppMono* instance = nullptr;

    engine::Ref<UIInitDownLoad> initDownLoad;  // the start-up screen

    // Builds what every scene of the app has: the hook of the audio channels, the canvas of the panels, the start-up
    // screen and, last, this component, which starts everything.
    static StartAppMono& Start(engine::SceneObject& root);
    void Exit();
    static engine::SceneObject& MakeCanvas(engine::SceneObject& root);  // of the panels

    std::string (*network)() = &engine::Network::Addresses;  // a test has its own

    int quitTime = 0;  // presses of the back key in the current second
    float quitTimer = 0;
    bool allowQuit = false;

protected:
    void OnCreate() override;
    void OnStart() override;
    void OnFrame(float dt) override;
    void OnFixedStep(float dt) override;
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;
    void OnDestroy() override;

private:
    engine::Routine StartDataInit();
    void CheckBackKey(float dt);
    void AskToLeave();
    static bool AnswerWaits();
    void WatchNetwork(float dt);

    float nextLook = 0;  // at the network, in seconds
    std::optional<std::string> lastNetwork;
};
