#pragma once

#include "script/values/Instance.h"

namespace Quelba {

class ScriptArray;

// The map of the language. Its entries come before its prototype's members: `m.keys` is the entry "keys" if there is
// one, else the method.
//
// Keys are host views (ScriptValue::Value): texts, numbers, booleans, objects. Equal numbers of different kinds are
// different keys.
//
// Entries lie in one of two forms. A map that is used like a record (few entries, their names written in the script,
// nothing removed yet) keeps them as an instance keeps its members, in `shape` and `slots`; it carries
// ClassMark::Record just then. Any other map is an array of entries with a hash index. Its order is that of insertion,
// and a new entry takes the place that was freed last.
class ScriptMap : public ScriptInstance {
public:
    static constexpr uint16_t Mark = ClassMark::Map;

    explicit ScriptMap(Script& script);
    ~ScriptMap() override;
    Script& getScript() const { return script; }

    // --- Entries. A null key fails, except in ContainsKey.

    int32_t Count() const { return IsRecord() ? MemberCount() : used - freeCount; }
    bool HasValue(ScriptText& key) override { return FindText(key); }
    bool ContainsKey(const ScriptValue& key) const;
    bool ContainsValue(const ScriptValue& value) const;
    void Remove(const ScriptValue& key);
    void Clear();

    using ScriptInstance::GetValue;
    using ScriptInstance::SetValue;
    ScriptValue GetValue(ScriptText& key) override;         // the entry, else the prototype's member
    ScriptValue GetValue(const ScriptValue& key) override;  // the entry, else null
    void SetValue(ScriptText& key, const ScriptValue& value) override;
    void SetValue(const ScriptValue& key, const ScriptValue& value) override;

    HeapRef<ScriptArray> GetKeys();
    HeapRef<ScriptArray> GetKeys(Script& script) override;
    HeapRef<ScriptArray> GetValues();

    // --- Walking, in order:  for (ScriptMap::Walk walk(map); walk.Next();) Use(walk.Key(), walk.Value());
    // Any write to the map, to an old entry too, makes the next step fail.

    class Walk {
    public:
        explicit Walk(ScriptMap& map) : map(&map), changes(map.changes) {}
        bool Next();
        ScriptValue Key() const;  // as it lies in the map; CreateValue makes it a value for scripts
        const ScriptValue& Value() const;
        void Trace(Tracer& tracer) const { tracer.Visit(map); }

    private:
        HeapRef<ScriptMap> map;
        uint32_t changes;
        int32_t next = 0;
    };

    // --- Copies

    HeapRef<ScriptMap> NewCopy();
    HeapRef<ScriptObject> Clone(bool deep) override;  // deep: arrays and maps inside are copied too

    // --- ScriptObject

    TextRef ToString() override { return ToJson(false); }
    void WriteJson(TextBuilder& out, bool supportKeyNumber) override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // --- For the machines

    bool IsRecord() const { return marks & ClassMark::Record; }
    // The entry's value, or null. Every write through it must raise `changes`.
    ScriptValue* FindText(ScriptText& key) const;
    ScriptValue* Find(const ScriptValue& key) const;
    // FindText for a key that is likely to come again: the text remembers where it was found, and is sought there
    // first.
    ScriptValue* FindAgain(ScriptText& key) const {
        if (const uint32_t slot = shape->SlotOf(key); slot < Shape::MostSharedNames) [[likely]]
            return slots + slot;
        const uint32_t place = key.slotHint - firstEntryHint;
        if (place < static_cast<uint32_t>(used) && entries[place].key.IsString() && entries[place].key.Cell() == &key) {
            return &entries[place].value;
        }
        return FindAndRemember(key);
    }
    // Find for a double that is this whole number. Keys that came in counting order are found without their hash.
    ScriptValue* FindWhole(const ScriptValue& key, uint32_t whole) const {
        const uint32_t place = whole - firstWhole;
        if (place < static_cast<uint32_t>(used) && entries[place].key.valueType() == ScriptValue::doubleValueType &&
            entries[place].key.bits == key.bits) [[likely]] {
            return &entries[place].value;
        }
        return Find(key);
    }

private:
    struct Entry {
        ScriptValue key;
        ScriptValue value;
        uint32_t hash;
        int32_t next;  // entry of the same hash place, -1 at the end; in a free entry: freeMark - next free entry

        bool IsFree() const { return next < -1; }
    };
    static constexpr int32_t freeMark = -3;
    static constexpr uint32_t firstEntryHint = 1u << 30;  // far from the hints of all shapes
    static constexpr size_t bytesPerEntry = sizeof(Entry) + 2 * sizeof(int32_t);

    // The first entry whose hash belongs there, or -1.
    int32_t& Place(uint32_t hash) const { return places[hash & static_cast<uint32_t>(entryCapacity * 2 - 1)]; }

    ScriptValue* FindAndRemember(ScriptText& key) const;
    Entry* FindEntry(ScriptText& key) const;
    Entry* FindEntry(const ScriptValue& key, uint32_t hash) const;
    void Add(const ScriptValue& key, uint32_t hash, const ScriptValue& value);
    void MakeHashed();
    void Reserve(int32_t newCapacity);
    void FreeEntries();

    Script& script;
    Entry* entries = nullptr;
    int32_t* places = nullptr;  // two for each entry; they lie behind the entries in the same block
    int32_t entryCapacity = 0;  // a power of two
    int32_t used = 0;           // entries that are or were taken
    int32_t freeCount = 0;
    int32_t firstFree = -1;
    uint32_t firstWhole = 0;  // the key of the first entry, if that was a whole number
};

}  // namespace Quelba
