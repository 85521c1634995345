#pragma once

// Base of every service and screen controller whose behaviour a script may replace after release.
//
//     void LoginLogic::Init() {
//         if (ScriptCall("Init")) return;       // a script did it
//         ...
//     }
//
// Until a script binds the object, a hook costs one test of `map`.

#include <span>
#include <string>
#include <string_view>

#include "core/Any.h"
#include "core/Type.h"
#include "script/host/HostType.h"

namespace HotFix {

class IScriptBaseInterface {
public:
    virtual ~IScriptBaseInterface() = default;
    virtual void InitScript(Quelba::Script* script = nullptr) = 0;
    virtual bool ScriptCall(std::string_view name, std::span<const core::Any> args = {}) = 0;
    virtual Quelba::ScriptValue ScriptCallRetSV(std::string_view name, std::span<const core::Any> args = {}) = 0;
};

// An object's table, and the hooks into it.
class ScriptBound : public IScriptBaseInterface {
public:
    std::string scriptName;  // of its table; the class's full name once bound, unless set before
    Quelba::Script* m_Script = nullptr;
    Quelba::ScriptValue Runtime() const;          // the same for scripts
    Quelba::ScriptValue map;                      // its table; null until bound
    virtual std::string scriptLocalPath() const;  // where authors keep its script

    // True only when the table has a function of that name and it ran to its end.
    bool ScriptCall(std::string_view name, std::span<const core::Any> args = {}) final {
        return !map.IsNull() && CallHook(name, args, nullptr);
    }
    Quelba::ScriptValue ScriptCallRetSV(std::string_view name, std::span<const core::Any> args = {}) final {
        Quelba::ScriptValue result;
        if (!map.IsNull()) CallHook(name, args, &result);
        return result;
    }

private:
    bool CallHook(std::string_view name, std::span<const core::Any> args, Quelba::ScriptValue* result);
};

class ScriptBase : public core::Object, public ScriptBound {
    CLASS_TYPE(ScriptBase)

public:
    Quelba::ScriptValue BreatheFunc;  // the table's function of that name, taken when it was bound

    // Runs the class's own script text, then finds or makes the table. Without a runtime: the app's.
    void InitScript(Quelba::Script* script = nullptr) override;
    virtual void InitStaticScript() {}
    // The function at "Class.function" of the global table.
    static bool ScriptStaticCall(std::string_view classFuncName, std::span<const core::Any> args = {});
    static bool ScriptStaticCall(std::string_view className, std::string_view func,
                                 std::span<const core::Any> args = {});
    // Runs BreatheFunc, for a service that offers its frames to scripts.
    void ScriptBreathe();

    void ScriptScriptFunctionSwitch(std::string_view key, const Quelba::ScriptValue& value);
};

// The same for static methods: their hooks are functions of the global table that is named after the class.
// `result` gets what the function returned.
bool CallClassHook(const core::Type& type, std::string_view name, std::span<const core::Any> args = {},
                   Quelba::ScriptValue* result = nullptr);

// A service is one instance, kept in T::instance for the life of the app. It is made, published, and bound to its
// script when one asked for that, in this order, because binding may run code that reads T::instance; `Init` starts it
// later.
void BindIfRegistered(ScriptBase& object);

// Scripts know some services as `Instance`.
template <class T>
T*& InstanceOf() {
    if constexpr (requires { T::Instance; }) {
        return T::Instance;
    } else {
        return T::instance;
    }
}

template <class T>
T& MakeService() {
    InstanceOf<T>() = new T;
    if constexpr (std::is_base_of_v<ScriptBase, T>) BindIfRegistered(*InstanceOf<T>());
    return *InstanceOf<T>();
}

}  // namespace HotFix
