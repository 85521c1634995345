// What the language asks of host types, answered from the type registry.

#include <cxxabi.h>

#include <set>

#include "script/Error.h"
#include "script/HostBridge.h"
#include "script/Script.h"
#include "script/host/HostCollection.h"
#include "script/host/RuntimeTypes.h"
#include "script/host/ScriptUserdataObject.h"
#include "script/host/ScriptUserdataType.h"
#include "script/host/TypeManager.h"
#include "script/host/UserdataMethodReflect.h"
#include "script/values/Array.h"

namespace Quelba {

// Types are told apart by address, so this one and the next must each exist once.
const core::Type& RuntimeTypes::Runtime() {
    static const core::Type type({.codeName = "Quelba::Script"});
    return type;
}

const core::Type& RuntimeTypes::LanguageVersion() {
    static const core::Type type({.codeName = "Quelba::Version"});
    return type;
}

namespace {

// An entry of a host map or JSON object, as a walk gives it.
struct KeyValuePair {
    STRUCT_TYPE(KeyValuePair)
    ScriptValue Key, Value;
};
CLASS_MEMBERS(KeyValuePair, void, Key, Value)

using Bytes = std::vector<unsigned char>;
using Texts = std::vector<std::string>;

// What a wrapper stands for. A namespace is its name, and other objects of the language are of their own C++ class.
const core::Type& TypeBehind(ScriptObject& object) {
    // A host type comes first. What has none is named after its dynamic C++ class, so that objects
    // of the language can be compared by type as well.
    if (object.Type()) return TypeOf(object.Type());
    if (object.Kind() == ObjectType::Namespace) return core::TypeOf<std::string>();
    // A set does not move its strings when it grows, and this one is not freed, so the views stay
    // good. The same name asked for again finds the string that is already there.
    static auto& names = *new std::set<std::string>;  // the registry keeps views of them
    // The demangler allocates with malloc, hence std::free. It gives null when it fails, and the
    // general name below is used then.
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr), std::free);
    return core::detail::TypeNamed(*names.emplace(name ? name.get() : "Quelba::ScriptObject").first);
}

class ListIterator final : public HostIterator {
public:
    explicit ListIterator(HostValue& list) : list(&list), count(Count()) {}
    // The length is checked before the end, so a change made at the last element is reported too.
    // An element that was replaced meanwhile comes out as it is now.
    bool Next(ScriptValue& item) override {
        // Else a walk that adds to its list would never end, and one that removes would pass over elements.
        if (Count() != count) throw HostException("The list was changed while it was walked");
        if (next == count) return false;
        item = HostCollection::GetItem(*list, static_cast<int>(next++));
        return true;
    }

private:
    // Target is asked each time, since the list may itself be a part that moves. It throws when
    // the list is gone.
    size_t Count() const { return Contents{list->GetType(), list->Target()}.Count(); }

    // Must stay declared before `count`, whose initializer already reads the list through it.
    const HeapRef<HostValue> list;
    const size_t count;
    size_t next = 0;
};

// Over the entries that there are when the walk begins, without those that are taken out meanwhile.
class MapIterator final : public HostIterator {
public:
    // The keys are copied at the start, so scripts may change the map during the walk without
    // upsetting it. Entries added later are not visited.
    explicit MapIterator(HostValue& map) : map(&map), keys(HostCollection::Keys(map)) {}
    bool Next(ScriptValue& item) override {
        while (next < keys.size()) {
            const core::Any& key = keys[next++];
            std::optional<ScriptValue> value = HostCollection::GetItem(*map, key);
            // With keys a, b and c, a script that removes b while it is at a gets c next.
            if (!value) continue;
            KeyValuePair pair;
            pair.Key = FromAny(key);
            pair.Value = *std::move(value);
            // The pair is made for this step and lies in no map. As a copy it refuses changes,
            // which would otherwise be lost without a word.
            item = HostValue::View(std::move(pair), HostValue::Copy);
            return true;
        }
        return false;
    }

private:
    const HeapRef<HostValue> map;
    const std::vector<core::Any> keys;
    size_t next = 0;
};

// Has no state of its own: each call unpacks script values to registry types or a HostValue, asks
// TypeManager, HostCollection or the type, and packs the answer again. Where a question simply
// does not apply, several methods answer with an empty value, null or false; a wrong argument
// mostly throws a HostException, which the script sees.
class RegistryBridge final : public HostBridge {
public:
    // --- Types
    ScriptValue TypeByName(std::string_view fullName) override { return TypeManager::GetUserdataType(fullName); }
    ScriptValue TypeValue(ScriptObject& object) override { return TypeManager::GetUserdataType(TypeBehind(object)); }
    std::string TypeName(HostType type) override { return type ? TypeManager::NameOf(TypeOf(type)) : std::string(); }

