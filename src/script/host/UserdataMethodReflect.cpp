#include "script/host/UserdataMethodReflect.h"

#include <algorithm>

#include "script/Convert.h"
#include "script/Error.h"
#include "script/Instance.h"
#include "script/host/MethodRedirect.h"
#include "script/host/TypeManager.h"

namespace Quelba {

namespace {

// The member of a script object through which an argument travels that the method may change.
ScriptText& RefOutValue() {
    static ScriptText& value = *ScriptText::Intern("value").Detach();
    return value;
}

// Values of any types for the time of one call.
class Values {
public:
    explicit Values(size_t count) : values(count > std::size(few) ? new core::Any[count] : few) {}
    ~Values() {
        if (values != few) delete[] values;
    }
    Values(const Values&) = delete;
    core::Any& operator[](size_t index) const { return values[index]; }

private:
    core::Any few[6];
    core::Any* const values;
};

}  // namespace

FunctionData::FunctionData(const core::Member& member) : member(&member), result(member.type()) {
    for (const core::Parameter& each : member.parameters) {
        parameters.emplace_back(each.type());
        isSmall &= parameters.back().IsSmall();
        hasReferences |= each.byReference;
    }
    if (hasReferences || parameters.size() > smallMax) isSmall = false;
    if (&member.type() != &core::TypeOf<void>() && !result.IsSmall()) isSmall = false;
    if (!parameters.empty() && parameters.back().Type().kind == core::Kind::Array) {
        rest = &TypeManager::ConversionOf(*parameters.back().Type().element);
        onlyCollects = member.parameters.back().variadic;
    }
}

bool FunctionData::IsGeneric(size_t types) const {
    return types > 0 && types <= parameters.size() &&
           std::all_of(parameters.begin(), parameters.begin() + static_cast<std::ptrdiff_t>(types),
                       [](const Conversion& each) { return each.Type().kind == core::Kind::TypeObject; });
}

const ScriptValue& FunctionData::Given(const ScriptValue& argument, int index, ScriptValue& scratch) const {
    if (!hasReferences || !member->parameters[static_cast<size_t>(index)].byReference) return argument;
    scratch = argument.GetValue(RefOutValue());
    return scratch;
}

bool FunctionData::CheckNormalType(const ScriptValue* arguments, int length) const {
    if (onlyCollects || length != static_cast<int>(parameters.size())) return false;
    for (int i = 0; i < length; ++i) {
        ScriptValue scratch;
        const ScriptValue& given = Given(arguments[i], i, scratch);
        // What the method only gives back may be empty before.
        if (&given == &scratch && given.IsNull()) continue;
        if (!parameters[static_cast<size_t>(i)].Accepts(given)) return false;
    }
    return true;
}

bool FunctionData::CheckArgsType(const ScriptValue* arguments, int length) const {
    const int fixed = static_cast<int>(parameters.size()) - 1;
    if (!rest || length < fixed) return false;
    for (int i = 0; i < length; ++i) {
        ScriptValue scratch;
        const Conversion& wanted = i < fixed ? parameters[static_cast<size_t>(i)] : *rest;
        if (!wanted.Accepts(i < fixed ? Given(arguments[i], i, scratch) : arguments[i])) return false;
    }
    return true;
}

ScriptValue FunctionData::Invoke(void* object, const ScriptValue* arguments, int length, bool collect) const {
    return isSmall && !collect ? InvokeSmall(object, arguments) : InvokeAny(object, arguments, length, collect);
}

ScriptValue FunctionData::InvokeSmall(void* object, const ScriptValue* arguments) const {
    uint64_t values[smallMax], returned = 0;
    void* places[smallMax];
    const size_t count = parameters.size();
    for (size_t i = 0; i < count; ++i) {
        values[i] = 0;
        places[i] = &values[i];
        parameters[i].FromScript(arguments[i], &values[i]);
    }
    MethodRedirect::Call(*member, object, places, &returned);
    return result.ToScript(&returned);
}

ScriptValue FunctionData::InvokeAny(void* object, const ScriptValue* arguments, int length, bool collect) const {
    const size_t count = parameters.size(), fixed = collect ? count - 1 : count;
    const Values values(count);
    std::vector<void*> many(count > 6 ? count : 0);
    void* few[6];
    void** const places = count > 6 ? many.data() : few;
    for (size_t i = 0; i < count; ++i) {
        places[i] = values[i].Become(parameters[i].Type());
        if (i >= fixed) continue;
        ScriptValue scratch;
        const ScriptValue& given = Given(arguments[i], static_cast<int>(i), scratch);
        if (&given != &scratch || !given.IsNull()) parameters[i].FromScript(given, places[i]);
    }
    if (collect) Collect(arguments + fixed, length - static_cast<int>(fixed), places[fixed]);

    core::Any returned;
    const bool returns = result.Type().kind != core::Kind::Void;
    MethodRedirect::Call(*member, object, places, returns ? returned.Become(result.Type()) : nullptr);

    for (size_t i = 0; hasReferences && i < fixed; ++i) {
        if (!member->parameters[i].byReference) continue;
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
    type.Resize(list, static_cast<size_t>(std::max(length, 0)));
    for (int i = 0; i < length; ++i) rest->FromScript(arguments[i], type.At(list, static_cast<size_t>(i)));
}

// --- The group

namespace {

// A method whose first parameters are given already.
class UserdataMethodGeneric final : public UserdataMethod {
public:
    UserdataMethodGeneric(std::string name, FunctionData function, std::vector<ScriptValue> types,
                          const core::Type& type)
        : name(std::move(name)), function(std::move(function)), types(std::move(types)), type(type) {}

    std::string MethodName() const override { return name; }
    ScriptValue Call(bool, const ScriptValue& target, const ScriptValue* parameters, int length) override {
        std::vector<ScriptValue> arguments = types;
        arguments.insert(arguments.end(), parameters, parameters + length);
        const int count = static_cast<int>(arguments.size());
        const bool isNormal = function.CheckNormalType(arguments.data(), count);
        if (!isNormal && !function.CheckArgsType(arguments.data(), count)) {
            throw ExecutionException("类[" + TypeManager::NameOf(type) + "] 找不到合适的函数 [" + name + "]");
        }
        void* object = nullptr;
        if (!function.IsStatic()) {
            const HostValue* host = HostValue::Of(target);
            if (!host || !type.AssignableFrom(host->GetType())) {
                throw HostException("The method " + name + " needs its object as first argument");
            }
            object = host->Target();
        }
        return function.Invoke(object, arguments.data(), count, !isNormal);
    }

private:
    const std::string name;
    const FunctionData function;
    const std::vector<ScriptValue> types;
    const core::Type& type;
};

}  // namespace

UserdataMethodReflect::UserdataMethodReflect(const core::Type& type, std::string_view name,
                                             std::span<const core::Member* const> members, bool constructors)
    : type(&type), name(name), isConstructor(constructors) {
    for (const core::Member* each : members) {
        (each->isStatic && !constructors ? staticMethods : methods).emplace_back(*each);
    }
}

std::string UserdataMethodReflect::MethodName() const { return TypeManager::NameOf(*type) + "." + name; }

ScriptValue UserdataMethodReflect::Call(bool isStatic, const ScriptValue& target, const ScriptValue* parameters,
                                        int length) {
    try {
        const std::vector<FunctionData>& candidates = isStatic ? staticMethods : methods;
        for (const FunctionData& each : candidates) {
            if (each.CheckNormalType(parameters, length)) {
                return each.Invoke(isStatic || isConstructor ? nullptr : TargetOf(target), parameters, length, false);
            }
        }
        for (const FunctionData& each : candidates) {
            if (each.CheckArgsType(parameters, length)) {
                return each.Invoke(isStatic || isConstructor ? nullptr : TargetOf(target), parameters, length, true);
            }
        }
        if (isConstructor && length == 0) return TypeManager::MakeDefault(*type);
        throw ExecutionException("类[" + TypeManager::NameOf(*type) + "] 找不到合适的函数 [" + MethodName() + "]");
    } catch (const std::exception& error) {
        FailCall(error);
    }
}

void UserdataMethodReflect::FailCall(const std::exception& error) const {
    throw ExecutionException("类[" + TypeManager::NameOf(*type) + "] 调用函数出错 [" + MethodName() +
                             "] : " + Util::FullText(error));
}

void* UserdataMethodReflect::TargetOf(const ScriptValue& view) const {
    const HostValue* host = HostValue::Of(view);
    if (!host || (&host->GetType() != type && !type->AssignableFrom(host->GetType()))) {
        throw HostException("The method " + name + " needs a " + TypeManager::NameOf(*type));
    }
    return host->Target();
}

MethodRef UserdataMethodReflect::MakeGenericMethod(std::vector<ScriptValue> types, bool& isStatic) const {
    for (const auto* list : {&methods, &staticMethods}) {
        for (const FunctionData& each : *list) {
            if (!each.IsGeneric(types.size())) continue;
            isStatic = each.IsStatic();
            return std::make_shared<UserdataMethodGeneric>(MethodName(), each, std::move(types), *type);
        }
    }
    throw ExecutionException("没有找到合适的泛型函数 " + MethodName());
}

}  // namespace Quelba
