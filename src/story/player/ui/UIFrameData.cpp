/*
 * Turns a colour text into a tint, a named style and a set of pictures kept by frame position.
 * SetHexColor reads the colour and looks the style up in the shared profile; AddSpriteByPos fills
 * the dictionary from which Apply later serves images.
 */
#include "story/player/ui/UIFrameData.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "engine/ui/Image.h"

std::shared_ptr<ZelUIStyleData> ZelUIStyleProfile::GetStyleDataByName(const std::string& name) const {
    // Null entries are skipped, and the first of several equal names wins.
    const auto found = std::ranges::find_if(uiStyleList, [&](const auto& each) { return each && each->name == name; });
    return found == uiStyleList.end() ? nullptr : *found;
}

std::string UIFrameData::GetSpriteName(UIFramePos pos, const std::string& color) {
    return fmt::format("dialog_{}_{}", color, static_cast<int>(pos));
}

void UIFrameData::SetHexColor(const std::string& text) {
    const std::string hex = text.starts_with('#') ? text : "#" + text;
    constexpr engine::Color kNoColor{0, 0, 0, 0};
    const engine::Color read = Extensions::GetColor(core::Json::Object({{"color", hex}}), "color");
    // An all-zero result counts as unreadable and keeps the previous colour, unless the text
    // itself spells out full transparency.
    if (read != kNoColor || hex == "#0000" || hex == "#00000000") color = read;
    // Style names must carry the "#": "A093F6" is looked up as "#A093F6". No match sets styleData
    // to null.
    if (profile) styleData = profile->GetStyleDataByName(hex);
}

void UIFrameData::AddSpriteByPos(UIFramePos pos, engine::SpriteRef sprite) { m_SpriteDict[pos] = std::move(sprite); }
engine::SpriteRef UIFrameData::GetSpriteByPos(UIFramePos pos) const { return Extensions::GetValue(m_SpriteDict, pos); }

void UIFrameData::Apply(UIFramePos pos, engine::Image* image) const {
    // Without a picture for the position the image keeps the one it has.
    if (const engine::SpriteRef sprite = GetSpriteByPos(pos); sprite && image) image->SetSprite(sprite);
}

CLASS_MEMBERS(ZelUIStyleData, core::Object, name, characterDialogSprite, characterDialogNameSprite,
              characterDialogLineSprite, characterColor, narritiveSprite, narritivateColor, selectOptionPaySprite,
              selectOptionFreeSprite)
CLASS_MEMBERS(ZelUIStyleProfile, core::Object, uiStyleList, GetStyleDataByName)
CLASS_MEMBERS(UIFrameData, core::Object, profile, styleData, color, GetSpriteName, SetHexColor, AddSpriteByPos,
              GetSpriteByPos)
