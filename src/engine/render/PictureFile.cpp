#include "engine/render/PictureFile.h"

#include <png.h>
#include <turbojpeg.h>
#include <webp/decode.h>

#include <algorithm>
#include <cstdio>
#include <memory>
#include <mutex>
#include <stdexcept>

namespace engine {

namespace {

// One picture on its way out of its file. Each decoder asks for room with the size that it will write, so no other size
// is ever checked.
struct PictureReading {
    const std::string_view bytes;
    const PictureFile::Limits limits;
    PictureFile picture;
    std::unique_lock<std::mutex> turn;

    const std::uint8_t* Bytes() const { return reinterpret_cast<const std::uint8_t*>(bytes.data()); }
    int RowBytes() const { return 4 * picture.width; }

    std::uint8_t* MakeRoom(std::uint32_t width, std::uint32_t height) {
        const std::uint32_t longer = std::max(width, height);
        if (longer > static_cast<std::uint32_t>(limits.taken))
            throw std::runtime_error("it is larger than " + std::to_string(limits.taken) + " pixels");
        // What is read only to be scaled down takes much more than what stays, so there is one of these at a time.
        static std::mutex oneLargePicture;
        if (longer > static_cast<std::uint32_t>(limits.kept)) turn = std::unique_lock(oneLargePicture);
        picture.width = static_cast<int>(width);
        picture.height = static_cast<int>(height);
        picture.rgba.resize(std::size_t{4} * width * height);
        return picture.rgba.data();
    }
};

void ReadPng(PictureReading& reading) {
    png_image file{};
    file.version = PNG_IMAGE_VERSION;
    const std::unique_ptr<png_image, void (*)(png_image*)> end(&file, png_image_free);
    if (png_image_begin_read_from_memory(&file, reading.bytes.data(), reading.bytes.size())) {
        reading.picture.opaque = !(file.format & PNG_FORMAT_FLAG_ALPHA);
        file.format = PNG_FORMAT_RGBA;
        file.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // else colours of 16 bits would be taken for linear ones
        if (png_image_finish_read(&file, nullptr, reading.MakeRoom(file.width, file.height), 0, nullptr)) return;
    }
    throw std::runtime_error(std::string("it is damaged: ") + file.message);
}

// How often a JPEG goes over its pixels, each time with a little more of them. What its segments hold, as a thumbnail,
// does not count.
int ScansOf(std::string_view jpeg) {
    constexpr int kFirstAlone = 0xd0, kEnd = 0xd9, kScan = 0xda, kFill = 0xff;
    const auto byte = [&](std::size_t at) { return at < jpeg.size() ? static_cast<std::uint8_t>(jpeg[at]) : 0; };
    int scans = 0;
    for (std::size_t at = 2; (at = jpeg.find('\xff', at)) != jpeg.npos;) {
        const int marker = byte(++at);
        if (marker == kEnd) break;
        scans += marker == kScan;
        const bool isAlone = marker <= 1 || (marker >= kFirstAlone && marker < kEnd) || marker == kFill;
        if (!isAlone) at += 1 + byte(at + 1) * 256 + byte(at + 2);
    }
    return scans;
}

void ReadJpeg(PictureReading& reading) {
    // Usual ones have up to 10, and 18 for print. A tiny file can have hundreds, and take seconds.
    constexpr int kMostScans = 32;
    if (const int scans = ScansOf(reading.bytes); scans > kMostScans)
        throw std::runtime_error("it has " + std::to_string(scans) + " scans, and at most " +
                                 std::to_string(kMostScans) + " are read");
    const std::unique_ptr<void, int (*)(tjhandle)> decoder(tjInitDecompress(), tjDestroy);
    const auto size = static_cast<unsigned long>(reading.bytes.size());
    int width = 0, height = 0, sampling = 0, colours = 0;
    // It also fails for unusual samplings, which can be decoded all the same; the size is known then.
    tjDecompressHeader3(decoder.get(), reading.Bytes(), size, &width, &height, &sampling, &colours);
    if (width > 0 && height > 0) {
        std::uint8_t* const to =
            reading.MakeRoom(static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height));
        const bool forPrint = colours == TJCS_CMYK || colours == TJCS_YCCK;
        const int result = tjDecompress2(decoder.get(), reading.Bytes(), size, to, width, reading.RowBytes(), height,
                                         forPrint ? TJPF_CMYK : TJPF_RGBA, TJFLAG_LIMITSCANS);
        // Such files hold how much of each ink is left out.
        for (std::size_t i = 0; forPrint && i < reading.picture.rgba.size(); i += 4) {
            for (int c = 0; c < 3; ++c) to[i + c] = static_cast<std::uint8_t>(to[i + c] * to[i + 3] / 255);
            to[i + 3] = 255;
        }
        reading.picture.opaque = true;
        // One that was cut short is shown as far as it goes.
        if (result == 0 || tjGetErrorCode(decoder.get()) == TJERR_WARNING) return;
    }
    throw std::runtime_error(std::string("it is damaged: ") + tjGetErrorStr2(decoder.get()));
}

void ReadWebP(PictureReading& reading) {
    WebPBitstreamFeatures file;
    if (WebPGetFeatures(reading.Bytes(), reading.bytes.size(), &file) == VP8_STATUS_OK) {
        std::uint8_t* const to =
            reading.MakeRoom(static_cast<std::uint32_t>(file.width), static_cast<std::uint32_t>(file.height));
        reading.picture.opaque = !file.has_alpha;
        if (WebPDecodeRGBAInto(reading.Bytes(), reading.bytes.size(), to, reading.picture.rgba.size(),
                               reading.RowBytes()))
            return;
    }
    throw std::runtime_error("it is damaged");
}

using PictureReader = void (*)(PictureReading&);
PictureReader ReaderOf(std::string_view bytes) {
    if (bytes.starts_with("\x89PNG\r\n\x1a\n")) return ReadPng;
    if (bytes.starts_with("\xff\xd8\xff")) return ReadJpeg;
    return bytes.starts_with("RIFF") && bytes.substr(0, 12).ends_with("WEBP") ? ReadWebP : nullptr;
}

// In a chunk before the pixels.
std::array<unsigned short, 4> TrimmedMargins(std::string_view bytes) {
    constexpr std::string_view kChunk("tEXttrimmed\0", 12);
    const std::size_t at = bytes.substr(0, 256).find(kChunk);
    if (!bytes.starts_with("\x89PNG") || at == bytes.npos) return {};
    const auto length = static_cast<unsigned char>(bytes[at - 1]);  // of the chunk, behind its four letters
    const std::string text(bytes.substr(at, 4 + length).substr(std::min<std::size_t>(kChunk.size(), 4 + length)));
    std::array<unsigned short, 4> side{};
    const int found = std::sscanf(text.c_str(), "%4hu %4hu %4hu %4hu", &side[0], &side[1], &side[2], &side[3]);
    return found == 4 ? side : std::array<unsigned short, 4>{};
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

// Each new pixel is the mean of those in its place.
void ScaleDown(PictureFile& picture, int longest) {
    const auto width = static_cast<std::size_t>(picture.width);
    const auto height = static_cast<std::size_t>(picture.height);
    const std::size_t longer = std::max(width, height);
    const auto scaled = [&](std::size_t side) {
        return std::max<std::size_t>(1, (side * longest + longer / 2) / longer);
    };
    const std::size_t across = scaled(width), down = scaled(height);
    std::vector<std::uint8_t> rgba;
    rgba.reserve(4 * across * down);
    for (std::size_t y = 0; y < down; ++y) {
        const std::size_t top = y * height / down, bottom = (y + 1) * height / down;
        for (std::size_t x = 0; x < across; ++x) {
            const std::size_t left = x * width / across, right = (x + 1) * width / across;
            const std::size_t count = (bottom - top) * (right - left);
            std::size_t sums[4] = {count / 2, count / 2, count / 2, count / 2};
            for (std::size_t row = top; row < bottom; ++row)
                for (const std::uint8_t *at = &picture.rgba[4 * (row * width + left)], *end = at + 4 * (right - left);
                     at != end; at += 4)
                    for (int c = 0; c < 4; ++c) sums[c] += at[c];
            for (const std::size_t sum : sums) rgba.push_back(static_cast<std::uint8_t>(sum / count));
        }
    }
    picture.rgba = std::move(rgba);
    picture.width = static_cast<int>(across);
    picture.height = static_cast<int>(down);
    picture.scale = static_cast<float>(longest) / static_cast<float>(longer);
}

}  // namespace

bool PictureFile::IsBegunBy(std::string_view bytes) { return ReaderOf(bytes) != nullptr; }

PictureFile PictureFile::Read(std::string_view bytes, Limits limits, Colours inFile) {
    const PictureReader read = ReaderOf(bytes);
    if (!read) throw std::runtime_error("it is no PNG, JPEG or WebP picture");
    PictureReading reading{bytes, limits, {}, {}};
    read(reading);
    PictureFile& picture = reading.picture;
    picture.trimmed = TrimmedMargins(bytes);
    if (!picture.opaque && inFile == Colours::Straight) Premultiply(picture.rgba);
    if (std::max(picture.width, picture.height) > limits.kept) ScaleDown(picture, limits.kept);
    return std::move(picture);
}

}  // namespace engine
