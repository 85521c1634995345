/*
 * Lets scripts read and change lists, maps and JSON records where the app holds them. Contents
 * hides whether a place holds a described container or JSON, and Collection adds the conversions
 * between elements and script values. HostCollection::Method finds a name in one of three tables
 * and wraps the entry in a CollectionMethod, whose Call checks the target and prepares it for a
 * change before the entry runs. The entries convert their arguments before they alter anything, so
 * a failed conversion leaves the collection as it was.
 */
#include "script/host/HostCollection.h"

#include "core/Json.h"
#include "script/Error.h"
#include "script/host/TypeManager.h"
#include "script/values/Operators.h"

namespace Quelba {

// --- Where things lie

bool Contents::IsJson() const { return &type == &core::TypeOf<core::Json>(); }
// The cast is unchecked: ask IsJson first.
static const core::Json& JsonAt(const Contents& contents) { return *static_cast<const core::Json*>(contents.place); }

// JSON that is no object counts as a list, a null record included; so IsList and IsMap never both
// hold for JSON.
bool Contents::IsList() const { return IsJson() ? !JsonAt(*this).IsObject() : type.kind == core::Kind::Array; }
bool Contents::IsMap() const { return IsJson() ? JsonAt(*this).IsObject() : type.kind == core::Kind::Map; }
const core::Type& Contents::Key() const { return IsJson() ? core::TypeOf<std::string>() : *type.key; }
// The parts of a JSON record are JSON again, so the element type is the type itself.
const core::Type& Contents::Element() const { return IsJson() ? type : *type.element; }
std::size_t Contents::Count() const { return IsJson() ? JsonAt(*this).Items().size() : type.Count(place); }

void* Contents::At(std::size_t index) const {
    // The index is not checked here. The const_cast is needed because JsonAt gives a const view,
    // while callers want an address they can hand on.
    return IsJson() ? const_cast<core::Json*>(&JsonAt(*this).Items()[index]) : type.At(place, index);
}

void* Contents::Find(const void* key) const {
    if (!IsJson()) return type.Find(place, key);
    // The key must point to a std::string, as Key() tells for JSON; KeyOf makes such keys from
    // script values.
    return const_cast<core::Json*>(JsonAt(*this).Find(*static_cast<const std::string*>(key)));
}

namespace {

// A short-lived view of the host's target. The place is read once, when the view is made, so after
// anything that may run a script or replace the target a new Collection has to be made from the
// host.
struct Collection : Contents {
    explicit Collection(HostValue& host) : Contents{host.GetType(), host.Target()}, host(host) {}
    HostValue& host;

