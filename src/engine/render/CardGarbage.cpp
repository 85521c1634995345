#include "engine/render/CardGarbage.h"

#include <algorithm>
#include <mutex>

namespace engine {

namespace {

struct Heap {
    std::mutex mutex;
    std::vector<CardGarbage::Item> items;
};

// Never destroyed, because the last pictures go when the program ends, in whatever order.
Heap& Get() {
    static Heap* heap = new Heap;
    return *heap;
}

}  // namespace

void CardGarbage::Add(std::uint32_t renderer, Kind kind, std::uint32_t name) {
    std::lock_guard lock(Get().mutex);
    Get().items.push_back({renderer, kind, name});
}

std::vector<CardGarbage::Item> CardGarbage::Collect(std::uint32_t renderer) {
    std::lock_guard lock(Get().mutex);
    std::vector<Item>& items = Get().items;
    const auto own = std::partition(items.begin(), items.end(), [&](const Item& i) { return i.renderer != renderer; });
    std::vector<Item> collected(own, items.end());
    items.erase(own, items.end());
    return collected;
}

}  // namespace engine
