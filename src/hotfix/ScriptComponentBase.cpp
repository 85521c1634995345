#include "hotfix/ScriptComponentBase.h"

namespace HotFix {

void ScriptComponentBase::InitScript(Quelba::Script*) {
    if (scriptName.empty()) scriptName = GetType().fullName;
}

bool ScriptComponentBase::CallHook(std::string_view, std::span<const core::Any>, Quelba::ScriptValue*) { return false; }

CLASS_MEMBERS(ScriptComponentBase, engine::Component, scriptName, map, hotFixTextAsset)

}  // namespace HotFix
