#pragma once

// Starts everything that speaks to outside services.

#include <memory>
#include <string>

#include "engine/scene/SceneObject.h"
#include "hotfix/ScriptBase.h"
#include "sdk/PlatformBridge.h"

class AnySdkManager : public HotFix::ScriptBase {
    CLASS_TYPE(AnySdkManager)

public:
    static inline AnySdkManager* instance = nullptr;

    // The object that the device's own code calls by its name.
    static inline engine::Ref<engine::SceneObject> gameObject;
    static inline std::string callObjectName = "Sdk";

    AnySdkManager() : bridge(PlatformBridge::Make()) {}
    void Init();
    // How the platform names the app's window to outside services; null where it has none.
    core::Json GetCurrentActivity();
    core::Json content;  // the same, once it was asked for

    std::unique_ptr<PlatformBridge> bridge;
};
