/*
 * Keeps the registry that links host types with scripts: their names, member tables, type values,
 * conversions and enumeration numbers. Names are entered when the registry is first used, and the
 * other entries are made when first asked for and then shared. Wrap uses them to choose the script
 * form of a host value by its kind, and MakeDefault creates new values and objects. ArrayOf and
 * MapOf do not build types but search the lists and maps that the program already has.
 */
#include "script/host/TypeManager.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "engine/scene/SceneObject.h"
#include "script/Error.h"
#include "script/host/ScriptUserdataDelegate.h"
#include "script/host/ScriptUserdataObject.h"
#include "script/host/ScriptUserdataType.h"

namespace Quelba {

namespace {

struct Tables {
    // Wrappers hold plain pointers and references to these tables. Each table is allocated on its
    // own, so it stays in place when the map grows.
    std::unordered_map<const core::Type*, std::unique_ptr<UserdataType>> types;
    std::vector<std::unique_ptr<UserdataType>> replaced;  // wrappers may still use them
    std::unordered_map<const core::Type*, ScriptValue> typeValues;
    std::unordered_map<const core::Type*, std::unique_ptr<Conversion>> conversions;
    std::unordered_map<const core::Type*, uint32_t> enumNumbers;
    // The reverse of `enumNumbers`: an enumeration's number is its position here. Script values
    // carry that number, so entries must not be removed or reordered.
    std::vector<const core::Type*> enums;
    // Keys and values point into the TypeName objects, so one that is passed to Add has to live as
    // long as the registry.
    std::unordered_map<std::string_view, const TypeName*> byName;
    std::unordered_map<const core::Type*, const TypeName*> byType;

