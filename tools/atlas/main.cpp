// Turns the SVG sources of the interface into what the app loads:
//
//     atlas ART OUTPUT
//
// Small pictures (skins, icons, avatars) share pages, OUTPUT/ui_0.png and so on; large ones, and those that only a
// story needs, become files of their own. OUTPUT/sprites.json is their index (pictures/Pages.h). A picture that is
// shown larger than it is drawn says so in its comment, to stay sharp: "shown up to 320" units wide.
//
// A large picture is drawn again only when its source or this program is newer than its file; all small ones together
// take a tenth of a second.
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <set>
#include <stdexcept>

#include "pictures/OnAllCores.h"
#include "pictures/Pages.h"

namespace fs = std::filesystem;
using pictures::Atlas;
using pictures::Sprite;

namespace {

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
    {"pictures", "pictures/", 1.5, 1.25, false},
    {"logo", "logo/", 1.5, 1.5, false},
};

constexpr double largestSmall = 300 * 300;  // square units

struct Source {
    std::string name;
    fs::path file;
    const Folder* folder;
};

std::string ReadFile(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    if (!in) throw std::runtime_error("it cannot be read");
    return {std::istreambuf_iterator<char>(in), {}};
}

void WriteFile(const fs::path& path, const std::string& bytes) {
    fs::create_directories(path.parent_path());
    const fs::path half = path.string() + ".half";
    std::ofstream out(half, std::ios::binary);
    out << bytes;
    out.close();
    if (!out) throw std::runtime_error(path.string() + " cannot be written");
    fs::rename(half, path);
}

std::vector<Source> FindSources(const fs::path& art) {
    std::vector<Source> sources;
    for (const Folder& folder : folders) {
        for (const fs::path& file : fs::directory_iterator(art / folder.path))
            if (file.extension() == ".svg" && !file.filename().native().starts_with('.'))
                sources.push_back({folder.prefix + file.stem().string(), file, &folder});
    }
    std::ranges::sort(sources, {}, &Source::name);
    return sources;
}

// A large picture: JPEG when it has no transparent pixel, else PNG. Returns its file, below the output folder.
std::string WriteOwnFile(const Source& source, const pictures::Svg& svg, double scale, const fs::path& output) {
    const std::string stem = source.folder->path + ("/" + source.file.stem().string());
    const auto changed = std::max(fs::last_write_time(source.file), fs::last_write_time("/proc/self/exe"));
    for (const std::string& file : {stem + ".jpg", stem + ".png"})
        if (fs::exists(output / file) && fs::last_write_time(output / file) > changed) return file;

    const pictures::Image image = svg.Draw(scale);
    const bool opaque = image.Opaque();
    const std::string file = stem + (opaque ? ".jpg" : ".png");
    WriteFile(output / file, opaque ? image.Jpeg(93) : image.Png());
    return file;
}

Sprite Draw(const Source& source, const fs::path& output) {
    const pictures::Svg svg(ReadFile(source.file));
    const Folder& folder = *source.folder;
    const bool small = svg.width * svg.height <= largestSmall;
    Sprite sprite{.name = source.name, .slice = svg.slice, .outset = svg.outset};
    sprite.scale = small ? folder.scale : folder.largeScale;
    if (svg.shownUpTo > 0) sprite.scale *= svg.shownUpTo / svg.width;
    if (small && folder.shared) {
        sprite.image = svg.Draw(sprite.scale);
    } else {
        sprite.file = WriteOwnFile(source, svg, sprite.scale, output);
        sprite.image.width = static_cast<int>(std::lround(svg.width * sprite.scale));
        sprite.image.height = static_cast<int>(std::lround(svg.height * sprite.scale));
    }
    return sprite;
}

// Files drawn from sources that are gone.
void RemoveStale(const std::vector<Sprite>& sprites, const Atlas& atlas, const fs::path& output) {
    std::set<fs::path> used;
    for (const Atlas::Page& page : atlas.pages) used.insert(output / page.name);
    for (const Sprite& each : sprites) {
        if (!each.file.empty()) used.insert(output / each.file);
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

void Run(const fs::path& art, const fs::path& output) {
    const std::vector<Source> sources = FindSources(art);
    std::vector<Sprite> sprites(sources.size());
    pictures::OnAllCores(sources.size(), [&](size_t i) {
        try {
            sprites[i] = Draw(sources[i], output);
        } catch (const std::exception& e) {
            throw std::runtime_error(sources[i].file.string() + ": " + e.what());
        }
    });
    const Atlas atlas("ui", sprites);
    pictures::OnAllCores(atlas.pages.size(), [&](size_t i) {
        WriteFile(output / atlas.pages[i].name, atlas.pages[i].image.PremultipliedPng());
    });
    RemoveStale(sprites, atlas, output);
    WriteFile(output / "sprites.json", atlas.index);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "usage: atlas ART OUTPUT\n";
        return 2;
    }
    try {
        pictures::PrepareToDraw();
        Run(argv[1], argv[2]);
    } catch (const std::exception& e) {
        std::cerr << "atlas: " << e.what() << "\n";
        return 1;
    }
    return 0;
}