    ScriptValue GenericType(const ScriptValue* types, int count) override {
        // The first value is the definition and the rest are its parameters: for List and int,
        // `count` is 2 and one parameter is passed.
        const std::vector<const core::Type*> parameters = TypesOf(types + 1, count - 1);
        return TypeManager::GetType(HostTypeOf(types[0])).MakeGenericType(parameters);
    }
    ScriptValue GenericMethod(const ScriptValue* types, int count) override {
        UserdataMethod& method = types[0].Get<ScriptMethodFunction>()->Method();
        // Other kinds of methods cannot be closed with types, and for them the cast gives null.
        auto* const group = dynamic_cast<UserdataMethodReflect*>(&method);
        if (!group) throw ExecutionException("没有找到合适的泛型函数 " + method.MethodName());
        bool isStatic = false;
        // Also sets `isStatic`, which decides below what kind of function the script gets.
        MethodRef closed = group->MakeGenericMethod({types + 1, types + count}, isStatic);
        if (isStatic) return new ScriptStaticMethodFunction(std::move(closed));
        return new ScriptGenericMethodFunction(std::move(closed));
    }

    ScriptValue FieldTypeOf(ScriptObject& target, ScriptText& member) override {
        if (!target.Type()) throw HostException("fieldTypeOf needs a host object or type");
        // Asks the type and reads no value, so an object serves as well as its type.
        const core::Type* type = TypeManager::GetType(TypeOf(target.Type())).GetVariableType(member);
        if (!type) throw HostException("There is no field or property " + member.ToUtf8());
        return TypeManager::GetUserdataType(*type);
    }
    bool IsType(ScriptObject& target, ScriptObject& type) override {
        // The wanted type is asked whether it takes the target, not the reverse. Both go through
        // TypeBehind, so this also works for objects of the language.
        return TypeBehind(type).AssignableFrom(TypeBehind(target));
    }

    void SetFastReflectClass(ScriptObject& type, const ScriptValue& table) override {
        const ScriptValue view = table.Value();
        const HostValue* const host = HostValue::Of(view);
        auto* const generated = host ? dynamic_cast<QuelbaFastReflectClass*>(host->Object()) : nullptr;
        // The registry keeps a table for ever, so it needs a share of it.
        if (generated && host->Share()) {
            // The bare pointer travels together with the share that keeps its object alive.
            TypeManager::SetFastReflectClass(&HostTypeOf(&type), {host->Share(), generated});
        }
    }
    bool IsFastReflectClass(ScriptObject& type) override {
        return TypeManager::IsFastReflectClass(static_cast<const core::Type*>(type.Type()));
    }

    bool PushAssembly(const ScriptValue& assembly) override {
        return assembly.IsString() && TypeManager::PushAssembly(assembly.ToUtf8());
    }

    // --- Objects
    ScriptValue Wrap(const ScriptValue& hostObject) override {
        // This kind carries its number in the script value itself, with no HostValue behind it, so
        // one is made here. Other values without a HostValue come back unchanged.
        if (hostObject.hostKind() == HostKind::UInt64) {
            return TypeManager::Wrap(new HostValue(core::Any(static_cast<uint64_t>(hostObject.hostNumber()))));
        }
        HostValue* value = HostValue::Of(hostObject);
        return value ? TypeManager::Wrap(value) : hostObject;
    }
    ScriptValue IntegerOf(const ScriptValue& hostView) override {
        const HostValue* const value = HostValue::Of(hostView);
        if (!value) return {};
        const core::Type& type = value->GetType();
        if (type.kind != core::Kind::Integer && type.kind != core::Kind::Char) return {};
        const int64_t number = type.ReadInteger(value->Target());
        // ReadInteger gives signed 64 bits for every type. The largest uint64_t arrives as -1, and
        // the cast turns it back into 18446744073709551615.
        return type.ops.isSigned ? ScriptValue(number) : ScriptValue::Exact(static_cast<uint64_t>(number));
    }
    std::optional<core::Time> TimeOf(const ScriptValue& hostView) override {
        const HostValue* const value = HostValue::Of(hostView);
        if (!value || &value->GetType() != &core::TypeOf<core::Time>()) return std::nullopt;
        return *static_cast<const core::Time*>(value->Target());
    }
    ScriptValue RuntimeValue(Script& script) override {
        // Nothing guards this address, so the value is good for as long as the script exists.
        return TypeManager::Wrap(new HostValue(RuntimeTypes::Runtime(), &script));
    }
    ScriptValue VersionValue(Script&) override { return TypeManager::GetUserdataType(RuntimeTypes::LanguageVersion()); }

