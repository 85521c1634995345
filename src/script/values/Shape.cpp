/*
 * Finds the slot of a member name and leads from a shape to the one with one more name. Shared
 * shapes form a tree: With follows the branch for the name in `following` or makes it, so equal
 * orders of names end at the same shape. A shape of one owner is changed in place by Add. Where
 * there is an index, Add and Reindex keep it at most half full, because probing ends only at a 0.
 */
#include "script/values/Shape.h"

#include <bit>

namespace Quelba {

namespace {

constexpr int MostSharedShapes = 20000;
constexpr uint32_t longestShared = 100;  // units of a name: shared shapes hold theirs for ever
constexpr size_t bytesOfOwn = 256;       // about what a shape of one object takes outside of the heap
constexpr int LeastIndexed = 9;          // below, looking through the names is faster

int sharedShapes = 0;

size_t Spread(const ScriptText* name) { return (std::bit_cast<size_t>(name) >> 4) * 0x9E3779B97F4A7C15u >> 32; }

}  // namespace

Shape::~Shape() {
    // Balances the CountIn in With.
    if (!shared) Heap::CountOut(bytesOfOwn);
}

Shape* Shape::Elsewhere() {
    static Shape* const elsewhere = new Shape;
    return elsewhere;
}

int Shape::Find(const ScriptText* name) const {
    if (index.empty()) {
        for (int i = 0; i < count; ++i) {
            if (names[i].Get() == name) return i;
        }
        return -1;
    }
    const size_t mask = index.size() - 1;
    for (size_t i = Spread(name) & mask; index[i]; i = (i + 1) & mask) {
        if (names[index[i] - 1].Get() == name) return index[i] - 1;
    }
    return -1;
}

Shape* Shape::With(ScriptText& name) {
    if (!shared) {
        Add(name);
        return this;
    }
    if (Shape* const* next = following.Find(&name)) return *next;
    const bool share = count < MostSharedNames && sharedShapes < MostSharedShapes && name.Length() <= longestShared;
    if (!share) Heap::CountIn(bytesOfOwn);
    auto* next = new Shape;
    next->shared = share;
    next->names.reserve(count + 1);
    next->names = names;
    next->count = count;
    next->Add(name);
    if (share) {
        // The first shared shape gets 32, so its slots 0 to 31 take the hints 32 to 63. A text's
        // initial hint 0 minus 32 wraps to a huge number and so means a search.
        next->firstHint = static_cast<uint32_t>(++sharedShapes) * MostSharedNames;
        next->Reindex(next->count < LeastIndexed ? 0 : 4 * std::bit_ceil(size_t(next->count)));
        following.Set(name, next);
    } else {
        next->Reindex(4 * std::bit_ceil(size_t(next->count)));
    }
    return next;
}

void Shape::Add(ScriptText& name) {
    names.push_back(&name);
    ++count;
    if (index.empty()) return;
    // With 33 names an own shape starts at 256 places; the 129th name doubles them. Reindex enters
    // the new name too, since it is already in `names`.
    if (size_t(count) * 2 > index.size()) return Reindex(index.size() * 2);
    const size_t mask = index.size() - 1;
    size_t i = Spread(&name) & mask;
    while (index[i]) i = (i + 1) & mask;
    index[i] = count;
}

void Shape::Reindex(size_t size) {
    index.assign(size, 0);
    if (size == 0) return;
    for (int slot = 0; slot < count; ++slot) {
        size_t i = Spread(names[slot].Get()) & (size - 1);
        while (index[i]) i = (i + 1) & (size - 1);
        index[i] = slot + 1;
    }
}

}  // namespace Quelba
