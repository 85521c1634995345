#pragma once

// A picture in its rectangle: stretched whole, as a nine-slice when its sprite has slices, or filled in part. Without a
// sprite it is a plain rectangle of its colour.
// A sprite's outset (a baked shadow) is drawn beyond the rectangle; layout and touch use the rectangle.

#include "engine/render/Sprite.h"
#include "engine/ui/Graphic.h"

namespace engine {

class RenderTarget;

ENUM_TYPE(ImageFill, None = 0, Horizontal = 1, Vertical = 2, Radial = 3)
ENUM_TYPE(ImageFit, Stretch = 0, Contain = 1, Cover = 2)

class Image : public Graphic {
    CLASS_TYPE(Image)

public:
    SpriteRef GetSprite() const { return sprite; }
    void SetSprite(SpriteRef value);
    // By name from the app's assets; an unknown name shows the placeholder and is logged once. An empty one takes the
    // picture away.
    void SetSpriteName(std::string_view name);
    std::string SpriteName() const { return sprite ? sprite->name : std::string(); }
    // Shows what a view drew, in place of the sprite.
    void SetTarget(std::shared_ptr<RenderTarget> value);

    Vec2 NativeSize() const;  // of its picture; 0 without one
    void SetNativeSize();
    ImageFill Fill() const { return fill; }
    void SetFill(ImageFill value);
    float FillAmount() const { return fillAmount; }
    // 0 to 1: from the left, from the foot, or clockwise from the top. A sliced sprite is made shorter, others are cut.
    void SetFillAmount(float value);
    ImageFit Fit() const { return fit; }
    void SetFit(ImageFit value);  // Cover cuts what stands out
    // Alpha of this sprite, stretched over the rectangle, cuts the picture ("mask-round").
    SpriteRef Mask() const { return mask; }
    void SetMask(SpriteRef value);
    void SetMaskName(std::string_view name);
    std::string MaskName() const { return mask ? mask->name : std::string(); }
    // Radius in design units; 0 = sharp.
    float Blur() const { return blur; }
    void SetBlur(float value);
    bool FlipX() const { return flipX; }
    void SetFlipX(bool value);

    void Paint(Painter& painter) override;

protected:
    void OnCopied(const Component& original) override;
    Rect DrawnArea() const override;

private:
    template <class T>
    void Change(T& field, T value);
    void PaintSprite(Painter& painter, Rect area, const Painter::Paint& paint) const;
    void PaintRadial(Painter& painter, const Rect& area, const Painter::Paint& paint) const;

    SpriteRef sprite, mask;
    std::shared_ptr<RenderTarget> target;
    ImageFill fill = ImageFill::None;
    ImageFit fit = ImageFit::Stretch;
    float fillAmount = 1, blur = 0;
    bool flipX = false;
};

}  // namespace engine
