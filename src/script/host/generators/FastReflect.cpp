/*
 * Lets generated code stand in for the registry when scripts call host methods, and lets script
 * functions stand in for host delegates. A method group describes its overloads as registry
 * members, so the choice among them is the inherited one, but the chosen overload is run by the
 * generated object under its index. Delegates are bound to a closure that converts the arguments,
 * calls the script function and stores its result.
 */
#include "script/host/generators/FastReflect.h"

#include "script/library/HostNumber.h"
#include "script/values/Convert.h"

namespace Quelba {

UserdataMethodFastReflect::UserdataMethodFastReflect(const core::Type& type, std::string_view name,
                                                     const std::vector<QuelbaFastReflectMethodInfo>& overloads,
                                                     std::unique_ptr<QuelbaFastReflectMethod> generated,
                                                     bool constructors)
    : UserdataMethodReflect(type, name, {}, constructors), method(std::move(generated)) {
    // Both deques keep their elements in place while they grow, so the members and parameter lists
    // handed on in earlier rounds stay valid.
    for (const QuelbaFastReflectMethodInfo& info : overloads) {
        std::vector<core::Parameter>& list = parameters.emplace_back();
        for (std::size_t i = 0; i < info.ParameterType.size(); ++i)
            list.push_back({info.ParameterType[i], info.RefOut[i]});
        // Only the last parameter can collect, so an overload with a ParamType needs at least one
        // parameter.
        if (info.ParamType) list.back().variadic = true;
        core::Member& member = members.emplace_back();
        member.isStatic = info.IsStatic;
        member.type = info.ReturnType;
        member.parameters = list;
        Add(member).RunBy(*method, info.MethodIndex);
    }
}

namespace {

// The result must already hold a value of this type, since bool and text are assigned to it. An
// integer that did not come as a number is first brought to 64 bits and then to its own size.
void KeepResult(const ScriptValue& value, const core::Type& type, void* result) {
    if (type.kind == core::Kind::Bool)
        *static_cast<bool*>(result) = value.IsTrue();
    else if (type.kind == core::Kind::Text)
        *static_cast<std::string*>(result) = value.ToUtf8();
    else if (type.kind == core::Kind::Float)
        TypeManager::ConversionOf(type).FromScript(HostNumber::ToDouble(value), result);
    else if (type.kind == core::Kind::Integer && !value.IsNumber())
        TypeManager::ConversionOf(type).FromScript(HostNumber::ToInteger<std::int64_t>(value), result);
    else
        TypeManager::ConversionOf(type).FromScript(value, result);
}

}  // namespace

core::Any GeneratedDelegateFactory::Create(const core::Type& delegateType, ScriptObject& called) {
    const core::Signature& signature = *delegateType.Signature();
    core::Any delegate = core::Any::Make(delegateType);
    // The closure owns a reference to the function, which keeps it alive as long as the delegate
    // can be called. The signature is merely referred to and has to outlast the closure.
    signature.bind(delegate.Data(), nullptr,
                   [&signature, function = HeapRef<ScriptObject>(&called)](void* const* arguments, void* result) {
                       std::vector<ScriptValue> values;
                       // The number of values so far is also the index of the next argument: the
                       // first parameter reads arguments[0], the second arguments[1].
                       for (const core::Parameter& each : signature.parameters)
                           values.push_back(TypeManager::ConversionOf(each.type()).ToScript(arguments[values.size()]));
                       const ScriptValue value = function->Call({}, values.data(), static_cast<int>(values.size()));
                       // There is no place for a result when the caller wants none.
                       if (result) KeepResult(value, signature.result(), result);
                   });
    return delegate;
}

core::Any GeneratedDelegateFactory::Combine(std::vector<core::Any> parts) {
    if (parts.empty()) return {};
    const core::Signature& signature = *parts.front().GetType()->Signature();
    core::Any joined = core::Any::Make(*parts.front().GetType());
    signature.bind(joined.Data(), nullptr,
                   [&signature, parts = std::move(parts)](void* const* arguments, void* result) {
                       // The parts run in order and share one result, so the last one decides:
                       // parts that return 1 and 2 give 2.
                       for (const core::Any& part : parts) signature.call(part.Data(), arguments, result);
                   });
    return joined;
}

void GeneratedDelegateFactory::FailType(const core::Type& delegateType, ScriptObject& function) {
    throw HostException("Delegate Type is not found : " + TypeManager::NameOf(delegateType) +
                        "  scriptObject : " + function.ToString()->ToUtf8());
}

}  // namespace Quelba
