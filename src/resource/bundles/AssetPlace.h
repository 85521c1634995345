#pragma once

// Which bundle an asset of the app lies in, and which file of assets/ it is made from. The packer sorts by it, and the
// app finds by it what stands in a bundle and what shipped with it.
//
//     PlaceOf("layouts/user/mail/UIMail.xml") ui/uimail, "UIMail"
//     PlaceOf("layouts/blocks/tab.xml")       ui/blocks, "tab"
//     PlaceOf("colors.json")                  ui/blocks, "colors.json"
//     PlaceOf("texts/language.json")          text/const, "language"
//     PlaceOf("scripts/hotfix/main.script")   text/hotfix, "main"
//     PlaceOf("sounds/U_001.ogg")             audio/sound, "U_001"
//     PlaceOf("sounds/music/Rain.ogg")        audio/music, "Rain"
//     PlaceOf("sprites.json"), ("ui_0.png")   atlas/ui, under these names
//     PlaceOf("pictures/start.jpg")           atlas/pictures, "pictures/start.jpg"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "resource/bundles/BundleFile.h"

namespace Resource {

struct AssetPlace {
    std::string bundle, asset;
    AssetType type;
};

// Nothing for what is in no bundle: the app's settings, its fonts, the start-up screen.
std::optional<AssetPlace> PlaceOf(std::string_view path);

// The files that an asset of a bundle may be made from; the first one that exists counts.
std::vector<std::string> PathsOf(std::string_view bundle, std::string_view asset);

}  // namespace Resource
