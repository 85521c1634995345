/*
 * Draws glyphs with FreeType on first demand and packs them into shared texture pages. A request
 * becomes a key of whatever changes the pixels. A hit returns the stored entry, while a miss draws
 * an outline or scales a coloured picture, finds a place on a page of the matching use and uploads
 * it there. Pages carry the number of the frame that last used them, and one is emptied only if
 * that number is older than the current frame, so EndFrame has to run between frames. The state
 * lives in a single atlas without a lock, so calls belong on one thread.
 */
#include "engine/text/GlyphAtlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/text/Faces.h"

namespace engine {

namespace {

// Pages are filled in rows; a row takes glyphs of about its height.
struct Page {
    std::unique_ptr<Texture> texture;
    // `height` is fixed when the row is opened; `x` is the first free column.
    struct Row {
        int y, height, x;
    };
    std::vector<Row> rows;
    int filled = 0;
    std::uint64_t used = 0;  // last frame

    // Takes the lowest row that fits, or opens a new one below the others. When it returns false,
    // the page and the two outputs are unchanged.
    bool Place(int width, int height, int& x, int& y) {
        Row* best = nullptr;
        for (Row& row : rows) {
            // A glyph 20 high accepts rows of 20 to 29 (20 + 5 + 4), so small glyphs don't waste
            // tall rows.
            const bool fits = row.height >= height && row.height <= height + height / 4 + 4;
            if (fits && row.x + width <= texture->width && (!best || row.height < best->height)) best = &row;
        }
        if (!best) {
            // Rounding up to a multiple of four, such as 21 to 24, lets slightly taller glyphs
            // share the row later.
            const int rounded = std::min((height + 3) / 4 * 4, texture->height);
            if (filled + rounded > texture->height || width > texture->width) return false;
            best = &rows.emplace_back(Row{filled, rounded, 0});
            filled += rounded;
        }
        x = best->x;
        y = best->y;
        best->x += width;
        return true;
    }
};

struct Atlas {
    // Entries without a page are kept too, so a space or a glyph that failed is not drawn again at
    // each request.
    std::unordered_map<std::uint64_t, Glyph> glyphs;
    std::vector<Page> pages;
    std::uint64_t frame = 1;
};

Atlas& TheAtlas() {
    // Never deleted, so the textures are not torn down among other static objects at exit.
    static Atlas* atlas = new Atlas;
    return *atlas;
}

// Bits 0 to 15 hold the glyph, 16 to 31 the face, from 32 the size in 64ths of a pixel (at most
// 280 * 64 = 17920), from 56 the phase, then bold at 60 and italic at 61. A new property needs
// bits of its own, or different pictures would share an entry.
std::uint64_t KeyOf(std::uint16_t face, std::uint32_t glyph, int size, int phase, bool bold, bool italic) {
    return static_cast<std::uint64_t>(glyph & 0xffff) | static_cast<std::uint64_t>(face) << 16 |
           static_cast<std::uint64_t>(size) << 32 | static_cast<std::uint64_t>(phase) << 56 |
           static_cast<std::uint64_t>(bold) << 60 | static_cast<std::uint64_t>(italic) << 61;
}

struct Bitmap {
    int width = 0, height = 0, left = 0, top = 0;
    std::vector<std::uint8_t> pixels;
};

// `size` is in 64ths of a pixel an em. Each failure gives an empty bitmap, which the caller stores
// as nothing to draw. The outline has to be changed before it is rendered.
Bitmap DrawOutline(const Face& face, std::uint32_t glyph, int size, int phase, bool bold, bool italic) {
    Bitmap result;
    FT_Face ft = face.outlines;
    // At 72 dots an inch a point is a pixel, so the size passes through unchanged.
    FT_Set_Char_Size(ft, size, size, 72, 72);
    // The light form moves stems up and down only, so that widths stay those of the layout.
    if (FT_Load_Glyph(ft, glyph, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0) return result;
    FT_GlyphSlot slot = ft->glyph;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return result;
    // At 30 pixels an em this is 1920 / 30 = 64 units, one whole pixel.
    if (bold) FT_Outline_Embolden(&slot->outline, size / 30);
    constexpr FT_Matrix kSlant{0x10000, 0x3000, 0, 0x10000};  // about 10 degrees
    if (italic) FT_Outline_Transform(&slot->outline, &kSlant);
    // Outlines count in 64ths of a pixel: phase 3 of 4 moves the glyph 48 units, or 0.75 pixel, to
    // the right.
    FT_Outline_Translate(&slot->outline, phase * 64 / GlyphAtlas::kPhases, 0);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return result;
    const FT_Bitmap& bitmap = slot->bitmap;
    result.width = static_cast<int>(bitmap.width);
    result.height = static_cast<int>(bitmap.rows);
    result.left = slot->bitmap_left;
    result.top = slot->bitmap_top;
    result.pixels.resize(static_cast<std::size_t>(result.width) * result.height);
    // Copied row by row, because FreeType's rows are `pitch` bytes apart, which need not equal the
    // width.
    for (int y = 0; y < result.height; ++y)
        std::memcpy(&result.pixels[static_cast<std::size_t>(y) * result.width], bitmap.buffer + y * bitmap.pitch,
                    result.width);
    return result;
}

// Coloured pictures come in one size; each new pixel is the mean of those it covers.
Bitmap DrawPicture(const Face& face, std::uint32_t glyph, int size) {
    Bitmap result;
    FT_Face ft = face.outlines;
    FT_Select_Size(ft, 0);
    if (FT_Load_Glyph(ft, glyph, FT_LOAD_COLOR) != 0 || ft->glyph->bitmap.pixel_mode != FT_PIXEL_MODE_BGRA)
        return result;
    const FT_Bitmap& from = ft->glyph->bitmap;
    // With a strike of 128 and 32 pixels asked for, the scale is 0.25.
    const float scale = size / 64.f / face.strike;
    result.width = std::max(1, static_cast<int>(std::lround(from.width * scale)));
    result.height = std::max(1, static_cast<int>(std::lround(from.rows * scale)));
    result.left = static_cast<int>(std::lround(ft->glyph->bitmap_left * scale));
    result.top = static_cast<int>(std::lround(ft->glyph->bitmap_top * scale));
    result.pixels.resize(static_cast<std::size_t>(result.width) * result.height * 4);
    // Taken from the rounded size rather than from `scale`, so that the new pixels cover the
    // source exactly from edge to edge.
    const float stepX = static_cast<float>(from.width) / result.width,
                stepY = static_cast<float>(from.rows) / result.height;
    for (int y = 0; y < result.height; ++y) {
        for (int x = 0; x < result.width; ++x) {
            float sum[4] = {}, weight = 0;
            const float top = y * stepY, bottom = std::min(top + stepY, static_cast<float>(from.rows));
            const float left = x * stepX, right = std::min(left + stepX, static_cast<float>(from.width));
            for (int v = static_cast<int>(top); v < bottom; ++v) {
                for (int u = static_cast<int>(left); u < right; ++u) {
                    // The area of the source pixel that lies under the new one. With a step of
                    // 2.5, the first new pixel takes columns 0 and 1 whole and half of column 2.
                    const float share = (std::min(bottom, v + 1.f) - std::max(top, static_cast<float>(v))) *
                                        (std::min(right, u + 1.f) - std::max(left, static_cast<float>(u)));
                    const unsigned char* pixel = from.buffer + v * from.pitch + u * 4;
                    for (int c = 0; c < 4; ++c) sum[c] += pixel[c] * share;
                    weight += share;
                }
            }
            std::uint8_t* to = &result.pixels[(static_cast<std::size_t>(y) * result.width + x) * 4];
            // FreeType gives blue first, the page wants red first. Its colours are already
            // multiplied by alpha, so a plain mean lets no transparent pixel tint the edges.
            constexpr int order[] = {2, 1, 0, 3};
            for (int c = 0; c < 4; ++c)
                to[c] = static_cast<std::uint8_t>(weight > 0 ? sum[order[c]] / weight + 0.5f : 0);
        }
    }
    return result;
}

// Forgets the page's glyphs before their places are given away. Entries handed out for them dangle
// afterwards, which is why a page used in the current frame must not come here. The old pixels
// stay until new glyphs overwrite them.
void Empty(Atlas& atlas, std::size_t number) {
    std::erase_if(atlas.glyphs, [&](const auto& each) { return each.second.page && each.second.pageNumber == number; });
    Page& page = atlas.pages[number];
    page.texture->edition = Texture::NewEdition();
    page.rows.clear();
    page.filled = 0;
}

// A coloured page has half the side but four bytes a pixel, so both kinds take 4 MB.
int SideOf(Texture::Use use) { return use == Texture::Use::Glyphs ? GlyphAtlas::kPageSide : GlyphAtlas::kPageSide / 2; }

// Tries the newest pages first and meanwhile notes the one longest unused. The size must fit an
// empty page, since the last Place is not checked.
std::size_t PageWithRoom(Atlas& atlas, Texture::Use use, int width, int height, int& x, int& y) {
    std::size_t count = 0, oldest = atlas.pages.size();
    for (std::size_t i = atlas.pages.size(); i-- > 0;) {
        Page& page = atlas.pages[i];
        if (page.texture->use != use) continue;
        if (page.Place(width, height, x, y)) return i;
        ++count;
        // `atlas.pages.size()` stands for "none found".
        if (page.used < atlas.frame && (oldest == atlas.pages.size() || page.used < atlas.pages[oldest].used))
            oldest = i;
    }
    // The limit counts for each use by itself. If all those pages served this frame, another one
    // is added instead.
    if (count >= GlyphAtlas::kPages && oldest < atlas.pages.size()) {
        Empty(atlas, oldest);
    } else {
        oldest = atlas.pages.size();
        const int side = SideOf(use);
        std::vector<std::uint8_t> blank(static_cast<std::size_t>(side) * side * (use == Texture::Use::Glyphs ? 1 : 4));
        Page page;
        page.texture = std::make_unique<Texture>(side, side, std::move(blank), "glyphs", use);
        // Growing the vector moves the pages but not their textures, so the pointers in stored
        // glyphs stay good.
        atlas.pages.push_back(std::move(page));
    }
    atlas.pages[oldest].Place(width, height, x, y);
    return oldest;
}

}  // namespace

const Glyph& GlyphAtlas::Get(std::uint16_t faceNumber, std::uint32_t glyph, float size, int phase, bool bold,
                             bool italic) {
    Atlas& atlas = TheAtlas();
    const int units = static_cast<int>(std::lround(std::clamp(size, 1.f, kLargest) * 64));
    const Face& face = Faces::At(faceNumber);
    // Pictures are not shifted between pixels; one phase avoids four equal copies.
    if (face.strike) phase = 0;
    // A face that is bold or slanted by itself gets no second helping, and both ways of asking
    // share one entry.
    bold &= !face.bold;
    italic &= !face.italic;
    const std::uint64_t key = KeyOf(faceNumber, glyph, units, phase, bold, italic);
    const auto known = atlas.glyphs.find(key);
    if (known != atlas.glyphs.end()) {
        if (known->second.page) atlas.pages[known->second.pageNumber].used = atlas.frame;
        return known->second;
    }

    Glyph made;
    if (face.outlines) {
        const Bitmap bitmap =
            face.strike ? DrawPicture(face, glyph, units) : DrawOutline(face, glyph, units, phase, bold, italic);
        // An empty pixel all around keeps neighbours out when a glyph is stretched or turned.
        const int width = bitmap.width + 2, height = bitmap.height + 2;
        const Texture::Use use = face.strike ? Texture::Use::Drawing : Texture::Use::Glyphs;
        // An ornament of a downloaded face may be larger than a page: it is left out, not the text around it.
        if (bitmap.width > 0 && bitmap.height > 0 && std::max(width, height) <= SideOf(use)) {
            int x = 0, y = 0;
            const std::size_t number = PageWithRoom(atlas, use, width, height, x, y);
            Page& page = atlas.pages[number];
            const std::size_t pixel = page.texture->BytesPerPixel();
            std::vector<std::uint8_t> framed(static_cast<std::size_t>(width) * height * pixel);
            for (int row = 0; row < bitmap.height; ++row)
                std::memcpy(&framed[(static_cast<std::size_t>(row + 1) * width + 1) * pixel],
                            &bitmap.pixels[static_cast<std::size_t>(row) * bitmap.width * pixel], bitmap.width * pixel);
            page.texture->Update(x, y, width, height, framed.data());
            page.used = atlas.frame;
            // The frame moves the corner one pixel to the left and up, hence -1 and +1.
            made = {page.texture.get(),
                    static_cast<std::uint16_t>(x),
                    static_cast<std::uint16_t>(y),
                    static_cast<std::uint16_t>(width),
                    static_cast<std::uint16_t>(height),
                    static_cast<std::int16_t>(bitmap.left - 1),
                    static_cast<std::int16_t>(bitmap.top + 1),
                    static_cast<std::uint16_t>(number),
                    face.strike != 0};
        }
    }
    // Stored only now, because finding room may have erased entries from the map.
    return atlas.glyphs.emplace(key, made).first->second;
}

// Pages stamped so far now count as older, so glyph references from before may die at the next
// Get.
void GlyphAtlas::EndFrame() { ++TheAtlas().frame; }

}  // namespace engine
