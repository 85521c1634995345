#include "resource/bundles/AssetPlace.h"

#include <array>

#include "core/Utf.h"
#include "engine/io/KnownPath.h"

namespace Resource {

namespace {

struct Rule {
    std::string_view folder;  // below assets/
    std::string_view bundle;  // ends with "/": each file has a bundle of its own
    AssetType type;
    std::array<std::string_view, 3> endings;
};

// Folders and bundles stand before those that they could be taken for.
constexpr Rule kRules[] = {
    {"clips/", "ui/clips", AssetType::Clip, {".xml"}},
    {"layouts/blocks/", "ui/blocks", AssetType::Layout, {".xml"}},
    {"layouts/", "ui/", AssetType::Layout, {".xml"}},
    {"materials/", "ui/materials", AssetType::Material, {".json"}},
    {"texts/", "text/const", AssetType::Text, {".json", ".txt"}},
    {"scripts/hotfix/", "text/hotfix", AssetType::Text, {".script"}},
    {"scripts/ingamescript/", "text/ingamescript", AssetType::Text, {".script"}},
    {"sounds/music/", "audio/music", AssetType::Audio, {".ogg", ".wav", ".mp3"}},
    {"sounds/", "audio/sound", AssetType::Audio, {".ogg", ".wav", ".mp3"}},
};

// The start-up screen and the offer of a new app come before anything is downloaded, and the gallery is for developers.
bool StaysInTheApp(std::string_view path) {
    if (path.starts_with("emoji/")) return true;  // they are part of a font
    return path == "layouts/UIInitDownLoad.xml" || path == "layouts/UICheckVersion.xml" ||
           path == "layouts/Gallery.xml";
}

// What the build has drawn, each under its path. The index and its pages change together, so they share a bundle; large
// pictures have one for each folder.
std::optional<AssetPlace> PlaceOfArt(std::string_view path) {
    if (path == "colors.json") return AssetPlace{"ui/blocks", std::string(path), AssetType::Data};
    if (path == "sprites.json") return AssetPlace{"atlas/ui", std::string(path), AssetType::Atlas};
    if (!path.ends_with(".png") && !path.ends_with(".jpg")) return std::nullopt;
    const std::size_t slash = path.find('/');
    const std::string folder = slash == path.npos ? "ui" : core::ToLower(path.substr(0, slash));
    return AssetPlace{"atlas/" + folder, std::string(path), AssetType::Texture};
}

}  // namespace

std::optional<AssetPlace> PlaceOf(std::string_view file) {
    const std::string known = engine::KnownPath(file);
    const std::string_view path = known;
    if (StaysInTheApp(path)) return std::nullopt;
    for (const Rule& rule : kRules) {
        if (!path.starts_with(rule.folder)) continue;
        for (const std::string_view ending : rule.endings) {
            if (ending.empty() || !path.ends_with(ending)) continue;
            const std::string_view asset =
                path.substr(rule.folder.size(), path.size() - rule.folder.size() - ending.size());
            if (asset.empty() || asset.find('/') != asset.npos) return std::nullopt;
            std::string bundle(rule.bundle);
            if (bundle.ends_with('/')) bundle += core::ToLower(asset);
            return AssetPlace{std::move(bundle), std::string(asset), rule.type};
        }
        return std::nullopt;
    }
    return PlaceOfArt(path);
}

std::vector<std::string> PathsOf(std::string_view bundle, std::string_view asset) {
    std::vector<std::string> paths;
    for (const Rule& rule : kRules) {
        if (rule.bundle.ends_with('/') ? !bundle.starts_with(rule.bundle) : bundle != rule.bundle) continue;
        for (const std::string_view ending : rule.endings) {
            if (!ending.empty()) paths.push_back(std::string(rule.folder) + std::string(asset) + std::string(ending));
        }
        break;
    }
    return paths;
}

}  // namespace Resource