    // Null tells the caller that this cannot be walked. A wrapper whose object is gone throws
    // instead, through Target.
    std::unique_ptr<HostIterator> Iterate(ScriptObject& wrapper) override {
        auto* object = dynamic_cast<ScriptUserdataObject*>(&wrapper);
        if (!object) return nullptr;
        HostValue& host = object->Host();
        if (Contents{host.GetType(), host.Target()}.IsList()) return std::make_unique<ListIterator>(host);
        return HostCollection::IsMap(host) ? std::make_unique<MapIterator>(host) : nullptr;
    }

    ScriptValue CreateArray(const ScriptValue& elementType, int32_t length) override {
        const core::Type& element = HostTypeOf(elementType);
        // Null when the program has no list of such elements, as new list types cannot be made at
        // run time.
        const core::Type* type = TypeManager::ArrayOf(element);
        if (!type) throw HostException("No list of " + TypeManager::NameOf(element) + " exists");
        // Dividing the limit avoids a product that could overflow. With a limit of 1000 bytes and
        // elements of 16, 1000 / 16 is 62, so 62 pass and 63 do not. A negative length becomes a
        // huge one in the cast and is refused as well.
        if (static_cast<size_t>(length) > Heap::Limit() / type->element->size) {
            throw ExecutionException("Out of memory: no list of " + std::to_string(length) + " elements can be made");
        }
        core::Any list = core::Any::Make(*type);
        type->Resize(list.Data(), static_cast<size_t>(length));
        return ScriptValue::CreateValue(HostValue::View(std::move(list)));
    }
    ScriptValue ToArray(ScriptArray& elements, const ScriptValue& elementType) override {
        const int32_t length = elements.Length();
        // Without an element type it becomes a list of "object". CreateArray checks type and size
        // before anything is copied.
        const ScriptValue list =
            CreateArray(elementType.IsNull() ? TypeManager::GetUserdataType("object") : elementType, length);
        // Writes by index through the wrapper, as a script would, so the list has its full length
        // beforehand.
        for (int32_t i = 0; i < length; ++i) list.Get()->SetValueByIndex(i, elements.Get(i));
        return list;
    }

    // --- Bytes and texts
    ScriptValue MakeBytes(std::string bytes) override { return HostValue::View(Bytes(bytes.begin(), bytes.end())); }
    // A text gives its UTF-8 bytes. The bytes of a list are copied, so later changes to it do not
    // show in the result.
    std::optional<std::string> BytesOf(const ScriptValue& hostView) override {
        if (hostView.IsString()) return hostView.ToUtf8();
        const HostValue* value = HostValue::Of(hostView);
        if (!value || &value->GetType() != &core::TypeOf<Bytes>()) return std::nullopt;
        const Bytes& bytes = *static_cast<const Bytes*>(value->Target());
        return std::string(bytes.begin(), bytes.end());
    }
    ScriptValue MakeTexts(std::vector<std::string> texts) override { return HostValue::View(std::move(texts)); }

    // --- Enumerations
    std::string EnumTypeName(uint32_t type) override { return TypeManager::NameOf(TypeManager::EnumType(type)); }
    std::string EnumText(uint32_t type, int64_t value) override {
        const core::EnumMember* member = TypeManager::EnumType(type).EnumMemberOf(value);
        // A number that no member has is shown in digits, so 7 without a name gives "7".
        return member ? std::string(member->name) : std::to_string(value);
    }
    ScriptValue ToEnum(const ScriptValue& enumType, const ScriptValue& nameOrNumber, bool ignoreCase) override {
        const core::Type& type = HostTypeOf(enumType);
        // HostTypeOf lets through whatever has a host type, so the kind must be checked before
        // parsing.
        if (type.kind != core::Kind::Enum) throw HostException(TypeManager::NameOf(type) + " is no enumeration");
        return ScriptUserdataEnumType::Parse(type, nameOrNumber, ignoreCase);
    }

private:
    // Returns a type of the registry and not something inside the value, so the reference outlives
    // the argument. Throws for null and for objects without a host type.
    static const core::Type& HostTypeOf(const ScriptValue& type) {
        ScriptObject* object = type.Get();
        if (!object || !object->Type()) throw HostException("A host type is needed here, not " + type.ValueTypeName());
        return TypeOf(object->Type());
    }
    static std::vector<const core::Type*> TypesOf(const ScriptValue* types, int count) {
        std::vector<const core::Type*> found;
        for (int i = 0; i < count; ++i) found.push_back(&HostTypeOf(types[i]));
        return found;
    }
};

}  // namespace

void TypeManager::Install() {
    // Made at the first call and not freed, so the pointer that HostBridge gets stays good until
    // the process ends. Further calls install the same one.
    static RegistryBridge& bridge = *new RegistryBridge;
    HostBridge::Install(&bridge);
}

}  // namespace Quelba