    const Conversion& Elements() const { return TypeManager::ConversionOf(Element()); }
    // Passes the whole, the index and the count along, so that a list or record inside stays a
    // part of this collection instead of becoming a copy. The index must be below Count().
    ScriptValue Get(std::size_t index) const {
        return Elements().ToScript(At(index), {.whole = &host, .index = index, .count = Count()});
    }
    // Nothing found gives nullopt, which callers can tell from an entry that holds a script null.
    std::optional<ScriptValue> Get(const core::Any& key) const {
        const void* const found = Find(key.Data());
        if (!found) return std::nullopt;
        return Elements().ToScript(found, {.whole = &host, .key = key.Data()});
    }
    // A script value as one that the collection can hold or look for.
    core::Any Item(const ScriptValue& value) const { return Elements().Converted(value); }
    // For values that are to be stored, not just looked for: refuses a null among records and a
    // null in place of an inner list or map, then converts.
    core::Any NewItem(const ScriptValue& value) const {
        TypeManager::ConversionOf(type).NeedItem(value);
        Elements().NeedCollection(value);
        return Item(value);
    }
    void Put(void* at, const core::Any& item) const {
        // Comes before the assignment, while the old value is still at this address.
        HostValue::OnReplaced(at, Element());
        Element().Assign(at, item.Data());
    }
    core::Any KeyOf(const ScriptValue& value) const { return TypeManager::ConversionOf(Key()).Converted(value); }
};

// --- Lists

size_t Index(int index, size_t end) {
    // The end is exclusive, and the caller chooses it: the count for an existing element, one more
    // for a place to insert.
    if (index < 0 || static_cast<size_t>(index) >= end) throw IndexException();
    return static_cast<size_t>(index);
}

// Of a part of something that a script gives back; null for all else.
const void* PlaceOf(const ScriptValue& value) {
    const ScriptValue view = value.Value();
    const HostValue* const host = HostValue::Of(view);
    // Target is asked only of a host that is not gone.
    return host && !host->IsGone() ? host->Target() : nullptr;
}

// Gives the index of the first match, or -1. The wanted value is converted once, before the
// search. An element matches if it is the very one the script holds, if its type calls the two
// equal, or, for elements of kind Root, if the script's own comparison does.
int Find(HostValue& host, const ScriptValue& value) {
    const core::Any wanted = Collection(host).Item(value);
    const void* const itself = PlaceOf(value);
    const size_t count = Collection(host).Count();
    for (size_t i = 0; i < count; ++i) {
        // Made anew in each round, as the comparison of the round before may have run a script
        // that moved the elements.
        const Collection list(host);
        if (list.At(i) == itself || list.Element().Equals(list.At(i), wanted.Data())) return static_cast<int>(i);
        if (list.Element().kind != core::Kind::Root) continue;
        // It holds numbers of every width, and objects of scripts, whose "==" may do anything, also to the list.
        const bool isEqual = Operators::Equal(list.Get(i), value);
        // Checked before isEqual is used: with another length, i might lie past the end in the
        // next round or name a different element now.
        if (Collection(host).Count() != count) throw HostException("The list was changed while it was searched");
        if (isEqual) return static_cast<int>(i);
    }
    return -1;
}

// The value is converted into a copy first, because it may be a part of this very list, and Resize
// may move that. Then the tail moves up from the end, so nothing is overwritten before it has been
// copied: inserting x at 1 into a, b, c copies c to 3 and b to 2, then puts x at 1.
void Insert(const Collection& list, size_t at, const ScriptValue& value) {
    const core::Any item = list.NewItem(value);
    const size_t count = list.Count();
    list.type.Resize(list.place, count + 1);
    for (size_t i = count; i > at; --i) list.Element().Assign(list.At(i), list.At(i - 1));
    list.Element().Assign(list.At(at), item.Data());
    // The numbers are the length before the change, the index, how many elements went and how many
    // came.
    HostValue::OnSpliced(list.place, count, at, 0, 1);
}

void RemoveAt(const Collection& list, size_t at) {
    const size_t count = list.Count();
    // Goes upwards, the other way round than Insert: removing 0 from a, b, c copies b to 0 and c
    // to 1, and Resize then drops the spare last one.
    for (size_t i = at + 1; i < count; ++i) list.Element().Assign(list.At(i - 1), list.At(i));
    list.type.Resize(list.place, count - 1);
    HostValue::OnSpliced(list.place, count, at, 1, 0);
}

void Set(const Collection& list, int index, const ScriptValue& value) {
    const size_t at = Index(index, list.Count());
    const core::Any item = list.NewItem(value);
    // Putting an element back where it already is changes nothing, so it must not be reported as
    // replaced.
    if (list.At(at) == PlaceOf(value)) return;
    list.Put(list.At(at), item);
    HostValue::OnSpliced(list.place, list.Count(), at, 1, 1);
}

using Function = ScriptValue (*)(const Collection&, const ScriptValue* args);

// CollectionMethod keeps a reference to its entry, so entries have to outlive every method made
// from them; the tables below are static. The length is the exact number of arguments, and a
// function may read that many from args without checking.
struct Entry {
    std::string_view name;
    int length;
    // An entry marked Reads gets no ToChange before it runs, so whatever alters the collection
    // must be marked Changes.
    enum Use : bool { Reads, Changes } use;
    Function function;
};

const Entry listMethods[] = {
    {"Add", 1, Entry::Changes,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         Insert(list, list.Count(), args[0]);
         return {};
     }},
    {"Insert", 2, Entry::Changes,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         // With three elements, index 3 is allowed and appends, while 4 throws.
         Insert(list, Index(args[0].ToInt32(), list.Count() + 1), args[1]);
         return {};
     }},
    {"RemoveAt", 1, Entry::Changes,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         RemoveAt(list, Index(args[0].ToInt32(), list.Count()));
         return {};
     }},
    {"Remove", 1, Entry::Changes,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         const int at = Find(list.host, args[0]);
         // Find may have run a script's comparison, so the place is read again instead of using
         // the list from before it.
         if (at >= 0) RemoveAt(Collection(list.host), static_cast<size_t>(at));
         return at >= 0;
     }},
    {"Clear", 0, Entry::Changes,
     [](const Collection& list, const ScriptValue*) -> ScriptValue {
         // Taken before Resize, since OnSpliced is told the former length.
         const size_t count = list.Count();
         list.type.Resize(list.place, 0);
         HostValue::OnSpliced(list.place, count, 0, count, 0);
         return {};
     }},
    {"Contains", 1, Entry::Reads,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue { return Find(list.host, args[0]) >= 0; }},
    {"IndexOf", 1, Entry::Reads,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue { return double(Find(list.host, args[0])); }},
    {"get_Item", 1, Entry::Reads,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         return HostCollection::GetItem(list.host, args[0].ToInt32());
     }},
    {"set_Item", 2, Entry::Changes,
     [](const Collection& list, const ScriptValue* args) -> ScriptValue {
         Set(list, args[0].ToInt32(), args[1]);
         return {};
     }},
};

