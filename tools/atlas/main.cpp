// Turns the SVG sources of the interface into what the app loads:
//
//     atlas ART OUTPUT
//
// Small pictures (skins, icons, avatars) share pages, OUTPUT/ui_0.png and so on; large ones, and those that only a
// story needs, become files of their own. OUTPUT/sprites.json tells where each one lies:
//
//     "btn-main":   {"page": 0, "x": 8, "y": 8, "w": 252, "h": 228, "scale": 1.5,
//                    "slice": [75,82,75,82], "outset": [24,24,24,24]}
//     "covers/…":   {"file": "covers/….jpg", "w": 780, "h": 1040, "scale": 1.3}
//
// x, y, w, h are pixels; slice and outset (top, right, bottom, left) are units of the source, as its comment gives
// them. Pages hold premultiplied alpha; files of their own are ordinary pictures. A picture that is shown
// larger than it is drawn says so in its comment, to stay sharp: "shown up to 320" units wide.
//
// A large picture is drawn again only when its source or this program is newer than its file; all small ones together
// take a tenth of a second.
#include <cairo/cairo.h>
#include <librsvg/rsvg.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <iterator>
#include <memory>
#include <mutex>
#include <regex>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr int pageSize = 2048;
// Each sprite starts on a multiple of this and is surrounded by as many copies of its edge pixels, so that the first
// three mipmap levels never mix neighbours.
constexpr int padding = 8;

struct Folder {
    const char* path;
    const char* prefix;  // before the names of its pictures
    double scale;        // pixels a unit; 1.5 is sharp on a screen 1440 wide
    double largeScale;   // the same for its large pictures
    bool shared;         // its small pictures lie in the pages, which are always in memory
};

constexpr Folder folders[] = {
    {"skins", "", 1.5, 1.1, true},
    {"skins/frames", "frames/", 1.5, 1.1, false},
    {"skins/story", "", 1.5, 1.1, false},
    {"effects", "effects/", 1, 1, false},  // soft by nature
    {"icons", "icons/", 1.5, 1.5, true},
    {"avatars", "avatars/", 1.1, 1.1, true},  // never shown larger than 184 units, of 256
    {"covers", "covers/", 1.3, 1.3, false},   // never shown larger than 540 units, of 600
    {"pictures", "pictures/", 1.5, 1.5, false},
    {"logo", "logo/", 1.5, 1.5, false},
};

constexpr double largestSmall = 300 * 300;  // square units

using Sides = std::array<int, 4>;

struct Picture {
    fs::path source;
    std::string name;
    const Folder* folder = nullptr;
    bool shared = false;  // lies in a page
    Sides slice{};        // nothing: stretched whole
    Sides outset{};
    double scale = 1;  // pixels a unit
    int w = 0, h = 0;
    int page = 0, x = 0, y = 0;    // in a page
    std::vector<uint32_t> pixels;  // premultiplied 0xAARRGGBB, kept for the page
    std::string file;              // of a picture of its own, below the output folder
};

std::string ReadText(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    if (!in) throw std::runtime_error(path.string() + ": cannot be read");
    return {std::istreambuf_iterator<char>(in), {}};
}

// "slice 8 12" in a comment: one to four numbers, the missing ones as in a style sheet.
Sides Measures(const std::string& comment, const char* word) {
    std::smatch found;
    if (!std::regex_search(comment, found, std::regex(std::string(word) + "((?: [0-9]+)+)"))) return {};
    std::istringstream in(found[1]);
    std::vector<int> v{std::istream_iterator<int>(in), {}};
    if (v.size() == 1) return Sides{v[0], v[0], v[0], v[0]};
    if (v.size() == 2) return Sides{v[0], v[1], v[0], v[1]};
    if (v.size() == 4) return Sides{v[0], v[1], v[2], v[3]};
    throw std::runtime_error(std::string("\"") + word + "\" takes 1, 2 or 4 numbers");
}

