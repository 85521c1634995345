#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/Clock.h"
#include "script/values/Object.h"

// What the language asks of the world of host types: types by name, wrappers around host objects, enumerations. The
// language runs without a bridge; then no host type is known, and what needs one fails or gives null as said below.
//
// Types and methods travel as the script values that scripts see.
namespace Quelba {

class ScriptArray;

// Walks the items of a host collection.
class HostIterator {
public:
    virtual ~HostIterator() = default;
    virtual bool Next(ScriptValue& item) = 0;
};

class HostBridge {
public:
    virtual ~HostBridge() = default;

    // The installed bridge, or one that knows nothing. Install one before the first runtime is made; it is not owned.
    static HostBridge& Current() { return *Installed(); }
    static void Install(HostBridge* bridge) { Installed() = bridge ? bridge : &Nothing(); }

    // --- Types. Null when there is none of that name.
    virtual ScriptValue TypeByName(std::string_view fullName) { return {}; }
    virtual ScriptValue TypeValue(ScriptObject& object) { return {}; }  // of its host type
    virtual std::string TypeName(HostType type) { return {}; }
    virtual ScriptValue GenericType(const ScriptValue* types, int count) { return {}; }    // definition, arguments …
    virtual ScriptValue GenericMethod(const ScriptValue* types, int count) { return {}; }  // method, arguments …
    virtual ScriptValue FieldTypeOf(ScriptObject& target, ScriptText& member) { return {}; }
    virtual bool IsType(ScriptObject& target, ScriptObject& type) { return false; }
    virtual void SetFastReflectClass(ScriptObject& type, const ScriptValue& table) {}
    virtual bool IsFastReflectClass(ScriptObject& type) { return false; }

    // Only modules that are compiled in can be found. False: no such module.
    virtual bool PushAssembly(const ScriptValue& assembly) { return false; }

    // --- Objects
    // The wrapper through which scripts use a host object (tag 7, HostKind::Object); a new one each time.
    virtual ScriptValue Wrap(const ScriptValue& hostObject) { return hostObject; }
    // The number in a wrapped character or unsigned 64-bit integer; null for other host objects.
    virtual ScriptValue IntegerOf(const ScriptValue& hostView) { return {}; }
    // The date in a wrapped one; nothing for all others.
    virtual std::optional<core::Time> TimeOf(const ScriptValue& hostView) { return std::nullopt; }
    // The runtime itself and the language's version, as the globals "_SCRIPT" and "_VERSION".
    virtual ScriptValue RuntimeValue(Script& script) { return {}; }
    virtual ScriptValue VersionValue(Script& script) { return {}; }
    // Null when the wrapped object is no collection.
    virtual std::unique_ptr<HostIterator> Iterate(ScriptObject& wrapper) { return nullptr; }
    virtual ScriptValue CreateArray(const ScriptValue& elementType, int32_t length);
    virtual ScriptValue ToArray(ScriptArray& elements, const ScriptValue& elementType);

    // --- Byte arrays and lists of texts, as files and folders give them: host views. Without a bridge they are objects
    // that only the `io` library understands.
    virtual ScriptValue MakeBytes(std::string bytes);
    virtual std::optional<std::string> BytesOf(const ScriptValue& hostView);  // nothing when it is no byte array
    virtual ScriptValue MakeTexts(std::vector<std::string> texts);

    // --- Enumerations, by the type number that their values carry.
    virtual std::string EnumTypeName(uint32_t type) { return "Enum"; }
    virtual std::string EnumText(uint32_t type, int64_t value) { return std::to_string(value); }
    virtual ScriptValue ToEnum(const ScriptValue& enumType, const ScriptValue& nameOrNumber, bool ignoreCase);

private:
    static HostBridge& Nothing() {
        static HostBridge nothing;
        return nothing;
    }
    static HostBridge*& Installed() {
        static HostBridge* installed = &Nothing();
        return installed;
    }
};

}  // namespace Quelba