// --- Maps

ScriptValue SetEntry(const Collection& map, const ScriptValue* args) {
    // Both are converted before Find, which with true adds a missing entry; a bad value thus
    // leaves no empty entry behind. Add and set_Item share this, so Add overwrites the value of a
    // key that is already there.
    const core::Any key = map.KeyOf(args[0]), item = map.NewItem(args[1]);
    map.Put(map.type.Find(map.place, key.Data(), true), item);
    return {};
}

const Entry mapMethods[] = {
    {"Add", 2, Entry::Changes, SetEntry},
    {"set_Item", 2, Entry::Changes, SetEntry},
    {"get_Item", 1, Entry::Reads,
     [](const Collection& map, const ScriptValue* args) -> ScriptValue {
         // A missing key is an error here, whereas a JSON record answers null for it.
         if (const auto found = map.Get(map.KeyOf(args[0]))) return *found;
         throw HostException("There is no entry " + args[0].ToUtf8());
     }},
    {"ContainsKey", 1, Entry::Reads,
     [](const Collection& map, const ScriptValue* args) -> ScriptValue {
         return map.Find(map.KeyOf(args[0]).Data()) != nullptr;
     }},
    {"Remove", 1, Entry::Changes,
     [](const Collection& map, const ScriptValue* args) -> ScriptValue {
         const core::Any key = map.KeyOf(args[0]);
         if (!map.Find(key.Data())) return false;
         // Removes by rebuilding: every other entry is copied into an empty map, which then
         // replaces the content. Taking b from a, b, c copies a and c, so the cost grows with the
         // size of the map.
         core::Any rest = core::Any::Make(map.type);
         map.type.ForEach(map.place, [&](const void* each, void* value) {
             if (map.Key().Equals(each, key.Data())) return;
             map.Element().Assign(map.type.Find(rest.Data(), each, true), value);
         });
         map.type.Assign(map.place, rest.Data());
         return true;
     }},
    {"Clear", 0, Entry::Changes,
     [](const Collection& map, const ScriptValue*) -> ScriptValue {
         map.type.Assign(map.place, core::Any::Make(map.type).Data());
         return {};
     }},
};

// --- JSON records, which are maps or lists

// A record of another kind would lose what it has and begin anew.
void NeedKind(const Collection& json, core::Json::Kind kind) {
    // A null record passes, as it has nothing to lose.
    const core::Json& now = JsonAt(json);
    if (now.IsNull() || now.GetKind() == kind) return;
    throw HostException(kind == core::Json::Kind::Object ? "This record has no names: it is a list"
                                                         : "This record is no list: its members have names");
}

