#include "core/Ref.h"

#include <deque>
#include <vector>

namespace core {

namespace {
// Slots are reused but never given back, so a Ref that outlives its object can always look at its slot.
struct SlotPool {
    std::deque<HandleSlot> slots;
    std::vector<HandleSlot*> free;
};
SlotPool& Pool() {
    static SlotPool* pool = new SlotPool;
    return *pool;
}
}  // namespace

HandleSlot* Handled::TakeSlot(Handled* object) {
    SlotPool& pool = Pool();
    HandleSlot* slot;
    if (pool.free.empty()) {
        slot = &pool.slots.emplace_back();
    } else {
        slot = pool.free.back();
        pool.free.pop_back();
    }
    slot->object = object;
    return slot;
}

void Handled::ReleaseHandle() {
    if (!slot) return;
    slot->object = nullptr;
    ++slot->generation;
    Pool().free.push_back(slot);
    slot = nullptr;
}

}  // namespace core
