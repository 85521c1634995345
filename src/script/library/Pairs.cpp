/*
 * Implements the iterators behind `pairs`. MakePairs picks a walk for the kind of collection and
 * wraps it in a PairsStep, which becomes the function "next" of a new IteratorMap; each call of it
 * moves the walk on and writes the entry into that map. Map and step point at each other without
 * counting, and whichever dies first clears the other's pointer. The first entry is written by
 * name, and once the map is seen to have the expected layout, later ones go straight into its
 * slots.
 */
#include "script/library/Pairs.h"

#include <memory>
#include <optional>
#include <type_traits>

#include "script/Error.h"
#include "script/HostBridge.h"
#include "script/ScriptGlobal.h"
#include "script/machine/Compiled.h"
#include "script/values/Array.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"
#include "script/values/Userdata.h"

namespace Quelba {

// The map that a loop variable holds. To scripts it is a map like any other.
class IteratorMap final : public ScriptMap {
public:
    // Ties both ends together: the step learns where to put its entries, and the destructors on
    // both sides undo the link.
    IteratorMap(Script& script, PairsStep& step) : ScriptMap(script), step(&step) { step.map = this; }
    ~IteratorMap() override {
        if (step) step->map = nullptr;
    }

    PairsStep* step;  // null when the function "next" is gone
};

// Interned once and detached from its reference, so the name stays valid for all later steps.
static ScriptText& ValueName() {
    static ScriptText& name = *ScriptText::Intern("value").Detach();
    return name;
}

// A script may keep the map and drop or replace its "next", so the map must not be left pointing
// at a dead step.
PairsStep::~PairsStep() {
    if (map) map->step = nullptr;
}

// Runs for each entry of a walk, hence the short way: one comparison of shapes proves that "key"
// and "value" still lie in their slots. If a script has added or removed members, the shape
// differs and the names are used again. Without a map the entry is dropped.
inline void PairsStep::Give(ScriptValue&& key, const ScriptValue& value) {
    if (map && map->shape == usual) [[likely]] {
        // Writing the slots goes round SetValue, so the change is counted by hand.
        ++map->changes;
        // The old key goes last: it may hold the last reference to the map.
        map->slots[keySlot].Swap(key);
        map->slots[valueSlot] = value;
    } else if (map) {
        GiveByName(key, value);
    }
}

// The slow way, taken by the first step at least, when the map holds only "next". Setting "key"
// and then "value" puts them into slots 1 and 2 behind it; the shape that results is remembered,
// and the second step can take the short way.
void PairsStep::GiveByName(const ScriptValue& key, const ScriptValue& value) {
    // Replacing the old key or value may release the last other reference to the map, whose shape
    // is still read below.
    const HeapRef<ScriptMap> alive = map;
    static ScriptText& name = *ScriptText::Intern("key").Detach();
    map->SetValue(name, key);
    GiveValue(value);
    const Shape& shape = *map->shape;
    // A guest's map is always written by name, where each value is looked at.
    if (!ScriptObject::maker && shape.IsShared() && shape.Count() > valueSlot && &shape.NameAt(keySlot) == &name &&
        shape.NameAt(valueSlot).Equals(ValueName())) {
        usual = &shape;
    }
}

// Used alone by UserdataPairs, whose walks have no keys. The map is tested again because that
// caller has not done so.
void PairsStep::GiveValue(const ScriptValue& value) {
    if (map) map->SetValue(ValueName(), value);
}

namespace {

// What each kind of collection has to say to a walk. Each ends at the count that it found at its start: what is added
// meanwhile is not visited.

struct ArrayItems {
    static constexpr std::string_view name = "Quelba.LibraryBasis+ArrayPairs";
    explicit ArrayItems(ScriptArray& array) : walk(array) {}
    bool Next() { return walk.Next(); }
    ScriptValue Key() const { return static_cast<double>(walk.Index()); }
    const ScriptValue& Value() const { return walk.Value(); }
    void Trace(Tracer& tracer) const { walk.Trace(tracer); }

    // The walk over the array, with its position; Key and Value are meaningful only after Next has
    // returned true.
    ScriptArray::Walk walk;
};

struct MapItems {
    static constexpr std::string_view name = "Quelba.LibraryBasis+MapPairs";
    explicit MapItems(ScriptMap& map) : walk(map) {}
    bool Next() { return goesOn && (goesOn = walk.Next()); }
    ScriptValue Key() const { return ScriptValue::CreateValue(walk.Key()); }
    const ScriptValue& Value() const { return walk.Value(); }
    void Trace(Tracer& tracer) const { walk.Trace(tracer); }

