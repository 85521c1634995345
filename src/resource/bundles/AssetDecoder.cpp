/*
 * Makes an asset out of a bundle entry in two steps. Read fetches the bytes and does the decoding,
 * which AssetBundleExt may leave to a worker; Finish then builds the object that goes into the
 * table. Read has to come first, for Finish chooses by the type and uses the bytes, sound,
 * texture, pages or guests that Read has left in the DecodedAsset. Failures in either step are
 * thrown to the caller.
 */
#include "resource/bundles/AssetDecoder.h"

#include "core/Json.h"
#include "engine/layout/Layout.h"
#include "resource/ResourceManager.h"

namespace Resource {

namespace {

engine::SpriteRef ReadSprite(const std::string& name, const core::Json& entry, const engine::TextureRef& page) {
    const auto number = [&](const char* key) { return static_cast<float>(entry.GetDouble(key)); };
    // Four numbers from an array, handed to Edges in the order in which they stand.
    const auto edges = [&](const char* key) {
        const auto at = [&](int i) { return static_cast<float>(entry[key][i].ToDouble()); };
        return engine::Edges{at(0), at(1), at(2), at(3)};
    };
    auto sprite = std::make_shared<engine::Sprite>();
    sprite->name = name;
    // Sprites of one page share its texture and differ in their pixels: x 10, y 20, w 30, h 40
    // give the rectangle {10, 20, 30, 40}.
    sprite->texture = page;
    sprite->pixels = {number("x"), number("y"), number("w"), number("h")};
    sprite->scale = static_cast<float>(entry.GetDouble("scale", 1));
    sprite->slice = edges("slice");
    sprite->outset = edges("outset");
    return sprite;
}

// Gathers the pictures and clips of the whole bundle, whether the layout uses them or not.
// Pictures are decoded here, clips stay raw bytes.
std::shared_ptr<engine::Assets::Guests> ReadGuests(const BundleFile& bundle) {
    auto guests = std::make_shared<engine::Assets::Guests>();
    for (const BundleFile::Entry& each : bundle.Entries()) {
        if (each.type == AssetType::Texture)
            guests->pictures[each.name] = engine::Sprite::Whole(engine::Texture::Decode(bundle.Read(each), each.name));
        if (each.type == AssetType::Clip) guests->clipFiles[each.name] = bundle.Read(each);
    }
    // Null stands for a bundle with neither, and lets ParseLayout return the plain layout.
    return guests->pictures.empty() && guests->clipFiles.empty() ? nullptr : guests;
}

// The layout keeps its guests for as long as it is held.
LayoutRef ParseLayout(std::string_view xml, const std::string& name, std::shared_ptr<engine::Assets::Guests> guests) {
    if (!guests) return engine::LayoutFile::Parse(xml, name);
    // Comes before Parse, so that the guests have been handed over by the time the layout is read.
    engine::Assets::Get().Receive(guests);
    const auto both =
        std::make_shared<std::pair<LayoutRef, decltype(guests)>>(engine::LayoutFile::Parse(xml, name), guests);
    // The result points to the layout but shares ownership of the pair, so the guests go when the
    // last copy of this reference does.
    return LayoutRef(both, both->first.get());
}

}  // namespace

// Has to agree with what Finish returns for the same type, because NameAs chooses entries by it.
// Layout and Effect give the same type, so NameAs cannot tell them apart; a type without a case
// counts as data.
const core::Type& DecodedAsset::TypeOf(AssetType type) {
    switch (type) {
        case AssetType::Text:
            return core::TypeOf<TextRef>();
        case AssetType::Layout:
        case AssetType::Effect:
            return core::TypeOf<LayoutRef>();
        case AssetType::Audio:
            return core::TypeOf<engine::SoundRef>();
        case AssetType::Texture:
            return core::TypeOf<engine::SpriteRef>();
        case AssetType::Atlas:
            return core::TypeOf<AtlasRef>();
        default:
            return core::TypeOf<DataRef>();
    }
}

DecodedAsset DecodedAsset::Read(const BundleFile& bundle, const BundleFile::Entry& entry) {
    DecodedAsset asset;
    asset.name = entry.name;
    asset.type = entry.type;
    asset.bytes = bundle.Read(entry);
    if (entry.type == AssetType::Audio) {
        asset.sound = engine::SoundClip::Decode(asset.bytes, entry.name);
    } else if (entry.type == AssetType::Texture) {
        asset.texture = engine::Texture::Decode(asset.bytes, entry.name);
    } else if (entry.type == AssetType::Layout || entry.type == AssetType::Effect) {
        asset.guests = ReadGuests(bundle);
    } else if (entry.type == AssetType::Atlas) {
        const core::Json index = core::Json::Parse(asset.bytes);
        for (const core::Json& page : index["pages"].Items()) {
            const BundleFile::Entry* file = bundle.Find(page.TextView(), AssetType::Texture);
            // One missing page fails the whole atlas, so no atlas comes out with part of its
            // sprites silently gone.
            if (!file) throw std::runtime_error(bundle.Name() + " lacks the page " + page.ToText());
            asset.pages[file->name] =
                engine::Texture::Decode(bundle.Read(*file), file->name, engine::Texture::Use::Page);
        }
    }
    return asset;
}

core::Any DecodedAsset::Finish() {
    switch (type) {
        case AssetType::Text:
            // The bytes are moved away, so Finish is good for one call on each DecodedAsset.
            return std::make_shared<TextAsset>(name, std::move(bytes));
        case AssetType::Layout:
        case AssetType::Effect:
            return ParseLayout(bytes, name, guests);
        case AssetType::Audio:
            return sound;
        case AssetType::Texture:
            return ResourceManager::CreateSprite(texture);
        case AssetType::Atlas: {
            const core::Json index = core::Json::Parse(bytes);
            std::map<std::string, engine::SpriteRef, std::less<>> sprites;
            for (const auto& [key, sprite] : index["sprites"].Members()) {
                if (!sprite.Find("page")) continue;  // a large picture, in a file of its own
                // A sprite gives its page as a position in the list: with pages "a" and "b", page
                // 1 is looked up as "b", the name under which Read stored the texture.
                const auto page = pages.find(index["pages"][sprite.GetInt("page")].ToText());
                if (page != pages.end()) sprites.emplace(key, ReadSprite(key, sprite, page->second));
            }
            return std::make_shared<SpriteAtlas>(std::move(sprites));
        }
        // Any type without a case above is read as JSON too, and throws if it cannot be parsed.
        default: {
            auto data = std::make_shared<DataAsset>();
            data->name = name;
            data->values = core::Json::Parse(bytes);
            return data;
        }
    }
}

}  // namespace Resource
