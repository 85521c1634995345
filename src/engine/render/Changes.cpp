/*
 * Finds the pixels in which two successive lists differ, and picks the triangles that are needed
 * to draw them again. Take describes the new list as one hash and one box per triangle, Compare
 * pairs these with the triangles of the list before, and Mark gathers the boxes of those without a
 * partner into a few larger ones. AddIndices then reads the same descriptions, so it must be given
 * the list that Take saw last.
 */
#include "engine/render/Changes.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "engine/render/Renderer.h"

namespace engine {

namespace {

// Rounds the size up to whole words, so 12 bytes make two, the last one filled up with zeros. The
// raw bytes are hashed, so a type with padding could give different hashes for equal values.
template <class T>
std::uint64_t Mixed(std::uint64_t hash, const T& value) {
    std::uint64_t words[(sizeof value + 7) / 8] = {};
    std::memcpy(words, &value, sizeof value);
    for (const std::uint64_t word : words) {
        hash = (hash ^ word) * 0x9e3779b97f4a7c15;
        hash ^= hash >> 29;
    }
    return hash;
}

// A picture counts by its edition, so a new edition changes the hash of every triangle in the
// batch. The flag and the program become floats to leave no padding between the numbers.
std::uint64_t HashOf(const Batch& batch) {
    const std::uint64_t picture = batch.target ? batch.target->edition : batch.texture ? batch.texture->edition : 0;
    const std::uint64_t editions[] = {picture, batch.second ? batch.second->edition : 0};
    const float numbers[] = {static_cast<float>(batch.program), static_cast<float>(batch.shrunk), batch.blur,
                             batch.target ? batch.target->softness : 0};
    return Mixed(Mixed(Mixed(Mixed(1, editions), numbers), batch.clip), batch.part);
}

}  // namespace

// Rows count from the top while the world's y goes up, so the area's top gives the first row.
// Edges at 2.4 and 4.6 pixels become 2 and 5, which are the pixels 2 to 4. The result may reach
// beyond the picture, so Describe cuts it.
PixelBox PixelBox::Of(const Rect& area, const Painter& list) {
    const Rect& world = list.World();
    const Vec2 scale = list.PixelScale();
    // Also for what is no number, or far outside.
    const auto pixel = [](float value) { return value > 0 ? static_cast<int>(std::min(value, 1e6f) + 0.5f) : 0; };
    return {pixel((area.x - world.x) * scale.x), pixel((world.Top() - area.Top()) * scale.y),
            pixel((area.Right() - world.x) * scale.x), pixel((world.Top() - area.y) * scale.y)};
}

const std::vector<PixelBox>& Changes::Take(const Painter& list, std::size_t lowest) {
    const PixelBox all = PixelBox::Of(list.World(), list);
    // Must be asked before both are overwritten: boxes from another world or pixel size cannot be
    // compared.
    const bool comparable = world == list.World() && whole == all;
    world = list.World();
    whole = all;
    before.swap(now);
    Describe(list, lowest);
    changed.clear();
    comparable ? Compare() : Mark(whole);
    return changed;
}

void Changes::Describe(const Painter& list, std::size_t lowest) {
    now.clear();
    // Empty boxes stand for the hidden batches, so that `reaches` can be indexed by the batch's
    // number in the list.
    reaches.assign(lowest, {});
    // In world units, by the coarser axis, so that a box grows by at least one pixel each way.
    const float aPixel = 1 / std::min(list.PixelScale().x, list.PixelScale().y);
    for (const Batch& batch : std::span(list.Batches()).subspan(lowest)) {
        const std::uint64_t state = HashOf(batch);
        const PixelBox clip = PixelBox::Of(batch.clip, list).Intersection(whole);
        PixelBox& reach = reaches.emplace_back();
        for (std::uint32_t i = batch.firstIndex; i < batch.firstIndex + batch.indexCount; i += 3) {
            const std::uint32_t* const index = &list.Indices()[i];
            const Vertex corners[] = {list.Vertices()[index[0]], list.Vertices()[index[1]], list.Vertices()[index[2]]};
            const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x});
            const auto [low, high] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
            const PixelBox box =
                PixelBox::Of(Rect{left, low, right - left, high - low}.Grown(aPixel), list).Intersection(clip);
            now.push_back({Mixed(state, corners), box});
            reach = reach.Union(box);
        }
    }
}

void Changes::AddIndices(const Painter& list, std::size_t batch, const PixelBox& box,
                         std::vector<std::uint32_t>& indices) const {
    if (box.Intersection(reaches[batch]).Empty()) return;
    const Batch& wanted = list.Batches()[batch];
    const std::uint32_t end = wanted.firstIndex + wanted.indexCount;
    // `now` lacks the hidden triangles at the front, so the place is counted from the end. With
    // 300 indices and a batch that starts at 240, it is 20 triangles before the end.
    auto triangle = now.end() - (std::ssize(list.Indices()) - wanted.firstIndex) / 3;
    for (std::uint32_t i = wanted.firstIndex; i < end; i += 3, ++triangle)
        if (!box.Intersection(triangle->box).Empty())
            indices.insert(indices.end(), &list.Indices()[i], &list.Indices()[i] + 3);
}

// Any pairing that keeps the order is sound; a poor one only draws more.
void Changes::Compare() {
    // Equal triangles at both ends are skipped first, which leaves little to sort when one thing
    // has changed. If B C becomes C B in between, C finds its twin and the old B is marked as
    // passed over; the new B finds none after that and is marked too.
    const auto same = [](const Triangle& a, const Triangle& b) { return a.hash == b.hash; };
    auto [old, fresh] = std::mismatch(before.begin(), before.end(), now.begin(), now.end(), same);
    const auto ends = std::mismatch(before.rbegin(), std::make_reverse_iterator(old), now.rbegin(),
                                    std::make_reverse_iterator(fresh), same);
    const auto oldEnd = ends.first.base(), freshEnd = ends.second.base();

    std::vector<std::pair<std::uint64_t, decltype(old)>> byHash;
    for (auto each = old; each != oldEnd; ++each) byHash.emplace_back(each->hash, each);
    // Twins with the same hash are sorted by place, so the search below finds the first that is
    // not yet passed.
    std::ranges::sort(byHash);
    for (; fresh != freshEnd; ++fresh) {
        const auto twin = std::ranges::lower_bound(byHash, std::pair(fresh->hash, old));
        if (twin == byHash.end() || twin->first != fresh->hash) {
            Mark(fresh->box);
            continue;
        }
        for (; old != twin->second; ++old) Mark(old->box);
        ++old;
    }
    for (; old != oldEnd; ++old) Mark(old->box);
}

void Changes::Mark(PixelBox box) {
    if (box.Empty() || std::ranges::any_of(changed, [&](const PixelBox& each) { return each.Holds(box); })) return;
    // The pixels that a common box would add to the two. Two boxes of 10 by 10 with a gap of 10
    // between them share one of 30 by 10, which wastes 100.
    const auto waste = [&box](const PixelBox& other) { return other.Union(box).Area() - other.Area() - box.Area(); };
    while (!changed.empty()) {
        const auto nearest = std::ranges::min_element(changed, {}, waste);
        if (waste(*nearest) > grain.pixelsOfABox && changed.size() < grain.mostBoxes) break;
        // The grown box goes round again, as it may now be close to another one.
        box = box.Union(*nearest);
        changed.erase(nearest);
    }
    changed.push_back(box);
}

}  // namespace engine
