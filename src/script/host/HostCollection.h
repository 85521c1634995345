#pragma once

// What scripts can do with any host list, map or JSON record, whatever it holds; and lists and maps as types to be
// closed: genericType(importType("List"), importType("int"))().

#include <optional>
#include <vector>

#include "script/host/UserdataType.h"

namespace Quelba {

// What lies in a list, a map or a JSON record, until that changes.
struct Contents {
    const core::Type& type;
    void* place;

    bool IsJson() const;
    bool IsList() const;
    bool IsMap() const;
    const core::Type& Key() const;
    const core::Type& Element() const;
    std::size_t Count() const;  // of a list
    void* At(std::size_t index) const;
    void* Find(const void* key) const;  // null when there is none
};

struct HostCollection {
    // Null when the type is no collection, or has no such property or method.
    using Getter = ScriptValue (*)(HostValue& collection);
    static Getter Property(const core::Type& type, std::string_view name);
    static MethodRef Method(const core::Type& type, std::string_view name);

    static ScriptValue GetItem(HostValue& list, int index);
    static void SetItem(HostValue& list, int index, const ScriptValue& value);
    static bool IsMap(const HostValue& host);
    static std::vector<core::Any> Keys(const HostValue& map);
    static std::optional<ScriptValue> GetItem(HostValue& map, const core::Any& key);

    // "List" and "Dictionary"
    static const core::Type& List();
    static const core::Type& Dictionary();
    static int GenericParameters(const core::Type& definition);  // 0 when it is none
    // Only those that the program has somewhere exist. Null: it has none.
    static const core::Type* Close(const core::Type& definition, std::span<const core::Type* const> parameters);
};

}  // namespace Quelba
