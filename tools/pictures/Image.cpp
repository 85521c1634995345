/*
 * Turns SVG text or the bytes of a picture file into premultiplied pixels, and writes such pixels
 * as PNG or JPEG through Encode. Decode and Svg::Draw each make an Image; Trim cuts it and returns
 * the margins, which have to be handed to Png if WholeSize is to find the whole size in the file
 * again. Svg first sends its text through WithPicturesToDraw, which uses Decode, Jpeg and Png to
 * rewrite the pictures embedded there.
 */
#include "pictures/Image.h"

#include <cairo/cairo.h>
#include <librsvg/rsvg.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "engine/render/PictureFile.h"

namespace pictures {

namespace {

constexpr int kLongestSide = engine::PictureFile::Limits().taken;
// Left around a trimmed picture, so that its edges fade out also where it is shown small.
constexpr int kClearMargin = 4;

// One deleter for all the C libraries' pointers: the overload is chosen by the pointer's type, so
// each goes back to the library that made it.
struct Free {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
    void operator()(GdkPixbuf* image) const { g_object_unref(image); }
    void operator()(gchar* bytes) const { g_free(bytes); }
};
template <class T>
using Owned = std::unique_ptr<T, Free>;

// Takes over the error: its message has to be copied before g_clear_error frees it. Without an
// error the other text is used.
[[noreturn]] void Throw(GError* error, const char* otherwise) {
    std::string message = error ? error->message : otherwise;
    g_clear_error(&error);
    message.erase(message.find_last_not_of(" \n") + 1);
    throw std::runtime_error(message);
}

void CheckSize(double width, double height) {
    // Asked this way round, a size that is not a number fails too, since every comparison with it
    // is false.
    if (width >= 1 && height >= 1 && width <= kLongestSide && height <= kLongestSide) return;
    throw std::runtime_error("its sides must have 1 to " + std::to_string(kLongestSide) + " pixels");
}

// Reads the numbers behind the first place where the word is followed by any, in the order of a
// style sheet: "slice 8 12" gives 8 for top and bottom, 12 for right and left. Without the word
// all sides are 0.
Sides Measures(const std::string& comment, const std::string& word) {
    for (std::size_t at = 0; (at = comment.find(word + " ", at)) != comment.npos;) {
        // Moving behind the word also lets the search go on when no number follows, as when the
        // word is part of a sentence.
        std::istringstream in(comment.substr(at += word.size()));
        // Reading stops at the first thing that is no number, so a comma or the next word ends the
        // list.
        const std::vector<int> v{std::istream_iterator<int>(in), {}};
        if (v.size() == 1) return {v[0], v[0], v[0], v[0]};
        if (v.size() == 2) return {v[0], v[1], v[0], v[1]};
        if (v.size() == 4) return {v[0], v[1], v[2], v[3]};
        if (!v.empty()) throw std::runtime_error("\"" + word + "\" takes 1, 2 or 4 numbers");
    }
    return {};
}

bool IsJpeg(std::string_view picture) { return picture.starts_with("\xff\xd8"); }

// How the camera was held, as Exif numbers it: 1 is upright, and from 5 on the picture lies on a side.
int HeldAs(std::string_view picture) {
    using namespace std::string_view_literals;
    constexpr std::uint32_t kOrientation = 0x112;
    const std::string_view mark = IsJpeg(picture) ? "Exif\0\0"sv : "eXIf"sv;  // in a PNG
    const std::size_t at = picture.find(mark);
    const std::string_view exif = at == picture.npos ? "" : picture.substr(at + mark.size());
    const bool isBigEndian = exif.starts_with("MM\0*"sv);
    // Also the way out when there is no mark at all, as exif is empty then.
    if (!isBigEndian && !exif.starts_with("II*\0"sv)) return 1;
    // Reads a number in the byte order of the file: 12 01 is 0x112 if little-endian. One that
    // would reach beyond the end is 0, so a cut file ends the search instead of being read past
    // its end.
    const auto number = [&](std::size_t at, int size) {
        std::uint32_t value = 0;
        for (int i = 0; i < size && at + size <= exif.size(); ++i)
            value = value << 8 | static_cast<std::uint8_t>(exif[isBigEndian ? at + i : at + size - 1 - i]);
        return value;
    };
    // The offset at byte 4 leads to a list: two bytes with the count, then entries of 12 bytes
    // with the tag first and the value at byte 8. Offsets count from the byte order mark, where
    // exif begins.
    const std::size_t list = number(4, 4);
    for (std::size_t i = 0; i < number(list, 2); ++i)
        if (const std::size_t entry = list + 2 + 12 * i; number(entry, 2) == kOrientation)
            if (const std::uint32_t held = number(entry + 8, 2); held >= 1 && held <= 8) return static_cast<int>(held);
    return 1;
}

// Rgb drops alpha, Rgba divides the colours by it as PNG expects, and Premultiplied writes them as
// they are stored.
enum class Channels { Rgb, Rgba, Premultiplied };

std::string Encode(const Image& image, Channels channels, const char* format, std::vector<const char*> options,
                   std::vector<const char*> values) {
    const int count = channels == Channels::Rgb ? 3 : 4;
    std::vector<guchar> bytes(image.pixels.size() * count);
    guchar* to = bytes.data();
    for (const std::uint32_t pixel : image.pixels) {
        const std::uint32_t alpha = pixel >> 24;
        // Alpha 0 cannot be divided by, and at 255 the colours are the same either way.
        const bool divide = channels == Channels::Rgba && alpha != 0 && alpha != 255;
        for (const int shift : {16, 8, 0}) {
            // Rounded to the nearest: 64 under alpha 128 becomes (16320 + 64) / 128 = 128. The
            // limit keeps a colour above its alpha from wrapping around in a byte.
            const std::uint32_t value = pixel >> shift & 255;
            *to++ = static_cast<guchar>(divide ? std::min(255u, (value * 255 + alpha / 2) / alpha) : value);
        }
        if (count == 4) *to++ = static_cast<guchar>(alpha);
    }
    // The pixbuf only points into bytes, which therefore has to outlive it.
    const Owned<GdkPixbuf> plain(gdk_pixbuf_new_from_data(bytes.data(), GDK_COLORSPACE_RGB, count == 4, 8, image.width,
                                                          image.height, image.width * count, nullptr, nullptr));
    // The library finds the end of both lists by a null.
    options.push_back(nullptr);
    values.push_back(nullptr);
    gchar* file = nullptr;
    gsize size = 0;
    GError* error = nullptr;
    if (!gdk_pixbuf_save_to_bufferv(plain.get(), &file, &size, format, const_cast<char**>(options.data()),
                                    const_cast<char**>(values.data()), &error))
        Throw(error, "it cannot be written");
    // The size is needed because the file has zero bytes within; the buffer is freed once the
    // string has copied it.
    return {Owned<gchar>(file).get(), size};
}

}  // namespace

Image Image::Decode(std::string_view bytes) {
    const engine::PictureFile read = engine::PictureFile::Read(bytes);
    // Counted in pixels: foot is the first one of the last row, end the last one of the first row.
    const std::ptrdiff_t row = read.width, foot = row * (read.height - 1), end = row - 1;
    // In the file: the pixel that belongs in the top left corner, and the steps to the next one on its right and below.
    const struct {
        std::ptrdiff_t first, right, below;
    } ways[] = {{0, 1, row}, {end, -1, row},  {foot + end, -1, -row}, {foot, 1, -row},
                {0, row, 1}, {foot, -row, 1}, {foot + end, -row, -1}, {end, row, -1}};
    const int held = HeldAs(bytes);
    // A file of 3 by 2 pixels held as 6 starts at its pixel 3, goes up a row for each step right
    // and one column on for each step down: 3 0, 4 1, 5 2, so 2 wide and 3 high.
    const auto& way = ways[held - 1];
    Image image{read.width, read.height};
    if (held > 4) std::swap(image.width, image.height);
    image.pixels.reserve(read.rgba.size() / 4);
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            const std::uint8_t* const from = &read.rgba[4 * (way.first + x * way.right + y * way.below)];
            // Alpha is widened first, as shifted by 24 it would not fit into an int.
            image.pixels.push_back(std::uint32_t{from[3]} << 24 | from[0] << 16 | from[1] << 8 | from[2]);
        }
    return image;
}

