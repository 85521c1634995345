#pragma once

// What the source text of the generators stands on.

#include <deque>

#include "script/Error.h"
#include "script/Script.h"
#include "script/host/QuelbaDelegateFactory.h"
#include "script/host/TypeManager.h"
#include "script/host/UserdataMethodReflect.h"

namespace Quelba {

struct QuelbaFastReflectMethodInfo {
    bool IsStatic;
    std::vector<core::TypeFn> ParameterType;
    std::vector<bool> RefOut;
    core::TypeFn ParamType;  // what the last parameter collects; null when it does not
    int MethodIndex;
    core::TypeFn ReturnType;
};

// A group of generated overloads. Calls choose among them as among the registry's, but there are no default values.
class UserdataMethodFastReflect final : public UserdataMethodReflect {
public:
    UserdataMethodFastReflect(const core::Type& type, std::string_view name,
                              const std::vector<QuelbaFastReflectMethodInfo>& overloads,
                              std::unique_ptr<QuelbaFastReflectMethod> method, bool constructors = false);

private:
    std::unique_ptr<QuelbaFastReflectMethod> method;
    std::deque<std::vector<core::Parameter>> parameters;
    std::deque<core::Member> members;
};

// Makes and joins delegates of any type that a generated factory has found in its list.
class GeneratedDelegateFactory : public IDelegateFactory {
public:
    core::Any Combine(std::vector<core::Any> parts) override;
    std::vector<core::Any> PartsOf(const core::Any& delegate) override { return {delegate}; }

protected:
    static core::Any Create(const core::Type& delegateType, ScriptObject& function);
    [[noreturn]] static void FailType(const core::Type& delegateType, ScriptObject& function);
};

}  // namespace Quelba
