/*
 * Keeps the values of globals in one growing array, with a dictionary from name to slot beside it.
 * SetValue appends a new name at the end, so slots count up without gaps and stay valid as numbers
 * when the array moves. A separate table, claims, records which names are the app's and which are
 * offered to guests. A guest is asked to give way before a name is set or claimed.
 */
#include "script/ScriptGlobal.h"

#include <algorithm>

#include "script/Error.h"
#include "script/Guest.h"

namespace Quelba {

int32_t ScriptGlobal::GetIndex(ScriptText& key) {
    if (const int32_t slot = Find(key); slot >= 0) return slot;
    SetValue(key, ScriptValue::Null);
    // SetValue has just appended the name, so with three names before it the new slot is 3.
    return Count() - 1;
}

ScriptValue ScriptGlobal::GetValue(ScriptText& key) {
    const int32_t slot = Find(key);
    return slot < 0 ? ScriptValue() : objects[slot];
}

ScriptValue ScriptGlobal::GetValueByIndex(int32_t key) {
    if (key < 0 || key >= capacity) throw IndexException();
    return objects[key];
}

void ScriptGlobal::SetValue(ScriptText& key, const ScriptValue& value) {
    if (guest) guest->GiveWay(key);
    int32_t slot = Find(key);
    if (slot < 0) {
        const ScriptValue kept = value;  // it may lie in the array that is about to move
        slot = Count();
        EnsureCapacity(slot + 1);
        indexes.Set(key, slot);
        objects[slot] = kept;
    } else {
        objects[slot] = value;
    }
}

void ScriptGlobal::SetValueByIndex(int32_t key, const ScriptValue& value) {
    if (key < 0 || key >= capacity) throw IndexException();
    objects[key] = value;
}

void ScriptGlobal::Claim(ScriptText& name) {
    if (guest) guest->GiveWay(name);
    // An existing record stays, since an empty one would undo an earlier offer.
    if (!IsClaimed(name)) claims.Set(name, {});
}

void ScriptGlobal::Offer(ScriptText& name, bool isLibrary) {
    claims.Set(name, {.isOffered = true, .isLibrary = isLibrary});
}

void ScriptGlobal::EnsureCapacity(int32_t least) {
    if (capacity >= least) return;
    // Adding names one at a time gives capacities of 4, 8, 16.
    capacity = std::max({4, capacity * 2, least});
    // Copied, not moved: an enumerator may still hold the old array.
    std::shared_ptr<ScriptValue[]> larger(new ScriptValue[capacity]);
    std::copy_n(objects, Count(), larger.get());
    storage = std::move(larger);
    objects = storage.get();
}

std::vector<TextRef> ScriptGlobal::GetKeys() const {
    std::vector<TextRef> keys;
    keys.reserve(Count());
    for (int32_t slot = 0; slot < Count(); ++slot) keys.emplace_back(&indexes.KeyAt(slot));
    return keys;
}

TextRef ScriptGlobal::ToString() { return ScriptText::Intern("Quelba.ScriptGlobal"); }

void ScriptGlobal::Trace(Tracer& tracer) const { tracer.Visit(objects, Count()); }

// Names and their slots stay; only the values are let go.
void ScriptGlobal::DropReferences() {
    for (int32_t slot = 0; slot < Count(); ++slot) objects[slot] = ScriptValue();
}

}  // namespace Quelba
