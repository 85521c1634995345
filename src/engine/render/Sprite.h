#pragma once

// A texture and the parts of it that are pictures of their own.

#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Math.h"

namespace engine {

// Pixels with premultiplied alpha, rows from the top. The graphics card's copy is made when it is first drawn and
// belongs to the renderer.
class Texture {
public:
    Texture(int width, int height, std::vector<std::uint8_t> rgba, std::string name = {});
    ~Texture();
    // From the bytes of a PNG, JPEG or WebP file; throws with the reason when they are none. Needs no graphics card, so
    // workers may call it.
    static std::shared_ptr<Texture> Decode(std::string_view bytes, std::string name);

    const std::string name;
    const int width, height;
    const std::vector<std::uint8_t>& Pixels() const { return pixels; }  // empty once they are on the card only
    void Update(int x, int y, int w, int h, const std::uint8_t* rgba);  // glyphs that were added

    // The renderer's side.
    std::uint32_t card = 0;
    bool mipmaps = true, changed = true;

private:
    std::vector<std::uint8_t> pixels;
    friend class Renderer;
};
using TextureRef = std::shared_ptr<Texture>;

struct Sprite {
    std::string name;
    TextureRef texture;
    Rect pixels;         // in the texture, rows from the top
    float scale = 1;     // pixels per design unit
    Edges slice;         // units; all 0: stretched whole
    Edges outset;        // units by which the picture is larger than its block
    Vec2 pivot{0.5f, 0.5f};

    bool Sliced() const { return slice != Edges{}; }
    // Size of its block in design units.
    Vec2 Size() const {
        return {pixels.width / scale - outset.left - outset.right, pixels.height / scale - outset.top - outset.bottom};
    }
    static std::shared_ptr<const Sprite> Whole(TextureRef texture, Vec2 pivot = {0.5f, 0.5f});
};
using SpriteRef = std::shared_ptr<const Sprite>;

}  // namespace engine
