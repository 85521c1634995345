#pragma once

// A look of the story's frames, which a book chooses by a colour: six pictures and a tint.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/render/Sprite.h"

namespace engine {
class Image;
}

class ZelUIStyleData : public core::Object {
    CLASS_TYPE(ZelUIStyleData)

public:
    std::string name;
    engine::SpriteRef characterDialogSprite, characterDialogNameSprite, characterDialogLineSprite, narritiveSprite;
    engine::SpriteRef selectOptionPaySprite, selectOptionFreeSprite;
    engine::Color characterColor, narritivateColor;
};

class ZelUIStyleProfile : public core::Object {
    CLASS_TYPE(ZelUIStyleProfile)

public:
    std::vector<std::shared_ptr<ZelUIStyleData>> uiStyleList;
    std::shared_ptr<ZelUIStyleData> GetStyleDataByName(const std::string& name) const;
};

class UIFrameData : public core::Object {
    CLASS_TYPE(UIFrameData)

public:
    // The numbers are part of the pictures' names.
    CLASS_ENUM(UIFramePos, CharacterDialong = 1, Narrative = 2, CharacterNameBg = 3, SelectOptionFree = 4,
               SelectOptionPay = 5, CharacterLine = 6)

    static inline std::shared_ptr<ZelUIStyleProfile> profile;  // only scripts give one
    std::shared_ptr<ZelUIStyleData> styleData;
    engine::Color color = engine::Color::Hex(0xA093F6);

    static std::string GetSpriteName(UIFramePos pos, const std::string& color);  // "dialog_A093F6_1"
    void SetHexColor(const std::string& text);                                   // with or without its "#"
    void AddSpriteByPos(UIFramePos pos, engine::SpriteRef sprite);
    engine::SpriteRef GetSpriteByPos(UIFramePos pos) const;  // null when the style has none
    // Gives an image the picture of that position, if there is one.
    void Apply(UIFramePos pos, engine::Image* image) const;

private:
    std::map<UIFramePos, engine::SpriteRef> m_SpriteDict;
};
