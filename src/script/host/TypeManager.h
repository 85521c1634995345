#pragma once

// The host types that scripts reach: found by name, each with one member table and one script value.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "script/host/Conversion.h"
#include "script/host/UserdataType.h"

namespace Quelba {

class TypeManager {
public:
    // Gives the language its way to host types. Call it before the first runtime is made; again does nothing.
    static void Install();

    // --- By name: those of TypeNames.cpp, then the full names of registered classes and enumerations. Null: no such.
    static const core::Type* LoadType(std::string_view name);
    static void Add(const struct TypeName& name);  // one more, which lives as long as the process
    // As scripts write it, for messages too.
    static std::string NameOf(const core::Type& type);
    // Modules are parts of this program. False when there is none of that name; nothing is ever loaded.
    static bool PushAssembly(std::string_view module);

    // --- One per type
    static UserdataType& GetType(const core::Type& type);
    static ScriptValue GetUserdataType(const core::Type& type);
    static ScriptValue GetUserdataType(std::string_view name);
    static const Conversion& ConversionOf(const core::Type& type);

    // --- Generated member tables take the place of those that are read from the registry.
    static void SetFastReflectClass(const core::Type* type, std::shared_ptr<QuelbaFastReflectClass> table);
    static bool IsFastReflectClass(const core::Type* type) { return GetFastReflectClass(type) != nullptr; }
    static UserdataTypeFastReflect* GetFastReflectClass(const core::Type* type);

    // --- Values
    // The wrapper through which scripts use it; a new one each time.
    static ScriptValue Wrap(const HeapRef<HostValue>& value);
    // The number under which enumeration values carry their type.
    static uint32_t EnumNumber(const core::Type& type);
    static const core::Type& EnumType(uint32_t number);
    static const core::Type& ExactType(HostKind kind);

    // A host view of a new object or value of that type; fails when it cannot be made without arguments.
    static ScriptValue MakeDefault(const core::Type& type);
    // The app is told of each object that scripts make this way.
    static inline void (*onMade)(core::Object& object) = nullptr;

    // A service exists once, as the static `instance` or `Instance` of its class. Scripts reach all its members both
    // through the class and through that object.
    static bool IsService(const core::Type& type);
    static core::Object* ServiceOf(const core::Type& type);  // null when it is none, or not made yet

    // Lists and maps exist as types where a member or a name has one.
    static const core::Type* ArrayOf(const core::Type& element);
    static const core::Type* MapOf(const core::Type& key, const core::Type& element);
};

// What TypeNames.cpp lists.
struct TypeName {
    std::string_view name;
    core::TypeFn type;
    std::span<const core::Member> members{};  // that only scripts have
};
std::span<const TypeName> TypeNames();
// The members that it lists for this type alone, without its bases.
std::span<const core::Member> ExtraMembers(const core::Type& type);

}  // namespace Quelba