std::vector<Picture> FindPictures(const fs::path& art) {
    std::vector<Picture> pictures;
    for (const Folder& folder : folders) {
        for (const auto& entry : fs::directory_iterator(art / folder.path)) {
            if (entry.path().extension() != ".svg") continue;
            Picture p;
            p.source = entry.path();
            p.folder = &folder;
            p.name = folder.prefix + entry.path().stem().string();
            pictures.push_back(std::move(p));
        }
    }
    std::sort(pictures.begin(), pictures.end(), [](const Picture& a, const Picture& b) { return a.name < b.name; });
    return pictures;
}

struct Free {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
    void operator()(RsvgHandle* handle) const { g_object_unref(handle); }
    void operator()(GdkPixbuf* image) const { g_object_unref(image); }
};
template <class T>
using Owned = std::unique_ptr<T, Free>;

[[noreturn]] void Throw(GError* error, const char* otherwise = "cannot be drawn") {
    const std::string message = error ? error->message : otherwise;
    g_clear_error(&error);
    throw std::runtime_error(message);
}

// Reads size and comment; the handle is ready to be drawn.
Owned<RsvgHandle> Open(Picture& p) {
    const std::string svg = ReadText(p.source);
    GError* error = nullptr;
    Owned<RsvgHandle> handle(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error));
    if (!handle) Throw(error);
    double width = 0, height = 0;
    if (!rsvg_handle_get_intrinsic_size_in_pixels(handle.get(), &width, &height)) Throw(error, "has no size in pixels");

    std::smatch comment;
    const std::string note = std::regex_search(svg, comment, std::regex("<!--(.*?)-->")) ? comment.str(1) : "";
    p.slice = Measures(note, "slice");
    p.outset = Measures(note, "outset");
    const int widest = Measures(note, "shown up to")[0];
    const bool small = width * height <= largestSmall;
    p.shared = small && p.folder->shared;
    p.scale = small ? p.folder->scale : p.folder->largeScale;
    if (widest > 0) p.scale *= widest / width;
    p.w = static_cast<int>(std::lround(width * p.scale));
    p.h = static_cast<int>(std::lround(height * p.scale));
    return handle;
}

std::vector<uint32_t> Draw(const Picture& p, RsvgHandle* handle) {
    std::vector<uint32_t> pixels(static_cast<size_t>(p.w) * p.h);
    Owned<cairo_surface_t> surface(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()),
                                                                       CAIRO_FORMAT_ARGB32, p.w, p.h, p.w * 4));
    Owned<cairo_t> cairo(cairo_create(surface.get()));
    const RsvgRectangle all{0, 0, static_cast<double>(p.w), static_cast<double>(p.h)};
    GError* error = nullptr;
    if (!rsvg_handle_render_document(handle, cairo.get(), &all, &error)) Throw(error);
    cairo_surface_flush(surface.get());
    return pixels;
}

// Writes the channels as they are given, where cairo's own PNG writer would divide by alpha.
void Save(const fs::path& path, const std::vector<uint32_t>& pixels, int w, int h) {
    const bool jpeg = path.extension() == ".jpg";
    const int channels = jpeg ? 3 : 4;
    std::vector<guchar> bytes(pixels.size() * channels);
    guchar* to = bytes.data();
    for (uint32_t c : pixels) {
        for (int shift : {16, 8, 0}) *to++ = static_cast<guchar>(c >> shift);
        if (!jpeg) *to++ = static_cast<guchar>(c >> 24);
    }
    Owned<GdkPixbuf> image(
        gdk_pixbuf_new_from_data(bytes.data(), GDK_COLORSPACE_RGB, !jpeg, 8, w, h, w * channels, nullptr, nullptr));
    const fs::path half = path.string() + ".half";
    GError* error = nullptr;
    const bool saved = jpeg ? gdk_pixbuf_save(image.get(), half.c_str(), "jpeg", &error, "quality", "93", nullptr)
                            : gdk_pixbuf_save(image.get(), half.c_str(), "png", &error, "compression", "6", nullptr);
    if (!saved) Throw(error, "cannot be written");
    fs::rename(half, path);
}

