/*
 * Runs the script texts that belong to an object while it is being bound, and gives scripts the
 * global GameObject. InitScript calls one of the two text functions before it looks for the
 * object's table, so a text may define that table itself. The texts go through the one
 * ScriptManager instance.
 */
#include "hotfix/HotFixManager.h"

#include "engine/scene/SceneObject.h"
#include "hotfix/ForScripts.h"
#include "hotfix/ScriptComponentBase.h"
#include "hotfix/ScriptManager.h"
#include "hotfix/ScriptTexts.h"
#include "script/Script.h"
#include "script/host/HostValue.h"

namespace HotFix {

namespace {
// An empty text, or no ScriptManager yet, means nothing is run and nothing is reported.
void Run(const std::string& name, const std::string& text) {
    if (!text.empty() && Quelba::ScriptManager::instance) Quelba::ScriptManager::instance->Execute(text, name);
}
}  // namespace

void HotFixManager::StaticBinding(Quelba::Script& script) {
    script.SetGlobal("GameObject", Quelba::HostValue::View(&engine::SceneObject::StaticType()));
}

void HotFixManager::ExecuteHotFixScript(const ScriptBase& object) {
    Run(object.scriptName, ScriptTexts::Load("hotfix", object.scriptName));
}

// The bundle's text runs last, so what it assigns replaces what the other two assigned.
void HotFixManager::ExecuteHotFixComponentScript(const ScriptComponentBase& component) {
    if (component.hotFixObject) Run(component.scriptName, component.hotFixObject->content);
    Run(component.scriptName, component.hotFixTextAsset);
    Run(component.scriptName, ScriptTexts::Load("hotfix", component.scriptName));
}

CLASS_MEMBERS(HotFixManager, core::Object, PROPERTY(instance), Init, SetScript, useScriptDict, ADAPTED(StaticBinding),
              Execute, ExecuteHotFixScript, ExecuteHotFixComponentScript)

}  // namespace HotFix
