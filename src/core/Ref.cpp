#include "core/Ref.h"

#include <deque>
#include <stdexcept>
#include <vector>

namespace core {

namespace {
// Slots are reused but never given back, so a Ref that outlives its object can always look at its slot.
struct SlotPool {
    std::deque<HandleSlot> slots;
    std::vector<HandleSlot*> free;
};
HandleSlot released;  // stands for every object that gave its handle back

SlotPool& Pool() {
    static SlotPool* pool = new SlotPool;
    return *pool;
}
}  // namespace

void FailEmptyRef(bool lost) {
    throw std::runtime_error(lost ? "an object that is needed here was destroyed"
                                  : "an object is needed here, and there is none");
}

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
    if (slot && slot != &released) {
        slot->object = nullptr;
        ++slot->generation;
        Pool().free.push_back(slot);
    }
    slot = &released;
}

}  // namespace core
