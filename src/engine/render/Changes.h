#pragma once

// Tells which pixels of a picture must be drawn again. Most frames move one small thing, and to fill the whole screen
// for it would cost a phone its battery and a machine without a graphics card all its cores.
//
// Each triangle of a list is remembered by a hash of all that decides its pixels. Where two lists have the same
// triangles in the same order, they give the same pixels.

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/render/Painter.h"

namespace engine {

// Whole pixels, rows from the top, without `right` and `bottom`.
struct PixelBox {
    int left = 0, top = 0, right = 0, bottom = 0;

    bool Empty() const { return left >= right || top >= bottom; }
    long Area() const { return Empty() ? 0 : static_cast<long>(right - left) * (bottom - top); }
    bool Holds(const PixelBox& other) const { return Intersection(other) == other; }
    PixelBox Intersection(const PixelBox& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    PixelBox Union(const PixelBox& other) const {
        if (Empty() || other.Empty()) return Empty() ? other : *this;
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
    friend bool operator==(const PixelBox&, const PixelBox&) = default;

    // The pixels whose middles lie in a rectangle of the list's world.
    static PixelBox Of(const Rect& area, const Painter& list);
};

// How finely the changes are boxed: each box costs a walk through the list, worth about as much as so many pixels.
struct Grain {
    std::size_t mostBoxes;
    long pixelsOfABox;
};
inline constexpr Grain kCoarse{4, 8000};  // a graphics card fills pixels faster than it takes orders,
inline constexpr Grain kFine{64, 1000};   // a processor does not

class Changes {
public:
    explicit Changes(Grain grain = kCoarse) : grain(grain) {}
    // Boxes around all that differs from the list that was given last; the whole picture at first. The batches below
    // `lowest` are hidden.
    const std::vector<PixelBox>& Take(const Painter& list, std::size_t lowest = 0);
    // Of the list that was taken last, adds the indices of those triangles of a batch that reach into the box.
    void AddIndices(const Painter& list, std::size_t batch, const PixelBox& box,
                    std::vector<std::uint32_t>& indices) const;

private:
    struct Triangle {
        std::uint64_t hash;
        PixelBox box;
    };
    void Describe(const Painter& list, std::size_t lowest);
    void Compare();
    void Mark(PixelBox box);

    Grain grain;
    std::vector<Triangle> before, now;
    std::vector<PixelBox> reaches, changed;  // what each batch draws on; what is drawn again
    Rect world;
    PixelBox whole;
};

}  // namespace engine
