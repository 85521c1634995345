#include "engine/render/Sprite.h"

#include <SDL2/SDL_image.h>
#include <png.h>

#include <atomic>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <stdexcept>

#include "engine/render/CardGarbage.h"
#include "engine/render/SleepingPictures.h"
#include "engine/render/Uploads.h"

namespace engine {

namespace {

struct FreeSurface {
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using Surface = std::unique_ptr<SDL_Surface, FreeSurface>;

struct Size {
    int width = 0, height = 0;
};

// What the header of a picture claims, so that a tiny file cannot ask for gigabytes. Zero when it cannot be told.
Size ClaimedSize(std::string_view bytes) {
    const auto at = [&](std::size_t i) { return i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0; };
    const auto big16 = [&](std::size_t i) { return at(i) << 8 | at(i + 1); };
    if (bytes.starts_with("\x89PNG")) {
        // A side of 2^16 or more is above every limit, whatever its lower half says.
        const auto side = [&](std::size_t i) { return big16(i) ? 1 << 16 : big16(i + 2); };
        return {side(16), side(20)};
    }
    if (bytes.starts_with("\xff\xd8")) {
        for (std::size_t i = 2; i + 9 < bytes.size();) {
            const int marker = at(i + 1);
            if (at(i) != 0xff) return {};
            const bool frame = marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
            if (frame) return {big16(i + 7), big16(i + 5)};
            i += marker == 0xff ? 1 : 2 + big16(i + 2);
        }
        return {};
    }
    if (bytes.starts_with("RIFF")) {
        const auto little = [&](std::size_t i) { return at(i) | at(i + 1) << 8 | at(i + 2) << 16; };
        const std::string_view kind = bytes.substr(std::min<std::size_t>(12, bytes.size()), 4);
        if (kind == "VP8X") return {1 + little(24), 1 + little(27)};
        if (kind == "VP8L") {
            const int bits = little(21) | at(24) << 24;
            return {1 + (bits & 0x3fff), 1 + (bits >> 14 & 0x3fff)};
        }
        if (kind == "VP8 ") return {little(26) & 0x3fff, little(28) & 0x3fff};
    }
    return {};
}

// "top right bottom left", in a chunk before the pixels.
Edges TrimmedMargins(std::string_view bytes) {
    constexpr std::string_view kChunk("tEXttrimmed\0", 12);
    const std::size_t at = bytes.substr(0, 256).find(kChunk);
    if (!bytes.starts_with("\x89PNG") || at == bytes.npos) return {};
    const auto length = static_cast<unsigned char>(bytes[at - 1]);  // of the chunk, behind its four letters
    const std::string text(bytes.substr(at, 4 + length).substr(std::min<std::size_t>(kChunk.size(), 4 + length)));
    unsigned short side[4];
    if (std::sscanf(text.c_str(), "%4hu %4hu %4hu %4hu", side, side + 1, side + 2, side + 3) != 4) return {};
    return {float(side[0]), float(side[1]), float(side[2]), float(side[3])};
}

std::uint64_t PixelCount(int width, int height) {
    return static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
}

void Premultiply(std::vector<std::uint8_t>& rgba) {
    for (std::size_t i = 0; i + 3 < rgba.size(); i += 4) {
        const std::uint64_t alpha = rgba[i + 3];
        if (alpha == 255) continue;
        // The three colours at once, each with 16 bits of its own: x / 255, rounded.
        constexpr std::uint64_t kColours = 0x00ff'00ff'00ff;
        std::uint64_t product = rgba[i] | rgba[i + 1] << 16 | std::uint64_t{rgba[i + 2]} << 32;
        product = product * alpha + 0x0080'0080'0080;
        product = (product + (product >> 8 & kColours)) >> 8;
        for (int c = 0; c < 3; ++c) rgba[i + c] = static_cast<std::uint8_t>(product >> 16 * c);
    }
}

struct Decoded {
    int width, height;
    std::vector<std::uint8_t> rgba;
    bool opaque;
};

// Straight into their place, which halves the time that the figures of a story take.
Decoded DecodePng(std::string_view bytes, const std::string& name) {
    png_image file{};
    file.version = PNG_IMAGE_VERSION;
    const std::unique_ptr<png_image, void (*)(png_image*)> end(&file, png_image_free);
    if (png_image_begin_read_from_memory(&file, bytes.data(), bytes.size())) {
        const bool opaque = !(file.format & PNG_FORMAT_FLAG_ALPHA);
        file.format = PNG_FORMAT_RGBA;
        file.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // else colours of 16 bits would be taken for linear ones
        std::vector<std::uint8_t> rgba(PNG_IMAGE_SIZE(file));
        if (png_image_finish_read(&file, nullptr, rgba.data(), 0, nullptr))
            return {static_cast<int>(file.width), static_cast<int>(file.height), std::move(rgba), opaque};
    }
    throw std::runtime_error(name + " is damaged: " + file.message);
}

// A JPEG or WebP file.
Decoded DecodePhotograph(std::string_view bytes, const std::string& name) {
    // The decoders are loaded on first use, which is not safe from several workers at once.
    static std::once_flag ready;
    std::call_once(ready, [] { IMG_Init(IMG_INIT_JPG | IMG_INIT_WEBP); });

    Surface read(IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1));
    if (read && read->format->palette) read.reset(SDL_ConvertSurfaceFormat(read.get(), SDL_PIXELFORMAT_RGB24, 0));
    if (!read) throw std::runtime_error(name + " is damaged: " + IMG_GetError());
    std::vector<std::uint8_t> rgba(PixelCount(read->w, read->h) * 4);
    if (SDL_ConvertPixels(read->w, read->h, read->format->format, read->pixels, read->pitch, SDL_PIXELFORMAT_RGBA32,
                          rgba.data(), read->w * 4) != 0)
        throw std::runtime_error(name + " cannot be used: " + SDL_GetError());
    return {read->w, read->h, std::move(rgba), !SDL_ISPIXELFORMAT_ALPHA(read->format->format)};
}

}  // namespace

Texture::Texture(int width, int height, std::vector<std::uint8_t> bytes, std::string name, Use use)
    : name(std::move(name)), width(width), height(height), use(use), changedTo(height), pixels(std::move(bytes)) {
    if (width <= 0 || height <= 0 || pixels.size() != PixelCount(width, height) * BytesPerPixel())
        throw std::invalid_argument("Texture " + this->name + ": " + std::to_string(pixels.size()) + " bytes for " +
                                    std::to_string(width) + " x " + std::to_string(height) + " pixels");
}

Texture::~Texture() {
    if (card) CardGarbage::Add(renderer, CardGarbage::Texture, card);
}

std::shared_ptr<Texture> Texture::Decode(std::string_view bytes, std::string name, Use use) {
    const TextureRef texture = DecodeAside(bytes, std::move(name), use);
    SleepingPictures::Remember(texture, bytes);
    Uploads::Announce(texture);
    return texture;
}

std::shared_ptr<Texture> Texture::DecodeAside(std::string_view bytes, std::string name, Use use) {
    const bool png = bytes.starts_with("\x89PNG\r\n\x1a\n");
    const bool known = png || bytes.starts_with("\xff\xd8\xff") ||
                       (bytes.starts_with("RIFF") && bytes.size() > 12 && bytes.substr(8, 4) == "WEBP");
    if (!known) throw std::runtime_error(name + " is no PNG, JPEG or WebP picture");
    const Size claimed = ClaimedSize(bytes);
    if (claimed.width > kMaxSide || claimed.height > kMaxSide)
        throw std::runtime_error(name + " is larger than " + std::to_string(kMaxSide) + " pixels");

    Decoded read = png ? DecodePng(bytes, name) : DecodePhotograph(bytes, name);
    if (!read.opaque && use != Use::Page) Premultiply(read.rgba);
    auto texture = std::make_shared<Texture>(read.width, read.height, std::move(read.rgba), std::move(name), use);
    texture->opaque = read.opaque;
    texture->trimmed = TrimmedMargins(bytes);
    return texture;
}

std::uint64_t Texture::NewEdition() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

void Texture::Update(int x, int y, int w, int h, const std::uint8_t* from) {
    const std::size_t pixel = BytesPerPixel();
    if (x < 0 || y < 0 || w <= 0 || h <= 0 || x + w > width || y + h > height || pixels.empty())
        throw std::out_of_range("Texture " + name + ": update outside of it");
    for (int row = 0; row < h; ++row)
        std::memcpy(&pixels[((y + row) * static_cast<std::size_t>(width) + x) * pixel], from + row * w * pixel,
                    w * pixel);
    if (use != Use::Glyphs) edition = NewEdition();
    if (changedFrom >= changedTo) {
        changedFrom = y;
        changedTo = y + h;
    } else {
        changedFrom = std::min(changedFrom, y);
        changedTo = std::max(changedTo, y + h);
    }
}

SpriteRef Sprite::Whole(TextureRef texture, Vec2 pivot) {
    Sprite sprite;
    sprite.name = texture->name;
    sprite.pixels = {0, 0, static_cast<float>(texture->width), static_cast<float>(texture->height)};
    const Edges& cut = texture->trimmed;
    sprite.outset = {-cut.top, -cut.right, -cut.bottom, -cut.left};
    sprite.texture = std::move(texture);
    sprite.pivot = pivot;
    return std::make_shared<const Sprite>(std::move(sprite));
}

}  // namespace engine
