#pragma once

// Enumerations that know the names of their values.
//
//     ENUM_TYPE(MailKind, Mail = 0, Notice = 1)      // in a namespace; it is `enum class MailKind : int`
//     CLASS_ENUM(Order, Newest, Oldest)              // the same inside a class
//     EnumName(MailKind::Mail)                       // "Mail"
//     EnumFromName<MailKind>("Notice")               // nothing when there is no such name
//
// An enumerator may be computed from one before it, if that one has a value of its own.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>

namespace core {

class Type;
using TypeFn = const Type& (*)();

struct EnumMember {
    std::string_view name;
    std::int64_t value;
};

namespace detail {

template <class T>
constexpr std::string_view NameOf() {
    const std::string_view text = __PRETTY_FUNCTION__;
    const std::size_t begin = text.find("T = ") + 4;
    return text.substr(begin, text.find_first_of(";]", begin) - begin);
}

// Declared once more as fields of this type, the enumerators tell their values, whatever they were computed from. All
// of it is constant data, because every file that includes an enumeration pays for it.
class EnumEntry {
public:
    constexpr EnumEntry() = default;
    constexpr EnumEntry(std::int64_t value) : value(static_cast<int>(value)), isSet(true) {}
    constexpr EnumEntry(const EnumEntry& other) : EnumEntry(std::int64_t{other}) {}
    constexpr operator std::int64_t() const {
        if (!isSet) throw "an enumerator that another one is computed from needs a value of its own";
        return value;
    }
    int After(int before) const { return isSet ? value : before + 1; }

private:
    int value = 0;
    bool isSet = false;
};
struct EnumEntries {
    std::string_view declaration;
    std::span<const EnumEntry> values;
};

template <class T>
concept NamedEnum = std::is_enum_v<T> && requires(T* none) {
    CoreEnumEntries(none);
};
template <class E>
EnumEntries EntriesOf() {
    return CoreEnumEntries(static_cast<E*>(nullptr));
}

// Makes a type known by its name. An enumeration gives its entries, any other type the function that describes it.
struct Registrar {
    Registrar(std::string_view codeName, TypeFn type);
    Registrar(std::string_view codeName, EnumEntries (*entries)());
    std::string_view codeName;
    TypeFn type = nullptr;
    EnumEntries (*entries)() = nullptr;
    const Registrar* next;
};

// The type of that C++ name; one without members when it was never registered.
const Type& TypeNamed(std::string_view codeName);
template <NamedEnum E>
const Type& EnumType() {
    static const Type& type = TypeNamed(NameOf<E>());
    return type;
}
std::string_view EnumName(const Type& type, std::int64_t value);
const EnumMember* FindEnumMember(const Type& type, std::string_view name, bool ignoreCase);

}  // namespace detail

// Empty when the number has no name.
template <detail::NamedEnum E>
std::string_view EnumName(E value) {
    return detail::EnumName(detail::EnumType<E>(), static_cast<std::int64_t>(value));
}
template <detail::NamedEnum E>
std::optional<E> EnumFromName(std::string_view name, bool ignoreCase = false) {
    const EnumMember* member = detail::FindEnumMember(detail::EnumType<E>(), name, ignoreCase);
    return member ? std::optional<E>(static_cast<E>(member->value)) : std::nullopt;
}

}  // namespace core

#define ENUM_TYPE(E, ...) CORE_ENUM(inline, inline, E, __VA_ARGS__)
#define CLASS_ENUM(E, ...) CORE_ENUM(friend, static inline, E, __VA_ARGS__)

#define CORE_ENUM(function, variable, E, ...)                                              \
    enum class E : int { __VA_ARGS__ };                                                    \
    function ::core::detail::EnumEntries CoreEnumEntries(E*) {                             \
        struct CoreEntries {                                                               \
            ::core::detail::EnumEntry __VA_ARGS__;                                         \
        };                                                                                 \
        static constexpr CoreEntries entries{};                                            \
        return {#__VA_ARGS__,                                                              \
                {reinterpret_cast<const ::core::detail::EnumEntry*>(&entries),             \
                 sizeof entries / sizeof(::core::detail::EnumEntry)}};                     \
    }                                                                                      \
    variable const ::core::detail::Registrar coreRegistrar##E{::core::detail::NameOf<E>(), \
                                                              &::core::detail::EntriesOf<E>};