void DivideByAlpha(std::vector<uint32_t>& pixels) {
    for (uint32_t& c : pixels) {
        const uint32_t alpha = c >> 24;
        if (alpha == 0 || alpha == 255) continue;
        uint32_t plain = alpha << 24;
        for (int shift : {16, 8, 0}) plain |= std::min(255u, ((c >> shift & 255) * 255 + alpha / 2) / alpha) << shift;
        c = plain;
    }
}

// A large picture: JPEG when it has no transparent pixel, else PNG.
void WriteOwnFile(Picture& p, RsvgHandle* handle, const fs::path& output) {
    const std::string stem = p.folder->path + ("/" + p.source.stem().string());
    const auto changed = std::max(fs::last_write_time(p.source), fs::last_write_time("/proc/self/exe"));
    for (const char* ending : {".jpg", ".png"}) {
        const fs::path file = output / (stem + ending);
        if (fs::exists(file) && fs::last_write_time(file) > changed) {
            p.file = stem + ending;
            return;
        }
    }
    std::vector<uint32_t> pixels = Draw(p, handle);
    const bool opaque = std::all_of(pixels.begin(), pixels.end(), [](uint32_t c) { return c >> 24 == 255; });
    DivideByAlpha(pixels);
    p.file = stem + (opaque ? ".jpg" : ".png");
    fs::create_directories((output / p.file).parent_path());
    Save(output / p.file, pixels, p.w, p.h);
}

struct Page {
    int height = 0;
    std::vector<Picture*> pictures;
};

// Rows of falling height: nearly all sizes come in groups, so little is lost.
std::vector<Page> Pack(std::vector<Picture>& pictures) {
    std::vector<Picture*> order;
    for (Picture& p : pictures) {
        if (p.shared) order.push_back(&p);
    }
    std::stable_sort(order.begin(), order.end(),
                     [](const Picture* a, const Picture* b) { return std::pair(a->h, a->w) > std::pair(b->h, b->w); });

    const auto cell = [](int pixels) { return (pixels + padding - 1) / padding * padding + 2 * padding; };
    std::vector<Page> pages(1);
    int x = 0, top = 0, rowHeight = 0;
    for (Picture* p : order) {
        if (cell(p->w) > pageSize || cell(p->h) > pageSize)
            throw std::runtime_error(p->name + " is too large for a page");
        if (x + cell(p->w) > pageSize) {
            x = 0;
            top += rowHeight;
            rowHeight = 0;
        }
        if (top + cell(p->h) > pageSize) {
            pages.emplace_back();
            x = top = rowHeight = 0;
        }
        p->page = static_cast<int>(pages.size()) - 1;
        p->x = x + padding;
        p->y = top + padding;
        x += cell(p->w);
        rowHeight = std::max(rowHeight, cell(p->h));
        pages.back().height = std::max(pages.back().height, top + rowHeight);
        pages.back().pictures.push_back(p);
    }
    return pages;
}

void WritePage(const Page& page, const fs::path& file) {
    std::vector<uint32_t> pixels(static_cast<size_t>(pageSize) * page.height);
    for (const Picture* p : page.pictures) {
        for (int y = -padding; y < p->h + padding; y++) {
            const uint32_t* from = &p->pixels[static_cast<size_t>(std::clamp(y, 0, p->h - 1)) * p->w];
            uint32_t* to = &pixels[static_cast<size_t>(p->y + y) * pageSize + p->x];
            for (int x = -padding; x < p->w + padding; x++) to[x] = from[std::clamp(x, 0, p->w - 1)];
        }
    }
    Save(file, pixels, pageSize, page.height);
}

std::string PageName(size_t number) { return "ui_" + std::to_string(number) + ".png"; }

