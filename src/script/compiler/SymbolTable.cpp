/*
 * Interns texts in a hash table with linear probing. A symbol is the index of its entry, so
 * numbers follow the order of arrival and survive growth. Find yields the slot of a text or the
 * free one where it belongs, which Add then fills.
 */
#include "script/compiler/SymbolTable.h"

#include <functional>

namespace Quelba {

SymbolTable::SymbolTable() : slots(1024) {}

int32_t SymbolTable::Intern(std::string_view text) {
    const auto hash = static_cast<uint32_t>(std::hash<std::string_view>()(text));
    uint32_t& slot = Find(text, hash);
    return slot != 0 ? static_cast<int32_t>(slot - 1) : Add(slot, text, hash);
}

int32_t SymbolTable::InternCopy(std::string_view text) {
    const auto hash = static_cast<uint32_t>(std::hash<std::string_view>()(text));
    uint32_t& slot = Find(text, hash);
    // A deque does not move its strings when it grows at the end, so views into earlier copies
    // stay valid.
    return slot != 0 ? static_cast<int32_t>(slot - 1) : Add(slot, copies.emplace_back(text), hash);
}

uint32_t& SymbolTable::Find(std::string_view text, uint32_t hash) {
    const size_t mask = slots.size() - 1;
    size_t at = hash & mask;
    while (slots[at] != 0) {
        const Entry& entry = entries[slots[at] - 1];
        if (entry.hash == hash && entry.text == text) break;
        at = (at + 1) & mask;
    }
    return slots[at];
}

int32_t SymbolTable::Add(uint32_t& slot, std::string_view text, uint32_t hash) {
    entries.push_back({text, hash});
    slot = static_cast<uint32_t>(entries.size());
    // At least half the slots stay free, so probing ends. Growing invalidates `slot`, which is
    // therefore filled before.
    if (entries.size() * 2 > slots.size()) Grow();
    return static_cast<int32_t>(entries.size() - 1);
}

void SymbolTable::Grow() {
    slots.assign(slots.size() * 2, 0);
    const size_t mask = slots.size() - 1;
    for (size_t i = 0; i < entries.size(); ++i) {
        size_t at = entries[i].hash & mask;
        while (slots[at] != 0) at = (at + 1) & mask;
        slots[at] = static_cast<uint32_t>(i + 1);
    }
}

}  // namespace Quelba
