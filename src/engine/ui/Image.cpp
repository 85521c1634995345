/*
 * Draws a sprite, a render target or a plain rectangle, whole or filled in part. The setters pass
 * through Change, so a redraw is asked for when a value really changes. Paint takes colour,
 * gradient and material from BeginPaint, adds its own blur and mask, cuts or shortens for a
 * partial fill, mirrors, and then picks one way to draw. DrawnArea tells how far the picture
 * reaches beyond its rectangle, and Paint uses it for the cut.
 */
#include "engine/ui/Image.h"

#include <array>
#include <numbers>

#include "engine/io/Assets.h"
#include "engine/render/Renderer.h"

namespace engine {

CLASS_MEMBERS(Image, Graphic, NativeSize, SetNativeSize, ACCESSOR(sprite, SpriteName, SetSpriteName),
              ACCESSOR(fill, Fill, SetFill), ACCESSOR(fillAmount, FillAmount, SetFillAmount),
              ACCESSOR(fit, Fit, SetFit), ACCESSOR(mask, MaskName, SetMaskName), ACCESSOR(blur, Blur, SetBlur),
              ACCESSOR(flipX, FlipX, SetFlipX))

template <class T>
void Image::Change(T& field, T value) {
    if (field == value) return;
    field = std::move(value);
    Redraw();
}

void Image::SetSprite(SpriteRef value) { Change(sprite, std::move(value)); }
void Image::SetSpriteName(std::string_view name) { SetSprite(name.empty() ? nullptr : Assets::Get().GetSprite(name)); }
void Image::SetTarget(std::shared_ptr<RenderTarget> value) { Change(target, std::move(value)); }
void Image::SetFill(ImageFill value) { Change(fill, value); }
// Clamped before the comparison, so 1.4 given to a full picture changes nothing and asks for no
// redraw.
void Image::SetFillAmount(float value) { Change(fillAmount, std::clamp(value, 0.f, 1.f)); }
void Image::SetFit(ImageFit value) { Change(fit, value); }
void Image::SetMask(SpriteRef value) { Change(mask, std::move(value)); }
void Image::SetMaskName(std::string_view name) { SetMask(name.empty() ? nullptr : Assets::Get().GetSprite(name)); }
void Image::SetBlur(float value) { Change(blur, std::max(0.f, value)); }
void Image::SetFlipX(bool value) { Change(flipX, value); }

void Image::OnCopied(const Component& original) {
    Graphic::OnCopied(original);
    // A downloaded picture cannot be found again by its name.
    const auto& from = static_cast<const Image&>(original);
    sprite = from.sprite;
    mask = from.mask;
    target = from.target;
}

Vec2 Image::NativeSize() const {
    // The target goes before the sprite, as it does in Paint outside the radial fill.
    if (target) return {static_cast<float>(target->width), static_cast<float>(target->height)};
    return sprite ? sprite->Size() : Vec2{};
}

void Image::SetNativeSize() {
    if (sprite || target) Transform().SetSize(NativeSize());
}

Rect Image::DrawnArea() const {
    const Rect area = Transform().LocalRect();
    if (!sprite) return area;
    // A stretched picture's outset grows with it. That of a trimmed one is negative.
    const Vec2 size = sprite->Size();
    // The borders of a sliced sprite are not stretched with the rectangle, so its outset counts at
    // scale 1. A sprite without a size gets 1 too, which avoids dividing by zero.
    const bool whole = !sprite->Sliced() && size.x > 0 && size.y > 0;
    const float x = whole ? area.width / size.x : 1, y = whole ? area.height / size.y : 1;
    const bool exact = fit == ImageFit::Stretch && !flipX;
    const auto beyond = [exact](float outset, float scale) {
        // A sprite 100 wide with an outset of 10, stretched to 200, reaches 20 beyond. With
        // another fit or a flip, a negative outset counts as 0 and the scale as at least 1, so the
        // result is not smaller than the rectangle.
        return exact ? outset * scale : std::max(0.f, outset) * std::max(1.f, scale);
    };
    const Edges& out = sprite->outset;
    const float left = beyond(out.left, x), bottom = beyond(out.bottom, y);
    return {area.x - left, area.y - bottom, area.width + left + beyond(out.right, x),
            area.height + bottom + beyond(out.top, y)};
}

void Image::Paint(Painter& painter) {
    Rect area = Transform().LocalRect();
    // This leaves before BeginPaint, so that no Push is left without its Pop.
    if (area.width <= 0 || area.height <= 0 || (fill != ImageFill::None && fillAmount <= 0)) return;
    Painter::Paint paint = BeginPaint(painter, area);
    // Set after BeginPaint, so the image's own blur and mask take the place of what a material
    // chose.
    if (blur > 0) paint.blur = blur;
    if (mask) CutBy(*mask, area, paint);

    const bool inPart = fillAmount < 1 && (fill == ImageFill::Horizontal || fill == ImageFill::Vertical);
    if (inPart && sprite && sprite->Sliced()) {
        // A bar keeps its round end at every length.
        const Edges &slice = sprite->slice, &out = sprite->outset;
        const bool across = fill == ImageFill::Horizontal;
        const float ends =
            across ? slice.left + slice.right - out.left - out.right : slice.top + slice.bottom - out.top - out.bottom;
        float& length = across ? area.width : area.height;
        // With slices of 20 and 20, no outset and a bar of 200, half gives 100, but a tenth gives
        // 40 and not 20. A bar shorter than its two ends keeps its whole length. The mask was
        // placed before this and still covers the full rectangle.
        length = std::max(length * fillAmount, std::min(ends, length));
    } else if (inPart) {
        // Starting from the drawn area keeps the outset on the uncut sides. With a rectangle from
        // 0 to 200, a left outset of 10 and a quarter filled, the part starts at -10 and is 60
        // wide, so it ends at 50.
        Rect part = DrawnArea();
        if (fill == ImageFill::Horizontal)
            part.width = area.x + area.width * fillAmount - part.x;
        else
            part.height = area.y + area.height * fillAmount - part.y;
        painter.Clip(Around(painter.ToWorld(), part));
    }
    // Mirrors about the middle of the area: from 10 with a width of 100, x becomes 120 - x. It
    // comes after the clip, so a horizontal fill still grows from the left while the picture in it
    // is turned.
    if (flipX) painter.Move(painter.ToWorld() * Affine{-1, 0, 0, 1, area.x * 2 + area.width, 0});

    if (fill == ImageFill::Radial && fillAmount < 1)
        PaintRadial(painter, area, paint);
    else if (target)
        painter.Quad(*target, area, paint);
    else if (sprite)
        PaintSprite(painter, area, paint);
    else
        painter.Fill(area, paint);
    painter.Pop();
}

void Image::PaintSprite(Painter& painter, Rect area, const Painter::Paint& paint) const {
    const Vec2 size = sprite->Size();
    if (fit == ImageFit::Stretch || size.x <= 0 || size.y <= 0) return painter.Draw(*sprite, area, paint);
    const float x = area.width / size.x, y = area.height / size.y;
    if (fit == ImageFit::Contain) {
        // A sprite of 200 by 100 in a square of 100 has the factors 0.5 and 1; the smaller one
        // shows it 100 by 50, centred.
        const Vec2 shown = size * std::min(x, y);
        const Vec2 middle = area.Center();
        return painter.Draw(*sprite, {middle.x - shown.x / 2, middle.y - shown.y / 2, shown.x, shown.y}, paint);
    }
    const float scale = std::max(x, y);
    const Rect& all = sprite->pixels;
    // Cover keeps the rectangle and takes less of the sprite. The same 200 by 100 sprite in a
    // square of 100 has a scale of 1, so the middle half of its pixel width is used and its full
    // height.
    const float width = all.width * area.width / (size.x * scale), height = all.height * area.height / (size.y * scale);
    painter.Quad(*sprite->texture, {all.x + (all.width - width) / 2, all.y + (all.height - height) / 2, width, height},
                 area, paint);
}

// A fan around the middle, from the top clockwise, with a corner wherever the ray passes one.
void Image::PaintRadial(Painter& painter, const Rect& area, const Painter::Paint& paint) const {
    const Vec2 middle = area.Center();
    const float halfWidth = area.width / 2, halfHeight = area.height / 2;
    const Rect source = sprite ? sprite->pixels : Rect{};
    const auto corner = [&](Vec2 at) {
        // Texture rows run down from the top, so the upper edge of the area takes source.y.
        return Painter::Corner{at,
                               {source.x + (at.x - area.x) / area.width * source.width,
                                source.y + (area.Top() - at.y) / area.height * source.height},
                               Color{}};
    };
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    const float end = fillAmount * turn, diagonal = std::atan2(halfWidth, halfHeight);
    // In a square these are 0, 45, 135, 225, 315 and 360 degrees. Between two neighbours the edge
    // is straight, so one triangle fills the slice exactly.
    const std::array<float, 6> stops{0, diagonal, turn / 2 - diagonal, turn / 2 + diagonal, turn - diagonal, turn};
    const auto onEdge = [&](float angle) {
        const float x = std::sin(angle), y = std::cos(angle);
        // Follows the ray until it meets the nearer pair of sides. Straight up the sine is 0, and
        // the large number lets the other side decide.
        const float reach = std::min(std::abs(x) > 1e-6f ? halfWidth / std::abs(x) : 1e9f,
                                     std::abs(y) > 1e-6f ? halfHeight / std::abs(y) : 1e9f);
        return Vec2{middle.x + x * reach, middle.y + y * reach};
    };
    std::vector<Painter::Corner> corners;
    // A quarter ends at 90 degrees: one triangle to 45, one from 45 cut short at 90, and the stop
    // at 135 ends the loop.
    for (std::size_t i = 0; i + 1 < stops.size() && stops[i] < end; ++i) {
        corners.push_back(corner(middle));
        corners.push_back(corner(onEdge(stops[i])));
        corners.push_back(corner(onEdge(std::min(stops[i + 1], end))));
    }
    painter.Triangles(sprite ? sprite->texture.get() : nullptr, corners.data(), corners.size(), paint);
}

}  // namespace engine
