#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/Any.h"
#include "script/values/Value.h"

namespace Common {

std::vector<std::string> SplitNames(std::string_view names);  // at every point

// The value at the end of "Class.member.function", from the globals when `root` is null. Where the path breaks off it
// is the last value that was reached, and null only when the first name is no global.
Quelba::ScriptValue FindDeepScriptValue(Quelba::Script& script, const Quelba::ScriptValue& root,
                                        std::string_view names);
// Takes the names that it followed out of the list.
Quelba::ScriptValue FindDeepScriptValueByArr(Quelba::Script& script, const Quelba::ScriptValue& root,
                                             std::vector<std::string>& names);
// The same for a hot-fix that asks: it also finds what the open book defines, and takes no name from it.
Quelba::ScriptValue FindForScripts(Quelba::Script& script, const Quelba::ScriptValue& root,
                                   std::vector<std::string>& names);

}  // namespace Common

namespace HotFix {

// Host types and namespaces may have the name of a class, but take no members.
bool IsTable(const Quelba::ScriptValue& value);
// The global of exactly that name, made when there is none.
Quelba::ScriptValue GlobalTable(Quelba::Script& script, const std::string& name);

// Runs what a table does in every frame; `name` is what the log calls it. The log gets each failure once until an
// object is bound again, or it would soon hold nothing else.
void RunFrameFunction(std::string_view name, Quelba::ScriptValue function);  // which may bind the object again
void TellFrameFailuresAgain();

// Hooks: true when the function exists and ran to its end. An error is logged, and the app goes on as if no script
// existed. The table's member of that name.
bool HasHook(const Quelba::ScriptValue& table, std::string_view name);
bool TryCallMember(const Quelba::ScriptValue& table, std::string_view name, std::span<const core::Any> args,
                   Quelba::ScriptValue* result = nullptr);
// The function at a path like "Class.function".
bool TryCallPath(std::string_view path, std::span<const core::Any> args,
                 decltype(&Common::FindForScripts) find = &Common::FindDeepScriptValueByArr);

}  // namespace HotFix
