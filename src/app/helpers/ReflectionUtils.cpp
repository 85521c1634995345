#include "app/helpers/ReflectionUtils.h"

#include "core/Log.h"
#include "script/host/MethodRedirect.h"
#include "script/host/StaticCall.h"

namespace Common {

core::Any ReflectionUtils::Read(core::Member::What what, core::Object* instance, const std::string& typeName,
                                const std::string& name) {
    const core::Type* const type = core::Type::Find(typeName);
    if (!type) return {};
    const core::Member* const member = type->Variable(name);
    if (!member || member->what != what || member->isStatic == (instance != nullptr) ||
        (instance && !instance->GetType().DerivesFrom(*type))) {
        core::Log::Error("{} {} does not exist!", what == core::Member::Field ? "field" : "property", name);
        return {};
    }
    core::Any value;
    member->Get(instance, value.Become(member->type()));
    return value;
}

core::Any ReflectionUtils::Invoke(const std::string& typeName, const std::string& name, std::vector<core::Any>& args) {
    const core::Type* const type = core::Type::Find(typeName);
    if (!type) return {};
    if (std::optional<core::Any> result = Quelba::CallStatic(*type, name, args)) return std::move(*result);
    core::Log::Error("method {} does not exist!", name);
    return {};
}

void ReflectionUtils::ReportCast(const char* what, const std::string& name) {
    core::Log::Error("{} {} cast failed!", what, name);
}

bool ReflectionUtils::ReplaceMethod(const core::Type& targetType, const std::string& targetMethod,
                                    const core::Type& injectType, const std::string& injectMethod,
                                    const std::vector<const core::Type*>& types) {
    return Quelba::MethodRedirect::ReplaceMethod(targetType, targetMethod, injectType, injectMethod, types);
}

// --- As scripts call them. A leading type is that of the result.

namespace {
using core::Any;
using core::Member;
using core::Type;
using Name = const std::string&;

Any OnlyAs(const Type* type, Any value, const char* what, Name name) {
    if (!value || (type && type->AssignableFrom(*value.GetType()))) return value;
    core::Log::Error("{} {} cast failed!", what, name);
    return {};
}

Any CallNamed(Name typeName, Name methodName, const std::vector<Any>& args) {
    return ReflectionUtils::Call<Any>(typeName, methodName, args);
}
Any CallAs(const Type* type, Name typeName, Name methodName, const std::vector<Any>& args) {
    return OnlyAs(type, CallNamed(typeName, methodName, args), "method", methodName);
}

template <Member::What what>
Any ValueOf(core::Object* instance, Name typeName, Name name) {
    return what == Member::Field ? ReflectionUtils::GetField<Any>(instance, typeName, name)
                                 : ReflectionUtils::GetProperty<Any>(instance, typeName, name);
}
template <Member::What what>
Any StaticValue(Name typeName, Name name) {
    return ValueOf<what>(nullptr, typeName, name);
}
template <Member::What what>
Any StaticValueAs(const Type* type, Name typeName, Name name) {
    return OnlyAs(type, StaticValue<what>(typeName, name), what == Member::Field ? "field" : "property", name);
}

bool Replace(const Type* target, Name method, const Type* inject, Name injectMethod,
             const std::vector<const Type*>& types) {
    return target && inject && ReflectionUtils::ReplaceMethod(*target, method, *inject, injectMethod, types);
}
// A filter, a binder, a calling convention and modifiers mean nothing to the registry.
bool ReplaceFiltered(const Type* target, Name method, const Type* inject, Name injectMethod, const Any&, const Any&,
                     const Any&, const std::vector<const Type*>& types, const Any&) {
    return Replace(target, method, inject, injectMethod, types);
}
void Wrap(const Type*, Name, const Type*, Name) {}
}  // namespace

CLASS_MEMBERS(ReflectionUtils, core::Object, NAMED(Call, &CallNamed), NAMED(Call, &CallAs),
              NAMED(GetField, &StaticValue<Member::Field>), NAMED(GetField, &ValueOf<Member::Field>),
              NAMED(GetField, &StaticValueAs<Member::Field>), NAMED(GetProperty, &StaticValue<Member::Property>),
              NAMED(GetProperty, &ValueOf<Member::Property>), NAMED(GetProperty, &StaticValueAs<Member::Property>),
              NAMED(ReplaceMethod, &Replace), NAMED(ReplaceMethod, &ReplaceFiltered), NAMED(WrapMethod, &Wrap))

}  // namespace Common