bool Image::IsUpright(std::string_view bytes) { return HeldAs(bytes) == 1; }

bool Image::Opaque() const {
    return std::ranges::all_of(pixels, [](std::uint32_t pixel) { return pixel >> 24 == 255; });
}

Sides Image::Trim() {
    // Begins inside out, so that the first visible pixel sets all four; bottom and right lie one
    // behind the last.
    int top = height, bottom = 0, left = width, right = 0;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (pixels[static_cast<std::size_t>(y) * width + x] >> 24 == 0) continue;
            top = std::min(top, y), bottom = y + 1;
            left = std::min(left, x), right = std::max(right, x + 1);
        }
    }
    // Of an empty picture of 100 by 100, 4 by 4 pixels remain, with margins 0, 96, 96, 0.
    if (bottom == 0) top = left = 0;  // it is empty
    top = std::max(0, top - kClearMargin), bottom = std::min(height, bottom + kClearMargin);
    left = std::max(0, left - kClearMargin), right = std::min(width, right + kClearMargin);

    Image kept{right - left, bottom - top};
    for (int y = top; y < bottom; ++y) {
        const auto row = pixels.begin() + static_cast<std::ptrdiff_t>(y) * width;
        kept.pixels.insert(kept.pixels.end(), row + left, row + right);
    }
    // Has to come before the assignment, which replaces the width and height that are used here.
    const Sides margins{top, width - right, height - bottom, left};
    *this = std::move(kept);
    return margins;
}

