/*
 * Implements the script map, which starts as a record and turns itself into a chained hash table
 * at the first write that a record cannot take, or at the first removal. Lookups choose the form
 * by IsRecord, and Add and Remove convert through MakeHashed before they touch an entry. Links
 * between entries are indices, not pointers, so Reserve can move the whole block. SetValue, Remove
 * and Clear raise `changes`, by which an open Walk notices that its position can no longer be
 * relied on. Only FreeEntries leads back to the record form.
 */
#include "script/values/Map.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "script/Error.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Array.h"
#include "script/values/Convert.h"
#include "script/values/Members.h"

namespace Quelba {

namespace {

// A new text key that finds 32 members goes to Add instead and makes the map hashed.
constexpr int recordMax = 32;
constexpr int32_t smallestCapacity = 8;
// At this capacity there are 1 << 30 places, a number that int32_t still holds. Reserve refuses
// the next doubling before Place would have to compute with 1 << 31.
constexpr int32_t capacityMax = 1 << 29;

// Whole numbers differ only in their upper bits, which the last step brings down. Adding 0 makes the two zeros one.
uint32_t HashOfNumber(double number) {
    const auto bits = std::bit_cast<uint64_t>(number + 0.0);
    // Place uses the low bits of a hash, but 1.0 is 0x3FF0000000000000 and 2.0 is
    // 0x4000000000000000, alike in their lower halves. Folding, multiplying and keeping the upper
    // 32 bits carries the difference down.
    return static_cast<uint32_t>((bits ^ bits >> 32) * 0x9E3779B97F4A7C15 >> 32);
}

// Texts are stored under ScriptText::Hash, while Remove seeks them with this function, so
// GetHashCode has to give the same number for a text.
uint32_t HashOf(const ScriptValue& key) {
    if (key.valueType() != ScriptValue::doubleValueType) return static_cast<uint32_t>(key.GetHashCode());
    // Not-a-number is a key like any other, but comes with different bits.
    return std::isnan(key.doubleValue()) ? 1 : HashOfNumber(key.doubleValue());
}

// As the host compares keys: by kind and value, and script objects by identity.
bool IsSameKey(const ScriptValue& a, const ScriptValue& b) {
    if (a.valueType() != b.valueType()) return false;
    // Equals would not do here, as an instance may define it by a function of the script.
    if (a.IsScriptObject()) return a.Cell() == b.Cell();
    if (a.valueType() == ScriptValue::doubleValueType && std::isnan(a.doubleValue()))
        return std::isnan(b.doubleValue());
    return a.Equals(b);
}

// Each way to an object of the host has a wrapper of its own, so what is wrapped is the key.
bool IsWrapped(const ScriptValue& key) { return key.IsScriptObject() && !key.Value().IsScriptObject(); }

void RequireKey(const ScriptValue& key) {
    if (key.IsNull()) throw HostException("Null is no key of a map");
}

bool IsContainer(const ScriptValue& value) {
    return value.IsScriptObject() && value.Cell()->marks & (ClassMark::Array | ClassMark::Map);
}

}  // namespace

// The base constructor sets ClassMark::Record, so a new map is an empty record and has no block of
// entries.
ScriptMap::ScriptMap(Script& script) : ScriptInstance(ObjectType::Map, script.TypeMapValue), script(script) {
    marks |= Mark;
}

ScriptMap::~ScriptMap() {
    if (entries) FreeEntries();
}

// --- Finding

ScriptValue* ScriptMap::FindText(ScriptText& key) const {
    if (IsRecord()) {
        const ScriptText* name = ScriptText::FindInterned(key);
        return name ? FindMember(name) : nullptr;
    }
    Entry* const entry = FindEntry(key);
    return entry ? &entry->value : nullptr;
}

ScriptValue* ScriptMap::FindAndRemember(ScriptText& key) const {
    if (IsRecord()) {
        ScriptValue* const member = FindText(key);
        if (member) shape->Remember(key, static_cast<int>(member - slots));
        return member;
    }
    Entry* const entry = FindEntry(key);
    if (!entry) return nullptr;
    // Entry 5 is remembered as firstEntryHint + 5. FindAgain subtracts the base again and checks
    // that the entry's key is this very text, so an outdated hint costs a search but gives no
    // wrong entry.
    key.slotHint = firstEntryHint + static_cast<uint32_t>(entry - entries);
    return &entry->value;
}

// For the hashed form only, since a record has no places. Comparing the hashes first spares most
// comparisons of whole texts.
ScriptMap::Entry* ScriptMap::FindEntry(ScriptText& key) const {
    const uint32_t hash = key.Hash();
    for (int32_t i = Place(hash); i >= 0; i = entries[i].next) {
        Entry& entry = entries[i];
        if (entry.hash == hash && entry.key.IsString() && entry.key.stringValue().Equals(key)) return &entry;
    }
    return nullptr;
}

ScriptMap::Entry* ScriptMap::FindEntry(const ScriptValue& key, uint32_t hash) const {
    for (int32_t i = Place(hash); i >= 0; i = entries[i].next) {
        if (entries[i].hash == hash && IsSameKey(entries[i].key, key)) return &entries[i];
    }
    return nullptr;
}

ScriptValue* ScriptMap::Find(const ScriptValue& key) const {
    if (key.IsString()) return FindText(key.stringValue());
    if (IsWrapped(key)) return Find(key.Value());
    // A record has only texts as keys, so no other key can be in it.
    if (IsRecord()) return nullptr;
    // With not-a-number kept out, plain == is enough, and it agrees with the hash: 0.0 and -0.0
    // are equal and share one.
    if (key.valueType() == ScriptValue::doubleValueType && !std::isnan(key.doubleValue())) {
        const double number = key.doubleValue();
        for (int32_t i = Place(HashOfNumber(number)); i >= 0; i = entries[i].next) {
            const ScriptValue& known = entries[i].key;
            if (known.valueType() == ScriptValue::doubleValueType && known.doubleValue() == number)
                return &entries[i].value;
        }
        return nullptr;
    }
    Entry* entry = FindEntry(key, HashOf(key));
    return entry ? &entry->value : nullptr;
}

bool ScriptMap::ContainsKey(const ScriptValue& key) const { return !key.IsNull() && Find(key); }

bool ScriptMap::ContainsValue(const ScriptValue& value) const {
    for (Walk walk(const_cast<ScriptMap&>(*this)); walk.Next();) {
        Script::KeepTime();
        // Held as a copy, because Equals may run code that writes to the map. If it does, the next
        // step of the walk fails.
        const ScriptValue entry = walk.Value();
        if (entry.Equals(value)) return true;
    }
    return false;
}

ScriptValue ScriptMap::GetValue(ScriptText& key) {
    const ScriptValue* value = FindText(key);
    return value ? *value : ReadInherited(prototype, key);
}

ScriptValue ScriptMap::GetValue(const ScriptValue& key) {
    RequireKey(key);
    ScriptValue* value = Find(key);
    return value ? *value : ScriptValue();
}

// --- Writing

void ScriptMap::SetValue(ScriptText& key, const ScriptValue& value) {
    Script::KeepTime();
    if (Guest::IsForeignHere(value)) return SetValue(key, Guest::Own(value));
    ++changes;
    if (ScriptValue* old = FindText(key)) {
        *old = value;
        return;
    }
    // Names that the script's text does not hold are data, not members: sharing shapes for them would be a waste.
    if (IsRecord() && key.IsInterned() && MemberCount() < recordMax) return AddMember(key, value);
    // Reached by any new key of a hashed map, and in a record by a text that is not interned or by
    // one entry too many. Add then converts the record.
    Add(&key, key.Hash(), value);
}

void ScriptMap::SetValue(const ScriptValue& key, const ScriptValue& value) {
    if (key.IsString()) return SetValue(key.stringValue(), value);
    Script::KeepTime();  // many keys may share a hash
    if (Guest::IsForeignHere(value)) return SetValue(key, Guest::Own(value));
    // A foreign key makes the whole write do nothing. As `changes` has not been raised yet, open
    // walks go on.
    if (Guest::IsForeignHere(key)) return;
    if (IsWrapped(key)) return SetValue(key.Value(), value);
    RequireKey(key);
    ++changes;
    const uint32_t hash = HashOf(key);
    // A record is not searched: texts were sent on above, so this key cannot be in it, and
    // FindEntry needs the places.
    if (Entry* old = IsRecord() ? nullptr : FindEntry(key, hash)) {
        old->value = value;
    } else {
        Add(key, hash, value);
    }
}

void ScriptMap::Add(const ScriptValue& key, uint32_t hash, const ScriptValue& value) {
    const ScriptValue holdKey = key, holdValue = value;  // they may lie in the entries, which move
    if (IsRecord()) MakeHashed();
    int32_t place = firstFree;
    if (place >= 0) {
        // Undoes the encoding made by Remove: a stored -7 gives -3 + 7 = 4 as the next free entry,
        // a stored -2 gives -1, the end of the list.
        firstFree = freeMark - entries[place].next;
        --freeCount;
    } else {
        if (used == entryCapacity) Reserve(entryCapacity * 2);
        place = used++;
    }
    // FindWhole counts from this number: with keys 5, 6, 7 added in order it is 5, and 7 is sought
    // at place 2. The range test also keeps out not-a-number, which must not be cast. A fraction
    // such as 2.5 is cut to 2, which does no harm, as FindWhole compares the key's bits.
    if (place == 0 && holdKey.valueType() == ScriptValue::doubleValueType &&
        std::abs(holdKey.doubleValue()) < INT32_MAX)
        firstWhole = static_cast<uint32_t>(static_cast<int32_t>(holdKey.doubleValue()));
    // Taken only now, because Reserve may have replaced the places. The new entry becomes the head
    // of its chain and links to the former head, which is read before it is overwritten.
    int32_t& first = Place(hash);
    new (entries + place) Entry{holdKey, holdValue, hash, first};
    first = place;
}

void ScriptMap::Remove(const ScriptValue& key) {
    Script::KeepTime();
    RequireKey(key);
    if (IsWrapped(key)) return Remove(key.Value());
    // A missing key leaves everything as it was: the map stays a record, and open walks go on.
    if (!Find(key)) return;
    ++changes;
    // Members lie without gaps and cannot mark a freed one, so a record has to be converted first.
    if (IsRecord()) MakeHashed();
    Entry* entry = FindEntry(key, HashOf(key));
    const auto place = static_cast<int32_t>(entry - entries);
    // Pointing at the link, not at the entry, lets the head of a chain and an entry further in be
    // unhooked the same way.
    int32_t* link = &Place(entry->hash);
    while (*link != place) link = &entries[*link].next;
    *link = entry->next;
    // Encoded so that each free entry has a value below -1, which IsFree tests: an empty list (-1)
    // gives -2, place 0 gives -3, place 4 gives -7.
    entry->next = freeMark - firstFree;
    firstFree = place;
    ++freeCount;
    // They go last: freeing them may run code that uses the map.
    const ScriptValue oldKey = std::move(entry->key), oldValue = std::move(entry->value);
}

// Only one form holds the entries, so one of the two calls finds nothing to free. A hashed map is
// a record again afterwards.
void ScriptMap::Clear() {
    ++changes;
    FreeEntries();
    DropMembers();
}

// --- Storage of the hashed form

void ScriptMap::Reserve(int32_t newCapacity) {
    if (newCapacity > capacityMax) throw ExecutionException("The map would be too large");
    const auto count = static_cast<size_t>(newCapacity);
    // One block holds both arrays: for capacity 8 these are 8 entries and behind them 16 places.
    void* block = Heap::Allocate(count * bytesPerEntry);
    auto* newEntries = static_cast<Entry*>(block);
    auto* newPlaces = reinterpret_cast<int32_t*>(newEntries + count);
    std::fill_n(newPlaces, count * 2, -1);
    if (entries) {
        // Values may be moved as bytes. It grows only when no entry is free.
        std::memcpy(block, static_cast<void*>(entries), static_cast<size_t>(used) * sizeof(Entry));
        Heap::Free(entries, static_cast<size_t>(entryCapacity) * bytesPerEntry);
    }
    entries = newEntries;
    places = newPlaces;
    entryCapacity = newCapacity;
    // Place masks with the capacity, so every chain has to be built anew: going from 8 to 16
    // entries, the mask grows from 15 to 31. Overwriting each `next` would destroy a list of free
    // entries, which is why there must be none.
    for (int32_t i = 0; i < used; ++i) {
        int32_t& first = Place(entries[i].hash);
        entries[i].next = std::exchange(first, i);
    }
}

void ScriptMap::MakeHashed() {
    // Leaves room for at least one more, so that an Add which converts need not grow at once: 7
    // members get 8 entries, 8 get 16, 32 get 64.
    int32_t capacityNeeded = smallestCapacity;
    while (capacityNeeded <= MemberCount()) capacityNeeded *= 2;
    // It may throw, so it comes before any value is moved and a failure leaves the record whole.
    Reserve(capacityNeeded);
    for (int i = 0; i < MemberCount(); ++i) {
        const uint32_t hash = MemberName(i).Hash();
        int32_t& first = Place(hash);
        new (entries + i) Entry{&MemberName(i), std::move(MemberValue(i)), hash, first};
        first = i;
    }
    // Read while the shape still knows the members; DropMembers then destroys the emptied values
    // and frees the slots.
    used = MemberCount();
    DropMembers();
    // Has to follow DropMembers, which sets the empty shape. FindAgain asks the shape before it
    // looks at the entries.
    shape = Shape::Elsewhere();
    marks &= static_cast<uint16_t>(~ClassMark::Record);
}

// All fields are reset before an entry is destroyed, since that may run code that uses the map,
// which then finds an empty record.
void ScriptMap::FreeEntries() {
    Entry* const oldEntries = std::exchange(entries, nullptr);
    const int32_t oldUsed = std::exchange(used, 0);
    const int32_t oldCapacity = std::exchange(entryCapacity, 0);
    places = nullptr;
    firstFree = -1;
    freeCount = 0;
    // A map that is already a record keeps its shape and members.
    if (!oldEntries) return;
    shape = Shape::Empty();
    marks |= ClassMark::Record;
    std::destroy_n(oldEntries, oldUsed);  // free ones hold nulls
    Heap::Free(oldEntries, static_cast<size_t>(oldCapacity) * bytesPerEntry);
}

// --- Walking

bool ScriptMap::Walk::Next() {
    // This also covers a change of form during a walk, because Add and Remove are reached only
    // after `changes` was raised.
    if (changes != map->changes) throw HostException("The map was changed while it was walked");
    if (map->IsRecord()) {
        if (next >= map->MemberCount()) return false;
        ++next;
        return true;
    }
    // `next` ends up one past the entry found, so Key and Value look at next - 1 and may be called
    // only after Next has returned true.
    while (next < map->used) {
        if (!map->entries[next++].IsFree()) return true;
    }
    return false;
}

ScriptValue ScriptMap::Walk::Key() const {
    return map->IsRecord() ? ScriptValue(&map->MemberName(next - 1)) : map->entries[next - 1].key;
}

// The reference points into the map's own storage and must not be used after a write, which may
// move or free it.
const ScriptValue& ScriptMap::Walk::Value() const {
    return map->IsRecord() ? map->MemberValue(next - 1) : map->entries[next - 1].value;
}

HeapRef<ScriptArray> ScriptMap::GetKeys() {
    HeapRef<ScriptArray> keys = new ScriptArray(script);
    for (Walk walk(*this); walk.Next();) keys->Add(ScriptValue::CreateValue(walk.Key()));
    return keys;
}

HeapRef<ScriptArray> ScriptMap::GetKeys(Script&) { return GetKeys(); }

HeapRef<ScriptArray> ScriptMap::GetValues() {
    HeapRef<ScriptArray> values = new ScriptArray(script);
    for (Walk walk(*this); walk.Next();) values->Add(walk.Value());
    return values;
}

// --- Copies

HeapRef<ScriptMap> ScriptMap::NewCopy() {
    HeapRef<ScriptMap> copy = new ScriptMap(script);
    // Adding the entries one by one closes gaps left by removals and lets the copy choose its own
    // form: a hashed map with few interned keys is copied into a record.
    for (Walk walk(*this); walk.Next();) copy->SetValue(walk.Key(), walk.Value());
    return copy;
}

HeapRef<ScriptObject> ScriptMap::Clone(bool deep) {
    if (!deep) return NewCopy();
    const Util::Nesting nesting(this);
    HeapRef<ScriptMap> copy = new ScriptMap(script);
    for (Walk walk(*this); walk.Next();) {
        ScriptValue value = walk.Value();
        // Following an entry that is this map itself would never end, so such an entry keeps
        // pointing to this map.
        if (IsContainer(value) && value.Get() != this) value = value.Get()->Clone(true);
        copy->SetValue(walk.Key(), value);
    }
    return copy;
}

// --- ScriptObject

void ScriptMap::WriteJson(TextBuilder& out, bool supportKeyNumber) {
    const Util::Nesting nesting(this);
    bool first = true;
    out.Append(u'{');
    for (Walk walk(*this); !Util::Excerpt::IsFull(out) && walk.Next();) {
        Script::KeepTime();
        const ScriptValue value = walk.Value();
        ScriptObject* object = value.Get();
        if (object && (object->IsFunction() || object == this)) continue;
        // Decided by a flag and not by position, because entries before this one may have been
        // skipped.
        if (!first) out.Append(u',');
        first = false;

        const ScriptValue key = walk.Key();
        // With supportKeyNumber only texts are quoted: the number 1 is written as {1:...}, without
        // it as {"1":...}.
        const bool quoted = !supportKeyNumber || key.IsString();
        if (quoted) out.Append(u'"');
        if (key.IsTrue() || key.IsFalse()) {
            out.Append(key.IsTrue() ? "True" : "False");
        } else {
            out.Append(*key.ToString());
        }
        if (quoted) out.Append(u'"');
        out.Append(u':');
        value.WriteJson(out, supportKeyNumber);
    }
    out.Append(u'}');
}

void ScriptMap::Trace(Tracer& tracer) const {
    ScriptInstance::Trace(tracer);
    // In a record `used` is 0 and the base class has visited everything. Free entries are visited
    // too, but hold nulls.
    for (int32_t i = 0; i < used; ++i) {
        tracer.Visit(entries[i].key);
        tracer.Visit(entries[i].value);
    }
}

void ScriptMap::DropReferences() {
    // Goes first, so that the base class finds an ordinary empty record and has only the prototype
    // left to drop.
    FreeEntries();
    ScriptInstance::DropReferences();
}

}  // namespace Quelba
