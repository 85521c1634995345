#pragma once

// Glyphs drawn at the size at which they are shown, side by side on pages. When the pages are full, the one that was
// not used for the longest time is emptied.

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/render/Sprite.h"

namespace engine {

struct Glyph {
    Texture* page = nullptr;  // null: nothing to draw, such as a space
    std::uint16_t x = 0, y = 0, width = 0, height = 0;
    std::int16_t left = 0, top = 0;  // from the pen to the left top corner, in pixels, y up
    std::uint16_t pageNumber = 0;
    bool colored = false;
};

class GlyphAtlas {
public:
    static constexpr int kPageSide = 2048;
    static constexpr int kPages = 4;  // more only while a single frame needs them
    // Pixels an em; larger text is stretched. The widest letter of our faces, 7.1 em, still fits into a page.
    static constexpr float kLargest = 280;
    static constexpr int kPhases = 4;  // places between two pixels, sideways

    // `size`: pixels an em. `bold` thickens and `italic` slants a face that is not so by itself. Valid until the frame
    // ends.
    static const Glyph& Get(std::uint16_t face, std::uint32_t glyph, float size, int phase, bool bold, bool italic);
    // Pages used before may be emptied from now on.
    static void EndFrame();
};

}  // namespace engine
