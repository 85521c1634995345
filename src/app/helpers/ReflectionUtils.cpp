#include "app/helpers/ReflectionUtils.h"

#include "core/Log.h"

namespace Common {

core::Any ReflectionUtils::Read(core::Member::What what, core::Object* instance, const std::string& typeName,
                                const std::string& name) {
    const core::Type* const type = core::Type::Find(typeName);
    if (!type) return {};
    const core::Member* const member = type->Variable(name);
    if (!member || member->what != what || member->isStatic == (instance != nullptr)) {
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
    for (const core::Member* method : type->Methods(name)) {
        const auto fits = [](const core::Any& argument, const core::Parameter& parameter) {
            return !argument || argument.GetType() == &parameter.type();
        };
        if (!method->isStatic || !std::ranges::equal(args, method->parameters, fits)) continue;
        std::vector<void*> places;
        for (std::size_t i = 0; i < args.size(); ++i)
            places.push_back(args[i] ? args[i].Data() : args[i].Become(method->parameters[i].type()));
        core::Any result;
        const core::Type& resultType = method->type();
        method->Call(nullptr, places.data(), resultType.kind == core::Kind::Void ? nullptr : result.Become(resultType));
        return result;
    }
    core::Log::Error("method {} does not exist!", name);
    return {};
}

void ReflectionUtils::ReportCast(const char* what, const std::string& name) {
    core::Log::Error("{} {} cast failed!", what, name);
}

CLASS_MEMBERS(ReflectionUtils, core::Object)

}  // namespace Common
