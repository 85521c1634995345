#pragma once

// What scripts can do with any host list or map, whatever it holds; and lists and maps as types to be closed:
// genericType(importType("List"), importType("int"))().

#include "script/host/UserdataType.h"

namespace Quelba {

struct HostCollection {
    static bool IsCount(const core::Type& type, std::string_view name);
    // Null when the type is no list or map, or has no such method.
    static MethodRef Method(const core::Type& type, std::string_view name);

    static ScriptValue GetItem(const HostValue& list, int index);
    static void SetItem(const HostValue& list, int index, const ScriptValue& value);

    // "List" and "Dictionary"
    static const core::Type& List();
    static const core::Type& Dictionary();
    static int GenericParameters(const core::Type& definition);  // 0 when it is none
    // Only those that the program has somewhere exist. Null: it has none.
    static const core::Type* Close(const core::Type& definition, std::span<const core::Type* const> parameters);
};

}  // namespace Quelba
