#pragma once

// Opens the developer's story debugger: one panel, made when it is first asked for.

#include "engine/scene/SceneObject.h"
#include "hotfix/ScriptBase.h"

class UIDebuger;

class GMToolLogic : public HotFix::ScriptBase {
    CLASS_TYPE(GMToolLogic)

public:
    static inline GMToolLogic* Instance = nullptr;

    engine::Ref<UIDebuger> view;

    void Init() {}
    void OpenDebugerView();
};
