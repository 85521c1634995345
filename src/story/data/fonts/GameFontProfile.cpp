/*
 * Reads the font profile from its data asset on first use and keeps one shared copy until Destroy
 * drops it. Searches run through IndexOfFont over the loaded list, by display name first and then
 * by family. The fonts and their settings are handed out as shared pointers, so a renaming in
 * GetDataByFontName or a change in Copy is seen by everyone who holds them.
 */
#include "story/data/fonts/GameFontProfile.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "story/data/DataAssetFile.h"

using core::Json;

namespace {

std::shared_ptr<GameFontProfile> loadedProfile;

float FloatOf(const Json& record, std::string_view key, float fallback) {
    return static_cast<float>(record.GetDouble(key, fallback));
}

// The place is passed beside the JSON, so the FontData constructor can also make records from an
// empty object. A missing line space keeps the default of FontSettingsData: without
// "narrowLineSpace" it is -10, not 0.
FontSettingsRef ReadFontSettings(FontSettingPos pos, const Json& written) {
    auto settings = std::make_shared<FontSettingsData>();
    settings->fontSettingPos = pos;
    settings->normalLineSpace = FloatOf(written, "normalLineSpace", settings->normalLineSpace);
    settings->narrowLineSpace = FloatOf(written, "narrowLineSpace", settings->narrowLineSpace);
    settings->isBold = written.GetBool("isBold");
    settings->wordSpace = FloatOf(written, "wordSpace", 0);
    settings->characterSpace = FloatOf(written, "characterSpace", 0);
    settings->fontSize = FloatOf(written, "fontSize", 0);
    return settings;
}

// -1: there is none.
int IndexOfFont(const std::vector<FontDataRef>& fonts, std::string FontData::*field, const std::string& value) {
    // Null entries are passed over, and of two fonts with the same value the earlier one wins.
    const auto found =
        std::ranges::find_if(fonts, [&](const FontDataRef& each) { return each && *each.*field == value; });
    return found == fonts.end() ? -1 : static_cast<int>(found - fonts.begin());
}

}  // namespace

FontData::FontData(const Json& font)
    : fontDisplayName(font.GetText("fontDisplayName")), fontAsset(font.GetText("fontAsset")) {
    for (const Json& each : font["listFontSettings"].Items())
        listFontSettings.push_back(ReadFontSettings(Extensions::GetEnum<FontSettingPos>(each, "fontSettingPos"), each));
    // The lookup falls back to DefaultText itself, so it gives null here whenever no DefaultText
    // record was read. The records made below go to the end of the list, so one that was read for
    // the same place is still found first.
    if (GetFontSettingByPos(FontSettingPos::DefaultText)) return;
    for (const core::EnumMember& each : core::TypeOf<FontSettingPos>().EnumMembers())
        listFontSettings.push_back(ReadFontSettings(static_cast<FontSettingPos>(each.value), {}));
}

FontSettingsRef FontData::GetFontSettingByPos(FontSettingPos pos) const {
    // Two passes over the list: an exact match anywhere in it comes before a DefaultText record
    // that stands earlier.
    for (const FontSettingPos sought : {pos, FontSettingPos::DefaultText})
        for (const FontSettingsRef& each : listFontSettings)
            if (each && each->fontSettingPos == sought) return each;
    return nullptr;
}

void FontData::Copy() {
    // Only the four spacings are spread; boldness and font size stay with each record.
    const FontSettingsRef first = Extensions::Begin(listFontSettings);
    for (const FontSettingsRef& each : listFontSettings) {
        if (!first || !each) continue;
        each->normalLineSpace = first->normalLineSpace;
        each->narrowLineSpace = first->narrowLineSpace;
        each->wordSpace = first->wordSpace;
        each->characterSpace = first->characterSpace;
    }
}

// --- The profile

GameFontProfile::GameFontProfile(const Json& profile) {
    for (const Json& each : profile["fontDataList"].Items()) fontDataList.push_back(std::make_shared<FontData>(each));
    fontSlowSpeed = FloatOf(profile, "fontSlowSpeed", fontSlowSpeed);
}

std::shared_ptr<GameFontProfile> GameFontProfile::instance() {
    if (!loadedProfile) loadedProfile = std::make_shared<GameFontProfile>(ReadDataAsset("GameFontProfile", &Destroy));
    return loadedProfile;
}

// Drops only this file's reference. Whoever still holds the old profile keeps it alive, apart from
// the one that is read next.
void GameFontProfile::Destroy() { loadedProfile = nullptr; }

FontDataRef GameFontProfile::FindFont(const std::string& name) const {
    // The second search must not go through GetDataByFontIndex, which would turn its -1 into the
    // first font and hide that the name is unknown.
    if (const int index = GetDataIndexByFontName(name); index >= 0) return GetDataByFontIndex(index);
    return Extensions::GetValueByIndex(fontDataList, IndexOfFont(fontDataList, &FontData::fontAsset, name));
}

FontDataRef GameFontProfile::GetDataByFontName(const std::string& fontDisplayName) {
    const FontDataRef font = FindFont(fontDisplayName);
    // With the new display name, GetDataIndexByFontName finds the font too, which searches display
    // names only. An empty name has found the first font and must not wipe its name.
    if (font && !fontDisplayName.empty()) font->fontDisplayName = fontDisplayName;
    return font;
}

FontDataRef GameFontProfile::GetDataByFontIndex(int index) const {
    const FontDataRef font = Extensions::GetValueByIndex(fontDataList, index);
    return font ? font : Extensions::Begin(fontDataList);
}

int GameFontProfile::GetDataIndexByFontName(const std::string& fontDisplayName) const {
    return fontDisplayName.empty() ? 0 : IndexOfFont(fontDataList, &FontData::fontDisplayName, fontDisplayName);
}

void GameFontProfile::CopyAll() {
    for (const FontDataRef& each : fontDataList)
        if (each) each->Copy();
}

CLASS_MEMBERS(FontSettingsData, core::Object, CONSTRUCTOR(), fontSettingPos, normalLineSpace, narrowLineSpace, isBold,
              wordSpace, characterSpace, fontSize)
CLASS_MEMBERS(FontData, core::Object, CONSTRUCTOR(), fontDisplayName, fontAsset, listFontSettings, GetFontSettingByPos,
              Copy)
CLASS_MEMBERS(GameFontProfile, core::Object, PROPERTY(instance), Destroy, Init, fontDataList, fontSlowSpeed,
              GetDataByFontName, GetDataByFontIndex, GetDataIndexByFontName, CopyAll)
