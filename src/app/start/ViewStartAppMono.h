#pragma once

// The second way to start the app: all services as ever, but no update and no login. An artist looks at the characters
// and places of the books below preview/ of the content server.

#include "app/start/StartAppMono.h"

class ViewStartAppMono : public StartAppMono {
    CLASS_TYPE(ViewStartAppMono)

public:
    static inline ViewStartAppMono* instance = nullptr;

    // Builds the preview's scene. The screen comes last, so that it hears of a loaded book after the logics.
    static ViewStartAppMono& Start(engine::SceneObject& root);

    // The preview has no game to set up, and no parameters.
    void InitGameMgr() {}
    static engine::Routine InitStartupParams();

protected:
    void OnCreate() override;
    void OnStart() override;
    void OnDestroy() override { instance = nullptr; }

private:
    static engine::Routine StartDataInit();
};
