/*
 * Builds two kinds of picture lookup from JSON files that ship with the app: the looks of
 * categories, and sprites by key. Load reads a file once and resolves each sprite name, and the
 * lookups then run on memory alone. Server records come in later through Insert and are kept apart
 * in `update`, where Category looks before the shipped list. A file that is missing or malformed
 * leaves an empty object, so lookups return null rather than fail.
 */
#include "services/books/records/BookCategory.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "engine/io/Assets.h"

using core::Json;

namespace {

// Without it the library is plainer, and works.
Json ReadAsset(const std::string& path) {
    try {
        // A missing file counts as "{}" and passes silently; only malformed text reaches the
        // handler and the log.
        return Json::Parse(engine::Assets::Get().Read(path + ".json").value_or("{}"));
    } catch (const core::JsonError& error) {
        core::Log::Error("{}.json cannot be read: {}", path, error.what());
        return {};
    }
}

engine::SpriteRef SpriteOf(const Json& json, std::string_view key) {
    const std::string name = json.GetText(key);
    return name.empty() ? nullptr : engine::Assets::Get().GetSprite(name);
}

}  // namespace

// The alpha of 0 makes an absent colorEnd mean "one colour". The sprite and the description stay
// empty here: Load adds them to shipped entries, while those from Insert go without.
BookCategoryInformation::BookCategoryInformation(const Json& json)
    : name(json.GetText("catName")),
      ID(json.GetInt("catId")),
      order(json.GetInt("catSeq")),
      color(BookCategory::ColorIn(json, "colorStart", 0)),
      variety(BookCategory::ColorIn(json, "colorEnd", 0)) {}

std::shared_ptr<BookCategory> BookCategory::Load() {
    const Json json = ReadAsset(PATH);
    auto asset = std::make_shared<BookCategory>();
    asset->background = SpriteOf(json, "background");
    asset->secondary = SpriteOf(json, "secondary");
    for (const Json& each : json["categories"].Items()) {
        auto& category = *asset->categories.emplace_back(std::make_shared<BookCategoryInformation>(each));
        category.sprite = SpriteOf(each, "sprite");
        category.description = each.GetText("description");
    }
    return asset;
}

BookCategoryRef BookCategory::Category(const std::string& key) const {
    // A server record wins as a whole; its fields are not merged with the shipped entry of that
    // name.
    if (BookCategoryRef given = Extensions::GetValue(update, key)) return given;
    const auto found = std::ranges::find_if(categories, [&](const auto& each) { return each && each->name == key; });
    return found == categories.end() ? nullptr : *found;
}

// Keeps the order of the keys, and a key given twice yields its category twice.
std::vector<BookCategoryRef> BookCategory::Categories(const std::vector<std::string>& keys) const {
    std::vector<BookCategoryRef> found;
    for (const std::string& key : keys)
        if (BookCategoryRef category = Category(key)) found.push_back(std::move(category));
    return found;
}

void BookCategory::Insert(const Json& json) {
    // try_emplace leaves an existing entry untouched, so the first record of a name stays and the
    // new one is dropped.
    const auto category = std::make_shared<BookCategoryInformation>(json);
    // Each later login of a run names them all again, so this is no warning.
    if (!update.try_emplace(category->name, category).second) core::Log::Info("The same Category!{}", category->name);
}

// What cannot be read has all components 0, and would make a text invisible.
engine::Color BookCategory::ColorIn(const Json& json, const std::string& key, float alphaOfEmpty) {
    // White with alpha 0 still has colour parts above 0, so it passes the test below and keeps its
    // alpha; only four zeros become the default colour.
    const engine::Color color = Extensions::GetColor(json, key, alphaOfEmpty);
    return color == engine::Color{0, 0, 0, 0} ? engine::Color{} : color;
}

std::shared_ptr<BookResources> BookResources::Load() {
    auto asset = std::make_shared<BookResources>();
    // The named json lives as long as the loop. Before C++23, calling Items() on the temporary
    // would destroy it before the first element was read.
    for (const Json json = ReadAsset("assetdata/BookResources"); const Json& each : json.Items())
        asset->sprites.push_back({each.GetText("key"), SpriteOf(each, "sprite")});
    return asset;
}

// The first entry of a key wins. Null may also mean that the entry is there but names no sprite.
engine::SpriteRef BookResources::GetSprite(const std::string& key) const {
    const auto found = std::ranges::find(sprites, key, &ReSprite::key);
    return found == sprites.end() ? nullptr : found->sprite;
}

CLASS_MEMBERS(BookCategoryInformation, core::Object, name, ID, order, color, variety, sprite, description)
CLASS_MEMBERS(BookCategory, core::Object, PATH, Gray, Load, background, secondary,
              NAMED(Background, &BookCategory::background), NAMED(Secondary, &BookCategory::secondary), categories,
              update, Category, Categories, Insert)
CLASS_MEMBERS(ReSprite, void, key, sprite)
CLASS_MEMBERS(BookResources, core::Object, sprites, GetSprite)
