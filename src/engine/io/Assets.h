#pragma once

// What ships with the app, by name. What is missing or broken is logged once with its name and the reason, and a
// placeholder stands in for it, which only those see who write layouts. Bundles that were downloaded later are put in
// front as further sources.

#include <functional>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "engine/audio/Audio.h"
#include "engine/render/Sprite.h"
#include "engine/scene/MathText.h"

namespace engine {

struct Clip;
class LayoutFile;

class Assets {
public:
    // An empty folder name: there are none (tests).
    explicit Assets(std::string folder);
    ~Assets();
    static Assets& Get();  // the engine's

    // Never null: the placeholder when there is none.
    SpriteRef GetSprite(std::string_view name);
    // Begins to decode a large picture that will be asked for soon, beside everything else.
    void Prepare(std::string_view name) { Prepare(name, std::launch::async); }
    // Has workers decode the large ones among these pictures. `ready` runs in a later frame, also when there are none.
    void Prepare(const std::vector<std::string>& names, std::function<void()> ready);
    const SpriteRef& Placeholder() const { return placeholder; }
    void ShowPlaceholders();  // from here on
    bool HasSprite(std::string_view name) const;
    bool HasSpritesIn(const std::string& folder) const;
    SoundRef GetSound(std::string_view name);  // null when there is none
    // clips/NAME.xml, or one of several in a file: "stage/Show".
    std::shared_ptr<const Clip> GetClip(std::string_view name);
    // layouts/NAME.xml; null when it is missing or broken. The app's own stands in for a broken download.
    std::shared_ptr<const LayoutFile> GetLayout(std::string_view name);
    // The one that came with the app, made of the blocks and colours that came with it, whatever was downloaded.
    std::shared_ptr<const LayoutFile> GetShippedLayout(std::string_view name);
    // Another layout that came with the app begins with such an element, as <UIMail>, and this one does not.
    bool BeginsAnother(std::string_view layout, std::string_view element) const;
    // A file by its path below the folder; a layout by its KnownPath.
    std::optional<std::string> Read(std::string_view path) const;
    std::optional<std::string> ReadShipped(std::string_view path) const;  // the app's own, also behind a download

    // Asked before the app's own files: "layouts/UIMain.xml", "sprites/NAME.png" … Returns the bytes, or nothing.
    using Source = std::function<std::optional<std::string>(std::string_view path)>;
    void PutInFront(Source source);
    // Pictures and files of clips that came in one bundle with a layout. For as long as somebody holds them, they
    // answer to names that the app itself does not have.
    struct Guests {
        std::map<std::string, SpriteRef, std::less<>> pictures;
        std::map<std::string, std::string, std::less<>> clipFiles;
    };
    void Receive(const std::shared_ptr<const Guests>& more);
    // While it lives, the log names this place, "UIMail.xml:12", where something that is asked for is missing.
    struct AskedFrom {
        explicit AskedFrom(std::string_view place) { Get().askedFrom = place; }
        ~AskedFrom() { Get().askedFrom = {}; }
    };
    // Names under which something was asked for and not found, for the checks.
    const std::vector<std::string>& Missing() const { return missing; }
    // Frees what nobody uses; what is asked for again is read again, so what was missing or has changed gets its
    // chance.
    void Forget();
    // The sources have other files now: whatever is asked for from here on is read again. Users keep what they have.
    void Reload();

private:
    using Decoding = std::shared_future<TextureRef>;
    static Decoding Decode(std::string bytes, std::string name, Texture::Use use,
                           std::launch when = std::launch::async);
    void Prepare(std::string_view name, std::launch when);

    void FindLayouts(const std::string& below);
    void ReadPalette();
    std::shared_ptr<const LayoutFile> ParseShipped(std::string_view name);
    void ReadIndex();
    SpriteRef ReadSprite(std::string_view name);
    template <class Map>
    typename Map::mapped_type OfGuests(Map Guests::*kind, std::string_view name) const;
    void Report(std::string_view kind, std::string_view name, std::string_view why);
    template <class T, class Reader>
    T Cached(std::map<std::string, T, std::less<>>& cache, std::string_view kind, std::string_view name, Reader read);

    std::string folder;
    std::map<std::string, std::string, std::less<>> layoutFiles;  // where they lie, by their known path
    Palette shippedColors;
    std::vector<Source> sources;
    std::vector<std::weak_ptr<const Guests>> guests;  // the latest first
    core::Json sprites;                               // of the index, by name
    struct Page {
        std::string file;       // its bytes, which tell whether it has changed
        Decoding texture;       // side by side, while the app starts
        bool reported = false;  // that it is broken; once for all its pictures
    };
    std::vector<Page> pages;
    std::map<std::string, Decoding, std::less<>> prepared;
    std::map<std::string, SpriteRef, std::less<>> spriteCache;
    std::map<std::string, SoundRef, std::less<>> sounds;
    std::map<std::string, std::shared_ptr<const Clip>, std::less<>> clips;
    std::map<std::string, std::shared_ptr<const LayoutFile>, std::less<>> layouts;
    std::vector<std::string> missing;
    std::string_view askedFrom;
    SpriteRef placeholder;
};

}  // namespace engine
