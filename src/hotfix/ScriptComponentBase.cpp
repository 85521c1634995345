/*
 * Binds a scene component to the table of its class and feeds it frames and touches. InitScript
 * runs the texts, fills the table with the object, its transform and the component, and attaches
 * the helper for touches; the one for frames comes with the first frame function. Both helpers
 * refer back to the component and do nothing for it while it is inactive or disabled, apart from
 * touches that still arrive, which go to ScriptCall directly.
 */
#include "hotfix/ScriptComponentBase.h"

#include "core/Log.h"
#include "engine/input/Pointers.h"
#include "hotfix/ForScripts.h"
#include "hotfix/HotFixManager.h"
#include "hotfix/ScriptLookup.h"
#include "hotfix/ScriptManager.h"
#include "script/Script.h"
#include "script/host/TypeManager.h"
#include "script/values/Function.h"
#include "script/values/Map.h"

using Quelba::ScriptValue;

namespace HotFix {

namespace {

// Frames and touches reach the script through components of their own: a view's own frame handler need not know of the
// script, and a view that catches no touches goes on letting them through.
class ScriptFrames final : public engine::Component {
public:
    engine::Ref<ScriptComponentBase> bound;

protected:
    void OnFrame(float) override { Run("Update", &ScriptComponentBase::UpdateFunc); }
    void OnLateFrame(float) override { Run("LateUpdate", &ScriptComponentBase::LateUpdateFunc); }
    void OnFixedStep(float) override { Run("FixedUpdate", &ScriptComponentBase::FixedUpdateFunc); }

private:
    void Run(const char* name, ScriptValue ScriptComponentBase::*function) {
        // The helper is a component of its own, so it removes itself when the one it serves is
        // gone, and has to ask whether that one is enabled.
        if (!bound) return Destroy();
        if (bound->ActiveAndEnabled()) RunFrameFunction(name, *bound.*function);
    }
};

class ScriptTouches final : public engine::Component, public engine::PointerHandler {
public:
    engine::Ref<ScriptComponentBase> bound;

    // Worked out from the table at every call, so functions that a script adds later count too.
    // With OnMouseUp alone the result is Press and Click, with OnMouseExit alone it is Hover, and
    // with none it is 0, which lets touches through.
    unsigned Handles() const override {
        const bool presses = Has("OnMouseDown") || Has("OnMouseUp") || Has("OnMouseUpAsButton");
        const bool hovers = Has("OnMouseEnter") || Has("OnMouseExit");
        return (presses ? Press | Click : 0u) | (hovers ? unsigned{Hover} : 0u);
    }
    void PointerDown(engine::Pointer&) override { Tell("OnMouseDown"); }
    void PointerUp(engine::Pointer&) override { Tell("OnMouseUp"); }
    void PointerClick(engine::Pointer&) override { Tell("OnMouseUpAsButton"); }
    void PointerEnter(engine::Pointer&) override {
        if (!Tell("OnMouseEnter")) core::Log::Info("[CS]ScriptComponentBase OnMouseEnter");
    }
    void PointerExit(engine::Pointer&) override { Tell("OnMouseExit"); }

private:
    bool Has(const char* name) const { return bound && bound->ActiveAndEnabled() && HasHook(bound->map, name); }
    bool Tell(const char* name) { return bound && bound->ScriptCall(name); }
};

// `place` remembers the helper, so binding a component again does not add a second one.
template <class T>
void Attach(ScriptComponentBase& component, engine::Ref<engine::Component>& place) {
    if (place) return;
    T& added = component.Owner().Add<T>();
    added.bound = component;
    place = added;
}

}  // namespace

void ScriptComponentBase::InitScript(Quelba::Script* script) {
    if (scriptName.empty()) scriptName = GetType().fullName;
    HotFixManager::ExecuteHotFixComponentScript(*this);
    m_Script = script ? script : Quelba::ScriptManager::script;
    if (!m_Script) return;
    // The name is one global here, even with dots in it; unlike ScriptBase, no path is followed.
    map = GlobalTable(*m_Script, scriptName);
    const auto give = [&](const char* name, core::Object& object) {
        map.SetValue(*Quelba::ScriptText::Intern(name), Quelba::TypeManager::Wrap(new Quelba::HostValue(object)));
    };
    give("gameObject", Owner());
    give("transform", Transform());
    give("com", *this);
    Attach<ScriptTouches>(*this, touches);

    TellFrameFailuresAgain();
    auto* table = map.Get<Quelba::ScriptMap>();
    // A table of another kind keeps its hooks and touches, but no frame functions are taken from
    // it.
    if (!table) return;
    for (const char* key : {"Update", "LateUpdate", "FixedUpdate"}) ScriptScriptFunctionSwitch(key, table->Member(key));
}

void ScriptComponentBase::ScriptScriptFunctionSwitch(std::string_view key, const ScriptValue& value) {
    // Null for anything but a ScriptScriptFunction, so passing such a value under one of the three
    // names switches that frame function off.
    const ScriptValue function = value.Get<Quelba::ScriptScriptFunction>();
    if (key == "Update") UpdateFunc = function;
    if (key == "LateUpdate") LateUpdateFunc = function;
    if (key == "FixedUpdate") FixedUpdateFunc = function;
    // Components without frame functions get no helper and cost nothing per frame. One that was
    // added stays, and skips functions that are null.
    if (!UpdateFunc.IsNull() || !LateUpdateFunc.IsNull() || !FixedUpdateFunc.IsNull())
        Attach<ScriptFrames>(*this, frames);
}

CLASS_MEMBERS(ScriptComponentBase, engine::Component, scriptName, ACCESSOR(m_Script, Runtime), map,
              PROPERTY(scriptLocalPath), ADAPTED(InitScript), ADAPTED(ScriptCall), ADAPTED(ScriptCallRetSV),
              ScriptScriptFunctionSwitch, READ_ONLY(UpdateFunc), READ_ONLY(LateUpdateFunc), READ_ONLY(FixedUpdateFunc))

}  // namespace HotFix
