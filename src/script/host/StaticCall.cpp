/*
 * Finds a static host method by name and argument types and runs it without converting arguments.
 * Util::Call also takes the type by name.
 */
#include "script/host/StaticCall.h"

#include <algorithm>
#include <vector>

#include "script/host/MethodRedirect.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"

namespace Quelba {

std::optional<core::Any> CallStatic(const core::Type& type, std::string_view name, std::span<core::Any> args) {
    const auto fits = [](const core::Any& argument, const core::Parameter& parameter) {
        return !argument || argument.GetType() == &parameter.type();
    };
    for (const core::Member* method : type.Methods(name)) {
        // The argument count must match exactly, so defaults are not filled in. The first fit
        // wins, which matters when an empty argument suits several overloads.
        if (!method->isStatic || !std::ranges::equal(args, method->parameters, fits)) continue;
        std::vector<void*> places;
        // An empty argument becomes a value of the parameter's type in place, so the caller's span
        // changes.
        for (std::size_t i = 0; i < args.size(); ++i)
            places.push_back(args[i] ? args[i].Data() : args[i].Become(method->parameters[i].type()));
        core::Any result;
        const core::Type& resultType = method->type();
        MethodRedirect::Call(*method, nullptr, places.data(),
                             resultType.kind == core::Kind::Void ? nullptr : result.Become(resultType));
        return result;
    }
    return std::nullopt;
}

core::Any Util::Call(std::string_view typeName, std::string_view methodName, std::span<core::Any> args) {
    const core::Type* const type = TypeManager::LoadType(typeName);
    // An unknown type, an unknown method and a void method all give the same empty result.
    return type ? CallStatic(*type, methodName, args).value_or(core::Any()) : core::Any();
}

}  // namespace Quelba
