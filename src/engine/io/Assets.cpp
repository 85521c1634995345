/*
 * Finds pictures, sounds, clips and layouts by name, decodes them and hands out shared pointers.
 * Bytes come through Read, which asks the sources put in front, such as downloads, before the
 * folder that came with the app. Cached keeps what was read, failures included, and Forget or
 * Reload drops it. Pictures take a longer way: ReadIndex reads the list of sprites and sets up the
 * decoding of shared pages, Prepare can decode single files beforehand, and ReadSprite waits for
 * whichever it needs. Guests add pictures and clips for as long as their owner holds them.
 */
#include "engine/io/Assets.h"

#include <algorithm>
#include <pugixml.hpp>

#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/anim/ClipFile.h"
#include "engine/io/KnownPath.h"
#include "engine/io/Workers.h"
#include "engine/layout/Layout.h"
#include "engine/scene/MathText.h"

namespace engine {

namespace {

Edges ReadEdges(const core::Json& list) {
    auto at = [&](int i) { return static_cast<float>(list[i].ToDouble()); };
    return {at(0), at(1), at(2), at(3)};
}

// Where it can be seen it cannot be overlooked, nor taken for a part of the design.
SpriteRef MakePlaceholder(bool visible) {
    constexpr int kSide = 32;
    std::vector<std::uint8_t> pixels(4 * kSide * kSide);
    for (std::size_t i = 0; visible && i < pixels.size(); i += 4) {
        // Checks of 8 by 8 pixels: byte 40 belongs to pixel 10 in row 0, whose column falls into
        // the second check, and 0 + 1 is odd, so it is dark. When nothing shall be visible, all
        // bytes stay zero.
        const std::size_t row = i / 4 / kSide, column = i / 4 % kSide;
        const bool light = (row / 8 + column / 8) % 2 == 0;
        pixels[i] = light ? 255 : 90;
        pixels[i + 2] = light ? 160 : 70;
        pixels[i + 3] = 255;
    }
    auto sprite = std::make_shared<Sprite>();
    sprite->name = "placeholder";
    sprite->texture = std::make_shared<Texture>(kSide, kSide, std::move(pixels), "placeholder");
    sprite->pixels = {0, 0, kSide, kSide};
    return sprite;
}

std::shared_ptr<const Clip> FindClip(const std::string& text, std::string_view name) {
    const std::size_t slash = name.find('/');
    pugi::xml_document document;
    if (const auto result = document.load_buffer(text.data(), text.size()); !result) {
        const auto line = 1 + std::count(text.begin(), text.begin() + result.offset, '\n');
        throw std::runtime_error(result.description() + (" in line " + std::to_string(line)));
    }
    const pugi::xml_node root = document.document_element();
    // The name "hero" reads the root itself as the clip, "hero/run" the child Clip named "run". A
    // name that no child has gives null, which Cached reports.
    if (slash == name.npos) return ReadClip(root);
    for (const pugi::xml_node& element : root.children("Clip"))
        if (element.attribute("name").as_string() == name.substr(slash + 1)) return ReadClip(element);
    return nullptr;
}

std::string LayoutPath(std::string_view name) { return "layouts/" + std::string(name) + ".xml"; }

}  // namespace

Assets::Assets(std::string given) : folder(std::move(given)), placeholder(MakePlaceholder(false)) {
    FindLayouts("layouts");
    ReadPalette();
    // No source is in front yet, so the palette just read is the shipped one. ReadPalette starts
    // from it later and GetShippedLayout borrows it.
    shippedColors = CurrentPalette();
    ReadIndex();
}

void Assets::FindLayouts(const std::string& below) {
    if (folder.empty()) return;
    for (const core::Files::Entry& entry : core::Files::List(folder + "/" + below)) {
        const std::string path = below + "/" + entry.name;
        if (entry.isFolder)
            FindLayouts(path);
        else
            layoutFiles.emplace(KnownPath(path), path);
    }
}

void Assets::ReadPalette() {
    if (folder.empty()) return;
    try {
        CurrentPalette() = shippedColors;  // what a download lacks stays
        UsePalette(core::Json::Parse(Read("colors.json").value_or("")));
    } catch (const std::exception& error) {
        Report("palette", "colors.json", error.what());
    }
}

void Assets::ReadIndex() {
    if (folder.empty()) return;
    const std::optional<std::string> index = Read("sprites.json"), own = ReadShipped("sprites.json");
    if (!index) {
        Report("picture index", "sprites.json", "it is missing, so no picture can be shown; build the target `assets`");
        return;
    }
    try {
        const core::Json read = core::Json::Parse(*index);
        // Built apart and put in place only at the end, so an error on the way leaves the former
        // index and pages in use.
        std::vector<Page> now;
        for (const core::Json& page : read["pages"].Items()) {
            std::string file = Read(page.TextView()).value_or("");
            // Found by its bytes, not its name: after a Reload an unchanged page keeps its decoded
            // texture.
            const auto known = std::ranges::find(pages, file, &Page::file);
            Decoding texture = known != pages.end() ? known->texture : Decode(file, page.ToText(), Texture::Use::Page);
            now.push_back({std::move(file), std::move(texture)});
        }
        core::Json all = read["sprites"];
        // What a download lacks stays, for the layouts that came with the app. Its page is decoded when it is shown.
        const core::Json shipped = own && own != index ? core::Json::Parse(*own) : core::Json();
        // The shipped pages are appended behind the present ones, so their numbers shift: with two
        // pages in the download, shipped page 1 becomes 2 + 1 = 3.
        for (const auto& [name, sprite] : shipped["sprites"].Members())
            if (!all.Find(name)) all.Set(name, core::Json(sprite).Set("page", now.size() + sprite.GetInt("page")));
        for (const core::Json& page : shipped["pages"].Items())
            now.push_back({page.ToText(), std::async(std::launch::deferred, [this, name = page.ToText()] {
                               return Texture::Decode(ReadShipped(name).value_or(""), name, Texture::Use::Page);
                           })});
        sprites = std::move(all);
        pages = std::move(now);
    } catch (const std::exception& error) {
        Report("picture index", "sprites.json", error.what());
    }
}

Assets::~Assets() = default;

void Assets::ShowPlaceholders() { placeholder = MakePlaceholder(true); }

Assets::Decoding Assets::Decode(std::string bytes, std::string name, Texture::Use use, std::launch when) {
    return std::async(when, [bytes = std::move(bytes), name = std::move(name), use] {
        // Thrown inside the task, so a missing file shows up at whoever calls get, not at the one
        // who starts the decoding.
        if (bytes.empty()) throw std::runtime_error(name + " is missing");
        return Texture::Decode(bytes, name, use);
    });
}

void Assets::Prepare(std::string_view name, std::launch when) {
    const core::Json* const file = sprites[name].Find("file");
    if (!file || spriteCache.contains(name) || prepared.contains(name)) return;
    prepared.emplace(name, Decode(Read(file->TextView()).value_or(""), file->ToText(), Texture::Use::Picture, when));
}

void Assets::Prepare(const std::vector<std::string>& names, std::function<void()> ready) {
    std::map<std::string, Decoding> large;
    for (const std::string& name : names) {
        try {
            Prepare(name, std::launch::deferred);  // decoded by whoever waits for it first
        } catch (const std::exception&) {
            GetSprite(name);  // which reports it
        }
        // The copy shares its result with the one in the prepared map, so what the worker decodes
        // by waiting is there for ReadSprite too.
        if (const auto found = prepared.find(name); found != prepared.end()) large.insert(*found);
    }
    if (large.empty()) return Engine::Get().Post(std::move(ready));
    Engine::Get().workers->Run<bool>(
        nullptr,
        [large] {
            // Waiting does not throw; a decoding that failed throws within GetSprite below, where
            // it is reported.
            for (const auto& [name, decoding] : large) decoding.wait();
            return true;
        },
        [this, large, ready = std::move(ready)](bool) {
            // Moves the decoded pictures into the cache before the callback runs, so it finds them
            // without waiting.
            for (const auto& [name, decoding] : large) GetSprite(name);
            ready();
        });
}

Assets& Assets::Get() { return *Engine::Get().assets; }

void Assets::PutInFront(Source source) {
    // The latest source is asked first. Forget then drops what nobody holds, so it is read anew
    // through the new source; what is in use stays as it was.
    sources.insert(sources.begin(), std::move(source));
    Forget();
}

std::optional<std::string> Assets::Read(std::string_view path) const {
    for (const Source& source : sources)
        if (std::optional<std::string> bytes = source(path)) return bytes;
    return ReadShipped(path);
}

std::optional<std::string> Assets::ReadShipped(std::string_view path) const {
    if (folder.empty()) return std::nullopt;
    const auto layout = layoutFiles.find(path);
    return core::Files::Read(core::Files::JoinPath(folder, layout == layoutFiles.end() ? path : layout->second));
}

void Assets::Report(std::string_view kind, std::string_view name, std::string_view why) {
    missing.push_back(std::string(kind) + " " + std::string(name));
    core::Log::Error("{}{}The {} \"{}\" cannot be used: {}", askedFrom, askedFrom.empty() ? "" : ": ", kind, name, why);
}

// What could not be read is kept as nothing, so that it is looked for and reported only once.
template <class T, class Reader>
T Assets::Cached(std::map<std::string, T, std::less<>>& cache, std::string_view kind, std::string_view name,
                 Reader read) {
    if (const auto found = cache.find(name); found != cache.end()) return found->second;
    T made;
    try {
        made = read();
        if (!made) Report(kind, name, "there is no such file");
    } catch (const std::exception& error) {
        Report(kind, name, error.what());
    }
    cache.emplace(name, made);
    return made;
}

void Assets::Receive(const std::shared_ptr<const Guests>& more) {
    // Only weak pointers are kept, so guests whose owner has let go are cleared out here. The
    // newest go in front, where OfGuests finds them first.
    std::erase_if(guests, [](const auto& each) { return each.expired(); });
    guests.insert(guests.begin(), more);
}

template <class Map>
typename Map::mapped_type Assets::OfGuests(Map Guests::*kind, std::string_view name) const {
    for (const auto& each : guests)
        if (const auto held = each.lock())
            if (const auto found = (*held.*kind).find(name); found != (*held.*kind).end()) return found->second;
    return {};
}

SpriteRef Assets::GetSprite(std::string_view name) {
    // A guest's picture is not cached, since it leaves with its owner, and it gives way to one of
    // that name in the index.
    if (SpriteRef brought = OfGuests(&Guests::pictures, name); brought && !sprites.Find(name)) return brought;
    const SpriteRef found = Cached(spriteCache, "picture", name, [&] { return ReadSprite(name); });
    // The null stays in the cache and is replaced only here, so ShowPlaceholders also works for
    // missing pictures that were asked for earlier.
    return found ? found : placeholder;
}

bool Assets::HasSprite(std::string_view name) const {
    const auto found = spriteCache.find(name);
    return (found != spriteCache.end() && found->second) || sprites.Find(name) || OfGuests(&Guests::pictures, name);
}

bool Assets::HasSpritesIn(const std::string& folder) const {
    const std::string prefix = folder + '/';
    return std::ranges::any_of(sprites.Members(), [&](const auto& each) { return each.key.starts_with(prefix); });
}

SpriteRef Assets::ReadSprite(std::string_view name) {
    const std::string file = "sprites/" + std::string(name) + ".png";
    // A loose picture from a source comes before the index, so a single one can be replaced
    // without a new page.
    for (const Source& source : sources)
        if (const std::optional<std::string> bytes = source(file))
            return Sprite::Whole(Texture::Decode(*bytes, std::string(name)));

    const core::Json* entry = sprites.Find(name);
    if (!entry) return nullptr;
    auto sprite = std::make_shared<Sprite>();
    sprite->name = name;
    sprite->scale = static_cast<float>(entry->GetDouble("scale", 1));
    sprite->slice = ReadEdges((*entry)["slice"]);
    sprite->outset = ReadEdges((*entry)["outset"]);
    if (const core::Json* path = entry->Find("file")) {
        // Taken out of the prepared map, because from now on the sprite holds the texture; get
        // waits if the decoding still runs and throws if it failed.
        if (const auto decoding = prepared.extract(std::string(name))) {
            sprite->texture = decoding.mapped().get();
        } else {
            const std::optional<std::string> bytes = Read(path->ToText());
            if (!bytes) throw std::runtime_error(path->ToText() + " is missing");
            sprite->texture = Texture::Decode(*bytes, path->ToText());
        }
        sprite->pixels = {0, 0, static_cast<float>(sprite->texture->width),
                          static_cast<float>(sprite->texture->height)};
    } else {
        Page& page = pages.at(static_cast<std::size_t>(entry->GetInt("page")));
        try {
            sprite->texture = page.texture.get();
        } catch (const std::exception&) {
            // The first sprite on a broken page throws and so reports it; the others quietly get
            // the placeholder, or one bad page would fill the log.
            if (std::exchange(page.reported, true)) return placeholder;
            throw;
        }
        auto at = [&](const char* key) { return static_cast<float>(entry->GetDouble(key)); };
        sprite->pixels = {at("x"), at("y"), at("w"), at("h")};
    }
    return sprite;
}

SoundRef Assets::GetSound(std::string_view name) {
    return Cached(sounds, "sound", name, [&]() -> SoundRef {
        for (const char* ending : {".ogg", ".wav", ".mp3"}) {
            const std::string file = "sounds/" + std::string(name) + ending;
            try {
                // The first ending that exists decides: when the .ogg is broken, this throws and a
                // .wav beside it is not tried.
                if (const auto bytes = Read(file)) return SoundClip::Decode(*bytes, std::string(name));
            } catch (const std::exception& error) {
                throw std::runtime_error(file + ": " + error.what());
            }
        }
        return nullptr;
    });
}

std::shared_ptr<const Clip> Assets::GetClip(std::string_view name) {
    const std::string file(name.substr(0, name.find('/'))), path = "clips/" + file + ".xml";
    // For "hero/run" the file is "hero". The file of a guest is used only when Read finds none in
    // its place.
    if (const std::string brought = OfGuests(&Guests::clipFiles, file); !brought.empty() && !Read(path)) {
        decltype(clips) unkept;  // the next book may bring another of that name
        return Cached(unkept, "clip", name, [&] { return FindClip(brought, name); });
    }
    return Cached(clips, "clip", name, [&]() -> std::shared_ptr<const Clip> {
        const std::optional<std::string> text = Read(path);
        if (!text) return nullptr;
        return FindClip(*text, name);
    });
}

std::shared_ptr<const LayoutFile> Assets::GetLayout(std::string_view name) {
    return Cached(layouts, "layout", name, [&]() -> std::shared_ptr<const LayoutFile> {
        const std::optional<std::string> text = Read(LayoutPath(name));
        try {
            return text ? LayoutFile::Parse(*text, std::string(name)) : nullptr;
        } catch (const std::exception& error) {
            // A download that cannot be parsed falls back on the shipped layout, which is then
            // cached in its place while the error is still reported. With no shipped layout the
            // first error goes on to Cached.
            auto own = ParseShipped(name);
            if (!own) throw;
            Report("downloaded layout", name, error.what());
            return own;
        }
    });
}

std::shared_ptr<const LayoutFile> Assets::GetShippedLayout(std::string_view name) {
    decltype(layouts) unkept;
    // Shipped layouts are parsed with the shipped colours, not with those of a download. Cached
    // catches the exceptions of the parsing, so the present palette is put back after a failure
    // too.
    const Palette current = std::exchange(CurrentPalette(), shippedColors);
    const auto layout = Cached(unkept, "layout", name, [&] { return ParseShipped(name); });
    CurrentPalette() = current;
    return layout;
}

std::shared_ptr<const LayoutFile> Assets::ParseShipped(std::string_view name) {
    const std::optional<std::string> text = ReadShipped(LayoutPath(name));
    return text ? LayoutFile::ParseShipped(*text, std::string(name)) : nullptr;
}

bool Assets::BeginsAnother(std::string_view layout, std::string_view element) const {
    const auto begins = [&](const std::string& path) {
        pugi::xml_document document;
        document.load_string(ReadShipped(path).value_or("").c_str());
        return document.document_element().name() == element;
    };
    const std::string own = LayoutPath(layout);
    const auto isOther = [&](const auto& each) { return begins(each.first); };
    // True only when the layout is shipped, does not itself begin with the element, and some other
    // shipped layout does. The cheap tests stand first, because the last may parse every layout.
    return layoutFiles.contains(own) && !begins(own) && std::ranges::any_of(layoutFiles, isOther);
}

void Assets::Forget() {
    // A count of 1 is the cache's own; a count of 0 is a kept failure, which is thus looked for
    // again.
    auto unused = [](const auto& entry) { return entry.second.use_count() <= 1; };
    std::erase_if(spriteCache, unused);
    std::erase_if(sounds, unused);
    std::erase_if(clips, unused);
    std::erase_if(layouts, unused);
}

void Assets::Reload() {
    // Whoever still holds an old picture or layout keeps it; the caches only let go. The prepared
    // decodings go too, as they were made from the former files.
    prepared.clear();
    spriteCache.clear();
    sounds.clear();
    clips.clear();
    layouts.clear();
    ReadPalette();
    ReadIndex();
}

}  // namespace engine
