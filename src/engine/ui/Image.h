#pragma once

// A picture in its rectangle: stretched whole, as a nine-slice when its sprite has slices, or filled in part.
// A sprite's outset (a baked shadow) is drawn beyond the rectangle; layout and touch use the rectangle.

#include "engine/render/Sprite.h"
#include "engine/ui/Graphic.h"

namespace engine {

ENUM_TYPE(ImageFill, None = 0, Horizontal = 1, Vertical = 2, Radial = 3)
ENUM_TYPE(ImageFit, Stretch = 0, Contain = 1, Cover = 2)

class Image : public Graphic {
    CLASS_TYPE(Image)

public:
    SpriteRef GetSprite() const { return sprite; }
    void SetSprite(SpriteRef value);
    // By name from the app's assets; an unknown name shows the placeholder and is logged once.
    void SetSpriteName(std::string_view name);
    std::string SpriteName() const { return sprite ? sprite->name : std::string(); }

    void SetNativeSize();
    ImageFill Fill() const { return fill; }
    void SetFill(ImageFill value);
    float FillAmount() const { return fillAmount; }
    void SetFillAmount(float value);  // 0 to 1; radial: clockwise from the top
    ImageFit Fit() const { return fit; }
    void SetFit(ImageFit value);  // Cover cuts what stands out
    // Alpha of this sprite, stretched over the rectangle, cuts the picture ("mask-round").
    SpriteRef Mask() const { return mask; }
    void SetMask(SpriteRef value);
    void SetMaskName(std::string_view name);
    // Radius in design units; 0 = sharp.
    float Blur() const { return blur; }
    void SetBlur(float value);
    bool FlipX() const { return flipX; }
    void SetFlipX(bool value);

    void Paint(Painter& painter) override;

protected:
    float PreferredWidth() override;
    float PreferredHeight(float width) override;

private:
    SpriteRef sprite, mask;
    ImageFill fill = ImageFill::None;
    ImageFit fit = ImageFit::Stretch;
    float fillAmount = 1, blur = 0;
    bool flipX = false;
};

}  // namespace engine
