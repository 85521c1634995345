#pragma once

#include <vector>

#include "script/values/Dictionary.h"

// The member names of objects, in the order in which they were first set. Objects that got the same names in the same
// order share one shape, so an object itself stores only its values, and the machines remember per instruction "in
// this shape the member lies in that slot".
//
// Shared shapes live as long as the process; their number is bounded. An object with many members, or one that comes
// when the bound is reached, gets a shape of its own that grows with it.
namespace Quelba {

class Shape {
public:
    static Shape* Empty() {
        static Shape* const empty = new Shape;
        return empty;
    }
    // Of objects that keep their members elsewhere. It has no names either, but the machines must not remember it.
    static Shape* Elsewhere();

    // The slot of that name, which must be interned, or -1.
    int Find(const ScriptText* name) const;
    // The same, but only the slot where the name was found last, in whatever shape that was. An unsigned number that is
    // MostSharedNames or more means that it must be searched.
    uint32_t SlotOf(const ScriptText& name) const { return name.slotHint - firstHint; }
    static constexpr int MostSharedNames = 32;  // an object with more gets a shape of its own
    void Remember(ScriptText& name, int slot) const {
        if (shared && name.IsInterned()) name.slotHint = firstHint + static_cast<uint32_t>(slot);
    }
    // The shape with this name behind the others. A shape of one owner changes and returns itself.
    Shape* With(ScriptText& name);

    int Count() const { return count; }
    ScriptText& NameAt(int slot) const { return *names[slot]; }

    // False: belongs to one object, changes with it and must not be remembered.
    bool IsShared() const { return shared; }
    // The owner is gone. Nothing happens to shared shapes.
    void Drop() {
        if (!shared) delete this;
    }

private:
    Shape() = default;
    ~Shape();
    void Add(ScriptText& name);
    void Reindex(size_t size);

    int32_t count = 0;
    bool shared = true;
    uint32_t firstHint = 1u << 31;  // each shared shape has numbers of its own; no text ever has this one
    std::vector<TextRef> names;
    std::vector<int32_t> index;                // slot + 1 by hash of the name's address, 0 free; only with many names
    QuelbaDictionaryString<Shape*> following;  // shared shapes that have one name more
};

}  // namespace Quelba
