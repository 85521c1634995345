#pragma once

// Types as generated source text names and lists them.

#include <string>
#include <vector>

#include "core/Type.h"

namespace Quelba {

struct QuelbaReflectUtil {
    // "UI.UIMail.Order" for a nested type, "Dictionary<string,UI.UIMail.Order>" for a closed one. Fails for "List" and
    // "Dictionary" themselves.
    static std::string GetFullName(const core::Type& type);
    // By those names; null entries come first.
    static void SortType(std::vector<const core::Type*>& types);
};

}  // namespace Quelba
