/*
 * Calls host methods for scripts: it picks the overload that fits the arguments, converts them
 * into host memory, runs the method and turns the result into a script value. A group keeps its
 * static and its other methods in separate lists, and Call lets the checks of FunctionData choose
 * before Invoke converts anything. Invoke relies on that choice and does not check the number of
 * arguments again. Short signatures of small values travel in plain 64-bit slots, the others in
 * typed storage that also serves collected and changed arguments. Both ways end in Run.
 */
#include "script/host/UserdataMethodReflect.h"

#include <algorithm>

#include "script/Error.h"
#include "script/host/MethodRedirect.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"
#include "script/values/Instance.h"

namespace Quelba {

namespace {

// The member of a script object through which an argument travels that the method may change.
ScriptText& RefOutValue() {
    // Interned on first use and then held through the detached pointer, so later calls reuse the
    // same key without looking it up again.
    static ScriptText& value = *ScriptText::Intern("value").Detach();
    return value;
}

// The value when it is a list or map of this type.
HostValue* CollectionIn(const ScriptValue& value, const core::Type& type) {
    if (type.kind != core::Kind::Array && type.kind != core::Kind::Map) return nullptr;
    const ScriptValue view = value.Value();  // the wrapper keeps it
    HostValue* const host = HostValue::Of(view);
    // Types are compared by address, because the method works on the host list itself: a list with
    // another element type gives null here and has to go through conversion.
    return host && &host->GetType() == &type ? host : nullptr;
}

// Room for the arguments of one call, which is on the stack for all but very long lists of parameters.
template <class T>
class Room {
public:
    // Up to 6 items stay in the array and the vector remains empty, which is how Data tells the
    // two apart; 7 items go to the vector.
    explicit Room(size_t count) : many(count > std::size(few) ? count : 0) {}
    T* Data() { return many.empty() ? few : many.data(); }

private:
    T few[6];
    std::vector<T> many;
};

}  // namespace

// Settles once what would otherwise be worked out at each call: the conversions, whether the short
// way will do, and whether the last parameter can collect.
FunctionData::FunctionData(const core::Member& member) : member(&member), result(member.type()) {
    for (const core::Parameter& each : member.parameters) {
        parameters.emplace_back(each.type());
        isSmall &= parameters.back().IsSmall();
        hasReferences |= each.byReference;
    }
    // InvokeSmall writes nothing back and has room for smallMax arguments, so references and
    // longer lists of parameters rule it out.
    if (hasReferences || parameters.size() > smallMax) isSmall = false;
    if (&member.type() != &core::TypeOf<void>() && !result.IsSmall()) isSmall = false;
    // A list that the method fills is the caller's.
    if (!parameters.empty() && parameters.back().Type().kind == core::Kind::Array &&
        !member.parameters.back().byReference) {
        // For a last parameter of type int[] this is the conversion of int, used on one argument
        // at a time. A variadic method takes its last arguments in no other way.
        rest = &TypeManager::ConversionOf(*parameters.back().Type().element);
        onlyCollects = member.parameters.back().variadic;
    }
}

bool FunctionData::IsGeneric(size_t types) const {
    // A method (Type, string) is generic for one type but not for two, since its second parameter
    // is no type. Zero types never match.
    return types > 0 && types <= parameters.size() &&
           std::all_of(parameters.begin(), parameters.begin() + static_cast<std::ptrdiff_t>(types),
                       [](const Conversion& each) { return each.Type().kind == core::Kind::TypeObject; });
}

ScriptValue FunctionData::Changeable(size_t index, const ScriptValue& argument) const {
    // A host list or map of the right type stands for itself; otherwise the argument is taken as a
    // map and its `value` is used.
    return CollectionIn(argument, parameters[index].Type()) ? argument : argument.GetValue(RefOutValue());
}

// `count` must not exceed the number of parameters. Both callers see to that: one requires equal
// numbers, the other leaves out the last parameter.
inline bool FunctionData::Accept(const ScriptValue* arguments, int count) const {
    for (int i = 0; i < count; ++i) {
        const Conversion& wanted = parameters[static_cast<size_t>(i)];
        if (!IsByReference(i)) {
            if (!wanted.Accepts(arguments[i])) return false;
            continue;
        }
        // What the method only gives back may be empty before.
        const ScriptValue given = Changeable(static_cast<size_t>(i), arguments[i]);
        if (!given.IsNull() && !wanted.Accepts(given)) return false;
    }
    return true;
}

bool FunctionData::CheckNormalType(const ScriptValue* arguments, int length) const {
    return !onlyCollects && length == static_cast<int>(parameters.size()) && Accept(arguments, length);
}

bool FunctionData::CheckArgsType(const ScriptValue* arguments, int length) const {
    // Without parameters this is -1, but then `rest` is null and the test below stops there. For
    // (string, int[]) it is 1: one string alone collects an empty list, a string and two numbers
    // collect two items.
    const int fixed = static_cast<int>(parameters.size()) - 1;
    return rest && length >= fixed && Accept(arguments, fixed) &&
           std::all_of(arguments + fixed, arguments + length,
                       [&](const ScriptValue& each) { return rest->Accepts(each); });
}

inline void FunctionData::Run(void* object, void* const* arguments, void* returned) const {
    // A generated table, once set by RunBy, goes before the redirect.
    if (fastMethod) return fastMethod->Call(object, methodIndex, arguments, returned);
    MethodRedirect::Call(*member, object, arguments, returned);
}

ScriptValue FunctionData::Invoke(void* object, const ScriptValue* arguments, int length, bool collect) const {
    return isSmall && !collect ? InvokeSmall(object, arguments) : InvokeAny(object, arguments, length, collect);
}

ScriptValue FunctionData::InvokeSmall(void* object, const ScriptValue* arguments) const {
    uint64_t values[smallMax], returned = 0;
    void* places[smallMax];
    const size_t count = parameters.size();
    for (size_t i = 0; i < count; ++i) {
        // Cleared first, since a conversion may fill only part of the 64 bits.
        values[i] = 0;
        places[i] = &values[i];
        parameters[i].FromScript(arguments[i], &values[i]);
    }
    Run(object, places, &returned);
    return result.ToScript(&returned);
}

ScriptValue FunctionData::InvokeAny(void* object, const ScriptValue* arguments, int length, bool collect) const {
    const size_t count = parameters.size(), fixed = collect ? count - 1 : count;
    Room<core::Any> values(count);
    Room<void*> addresses(count);
    void** const places = addresses.Data();
    for (size_t i = 0; i < count; ++i) {
        // Makes a value of the parameter's type inside the Any and points to it. The Any objects
        // own these values and live until the result is converted.
        places[i] = values.Data()[i].Become(parameters[i].Type());
        if (i >= fixed) continue;
        if (!IsByReference(static_cast<int>(i))) {
            parameters[i].FromScript(arguments[i], places[i]);
            continue;
        }
        const ScriptValue given = Changeable(i, arguments[i]);
        const HostValue* const collection = CollectionIn(given, parameters[i].Type());
        // A list given directly is changed in place, and so is one in `value` unless it is a copy.
        // Such a copy is converted into our own storage and written back after the call.
        if (collection && (!collection->IsCopy() || given.Get() == arguments[i].Get())) {
            places[i] = collection->ToChange();
            HostValue::OnReplaced(places[i], parameters[i].Type());
        } else if (!given.IsNull()) {
            parameters[i].FromScript(given, places[i]);
        }
    }
    if (collect) Collect(arguments + fixed, length - static_cast<int>(fixed), places[fixed]);

    core::Any returned;
    const bool returns = result.Type().kind != core::Kind::Void;
    Run(object, places, returns ? returned.Become(result.Type()) : nullptr);

    for (size_t i = 0; hasReferences && i < fixed; ++i) {
        // A place that no longer points to our storage is a collection that the method changed
        // where it lies, so nothing needs to be carried back.
        if (!member->parameters[i].byReference || places[i] != values.Data()[i].Data()) continue;
        auto* carrier = arguments[i].Get<ScriptInstance>();
        if (!carrier) {
            throw ExecutionException("带 ref out 标识的字段,必须传入 map, Index : " + std::to_string(i));
        }
        carrier->SetValue(RefOutValue(), parameters[i].ToScript(places[i]));
    }
    return returns ? result.ToScript(returned.Data()) : ScriptValue();
}

void FunctionData::Collect(const ScriptValue* arguments, int length, void* list) const {
    const core::Type& type = parameters.back().Type();
    // Sized before the loop, because At gives addresses into the list and a later resize could
    // move the items.
    type.Resize(list, static_cast<size_t>(std::max(length, 0)));
    for (int i = 0; i < length; ++i) {
        parameters.back().NeedItem(arguments[i]);
        rest->FromScript(arguments[i], type.At(list, static_cast<size_t>(i)));
    }
}

// --- The group

namespace {

// A method whose first parameters are given already.
class UserdataMethodGeneric final : public UserdataMethod {
public:
    UserdataMethodGeneric(UserdataMethodReflect method, std::vector<ScriptValue> types)
        : method(std::move(method)), types(std::move(types)) {}