std::string Image::Jpeg(int quality) const {
    // Without alpha the premultiplied colours look as if laid on black. The text of the quality
    // lives until the call is over.
    return Encode(*this, Channels::Rgb, "jpeg", {"quality"}, {std::to_string(quality).c_str()});
}

std::string Image::Png(const Sides& trimmed) const {
    // Without margins no text is written, and WholeSize then finds only the size of the file.
    if (trimmed == Sides{}) return Encode(*this, Channels::Rgba, "png", {}, {});
    std::string margins;
    for (const int each : trimmed) margins += (margins.empty() ? "" : " ") + std::to_string(each);
    return Encode(*this, Channels::Rgba, "png", {"tEXt::trimmed"}, {margins.c_str()});
}

// Adds the margins from the text chunk to the width at byte 16 and the height at byte 20, both
// big-endian. Only the first 256 bytes are searched, so the whole file need not be at hand.
std::pair<int, int> Image::WholeSize(std::string_view png) {
    const auto number = [png](std::size_t at) {
        int value = 0;
        for (const unsigned char each : png.substr(at, 4)) value = value << 8 | each;
        return value;
    };
    constexpr std::string_view chunk("tEXttrimmed\0", 12);  // behind its length, which leaves out "tEXt"
    int top = 0, right = 0, bottom = 0, left = 0;
    if (const std::size_t at = png.substr(0, 256).find(chunk); at != png.npos) {
        // With margins "4 10 6 8" the length says 16: eight for the key and its zero, eight for
        // the numbers. The 4 adds the chunk's name, and behind the 12 letters of the mark the
        // numbers remain.
        const std::string_view text = png.substr(at, 4 + number(at - 4));
        std::istringstream(std::string(text.substr(chunk.size()))) >> top >> right >> bottom >> left;
    }
    return {number(16) + left + right, number(20) + top + bottom};
}

std::string Image::PremultipliedPng() const { return Encode(*this, Channels::Premultiplied, "png", {}, {}); }

static std::string ToBase64(const std::string& bytes) {
    return Owned<gchar>(g_base64_encode(reinterpret_cast<const guchar*>(bytes.data()), bytes.size())).get();
}

