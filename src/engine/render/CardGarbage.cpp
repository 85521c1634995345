#include "engine/render/CardGarbage.h"

#include <algorithm>
#include <mutex>

namespace engine {

namespace {
std::mutex mutex;
std::vector<CardGarbage::Item> items;
}  // namespace

void CardGarbage::Add(std::uint32_t renderer, Kind kind, std::uint32_t name) {
    std::lock_guard lock(mutex);
    items.push_back({renderer, kind, name});
}

std::vector<CardGarbage::Item> CardGarbage::Collect(std::uint32_t renderer) {
    std::lock_guard lock(mutex);
    const auto own =
        std::stable_partition(items.begin(), items.end(), [&](const Item& i) { return i.renderer != renderer; });
    std::vector<Item> collected(own, items.end());
    items.erase(own, items.end());
    return collected;
}

}  // namespace engine
