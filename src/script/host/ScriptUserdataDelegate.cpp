/*
 * Lets scripts call, join and split host delegates, and make new ones from script functions.
 * Calling the type object turns a script function into a host delegate through
 * QuelbaDelegateFactory, and Make wraps a copy of it. Calling the wrapper converts the script
 * arguments into host storage, runs the signature's call and converts the result back. Plus and
 * Minus work on lists of parts and leave their operands as they are, and Join makes a new wrapper,
 * or null, of the parts that remain.
 */
#include "script/host/ScriptUserdataDelegate.h"

#include <algorithm>

#include "script/Error.h"
#include "script/host/QuelbaDelegateFactory.h"
#include "script/host/TypeManager.h"
#include "script/values/Function.h"

namespace Quelba {

ScriptUserdataDelegate::ScriptUserdataDelegate(core::Any made) : delegate(std::move(made)) {
    // The view has to be of the member, as the parameter has already been moved from here.
    value = HostValue::View(delegate);
    valueType = delegate.GetType();
}

ScriptValue ScriptUserdataDelegate::Make(const core::Type& type, const void* delegate) {
    // A delegate counts as empty when it equals a freshly made one of its type, so scripts see
    // null instead of a wrapper.
    const core::Any nothing = core::Any::Make(type);
    if (type.Equals(delegate, nothing.Data())) return {};
    return new ScriptUserdataDelegate(core::Any::Copy(type, delegate));
}

ScriptValue ScriptUserdataDelegate::Call(const ScriptValue&, const ScriptValue* parameters, int length) {
    const core::Signature& signature = *delegate.GetType()->Signature();
    // Only too few arguments are an error. With two parameters, one argument throws, while the
    // third of three is ignored.
    if (length < static_cast<int>(signature.parameters.size())) {
        throw HostException("A delegate of " + std::to_string(signature.parameters.size()) +
                            " parameters was called with " + std::to_string(length) + " arguments");
    }
    // `arguments` owns the converted values and `places` the raw pointers that the signature's
    // call takes. Both get their full size here and don't grow later, so the pointers stay good.
    std::vector<core::Any> arguments(signature.parameters.size());
    std::vector<void*> places(arguments.size());
    for (size_t i = 0; i < arguments.size(); ++i) {
        const core::Type& wanted = signature.parameters[i].type();
        places[i] = arguments[i].Become(wanted);
        TypeManager::ConversionOf(wanted).FromScript(parameters[i], places[i]);
    }
    const core::Type& returned = signature.result();
    const core::Any called = delegate;  // the call may let go of this wrapper
    const QuelbaDelegateFactory::Listening listening(called);
    if (returned.kind == core::Kind::Void) {
        signature.call(called.Data(), places.data(), nullptr);
        return {};
    }
    core::Any result = core::Any::Make(returned);
    signature.call(called.Data(), places.data(), result.Data());
    return TypeManager::ConversionOf(returned).ToScript(result.Data());
}

ScriptValue ScriptUserdataDelegate::Join(std::vector<core::Any> parts) {
    if (parts.empty()) return {};
    // A single part is passed on as it is, without being wrapped in a combination.
    core::Any whole = parts.size() == 1 ? std::move(parts[0]) : QuelbaDelegateFactory::Combine(std::move(parts));
    return whole ? new ScriptUserdataDelegate(std::move(whole)) : nullptr;
}

ScriptValue ScriptUserdataDelegate::Plus(const ScriptValue& other) {
    std::vector<core::Any> parts{delegate};
    // The other operand is brought to this delegate's own type first. Null adds no part, which
    // gives a new wrapper of the same delegate.
    if (!other.IsNull()) parts.push_back(TypeManager::ConversionOf(*delegate.GetType()).Converted(other));
    return Join(std::move(parts));
}

// Takes out the last run of parts that is equal to the other one's.
ScriptValue ScriptUserdataDelegate::Minus(const ScriptValue& other) {
    auto* wrapper = dynamic_cast<ScriptUserdataDelegate*>(other.Get());
    if (!wrapper) return ScriptUserdata::Minus(other);
    std::vector<core::Any> parts = QuelbaDelegateFactory::PartsOf(delegate);
    const auto same = [](const core::Any& a, const core::Any& b) {
        return a.GetType() == b.GetType() && a.GetType()->Equals(a.Data(), b.Data());
    };
    const std::vector<core::Any> taken = QuelbaDelegateFactory::PartsOf(wrapper->delegate);
    // The parts must match as one unbroken run. Taking B C from A B C B C leaves A B C, but taking
    // A C from A B C removes nothing.
    const auto found = std::find_end(parts.begin(), parts.end(), taken.begin(), taken.end(), same);
    if (found != parts.end()) parts.erase(found, found + std::ssize(taken));
    return Join(std::move(parts));
}

ScriptValue ScriptUserdataDelegate::GetValue(ScriptText& key) {
    if (key.ToUtf8() == "Type") return TypeManager::GetUserdataType(TypeOf(valueType));
    return ScriptUserdata::GetValue(key);
}

TextRef ScriptUserdataDelegate::ToString() { return ScriptText::FromUtf8(TypeManager::NameOf(TypeOf(valueType))); }

// --- The type

ScriptUserdataDelegateType::ScriptUserdataDelegateType(const core::Type& type) {
    value = HostValue::View(&type);
    valueType = &type;
}

ScriptValue ScriptUserdataDelegateType::Call(const ScriptValue&, const ScriptValue* parameters, int length) {
    ScriptObject* const function = Arg(parameters, length, 0).Get();
    const core::Type& type = TypeOf(valueType);
    // A null argument and an empty result of the factory both end in the exception below.
    const core::Any made = function ? QuelbaDelegateFactory::CreateDelegate(type, *function) : core::Any();
    if (!made) throw HostException("A " + TypeManager::NameOf(type) + " is made from a function");
    return ScriptUserdataDelegate::Make(type, made.Data());
}

TextRef ScriptUserdataDelegateType::ToString() { return ScriptText::FromUtf8(TypeManager::NameOf(TypeOf(valueType))); }

}  // namespace Quelba
