#pragma once

// Lets calls that come through the registry (from scripts, from layouts by way of scripts) run another method. Calls in
// C++ are not redirected; services that want that have their hooks.

#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/Type.h"

namespace Quelba {

class MethodRedirect {
public:
    // Both methods need these parameters. False when there is no such pair.
    static bool ReplaceMethod(const core::Type& targetType, std::string_view targetMethod, const core::Type& injectType,
                              std::string_view injectMethod, std::span<const core::Type* const> parameters = {});
    static void Clear() { table.clear(); }

    // Calls what stands for the method now.
    static void Call(const core::Member& method, void* object, void* const* arguments, void* result) {
        if (table.empty()) [[likely]]
            return method.call(object, arguments, result);
        CallReplaced(method, object, arguments, result);
    }

private:
    struct Entry {
        const core::Member* target;
        const core::Member* inject;
        std::shared_ptr<core::Object> standIn;  // `this` of a method of another class
    };
    static void CallReplaced(const core::Member& method, void* object, void* const* arguments, void* result);
    static inline std::vector<Entry> table;
};

}  // namespace Quelba
