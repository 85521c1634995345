#include "script/host/HostCollection.h"

#include "script/Error.h"
#include "script/host/TypeManager.h"

namespace Quelba {

namespace {

struct Collection {
    const core::Type& type;
    void* value;

    size_t Count() const { return type.Count(value); }
    void* At(size_t index) const { return type.At(value, index); }
    void Resize(size_t count) const { type.Resize(value, count); }
    const Conversion& Element() const { return TypeManager::ConversionOf(*type.element); }
    // A script value as one that the collection can hold or look for.
    core::Any Item(const ScriptValue& value) const { return Element().Converted(value); }
    core::Any Key(const ScriptValue& value) const { return TypeManager::ConversionOf(*type.key).Converted(value); }
};

// --- Lists

size_t Index(int index, size_t end) {
    if (index < 0 || static_cast<size_t>(index) >= end) throw IndexException();
    return static_cast<size_t>(index);
}

int Find(const Collection& list, const ScriptValue& value) {
    const core::Any wanted = list.Item(value);
    for (size_t i = 0; i < list.Count(); ++i) {
        if (list.type.element->Equals(list.At(i), wanted.Data())) return static_cast<int>(i);
    }
    return -1;
}

void Insert(const Collection& list, size_t at, const ScriptValue& value) {
    const core::Any item = list.Item(value);
    const size_t count = list.Count();
    list.Resize(count + 1);
    for (size_t i = count; i > at; --i) list.type.element->Assign(list.At(i), list.At(i - 1));
    list.type.element->Assign(list.At(at), item.Data());
}

void RemoveAt(const Collection& list, size_t at) {
    const size_t count = list.Count();
    for (size_t i = at + 1; i < count; ++i) list.type.element->Assign(list.At(i - 1), list.At(i));
    list.Resize(count - 1);
}

using Function = ScriptValue (*)(const Collection&, const ScriptValue* args);

struct Entry {
    std::string_view name;
    int length;
    Function function;
};

const Entry listMethods[] = {
    {"Add", 1,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         Insert(list, list.Count(), args[0]);
         return {};
     }},
    {"Insert", 2,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         Insert(list, Index(args[0].ToInt32(), list.Count() + 1), args[1]);
         return {};
     }},
    {"RemoveAt", 1,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         RemoveAt(list, Index(args[0].ToInt32(), list.Count()));
         return {};
     }},
    {"Remove", 1,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         const int at = Find(list, args[0]);
         if (at >= 0) RemoveAt(list, static_cast<size_t>(at));
         return at >= 0;
     }},
    {"Clear", 0,
     [](const Collection& list, const ScriptValue*) -> ScriptValue {
         list.Resize(0);
         return {};
     }},
    {"Contains", 1,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue { return Find(list, args[0]) >= 0; }},
    {"IndexOf", 1,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue { return double(Find(list, args[0])); }},
    {"get_Item", 1,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         return list.Element().ToScript(list.At(Index(args[0].ToInt32(), list.Count())));
     }},
    {"set_Item", 2,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         void* const place = list.At(Index(args[0].ToInt32(), list.Count()));
         list.type.element->Assign(place, list.Item(args[1]).Data());
         return {};
     }},
};

// --- Maps

ScriptValue SetEntry(const Collection& map, const ScriptValue* args) {
    const core::Any key = map.Key(args[0]), item = map.Item(args[1]);
    map.type.element->Assign(map.type.Find(map.value, key.Data(), true), item.Data());
    return {};
}

const Entry mapMethods[] = {
    {"Add", 2, SetEntry},
    {"set_Item", 2, SetEntry},
    {"get_Item", 1,
     [](const Collection& map, const ScriptValue* args) -> ScriptValue {
         const void* found = map.type.Find(map.value, map.Key(args[0]).Data());
         if (!found) throw HostException("There is no entry " + args[0].ToUtf8());
         return map.Element().ToScript(found);
     }},
    {"ContainsKey", 1,
     [](const Collection& map, const ScriptValue* args) -> ScriptValue {
         return map.type.Find(map.value, map.Key(args[0]).Data()) != nullptr;
     }},
    {"Remove", 1,
     [](const Collection& map, const ScriptValue* args) -> ScriptValue {
         const core::Any key = map.Key(args[0]);
         if (!map.type.Find(map.value, key.Data())) return false;
         core::Any rest = core::Any::Make(map.type);
         map.type.ForEach(map.value, [&](const void* each, void* value) {
             if (map.type.key->Equals(each, key.Data())) return;
             map.type.element->Assign(map.type.Find(rest.Data(), each, true), value);
         });
         map.type.Assign(map.value, rest.Data());
         return true;
     }},
    {"Clear", 0,
     [](const Collection& map, const ScriptValue*) -> ScriptValue {
         map.type.Assign(map.value, core::Any::Make(map.type).Data());
         return {};
     }},
};

class CollectionMethod final : public HostMethod {
public:
    CollectionMethod(const core::Type& type, const Entry& entry) : type(type), entry(entry) {}

    std::string MethodName() const override { return TypeManager::NameOf(type) + "." + std::string(entry.name); }
    ScriptValue Call(bool, const ScriptValue& target, const ScriptValue* parameters, int length) override {
        try {
            const HostValue* host = HostValue::Of(target);
            if (!host || &host->GetType() != &type || length != entry.length) RaiseNoOverload(type);
            return entry.function({type, host->Target()}, parameters);
        } catch (const std::exception& error) {
            RaiseCallError(type, error);
        }
    }

private:
    const core::Type& type;
    const Entry& entry;
};

}  // namespace

bool HostCollection::IsCount(const core::Type& type, std::string_view name) {
    if (type.kind == core::Kind::Array) return name == "Count" || name == "Length";
    return type.kind == core::Kind::Map && name == "Count";
}

MethodRef HostCollection::Method(const core::Type& type, std::string_view name) {
    std::span<const Entry> entries;
    if (type.kind == core::Kind::Array) entries = listMethods;
    if (type.kind == core::Kind::Map) entries = mapMethods;
    for (const Entry& each : entries) {
        if (each.name == name) return std::make_shared<CollectionMethod>(type, each);
    }
    return nullptr;
}

ScriptValue HostCollection::GetItem(const HostValue& list, int index) {
    const Collection items{list.GetType(), list.Target()};
    return items.Element().ToScript(items.At(Index(index, items.Count())));
}

void HostCollection::SetItem(const HostValue& list, int index, const ScriptValue& value) {
    const Collection items{list.GetType(), list.Target()};
    items.type.element->Assign(items.At(Index(index, items.Count())), items.Item(value).Data());
}

// --- Types to be closed

const core::Type& HostCollection::List() {
    static const core::Type type({.codeName = "List"});
    return type;
}

const core::Type& HostCollection::Dictionary() {
    static const core::Type type({.codeName = "Dictionary"});
    return type;
}

int HostCollection::GenericParameters(const core::Type& definition) {
    return &definition == &List() ? 1 : &definition == &Dictionary() ? 2 : 0;
}

const core::Type* HostCollection::Close(const core::Type& definition, std::span<const core::Type* const> parameters) {
    if (&definition == &List()) return TypeManager::ArrayOf(*parameters[0]);
    return TypeManager::MapOf(*parameters[0], *parameters[1]);
}

}  // namespace Quelba