    std::string MethodName() const override { return method.MethodName(); }
    ScriptValue Call(bool isStatic, const ScriptValue& target, const ScriptValue* parameters, int length) override {
        // A fresh copy for each call, with the types in front: types {Label} and the argument "x"
        // become (Label, "x"), which then goes through the normal choice of an overload.
        std::vector<ScriptValue> arguments = types;
        arguments.insert(arguments.end(), parameters, parameters + length);
        return method.Call(isStatic, target, arguments.data(), static_cast<int>(arguments.size()));
    }

private:
    UserdataMethodReflect method;
    const std::vector<ScriptValue> types;
};

// A method may come back to itself with no script between, as when a hook is the very method that it replaces.
constexpr char methodsTooDeep[] = "Methods of the host call each other too deeply";

// Two passes, so an exact fit wins over a collecting one wherever it is declared: with a variadic
// f(int[]) before f(int), the call f(1) still takes f(int). `collect` is set only by the second
// pass, so the caller must start it as false.
inline const FunctionData* Choose(const std::vector<FunctionData>& candidates, const ScriptValue* parameters,
                                  int length, bool& collect) {
    for (const FunctionData& each : candidates) {
        if (each.CheckNormalType(parameters, length)) return &each;
    }
    for (const FunctionData& each : candidates) {
        if (!each.CheckArgsType(parameters, length)) continue;
        collect = true;
        return &each;
    }
    return nullptr;
}

}  // namespace

UserdataMethodReflect::UserdataMethodReflect(const core::Type& type, std::string_view name,
                                             std::span<const core::Member* const> members, bool constructors)
    : type(&type), name(name), isConstructor(constructors) {
    for (const core::Member* each : members) Add(*each);
    // A second loop, so that the forms with default values left out come after all full methods.
    // They never collect, or a list that became last only by shortening would swallow surplus
    // arguments.
    for (const core::Member* each : members) {
        for (const core::Member* shorter = each->shorter; shorter; shorter = shorter->shorter) {
            ListOf(*each).emplace_back(*shorter).NeverCollect();
        }
    }
}

std::string UserdataMethodReflect::MethodName() const { return TypeManager::NameOf(*type) + "." + name; }

ScriptValue UserdataMethodReflect::Call(bool isStatic, const ScriptValue& target, const ScriptValue* parameters,
                                        int length) {
    try {
        // Stands inside the try, so that going too deep is reported like other failures of the
        // call.
        const NestingLimit<methodsTooDeep> nesting;
        bool collect = false;
        if (const FunctionData* chosen = Choose(isStatic ? staticMethods : methods, parameters, length, collect)) {
            return chosen->Invoke(isStatic || isConstructor ? nullptr : TargetOf(target), parameters, length, collect);
        }
        if (!isConstructor && TypeManager::IsService(*type)) {
            // For a service the other list is tried as well. A call on the class that finds an
            // object's method needs the service object, and without one it counts as no overload;
            // a static method called on the object runs with null.
            const FunctionData* const chosen = Choose(isStatic ? methods : staticMethods, parameters, length, collect);
            core::Object* const service = chosen && isStatic ? TypeManager::ServiceOf(*type) : nullptr;
            if (chosen && (service || !isStatic)) return chosen->Invoke(service, parameters, length, collect);
        }
        if (isConstructor && length == 0) return TypeManager::MakeDefault(*type);
        RaiseNoOverload(*type);
    } catch (const std::exception& error) {
        RaiseCallError(*type, error);
    }
}

void* UserdataMethodReflect::TargetOf(const ScriptValue& view) const {
    const HostValue* host = HostValue::Of(view);
    // The same type is the quick case; otherwise the method's type must be assignable from that of
    // the object, as with a method of a base class.
    if (!host || (&host->GetType() != type && !type->AssignableFrom(host->GetType()))) {
        throw HostException("The method " + name + " needs a " + TypeManager::NameOf(*type));
    }
    return host->Target();
}

// Looks through the object's methods before the static ones and takes the first match. The new
// group holds that member alone, and `isStatic` tells the caller which list it came from. `types`
// is moved from only on success.
MethodRef UserdataMethodReflect::MakeGenericMethod(std::vector<ScriptValue> types, bool& isStatic) const {
    for (const auto* list : {&methods, &staticMethods}) {
        for (const FunctionData& each : *list) {
            if (!each.IsGeneric(types.size())) continue;
            isStatic = list == &staticMethods;
            const core::Member* const only[] = {&each.Member()};
            return std::make_shared<UserdataMethodGeneric>(UserdataMethodReflect(*type, MethodName(), only),
                                                           std::move(types));
        }
    }
    throw ExecutionException("没有找到合适的泛型函数 " + MethodName());
}

}  // namespace Quelba
