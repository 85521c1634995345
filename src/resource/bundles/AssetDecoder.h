#pragma once

// Turns an asset of a bundle into what the app uses. The first half may run on a worker; the second needs the main
// thread.

#include <map>
#include <string>

#include "core/Any.h"
#include "engine/audio/Audio.h"
#include "engine/io/Assets.h"
#include "engine/render/Sprite.h"
#include "resource/bundles/BundleFile.h"

namespace Resource {

struct DecodedAsset {
    std::string name;
    AssetType type = AssetType::Data;
    std::string bytes;
    engine::SoundRef sound;
    engine::TextureRef texture;
    std::map<std::string, engine::TextureRef> pages;  // of an atlas
    std::shared_ptr<engine::Assets::Guests> guests;   // of a layout: the pictures and clips of its bundle

    // Both throw with the reason when the bytes are damaged or none of their kind.
    static DecodedAsset Read(const BundleFile& bundle, const BundleFile::Entry& entry);
    core::Any Finish();
    static const core::Type& TypeOf(AssetType type);  // of what Finish gives
};

}  // namespace Resource