    Tables() {
        for (const TypeName& each : TypeNames()) Add(each);
    }
    void Add(const TypeName& name) {
        // An existing entry is not overwritten. A type registered under two names can be found by
        // both, but NameOf gives the first.
        byName.emplace(name.name, &name);
        byType.emplace(&name.type(), &name);
    }
};

// They live as long as the process: script values may outlast every static object.
Tables& All() {
    static Tables& tables = *new Tables;
    return tables;
}

}  // namespace

// --- Names

const core::Type* TypeManager::LoadType(std::string_view name) {
    const auto& names = All().byName;
    // Registered names come first, so they win over a type that core::Type::Find would give for
    // the same name.
    if (const auto found = names.find(name); found != names.end()) return &found->second->type();
    if (name.ends_with("[]")) {
        // Strips one pair of brackets at a time: "X[][]" asks for "X[]", which asks for "X". The
        // result is null if the program has no such list type.
        const core::Type* element = LoadType(name.substr(0, name.size() - 2));
        return element ? ArrayOf(*element) : nullptr;
    }
    return core::Type::Find(name);
}

void TypeManager::Add(const TypeName& name) { All().Add(name); }

std::string TypeManager::NameOf(const core::Type& type) {
    // Names of lists and maps are put together from their parts before `byType` is asked, and a
    // reference goes by the name of its class. A list of references to X is thus called "X[]".
    if (type.kind == core::Kind::Array) return NameOf(*type.element) + "[]";
    if (type.kind == core::Kind::Map) return "Dictionary<" + NameOf(*type.key) + "," + NameOf(*type.element) + ">";
    if (type.kind == core::Kind::Reference) return NameOf(*type.element);
    const auto found = All().byType.find(&type);
    return std::string(found == All().byType.end() ? type.fullName : found->second->name);
}

std::span<const core::Member> ExtraMembers(const core::Type& type) {
    const auto found = All().byType.find(&type);
    return found == All().byType.end() ? std::span<const core::Member>() : found->second->members;
}

bool TypeManager::PushAssembly(std::string_view module) {
    // Nothing is loaded here; the answer only tells whether the module is one of these names.
    static constexpr std::string_view modules[] = {"core", "script", "engine", "app"};
    return std::ranges::find(modules, module) != std::end(modules);
}

// --- One per type

UserdataType& TypeManager::GetType(const core::Type& type) {
    // The reference to the slot stays good even if making the table adds other types, as
    // unordered_map does not move its elements when it grows.
    std::unique_ptr<UserdataType>& table = All().types[&type];
    if (!table) table = std::make_unique<UserdataTypeReflect>(type);
    return *table;
}

ScriptValue TypeManager::GetUserdataType(const core::Type& type) {
    // A class and a reference to it share one type value.
    if (type.kind == core::Kind::Reference) return GetUserdataType(*type.element);
    const auto known = All().typeValues.find(&type);
    // Handing out the same value each time also keeps the static method functions that a class
    // value has collected.
    if (known != All().typeValues.end()) return known->second;
    ScriptValue value;
    if (type.kind == core::Kind::Delegate) {
        value = new ScriptUserdataDelegateType(type);
    } else if (type.kind == core::Kind::Enum) {
        value = new ScriptUserdataEnumType(type);
    } else {
        value = new ScriptUserdataType(type);
    }
    return All().typeValues[&type] = value;
}

ScriptValue TypeManager::GetUserdataType(std::string_view name) {
    const core::Type* type = LoadType(name);
    return type ? GetUserdataType(*type) : ScriptValue();
}

const Conversion& TypeManager::ConversionOf(const core::Type& type) {
    std::unique_ptr<Conversion>& conversion = All().conversions[&type];
    if (!conversion) conversion = std::make_unique<Conversion>(type);
    return *conversion;
}

void TypeManager::SetFastReflectClass(const core::Type* type, std::shared_ptr<QuelbaFastReflectClass> table) {
    if (!type || !table) return;
    std::unique_ptr<UserdataType>& entry = All().types[type];
    // Existing wrappers and type values still point to the old table, so it is kept and not
    // destroyed. They go on using it, while wrappers made later get the new one.
    if (entry) All().replaced.push_back(std::move(entry));
    entry = std::make_unique<UserdataTypeFastReflect>(*type, std::move(table));
}

UserdataTypeFastReflect* TypeManager::GetFastReflectClass(const core::Type* type) {
    const auto found = All().types.find(type);
    // Null stands both for a type without a table and for one whose table is of the other kind.
    // Asking does not create an entry.
    return found == All().types.end() ? nullptr : dynamic_cast<UserdataTypeFastReflect*>(found->second.get());
}

// --- Values

ScriptValue TypeManager::Wrap(const HeapRef<HostValue>& value) {
    const core::Type& type = value->GetType();
    switch (type.kind) {
        case core::Kind::TypeObject:
            // The target is a place that holds a type pointer, hence the two dereferences. The
            // script gets the shared type value and not a new wrapper.
            return GetUserdataType(**static_cast<const core::Type* const*>(value->Target()));
        case core::Kind::Delegate:
            // A delegate without anything to call comes out as null.
            return ScriptUserdataDelegate::Make(type, value->Target());
        case core::Kind::Array:
            return new ScriptUserdataArray(value, GetType(type));
        default:
            return new ScriptUserdataObject(value, GetType(type));
    }
}

uint32_t TypeManager::EnumNumber(const core::Type& type) {
    // The current size is offered as the number: the first enumeration gets 0, the next 1. For a
    // known type, emplace leaves the old entry alone and the offer is dropped.
    const auto [entry, isNew] = All().enumNumbers.emplace(&type, static_cast<uint32_t>(All().enums.size()));
    if (isNew) All().enums.push_back(&type);
    return entry->second;
}

// A number that was never given out makes `at` throw std::out_of_range.
const core::Type& TypeManager::EnumType(uint32_t number) { return *All().enums.at(number); }

const core::Type& TypeManager::ExactType(HostKind kind) {
    static const core::Type* const types[] = {&core::TypeOf<void>(),           &core::TypeOf<signed char>(),
                                              &core::TypeOf<unsigned char>(),  &core::TypeOf<short>(),
                                              &core::TypeOf<unsigned short>(), &core::TypeOf<int>(),
                                              &core::TypeOf<unsigned>(),       &core::TypeOf<uint64_t>()};
    // The value of the kind is the position in the table, so 5 gives int. The order above must
    // follow HostKind, and a value beyond the table gives void.
    return *types[static_cast<size_t>(kind) < std::size(types) ? static_cast<size_t>(kind) : 0];
}

static const core::Member* InstanceMember(const core::Type& type) {
    for (const char* name : {"instance", "Instance"}) {
        // A member that is not static is passed over, and the search goes on with the other
        // spelling.
        if (const core::Member* member = type.Variable(name); member && member->isStatic) return member;
    }
    return nullptr;
}

bool TypeManager::IsService(const core::Type& type) { return InstanceMember(type) != nullptr; }

core::Object* TypeManager::ServiceOf(const core::Type& type) {
    const core::Member* const member = InstanceMember(type);
    if (!member) return nullptr;
    core::Any scratch;
    core::Object* const service = core::Any::Copy(member->type(), member->Read(nullptr, scratch)).Object();
    // The object's actual class decides, not the declared type of the variable. The result is null
    // if the variable is unset or holds something of another class.
    return service && service->GetType().DerivesFrom(type) ? service : nullptr;
}

ScriptValue TypeManager::MakeDefault(const core::Type& type) {
    // Plain values, such as numbers and structures, are made directly in an Any. Classes go on to
    // Create, which gives a shared object.
    if (type.kind != core::Kind::Class && type.kind != core::Kind::TypeObject && type.size > 0) {
        return HostValue::View(core::Any::Make(type));
    }
    // A component is nothing without its scene object.
    const bool isComponent = type.DerivesFrom(engine::Component::StaticType());
    // A service already has its one instance, so a script may not make a second. Components,
    // services and types that Create returns nothing for all end in the same exception.
    std::shared_ptr<core::Object> made = isComponent || IsService(type) ? nullptr : type.Create();
    if (!made) throw HostException("A " + NameOf(type) + " cannot be made this way");
    // Called before the script gets the object. Plain values returned above do not pass through
    // here.
    if (onMade) onMade(*made);
    return HostValue::View(std::move(made));
}

// All lists and maps of the program. Only who makes one himself needs them, as most values come from members.
static const std::vector<const core::Type*>& Collections() {
    // Collected once, on the first call, so types registered after that are not found. The vector
    // is never freed, like the tables above.
    static const auto& collections = *new std::vector<const core::Type*>([] {
        std::vector<const core::Type*> found;
        const auto add = [&](const core::Type& type) {
            const bool isCollection = type.kind == core::Kind::Array || type.kind == core::Kind::Map;
            // A type used by many members is listed once. The order of discovery is kept, with the
            // registered names first, and the searches below take the first fit.
            if (isCollection && std::ranges::find(found, &type) == found.end()) found.push_back(&type);
        };
        for (const TypeName& each : TypeNames()) add(each.type());
        for (const core::Type* type : core::Type::All()) {
            for (const core::Member& member : type->members) {
                // A member may have no type, so this is checked before it is called.
                if (member.type) add(member.type());
                for (const core::Parameter& parameter : member.parameters) add(parameter.type());
            }
        }
        return found;
    }());
    return collections;
}

// Scripts name the class of an object, while collections hold references to it.
static bool Holds(const core::Type& collection, const core::Type& element) {
    const core::Type& held = *collection.element;
    return &held == &element || (held.kind == core::Kind::Reference && held.element == &element);
}

const core::Type* TypeManager::ArrayOf(const core::Type& element) {
    // A list of X and a list of references to X both fit X; whichever was collected first is
    // returned.
    const auto fits = [&](const core::Type* each) { return each->kind == core::Kind::Array && Holds(*each, element); };
    const auto found = std::ranges::find_if(Collections(), fits);
    return found == Collections().end() ? nullptr : *found;
}

const core::Type* TypeManager::MapOf(const core::Type& key, const core::Type& element) {
    const auto fits = [&](const core::Type* each) {
        // The key type must be the very same one; only the element may be held by reference.
        return each->kind == core::Kind::Map && each->key == &key && Holds(*each, element);
    };
    const auto found = std::ranges::find_if(Collections(), fits);
    return found == Collections().end() ? nullptr : *found;
}

}  // namespace Quelba
