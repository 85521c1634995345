#pragma once

// A texture and the parts of it that are pictures of their own.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/render/PictureFile.h"
#include "engine/scene/Math.h"

namespace engine {

// Pixels with premultiplied alpha, rows from the top. The graphics card's copy is made soon after decoding, else when
// it is first drawn, and belongs to the renderer.
class Texture {
public:
    enum class Use : std::uint8_t {
        Picture,  // alone in its texture; its pixels are freed once the card has them
        Page,     // many pictures side by side; small mipmaps, which would mix them, are left out
        Glyphs,   // coverage only, one byte a pixel; changed often
        Drawing,  // four bytes a pixel; changed often
    };

    // Throws when there are not as many bytes as the size asks for.
    Texture(int width, int height, std::vector<std::uint8_t> pixels, std::string name = {}, Use use = Use::Picture);
    ~Texture();
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    // From the bytes of a PNG, JPEG or WebP file; throws with the reason when they are none. A page's colours are
    // premultiplied in the file already. Needs no graphics card, so workers may call it.
    using Limits = PictureFile::Limits;
    static std::shared_ptr<Texture> Decode(std::string_view bytes, std::string name, Use use = Use::Picture,
                                           Limits limits = Limits());
    // The same for one whose pixels are only handed on: it neither goes to the card nor sleeps.
    static std::shared_ptr<Texture> DecodeAside(std::string_view bytes, std::string name, Use use = Use::Picture,
                                                Limits limits = Limits());

    const std::string name;
    const int width, height;
    const Use use;
    // Of its file: pixels here for one of it, and the transparent margins that were cut off before it was stored. A
    // sprite of the whole texture has the size and the margins that the file had.
    float scale = 1;
    Edges trimmed;
    int BytesPerPixel() const { return use == Use::Glyphs ? 1 : 4; }
    bool ChangesOften() const { return use == Use::Glyphs || use == Use::Drawing; }
    const std::vector<std::uint8_t>& Pixels() const { return pixels; }  // empty once they are on the card only
    // Puts a rectangle of new pixels into a texture that is changed often.
    void Update(int x, int y, int w, int h, const std::uint8_t* from);

    // No pixel of it is transparent, so what lies behind it need not be drawn.
    bool opaque = false;
    // No other picture has this number, and it changes when pixels do that may have been shown. New glyphs go where
    // nothing was.
    std::uint64_t edition = NewEdition();
    static std::uint64_t NewEdition();

    // --- The renderer's side
    std::uint32_t card = 0;              // name of the card's copy; 0: none yet
    std::uint32_t renderer = 0;          // which renderer made it
    int changedFrom = 0, changedTo = 0;  // rows that the card does not have yet
    bool mipmaps = false;
    std::vector<std::uint8_t> TakePixels() { return std::exchange(pixels, {}); }

private:
    std::vector<std::uint8_t> pixels;
};
using TextureRef = std::shared_ptr<Texture>;

struct Sprite {
    std::string name;
    TextureRef texture;
    Rect pixels;      // in the texture, rows from the top
    float scale = 1;  // pixels per design unit
    Edges slice;      // units, from the edges of the picture; all 0: stretched whole
    Edges outset;     // units by which the picture is larger than its block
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