// The library that draws takes no WebP. It takes any other picture within the file as it lies, at any width and height,
// but with no more than 10 million letters, and only when its address names the right kind, or none.
static std::string WithPicturesToDraw(std::string text) {
    constexpr std::string_view kMark = ";base64,";
    // Base64 makes 4 letters of 3 bytes, so this gives just under 10 million.
    constexpr std::size_t kMostBytes = 7'490'000;
    constexpr int kQuality = 95;  // what is drawn is written once more
    // The letters of all pictures count together, unless the reader finds a gap between them that is longer than the
    // 4,000 letters that it takes at a time.
    constexpr std::size_t kGap = 8'000;
    for (std::size_t at = 0; (at = text.find(kMark, at)) != text.npos;) {
        // Behind the colon of "data:", where the kind of the picture stands.
        const std::size_t begin = text.rfind(':', at) + 1;
        at += kMark.size();
        const std::size_t end = std::min(text.find_first_of("\"')", at), text.size());
        std::string data;
        bool isData = true;  // lines may end with &#10;
        for (const char each : std::string_view(text).substr(at, end - at)) {
            // A reference is skipped from & to its semicolon, which is itself left out as isData
            // turns on only after it: "AB&#10;CD" gives "ABCD".
            isData &= each != '&';
            if (isData) data += each;
            isData |= each == ';';
        }
        gsize size = 0;
        const Owned<gchar> bytes(reinterpret_cast<gchar*>(g_base64_decode(data.c_str(), &size)));
        std::string picture(bytes.get(), size);
        // Anything else that is embedded stays as it is; at is already behind its mark.
        if (!engine::PictureFile::IsBegunBy(picture)) continue;
        const Image image = Image::Decode(picture);
        // RIFF begins a WebP file.
        const bool isRefused = picture.size() > kMostBytes || picture.starts_with("RIFF");
        // A picture that is taken and upright keeps its bytes. Otherwise a JPEG stays one, a
        // refused picture without transparency becomes one to be small, and the rest become PNG to
        // keep their alpha.
        if (isRefused || !Image::IsUpright(picture))
            picture = IsJpeg(picture) || (isRefused && image.Opaque()) ? image.Jpeg(kQuality) : image.Png();
        // That can be larger than what the camera wrote.
        for (int quality = kQuality; IsJpeg(picture) && picture.size() > kMostBytes && quality > 50;)
            picture = image.Jpeg(quality -= 10);
        // Reached by a JPEG that is too large even at 45, the last quality tried, and by a PNG,
        // which is not made smaller.
        if (picture.size() > kMostBytes)
            throw std::runtime_error("a picture within it is too large to be drawn: save that one with fewer pixels");
        // Leaves the kind out, as in "data:;base64,", so it cannot be a wrong one after the change
        // of format.
        text.replace(begin, end - begin, std::string(kMark) + ToBase64(picture));
        // The blanks go before the element that holds the picture, where they do not show. They
        // move the picture on by kGap, which the next line adds, or the same mark would be found
        // again without end.
        text.insert(text.rfind('<', begin), kGap, ' ');
        at = begin + kGap + kMark.size();
    }
    return text;
}

Svg::Svg(std::string_view text) {
    const std::string whole = WithPicturesToDraw(std::string(text));
    GError* error = nullptr;
    RsvgHandle* const read =
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(whole.data()), whole.size(), &error);
    if (!read) Throw(error, "it is no SVG picture");
    // The handle is kept as void with its own deleter, so the header needs no librsvg; copies of
    // an Svg share it.
    handle.reset(read, g_object_unref);
    if (!rsvg_handle_get_intrinsic_size_in_pixels(read, &width, &height))
        throw std::runtime_error("its first element needs a width and a height");

    // Searched in the text as it was given, not in the rewritten copy. Without a comment the
    // measures stay 0.
    const std::size_t begin = text.find("<!--");
    if (begin == text.npos) return;
    // If the comment has no end, it reaches to the end of the text.
    const std::string comment(text.substr(begin, text.find("-->", begin) - begin));
    slice = Measures(comment, "slice");
    outset = Measures(comment, "outset");
    shownUpTo = Measures(comment, "shown up to")[0];
}

Image Svg::Draw(double scale) const {
    const double across = std::round(width * scale), down = std::round(height * scale);
    // Has to come before the sizes are made int and memory is taken for them.
    CheckSize(across, down);
    Image image{static_cast<int>(across), static_cast<int>(down)};
    // Filled with 0, so all is transparent before the drawing. Cairo draws right into this memory,
    // which must not be resized while the surface is there.
    image.pixels.resize(static_cast<std::size_t>(image.width) * image.height);
    const Owned<cairo_surface_t> surface(
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(image.pixels.data()), CAIRO_FORMAT_ARGB32,
                                            image.width, image.height, image.width * 4));
    const Owned<cairo_t> cairo(cairo_create(surface.get()));
    const RsvgRectangle all{0, 0, across, down};
    GError* error = nullptr;
    if (!rsvg_handle_render_document(static_cast<RsvgHandle*>(handle.get()), cairo.get(), &all, &error))
        Throw(error, "it cannot be drawn");
    // Cairo may hold back drawing until this call, so the pixels are complete only after it.
    cairo_surface_flush(surface.get());
    return image;
}

// Every group and filter of a picture gets a surface as large as all of it. Memory that went back to the system would
// have to be fetched again for each, page by page.
void PrepareToDraw() {
    // Surfaces below 32 MB now come from the heap rather than from mappings of their own, and the
    // heap gives memory back only when more than 1 GB is free at its top.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_TOP_PAD, 64 << 20);
    // With one arena for all threads, what one has freed can serve another.
    mallopt(M_ARENA_MAX, 1);
}

}  // namespace pictures
