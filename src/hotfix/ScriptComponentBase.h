#pragma once

// The same as ScriptBase for scene components: every screen view derives from it. Once bound, the script's table also
// gets the component's life ("Awake", "Start", "OnEnable" …), its frames ("Update", "LateUpdate", "FixedUpdate") and
// touches ("OnMouseDown" …). All components of one class share one table; its "com" is the one that was bound last.

#include "engine/scene/SceneObject.h"
#include "hotfix/ScriptBase.h"

namespace HotFix {

// A text that a component runs when it is bound.
struct HotFixObject {
    std::string content;
};

class ScriptComponentBase : public engine::Component, public ScriptBound {
    CLASS_TYPE(ScriptComponentBase)

public:
    // Set by code alone: a layout may come from anybody, and must not bring scripts.
    std::shared_ptr<HotFixObject> hotFixObject;
    std::string hotFixTextAsset;
    // The table's functions of these names, taken when it was bound; compiled ones only.
    Quelba::ScriptValue UpdateFunc, LateUpdateFunc, FixedUpdateFunc;

    void InitScript(Quelba::Script* script = nullptr) override;
    void ScriptScriptFunctionSwitch(std::string_view key, const Quelba::ScriptValue& value);

protected:
    // A view that overrides one of these calls the base's too.
    void OnCreate() override { ScriptCall("Awake"); }
    void OnStart() override { ScriptCall("Start"); }
    void OnEnable() override { ScriptCall("OnEnable"); }
    void OnDisable() override { ScriptCall("OnDisable"); }
    void OnDestroy() override { ScriptCall("OnDestroy"); }

private:
    engine::Ref<engine::Component> frames, touches;  // beside this component once it is bound
};

}  // namespace HotFix
