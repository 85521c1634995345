#pragma once

// The one script runtime of the app, and the scripts that run in it. A script that fails never takes the app down: the
// error is logged with its place, and the result is null.

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/Any.h"
#include "core/Type.h"
#include "script/host/HostType.h"
#include "script/machine/LongRuns.h"

namespace HotFix {
class ScriptBase;
class ScriptComponentBase;
}  // namespace HotFix

namespace Quelba {

class Guest;

class ScriptManager : public core::Object {
    CLASS_TYPE(ScriptManager)

public:
    static inline ScriptManager* instance = nullptr;
    // Every hot-fix table, story variable and global lives in it. Null while there is no manager.
    static inline Script* script = nullptr;

    ScriptManager();
    ~ScriptManager() override;

    // Gives the runtime its ways to the app. Again leaves the same state.
    void Init();
    // Runs `main` of the bundle "hotfix" and `gameCommon` of "ingamescript", once everything that the start downloads
    // is in place.
    void LoadMainScript();
    void Breathe() {}

    // --- Running. `source` names the text in error messages.
    ScriptValue Execute(const std::string& text, const std::string& source = "Undefined");
    ScriptValue ExecuteFor(Guest& guest, const std::string& text, const std::string& source);
    // A text that ships with the app, by its path below assets/scripts, without ".script".
    ScriptValue RunScriptFile(const std::string& path);

    // --- Global functions and variables
    ScriptValue ExecuteFunc(const std::string& name, const std::vector<core::Any>& args);
    // An empty text: no argument. A missing one: null. `this` is the function's own name.
    ScriptValue ExecuteFunc(const std::string& name, const std::optional<std::string>& arg);
    ScriptValue ExecuteFunc(const std::string& name, const char* arg) {
        return ExecuteFunc(name, arg ? std::optional<std::string>(arg) : std::nullopt);
    }
    ScriptValue ExecuteVariable(const std::string& name);
    // The function at a path like "Class.function"; true when it ran to its end.
    static bool ScriptCall(std::string_view path, std::span<const core::Any> args = {});

    // --- Binding objects that exist to a script table. An empty name keeps the object's; a missing one is its class's.
    void AddBindScript(HotFix::ScriptBase& obj, const std::optional<std::string>& scriptName);
    void AddMonoBindScript(HotFix::ScriptComponentBase& com, const std::optional<std::string>& scriptName);
    // The service of that class.
    static void InstanceBindScript(const std::string& typeName);

    // For developers: logs the global "_m1", or what it gives for 13 when it is a function.
    void Test();

private:
    class ScriptPrint;
    using Report = std::function<void(const std::string& message)>;
    static ScriptValue Run(const std::function<ScriptValue()>& load, const Report& report);

    std::unique_ptr<Script> runtime;
    LongRuns longRuns;
};

}  // namespace Quelba
