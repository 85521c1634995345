/*
 * Brings decoded pixels to the card in slices. Any thread may announce a picture; that list sits
 * behind a mutex and holds weak references, so it keeps nothing alive. The queue of pictures under
 * way has no lock and belongs to the card's thread: Step copies a slice of the first, Complete the
 * rest of a named one. Both go through CopyRows, which creates the storage with the first rows and
 * counts the arrival with the last.
 */
#include "engine/render/Uploads.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>
#include <mutex>
#include <utility>

namespace engine {

namespace {

// A picture 1024 wide moves 256 rows a step.
constexpr int kPixelsOfASlice = 1 << 18;
constexpr int kLevelsOfAPage = 4;  // smaller ones would mix its pictures

std::atomic<std::uint64_t> arrivedPictures = 0;

struct Announced {
    std::mutex mutex;
    std::vector<std::weak_ptr<Texture>> pictures;

    static Announced& Get() {
        static auto* const one = new Announced;  // workers may outlive statics
        return *one;
    }
};

// Each pixel is the mean of four.
std::vector<std::uint8_t> Halved(const std::vector<std::uint8_t>& rgba, std::size_t width, std::size_t height) {
    // An odd last column or row is left out: 5 x 3 becomes 2 x 1.
    std::vector<std::uint8_t> half(width / 2 * (height / 2) * 4);
    std::uint8_t* to = half.data();
    for (std::size_t y = 0; y + 1 < height; y += 2) {
        const std::uint8_t *upper = &rgba[y * width * 4], *lower = upper + width * 4;
        for (std::size_t x = 0; x + 1 < width; x += 2, upper += 8, lower += 8, to += 4) {
            std::uint64_t a, b;
            std::memcpy(&a, upper, 8);
            std::memcpy(&b, lower, 8);
            constexpr std::uint64_t kEven = 0x00ff00ff00ff00ff;  // every other channel, with room for its sum
            // Each channel has 16 bits, so four values add up to 1020 at most without spilling
            // over. The 2 rounds to nearest: 1, 2, 2 and 2 give 9 >> 2 = 2. The mask removes bits
            // shifted in from the next channel.
            const auto mean = [](std::uint64_t sums) { return (sums + (sums >> 32) + 0x00020002) >> 2 & 0x00ff00ff; };
            const auto pixel = static_cast<std::uint32_t>(mean((a & kEven) + (b & kEven)) |
                                                          mean((a >> 8 & kEven) + (b >> 8 & kEven)) << 8);
            std::memcpy(to, &pixel, 4);
        }
    }
    return half;
}

// A page always needs its mipmaps, and gets them with its last rows.
void CopyRows(Uploads::Picture& picture, int most) {
    const bool page = picture.use == Texture::Use::Page, glyphs = picture.use == Texture::Use::Glyphs;
    const GLenum format = glyphs ? GL_RED : GL_RGBA;
    // Only before the first rows, as it changes the size that everything below relies on.
    if (picture.halve && picture.rowsDone == 0) {
        picture.pixels = Halved(picture.pixels, picture.width, picture.height);
        picture.width /= 2;
        picture.height /= 2;
    }
    const int rows = std::min(most, picture.height - picture.rowsDone);
    glActiveTexture(Uploads::kSpareUnit);
    glBindTexture(GL_TEXTURE_2D, picture.name);
    if (picture.rowsDone == 0 && page) {
        // Levels down to a single pixel: 5 gives 3, for 5, 2 and 1. glTexStorage2D refuses more. A
        // halved page gets one level less, so its smallest is no smaller than without halving.
        const int fitting = std::bit_width(static_cast<unsigned>(std::max(picture.width, picture.height)));
        glTexStorage2D(GL_TEXTURE_2D, std::min(kLevelsOfAPage - picture.halve, fitting), GL_RGBA8, picture.width,
                       picture.height);
    } else if (picture.rowsDone == 0) {
        Uploads::NewTexture(picture.name, picture.width, picture.height, format, nullptr);
    }
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, picture.rowsDone, picture.width, rows, format, GL_UNSIGNED_BYTE,
                    picture.pixels.data() + picture.pixels.size() / picture.height * picture.rowsDone);
    picture.rowsDone += rows;
    // Reads the full first level, hence not before the last row.
    if (page && picture.rowsDone == picture.height) glGenerateMipmap(GL_TEXTURE_2D);
    if (picture.rowsDone == picture.height) ++arrivedPictures;
    glBindTexture(GL_TEXTURE_2D, 0);
}

}  // namespace

void Uploads::Announce(const TextureRef& picture) {
    Announced& announced = Announced::Get();
    const std::lock_guard lock(announced.mutex);
    std::erase_if(announced.pictures, [](const auto& each) { return each.expired(); });
    announced.pictures.push_back(picture);
}

void Uploads::Withdraw(const TextureRef& picture) {
    Announced& announced = Announced::Get();
    const std::lock_guard lock(announced.mutex);
    std::erase_if(announced.pictures, [&](const auto& each) { return each.lock() == picture; });
}

std::vector<TextureRef> Uploads::TakeAnnounced() {
    Announced& announced = Announced::Get();
    const std::lock_guard lock(announced.mutex);
    std::vector<TextureRef> alive;
    // Emptied under the same lock, so an announcement is taken once.
    for (const std::weak_ptr<Texture>& each : std::exchange(announced.pictures, {}))
        if (TextureRef picture = each.lock()) alive.push_back(std::move(picture));
    return alive;
}

std::uint64_t Uploads::Arrived() { return arrivedPictures; }

bool Uploads::Step() {
    if (waiting.empty()) return false;
    Picture& first = waiting.front();
    // At least one row, or a very wide picture would never finish.
    CopyRows(first, std::max(1, kPixelsOfASlice / first.width));
    if (first.rowsDone == first.height) waiting.pop_front();
    return !waiting.empty();
}

void Uploads::Complete(GLuint name) {
    const auto found = std::ranges::find(waiting, name, &Picture::name);
    if (found == waiting.end()) return;
    // The height is merely an upper bound; CopyRows stops at the rows that are left.
    CopyRows(*found, found->height);
    waiting.erase(found);
}

void Uploads::Drop(GLuint name) {
    std::erase_if(waiting, [name](const Picture& each) { return each.name == name; });
}

void Uploads::NewTexture(GLuint name, int width, int height, GLenum format, const void* pixels) {
    glBindTexture(GL_TEXTURE_2D, name);
    // The default filter reads mipmaps, and without them the texture would be incomplete and
    // sample as black.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexImage2D(GL_TEXTURE_2D, 0, format == GL_RED ? GL_R8 : GL_RGBA8, width, height, 0, format, GL_UNSIGNED_BYTE,
                 pixels);
}

}  // namespace engine