const Entry jsonMethods[] = {
    {"get_Item", 1, Entry::Reads,
     [](const Collection& json, const ScriptValue* args) -> ScriptValue {
         if (args[0].IsString()) return json.Get(json.KeyOf(args[0])).value_or(ScriptValue());
         // A negative index becomes a huge one by the cast, so -1 fails the comparison below and
         // gives null, just like an index past the end.
         const auto index = static_cast<std::size_t>(args[0].ToInt32());
         return index < json.Count() ? json.Get(index) : ScriptValue();
     }},
    {"set_Item", 2, Entry::Changes,
     [](const Collection& json, const ScriptValue* args) -> ScriptValue {
         // A text names a member, anything else is an index. Kind, value and index are checked
         // before the first change, as each check may throw.
         const bool isNamed = args[0].IsString();
         NeedKind(json, isNamed ? core::Json::Kind::Object : core::Json::Kind::Array);
         const core::Json item = json.Item(args[1]).Get<core::Json>();
         const std::string key = isNamed ? args[0].ToUtf8() : "";
         // Only an existing index can be set; a list grows through Add.
         const size_t index = isNamed ? 0 : Index(args[0].ToInt32(), json.Count());
         void* const before = isNamed ? json.Find(&key) : json.At(index);
         if (before && before == PlaceOf(args[1])) return {};
         // A new name has no value before it, so there is nothing to report.
         if (before) HostValue::OnReplaced(before, json.type);
         if (isNamed) {
             json.host.OwnJson().Set(key, item);
         } else {
             // Reported before the write, so place and count still describe the record as it was;
             // the list functions above report after theirs.
             HostValue::OnSpliced(json.place, json.Count(), index, 1, 1);
             json.host.OwnJson().At(index) = item;
         }
         return {};
     }},
    {"Add", 1, Entry::Changes,
     [](const Collection& json, const ScriptValue* args) -> ScriptValue {
         NeedKind(json, core::Json::Kind::Array);
         const core::Json item = json.Item(args[0]).Get<core::Json>();  // it may be a record around this one
         // The count is both the former length and the index of the new element: a list of two
         // passes 2, 2, 0, 1.
         HostValue::OnSpliced(json.place, json.Count(), json.Count(), 0, 1);
         json.host.OwnJson().Add(item);
         return {};
     }},
};

class CollectionMethod final : public HostMethod {
public:
    CollectionMethod(const core::Type& type, const Entry& entry) : type(type), entry(entry) {}

    std::string MethodName() const override { return TypeManager::NameOf(type) + "." + std::string(entry.name); }
    ScriptValue Call(bool, const ScriptValue& target, const ScriptValue* parameters, int length) override {
        try {
            HostValue* const host = HostValue::Of(target);
            // Types are compared by address. The entry works with the type the method was looked
            // up for, so a method taken from one list type must not run on another.
            if (!host || &host->GetType() != &type || length != entry.length) RaiseNoOverload(type);
            // Has to come before Collection is made, which reads the target once.
            if (entry.use == Entry::Changes) host->ToChange();
            return entry.function(Collection(*host), parameters);
        } catch (const std::exception& error) {
            RaiseCallError(type, error);
        }
    }

private:
    const core::Type& type;
    const Entry& entry;
};

}  // namespace

HostCollection::Getter HostCollection::Property(const core::Type& type, std::string_view name) {
    const bool isMap = type.kind == core::Kind::Map;
    if (!isMap && type.kind != core::Kind::Array) return nullptr;
    // Maps have Count only, lists also Length.
    if (name == "Count" || (name == "Length" && !isMap)) {
        return [](HostValue& each) -> ScriptValue { return static_cast<double>(each.GetType().Count(each.Target())); };
    }
    if (name == "Keys" && isMap) {
        // The script gets a copy of the keys, which does not follow later changes of the map.
        return [](HostValue& map) { return TypeManager::Wrap(new HostValue(Keys(map), HostValue::Copy)); };
    }
    if (name == "Values" && isMap) {
        return [](HostValue& map) {
            std::vector<ScriptValue> values;
            // The keys were just read from this map, so GetItem finds each one and its result can
            // be used unchecked. The values come in the order of Keys.
            for (const core::Any& key : Keys(map)) values.push_back(*GetItem(map, key));
            return TypeManager::Wrap(new HostValue(std::move(values), HostValue::Copy));
        };
    }
    return nullptr;
}

