#include "hotfix/ScriptBase.h"

namespace HotFix {

void ScriptBase::InitScript(Quelba::Script*) {
    if (scriptName.empty()) scriptName = GetType().fullName;
}

bool ScriptBase::CallHook(std::string_view, std::span<const core::Any>, Quelba::ScriptValue*) { return false; }

void BindIfRegistered(ScriptBase&) {}

CLASS_MEMBERS(ScriptBase, core::Object, scriptName, map)

}  // namespace HotFix
