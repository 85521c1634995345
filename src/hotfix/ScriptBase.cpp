/*
 * Binds an object to a table of the script runtime and lets functions in that table stand in for
 * host code. InitScript runs the class's text, finds the table, stores the object in it and takes
 * its frame function; from then on, hooks look up their function in the table by name at each
 * call. Static hooks need no object and start from the globals. A null `map` marks an object as
 * unbound.
 */
#include "hotfix/ScriptBase.h"

#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "hotfix/HotFixManager.h"
#include "hotfix/ScriptLookup.h"
#include "hotfix/ScriptManager.h"
#include "script/HostBridge.h"
#include "script/Script.h"
#include "script/host/TypeManager.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

using Quelba::ScriptValue;

namespace HotFix {

namespace {

// By path ("UI.UIManager" is a member of the global UI), then by the whole name as one global, which is how a table is
// made here. With neither, a path that breaks off gives the table where it did.
ScriptValue FindTable(Quelba::Script& script, const std::string& name) {
    // The search removes each name it finds. If UI exists without a UIManager, `found` is UI and
    // "UIManager" is left over: a global named "UI.UIManager" is then preferred, and UI itself is
    // the last resort. If UI is missing too, that global is made.
    std::vector<std::string> names = Common::SplitNames(name);
    const ScriptValue found = Common::FindDeepScriptValueByArr(script, {}, names);
    if (names.empty() && IsTable(found)) return found;
    if (!script.GetOwnGlobal(name).IsNull() || !IsTable(found)) return GlobalTable(script, name);
    return found;
}

}  // namespace

void ScriptBase::InitScript(Quelba::Script* script) {
    // The name must be settled first, because the text is loaded by it and the table is found by
    // it.
    if (scriptName.empty()) scriptName = GetType().fullName;
    HotFixManager::ExecuteHotFixScript(*this);
    m_Script = script ? script : Quelba::ScriptManager::script;
    // Without a runtime `map` stays null, so hooks go on returning false.
    if (!m_Script) return;
    map = FindTable(*m_Script, scriptName);
    map.Get()->SetMember("self", Quelba::TypeManager::Wrap(new Quelba::HostValue(*this)));
    TellFrameFailuresAgain();
    ScriptScriptFunctionSwitch("Breathe", map.Get<Quelba::ScriptMap>() ? map.Get()->Member("Breathe") : ScriptValue());
}

ScriptValue ScriptBound::Runtime() const {
    return m_Script ? Quelba::HostBridge::Current().RuntimeValue(*m_Script) : ScriptValue();
}
std::string ScriptBound::scriptLocalPath() const { return "Assets/AssetRes/text/hotfix/" + scriptName + ".txt"; }

void ScriptBase::ScriptScriptFunctionSwitch(std::string_view key, const ScriptValue& value) {
    // A value that is no function leaves BreatheFunc null, and ScriptBreathe then does nothing.
    if (key == "Breathe") BreatheFunc = value.Get<Quelba::ScriptFunction>();
}

bool ScriptBound::CallHook(std::string_view name, std::span<const core::Any> args, ScriptValue* result) {
    return TryCallMember(map, name, args, result);
}

bool ScriptBase::ScriptStaticCall(std::string_view classFuncName, std::span<const core::Any> args) {
    return TryCallPath(classFuncName, args, &Common::FindForScripts);
}

bool ScriptBase::ScriptStaticCall(std::string_view className, std::string_view func, std::span<const core::Any> args) {
    return TryCallPath(std::string(className).append(".").append(func), args, &Common::FindForScripts);
}

void ScriptBase::ScriptBreathe() { RunFrameFunction("Breathe", BreatheFunc); }

bool CallClassHook(const core::Type& type, std::string_view name, std::span<const core::Any> args,
                   ScriptValue* result) {
    if (!Quelba::ScriptManager::script) return false;
    // The full name is taken as one global, dots included, and not as a path.
    const ScriptValue table = Quelba::ScriptManager::script->GetOwnGlobal(type.fullName);
    return !table.IsNull() && TryCallMember(table, name, args, result);
}

// An object that is already bound is left alone. A failure is logged and not passed on, so making
// a service does not fail because of its script.
void BindIfRegistered(ScriptBase& object) {
    if (!object.map.IsNull()) return;
    if (!HotFixManager::useScriptDict.contains(std::string(object.GetType().fullName))) return;
    try {
        object.InitScript();
    } catch (const std::exception& error) {
        core::Log::Error("{} could not be bound to its script: {}", object.GetType().fullName, error.what());
    }
}

CLASS_MEMBERS(ScriptBase, core::Object, scriptName, ACCESSOR(m_Script, Runtime), map, PROPERTY(scriptLocalPath),
              ADAPTED(InitScript), ADAPTED(ScriptCall), ADAPTED(ScriptCallRetSV), ScriptScriptFunctionSwitch,
              InitStaticScript, READ_ONLY(BreatheFunc),
              ADAPTED(ScriptStaticCall, bool(std::string_view, std::string_view, std::span<const core::Any>)),
              ADAPTED(ScriptStaticCall, bool(std::string_view, std::span<const core::Any>)))

}  // namespace HotFix