    ScriptMap::Walk walk;
    bool goesOn = true;  // a change of the map after the end is no error
};

// Own members of an instance or a class.
template <class Owner>
struct Members {
    static constexpr std::string_view name =
        std::is_same_v<Owner, ScriptType> ? "Quelba.LibraryBasis+TypePairs" : "Quelba.LibraryBasis+InstancePairs";
    explicit Members(Owner& owner) : owner(&owner), end(owner.MemberCount()) {}
    // `index` is one past the current member, so 0 means that nothing was visited yet: the first
    // call makes it 1, and Key and Value read member 0. The count is looked at again each time
    // because members may have been removed since the start, and reading past the end has to be
    // avoided.
    bool Next() { return index < end && index < owner->MemberCount() && ++index; }
    ScriptValue Key() const { return &owner->MemberName(index - 1); }
    const ScriptValue& Value() const { return owner->MemberValue(index - 1); }
    void Trace(Tracer& tracer) const { tracer.Visit(owner); }

    // Counted, so the owner outlives a loop whose body drops the last other reference to it.
    HeapRef<Owner> owner;
    int end;
    int index = 0;
};

struct Globals {
    static constexpr std::string_view name = "Quelba.LibraryBasis+GlobalPairs";
    explicit Globals(ScriptGlobal& globals) : walk(globals) {}
    bool Next() { return walk.MoveNext(); }
    ScriptValue Key() const { return walk.Key(); }
    const ScriptValue& Value() const { return walk.Value(); }
    void Trace(Tracer&) const {}

    ScriptGlobal::Enumerator walk;
};

// Joins any of the kinds above to the step that scripts call. `Items` needs Next, Key, Value and
// Trace, a `name`, and a constructor that takes the collection.
template <class Items>
class ItemPairs final : public PairsStep {
public:
    // Who is handed a walk over the globals has not been handed the globals.
    template <class Collection>
    explicit ItemPairs(Collection& collection)
        : PairsStep(std::is_same_v<Items, Globals> ? Effect::Any : Effect::None), items(collection) {}
    bool Next() override {
        if (!items || !items->Next()) return false;
        Give(items->Key(), items->Value());
        return true;
    }
    void Trace(Tracer& tracer) const override {
        if (items) items->Trace(tracer);
    }
    // Ends the walk as well: with `items` empty, Next returns false from then on.
    void DropReferences() override { items.reset(); }

private:
    std::optional<Items> items;
};

// A walk over a host collection. It sets "value" only, so its iterator map never gets a "key" from
// it.
class UserdataPairs final : public PairsStep {
public:
    explicit UserdataPairs(std::unique_ptr<HostIterator> items) : items(std::move(items)) {}
    bool Next() override {
        ScriptValue item;
        // Lets go of the host iterator as soon as it reports its end, and not only when the
        // script's map dies. Later calls find it gone and return false without asking the host.
        if (items && !items->Next(item)) items.reset();
        if (!items) return false;
        GiveValue(ScriptValue::CreateValue(item));
        return true;
    }

private:
    std::unique_ptr<HostIterator> items;
};

// "next" has to be the first member of the new map: it then takes slot 0, and "key" and "value"
// follow in the slots that Give expects.
ScriptValue MakeIterator(Script& script, std::string_view name, std::unique_ptr<PairsStep> step) {
    static ScriptText& next = *ScriptText::Intern(ScriptConst::IteratorNext).Detach();
    // Made before the step is moved into its function. The move hands over ownership only, so the
    // address that the map has stored stays good.
    const HeapRef<IteratorMap> map = new IteratorMap(script, *step);
    const HeapRef<ScriptHandleFunction> function = new ScriptHandleFunction(script, name, std::move(step));
    if (!ScriptObject::maker) function->marks |= ClassMark::Step;  // a guest's is called as such (Guest.h)
    map->SetValue(next, function);
    return map;
}

template <class Items, class Collection>
ScriptValue Walk(Script& script, Collection& collection) {
    return MakeIterator(script, Items::name, std::make_unique<ItemPairs<Items>>(collection));
}

}  // namespace

// Tries the kinds one after the other and throws for what is none of them, null included. An
// IteratorMap counts as a map here and can be walked itself.
ScriptValue MakePairs(Script& script, const ScriptValue& collection) {
    if (auto* array = collection.Get<ScriptArray>()) return Walk<ArrayItems>(script, *array);
    if (auto* map = collection.Get<ScriptMap>()) return Walk<MapItems>(script, *map);
    if (auto* wrapper = collection.Get<ScriptUserdata>()) {
        std::unique_ptr<HostIterator> items = HostBridge::Current().Iterate(*wrapper);
        // A host object for which the bridge has no iterator is an error, not an empty walk.
        if (!items) throw ExecutionException("pairs 只支持继承 IEnumerable 的类");
        return MakeIterator(script, "Quelba.LibraryBasis+UserdataPairs",
                            std::make_unique<UserdataPairs>(std::move(items)));
    }
    if (auto* instance = collection.Get<ScriptInstance>()) return Walk<Members<ScriptInstance>>(script, *instance);
    if (auto* type = collection.Get<ScriptType>()) return Walk<Members<ScriptType>>(script, *type);
    if (auto* globals = collection.Get<ScriptGlobal>()) return Walk<Globals>(script, *globals);
    throw ExecutionException("pairs 必须用于 array, map, type, global 或者 继承 IEnumerable 的 userdata 类型");
}

}  // namespace Quelba
