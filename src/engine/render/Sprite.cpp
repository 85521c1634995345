/*
 * Turns picture files into textures, keeps track of the rows the card lacks, and makes sprites of
 * whole textures. Decode builds on DecodeAside, then offers the picture for sleeping and announces
 * it for upload. The constructor checks the bytes against the size, so later code can index pixels
 * by width and height as long as they have not been taken.
 */
#include "engine/render/Sprite.h"

#include <atomic>
#include <cstring>
#include <stdexcept>

#include "engine/render/CardGarbage.h"
#include "engine/render/SleepingPictures.h"
#include "engine/render/Uploads.h"

namespace engine {

namespace {

// Widened first, since the product of two ints could overflow.
std::uint64_t PixelCount(int width, int height) {
    return static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
}

}  // namespace

Texture::Texture(int width, int height, std::vector<std::uint8_t> bytes, std::string name, Use use)
    : name(std::move(name)), width(width), height(height), use(use), changedTo(height), pixels(std::move(bytes)) {
    // The parameter `name` has been moved from by now, hence `this->name`.
    if (width <= 0 || height <= 0 || pixels.size() != PixelCount(width, height) * BytesPerPixel())
        throw std::invalid_argument("Texture " + this->name + ": " + std::to_string(pixels.size()) + " bytes for " +
                                    std::to_string(width) + " x " + std::to_string(height) + " pixels");
}

Texture::~Texture() {
    if (card) CardGarbage::Add(renderer, CardGarbage::Texture, card);
}

std::shared_ptr<Texture> Texture::Decode(std::string_view bytes, std::string name, Use use, Limits limits) {
    const TextureRef texture = DecodeAside(bytes, std::move(name), use, limits);
    // What is remembered has its own copy of the bytes, so the caller's may go.
    SleepingPictures::Remember(texture, bytes, limits);
    Uploads::Announce(texture);
    return texture;
}

std::shared_ptr<Texture> Texture::DecodeAside(std::string_view bytes, std::string name, Use use, Limits limits) {
    using enum PictureFile::Colours;
    PictureFile read;
    try {
        read = PictureFile::Read(bytes, limits, use == Use::Page ? Premultiplied : Straight);
    } catch (const std::runtime_error& error) {
        // The name is moved only further down, so it is still whole here.
        throw std::runtime_error(name + ": " + error.what());
    }
    auto texture = std::make_shared<Texture>(read.width, read.height, std::move(read.rgba), std::move(name), use);
    texture->opaque = read.opaque;
    texture->scale = read.scale;
    const auto [top, right, bottom, left] = read.trimmed;
    texture->trimmed = {float(top), float(right), float(bottom), float(left)};
    return texture;
}

std::uint64_t Texture::NewEdition() {
    // Atomic, because workers may decode at the same time and no two textures may get the same
    // number.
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
    // An empty range is replaced, another widened to hold both: rows 10 to 20 and 40 to 50 become
    // 10 to 50. A new texture starts with all rows changed.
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
    sprite.scale = texture->scale;
    const Edges& cut = texture->trimmed;
    // Negative, so that Size() adds the margins back: 90 pixels at scale 0.5 with 4 and 6 cut off
    // give 180 + 10 = 190.
    sprite.outset = {-cut.top, -cut.right, -cut.bottom, -cut.left};
    sprite.texture = std::move(texture);
    sprite.pivot = pivot;
    return std::make_shared<const Sprite>(std::move(sprite));
}

}  // namespace engine
