/*
 * Finds tables and functions by name in the script runtime, and calls them so that a failing
 * script does not stop the host. Paths are split at the dots and followed from a value or from the
 * globals. Hooks go through TryCall, whose false tells the caller to do the work itself, while
 * frame functions go through RunFrameFunction, which logs a repeated failure once. Neither runs
 * anything when the runtime is gone.
 */
#include "hotfix/ScriptLookup.h"

#include <algorithm>
#include <set>

#include "core/Log.h"
#include "hotfix/ScriptManager.h"
#include "script/Error.h"
#include "script/Script.h"
#include "script/host/Conversion.h"
#include "script/values/Convert.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

using Quelba::ScriptValue;

namespace Common {

// Empty parts are kept: "a..b" gives "a", "" and "b", and "a." gives "a" and "". Even an empty
// text gives one part, because the loop also runs when start equals the size.
std::vector<std::string> SplitNames(std::string_view names) {
    std::vector<std::string> parts;
    for (std::size_t start = 0, end; start <= names.size(); start = end + 1) {
        end = std::min(names.find('.', start), names.size());
        parts.emplace_back(names.substr(start, end - start));
    }
    return parts;
}

ScriptValue FindDeepScriptValue(Quelba::Script& script, const ScriptValue& root, std::string_view names) {
    std::vector<std::string> parts = SplitNames(names);
    return FindDeepScriptValueByArr(script, root, parts);
}

// Returns the last value reached and leaves in `names` what was not found. For A.B.C where B has
// no C, the result is B and `names` holds "C", so a caller must look at `names` to know whether
// the whole path was found.
ScriptValue FindDeepScriptValueByArr(Quelba::Script& script, const ScriptValue& root, std::vector<std::string>& names) {
    ScriptValue reached = root;
    while (!names.empty()) {
        ScriptValue next = reached.IsNull() ? script.GetOwnGlobal(names.front())
                                            : reached.GetValue(*Quelba::ScriptText::Intern(names.front()));
        if (next.IsNull()) break;
        reached = std::move(next);
        names.erase(names.begin());
    }
    return reached;
}

// Differs in the first name, which is looked up with GetGlobal and not GetOwnGlobal. If that finds
// nothing the result is null and `names` is untouched.
ScriptValue FindForScripts(Quelba::Script& script, const ScriptValue& root, std::vector<std::string>& names) {
    if (!root.IsNull() || names.empty()) return FindDeepScriptValueByArr(script, root, names);
    const ScriptValue first = script.GetGlobal(names.front());
    if (first.IsNull()) return first;
    names.erase(names.begin());
    return FindDeepScriptValueByArr(script, first, names);
}

}  // namespace Common

namespace HotFix {

bool IsTable(const ScriptValue& value) {
    return value.Get<Quelba::ScriptInstance>() || value.Get<Quelba::ScriptType>();
}

ScriptValue GlobalTable(Quelba::Script& script, const std::string& name) {
    const ScriptValue known = script.GetOwnGlobal(name);
    if (IsTable(known)) return known;
    // A value that a script put there under this name is not overwritten; only a missing global is
    // created.
    if (!known.IsNull()) {
        throw Quelba::HostException("The global " + name + " is a " + known.ValueTypeName() +
                                    " and cannot hold the functions of the class of that name");
    }
    const ScriptValue made = script.CreateMap();
    script.SetGlobal(name, made);
    return made;
}

namespace {

std::set<std::string> toldFailures;

void LogFailure(std::string_view name, const std::string& error) {
    core::Log::Warning("ScriptComponent.Call is error func:{}  {}", name, error);
}

// `find` runs inside the try, so a failing lookup is logged like a failing call. `result` is
// written only on success. False does not prove that nothing ran: a function may have failed
// halfway.
bool TryCall(std::string_view name, std::span<const core::Any> args, ScriptValue* result, auto find) {
    // Services that outlive the runtime keep their tables, which nothing can run any more.
    if (!Quelba::ScriptManager::script) return false;
    try {
        const ScriptValue function = find();
        if (function.IsNull()) return false;
        ScriptValue returned = function.call({}, args);
        if (result) *result = std::move(returned);
        return true;
    } catch (const std::exception& error) {
        LogFailure(name, Quelba::Util::FullText(error));
        return false;
    }
}

}  // namespace

void RunFrameFunction(std::string_view name, ScriptValue function) {
    if (function.IsNull() || !Quelba::ScriptManager::script) return;
    try {
        function.Call({});
    } catch (const std::exception& error) {
        const std::string text = Quelba::Util::FullText(error);
        constexpr std::size_t manyFailures = 100;  // texts may hold a number that changes in every frame
        // A text that is already in the set is not logged again. With 100 different ones stored,
        // further failures stay silent until the set is cleared.
        if (toldFailures.size() < manyFailures && toldFailures.insert(text).second) LogFailure(name, text);
    }
}

// The set is shared by all objects, so binding any one of them lets the failures of all be logged
// again.
void TellFrameFailuresAgain() { toldFailures.clear(); }

bool HasHook(const ScriptValue& table, std::string_view name) {
    try {
        return Quelba::ScriptManager::script && IsTable(table) && !table.Get()->Member(name).IsNull();
    } catch (const std::exception&) {
        return true;  // the call then logs what is wrong with the table
    }
}

bool TryCallMember(const ScriptValue& table, std::string_view name, std::span<const core::Any> args,
                   ScriptValue* result) {
    return TryCall(name, args, result, [&] { return table.GetValue(*Quelba::ScriptText::Intern(name)); });
}

// The runtime can be used without a test here, because TryCall returns before it calls this lambda
// when there is none.
bool TryCallPath(std::string_view path, std::span<const core::Any> args, decltype(&Common::FindForScripts) find) {
    return TryCall(path, args, nullptr, [&] {
        std::vector<std::string> names = Common::SplitNames(path);
        return find(*Quelba::ScriptManager::script, {}, names);
    });
}

}  // namespace HotFix