MethodRef HostCollection::Method(const core::Type& type, std::string_view name) {
    std::span<const Entry> entries;
    if (type.kind == core::Kind::Array) entries = listMethods;
    if (type.kind == core::Kind::Map) entries = mapMethods;
    // Tested last, so JSON gets its own table whatever its kind is.
    if (&type == &core::TypeOf<core::Json>()) entries = jsonMethods;
    for (const Entry& each : entries) {
        if (each.name == name) return std::make_shared<CollectionMethod>(type, each);
    }
    return nullptr;
}

// Throws for an index outside the list, for JSON too, unlike get_Item of a JSON record.
ScriptValue HostCollection::GetItem(HostValue& list, int index) {
    const Collection items(list);
    return items.Get(Index(index, items.Count()));
}

void HostCollection::SetItem(HostValue& list, int index, const ScriptValue& value) {
    // Set does not do this itself; on the way through CollectionMethod, Call has done it.
    list.ToChange();
    Set(Collection(list), index, value);
}

// A class of the app that is a dictionary has Keys and get_Item.
bool HostCollection::IsMap(const HostValue& host) {
    const core::Type& type = host.GetType();
    // Both are needed: Keys reads the one and GetItem calls the other without asking again.
    if (type.kind == core::Kind::Class) return type.Variable("Keys") && !type.Methods("get_Item").empty();
    return Contents{type, host.Target()}.IsMap();
}

// Returns copies, so the map may change while a caller goes through them. A class must have passed
// IsMap, since its Keys member is used unchecked.
std::vector<core::Any> HostCollection::Keys(const HostValue& map) {
    std::vector<core::Any> keys;
    const core::Type& type = map.GetType();
    const Contents contents{type, map.Target()};
    if (contents.IsJson()) {
        for (const core::Json::Member& each : JsonAt(contents).Members()) keys.emplace_back(each.key);
    } else if (type.kind == core::Kind::Map) {
        type.ForEach(contents.place, [&](const void* key, void*) { keys.push_back(core::Any::Copy(*type.key, key)); });
    } else {
        const core::Member& member = *type.Variable("Keys");
        core::Any scratch;
        const core::Any list = core::Any::Copy(member.type(), member.Read(contents.place, scratch));
        // Viewing the copied list as Contents lets the same code walk it whatever its elements
        // are; the const_cast only suits the field, as the list is just read.
        const Contents names{member.type(), const_cast<void*>(list.Data())};
        for (std::size_t i = 0; i < names.Count(); ++i) keys.push_back(core::Any::Copy(names.Element(), names.At(i)));
    }
    return keys;
}

std::optional<ScriptValue> HostCollection::GetItem(HostValue& map, const core::Any& key) {
    // For a class its own getter decides what a missing key gives, so nullopt comes only from real
    // maps and JSON.
    if (map.GetType().kind != core::Kind::Class) return Collection(map).Get(key);
    const ScriptValue name = FromAny(key);
    UserdataMethod& getter = *TypeManager::GetType(map.GetType()).GetOperator(UserdataOperator::GetItemIndex);
    return ScriptValue::CreateValue(getter.Call(false, map.View(), &name, 1));
}

// --- Types to be closed

const core::Type& HostCollection::List() {
    // Stands for a list whose element type is still open. It is recognized by its address, so
    // there must be just this one.
    static const core::Type type({.codeName = "List"});
    return type;
}

const core::Type& HostCollection::Dictionary() {
    static const core::Type type({.codeName = "Dictionary"});
    return type;
}

int HostCollection::GenericParameters(const core::Type& definition) {
    // Zero means that the type takes no parameters and must not be given to Close.
    return &definition == &List() ? 1 : &definition == &Dictionary() ? 2 : 0;
}

// Whatever is not List is taken for Dictionary, so the caller has to pass one of the two, with as
// many parameters as GenericParameters says; for a map the key type comes first.
const core::Type* HostCollection::Close(const core::Type& definition, std::span<const core::Type* const> parameters) {
    if (&definition == &List()) return TypeManager::ArrayOf(*parameters[0]);
    return TypeManager::MapOf(*parameters[0], *parameters[1]);
}

}  // namespace Quelba
