#pragma once

// One place: the view's own node, which shows any picture or plain colour, or a template that a book brought.

#include <string>

#include "engine/ui/Image.h"

class BGNodeMono : public engine::Component {
    CLASS_TYPE(BGNodeMono)

public:
    static constexpr float kHeight = 2160;  // of every place

    engine::Ref<engine::Image> background;  // its child "Image"
    std::string backgroundName;
    bool isCustomNode = false;  // the view's own
    engine::RectTransform& rectTr() const { return Transform(); }

    void Init();
    void Show() { Owner().SetActive(true); }
    void Hide() { Owner().SetActive(false); }
    float Width() const;  // at that height
    void Resize();        // brings a template's picture to it

    // --- Only for the view's own node; false for any other.
    bool SetSprite(const engine::SpriteRef& sprite);
    bool SetColorSprite(const std::string& color);  // "#RRGGBB" or an EBackGroundColor; else black
    void ClearSprite() { SetSprite(nullptr); }
};
