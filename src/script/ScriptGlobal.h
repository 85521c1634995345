#pragma once

#include <memory>
#include <vector>

#include "script/values/Dictionary.h"
#include "script/values/Object.h"

// The global variables of a runtime, which scripts also see as the object "_G".
//
// A name gets a slot when it is first set or first run into by a script, and keeps it: instructions that named a global
// once go to its slot directly from then on.
namespace Quelba {

class Guest;

class ScriptGlobal final : public ScriptObject {
public:
    static constexpr uint16_t Mark = ClassMark::Global;

    ScriptGlobal() : ScriptObject(ObjectType::Global) { marks |= Mark; }

    // The slot of that name, made with the value null when it is new.
    int32_t GetIndex(ScriptText& key);

    using ScriptObject::GetValue;
    using ScriptObject::SetValue;
    ScriptValue GetValue(ScriptText& key) override;  // null for an unknown name, which stays unknown
    ScriptValue GetValueByIndex(int32_t key) override;
    void SetValue(ScriptText& key, const ScriptValue& value) override;
    void SetValueByIndex(int32_t key, const ScriptValue& value) override;
    bool HasValue(ScriptText& key) const { return Find(key) >= 0; }

    // --- Whose a name is (Guest.h)

    // A name that the app's scripts set is the app's as soon as they are loaded: a guest cannot be there first.
    void Claim(ScriptText& name);
    // Guests may read it, whatever it holds.
    void Offer(ScriptText& name, bool isLibrary = false);
    bool IsClaimed(ScriptText& name) const { return claims.Find(ScriptText::FindInterned(name)); }
    bool IsOffered(ScriptText& name) const {
        const Claimed* claim = claims.Find(ScriptText::FindInterned(name));
        return claim && claim->isOffered;
    }
    bool IsLibrary(ScriptText& name) const {
        const Claimed* claim = claims.Find(ScriptText::FindInterned(name));
        return claim && claim->isLibrary;
    }
    Guest* guest = nullptr;

    int32_t Count() const { return indexes.Count(); }
    std::vector<TextRef> GetKeys() const;  // by slot

    TextRef ToString() override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // For the machines: the slots. The array moves when a global is added.
    ScriptValue* objects = nullptr;

    // Walks the globals that exist when it is made. When the table grows meanwhile, the values are those of before.
    class Enumerator {
    public:
        explicit Enumerator(const ScriptGlobal& global) : keys(global.GetKeys()), values(global.storage) {}
        bool MoveNext() { return next < keys.size() ? (++next, true) : false; }
        const TextRef& Key() const { return keys[next - 1]; }
        const ScriptValue& Value() const { return values[next - 1]; }
        void Reset() { next = 0; }

    private:
        std::vector<TextRef> keys;
        std::shared_ptr<ScriptValue[]> values;
        size_t next = 0;
    };

private:
    int32_t Find(ScriptText& key) const { return indexes.IndexOf(ScriptText::FindInterned(key)); }
    void EnsureCapacity(int32_t least);

    struct Claimed {
        bool isOffered = false;
        bool isLibrary = false;
    };
    QuelbaDictionaryString<Claimed> claims;
    QuelbaDictionaryString<int32_t> indexes;  // names are never removed, so a name's place is its slot too
    std::shared_ptr<ScriptValue[]> storage;
    int32_t capacity = 0;
};

}  // namespace Quelba