void WriteIndex(const std::vector<Picture>& pictures, size_t pages, const fs::path& file) {
    std::ostringstream out;
    const auto sides = [&](const char* name, const Sides& s) {
        out << ", \"" << name << "\": [" << s[0] << ", " << s[1] << ", " << s[2] << ", " << s[3] << "]";
    };
    out << "{\n  \"pages\": [";
    for (size_t i = 0; i < pages; i++) out << (i ? ", " : "") << std::quoted(PageName(i));
    out << "],\n  \"sprites\": {";
    const char* separator = "\n";
    for (const Picture& p : pictures) {
        out << separator << "    " << std::quoted(p.name) << ": {";
        separator = ",\n";
        if (p.shared)
            out << "\"page\": " << p.page << ", \"x\": " << p.x << ", \"y\": " << p.y;
        else
            out << "\"file\": " << std::quoted(p.file);
        out << ", \"w\": " << p.w << ", \"h\": " << p.h << ", \"scale\": " << p.scale;
        sides("slice", p.slice);
        sides("outset", p.outset);
        out << "}";
    }
    out << "\n  }\n}\n";

    const fs::path half = file.string() + ".half";
    std::ofstream stream(half, std::ios::binary);
    stream << out.str();
    stream.close();
    if (!stream) throw std::runtime_error(file.string() + ": cannot be written");
    fs::rename(half, file);
}

// Files drawn from sources that are gone.
void RemoveStale(const std::vector<Picture>& pictures, size_t pages, const fs::path& output) {
    std::set<fs::path> used;
    for (size_t i = 0; i < pages; i++) used.insert(output / PageName(i));
    for (const Picture& p : pictures) {
        if (!p.file.empty()) used.insert(output / p.file);
    }
    std::vector<fs::path> stale;
    const auto check = [&](const fs::path& folder, const std::string& start) {
        if (!fs::exists(folder)) return;
        for (const auto& entry : fs::directory_iterator(folder)) {
            if (entry.is_regular_file() && entry.path().filename().string().starts_with(start) &&
                !used.contains(entry.path()))
                stale.push_back(entry.path());
        }
    };
    check(output, "ui_");
    for (const Folder& folder : folders) check(output / folder.path, "");
    for (const fs::path& path : stale) fs::remove(path);
}

// Calls work(0) to work(count - 1) on all cores; the first error is thrown when all are done.
template <class Work>
void OnAllCores(size_t count, Work work) {
    std::atomic<size_t> next{0};
    std::exception_ptr error;
    std::mutex errorLock;
    std::vector<std::jthread> threads;
    for (size_t t = 0; t < std::min<size_t>(count, std::max(1u, std::thread::hardware_concurrency())); t++) {
        threads.emplace_back([&] {
            for (size_t i; (i = next++) < count;) {
                try {
                    work(i);
                } catch (...) {
                    std::lock_guard lock(errorLock);
                    if (!error) error = std::current_exception();
                }
            }
        });
    }
    threads.clear();
    if (error) std::rethrow_exception(error);
}

void Run(const fs::path& art, const fs::path& output) {
    fs::create_directories(output);
    std::vector<Picture> pictures = FindPictures(art);
    OnAllCores(pictures.size(), [&](size_t i) {
        Picture& p = pictures[i];
        try {
            const Owned<RsvgHandle> handle = Open(p);
            if (p.shared)
                p.pixels = Draw(p, handle.get());
            else
                WriteOwnFile(p, handle.get(), output);
        } catch (const std::exception& e) {
            throw std::runtime_error(p.source.string() + ": " + e.what());
        }
    });
    const std::vector<Page> pages = Pack(pictures);
    OnAllCores(pages.size(), [&](size_t i) { WritePage(pages[i], output / PageName(i)); });
    RemoveStale(pictures, pages.size(), output);
    WriteIndex(pictures, pages.size(), output / "sprites.json");
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "usage: atlas ART OUTPUT\n";
        return 2;
    }
    try {
        Run(argv[1], argv[2]);
    } catch (const std::exception& e) {
        std::cerr << "atlas: " << e.what() << "\n";
        return 1;
    }
    return 0;
}
