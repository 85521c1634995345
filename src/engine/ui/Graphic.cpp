/*
 * Keeps the look that pictures, labels and other graphics share, and turns it into a Paint to draw
 * with. The setters ask for a redraw when the value really differs. A subclass's Paint calls
 * BeginPaint, draws with what it returns and ends with painter.Pop(), because BeginPaint pushes
 * the painter's state and may clip it.
 */
#include "engine/ui/Graphic.h"

#include "engine/ui/Material.h"

namespace engine {

CLASS_MEMBERS(Graphic, Component, touch, ACCESSOR(color, GetColor, SetColor), ACCESSOR(alpha, Alpha, SetAlpha),
              ACCESSOR(material, GetMaterial, SetMaterial))

namespace {
constexpr float kBlurUnits = 50;  // radius at a "_Blur" of 1
}

void Graphic::Redraw() { Owner().PictureChanged(); }

// The gradient is not in the member list above, so a copy takes it here.
void Graphic::OnCopied(const Component& original) { gradient = static_cast<const Graphic&>(original).gradient; }

void Graphic::SetColor(Color value) {
    if (color == value) return;
    color = value;
    Redraw();
}

void Graphic::SetMaterial(std::shared_ptr<Material> value) {
    if (material == value) return;
    material = std::move(value);
    Redraw();
}

void Graphic::SetGradient(std::optional<Gradient> value) {
    if (gradient == value) return;
    gradient = std::move(value);
    Redraw();
}

Painter::Paint Graphic::BeginPaint(Painter& painter, const Rect& area) {
    painter.Push();
    Painter::Paint paint;
    paint.color = color;
    if (material && material->program == "mask") {
        if (const SpriteRef mask = material->Picture("_MaskTex")) CutBy(*mask, area, paint);
    } else if (material && material->program == "blur") {
        paint.blur = std::clamp(material->Number("_Blur"), 0.f, 1.f) * kBlurUnits;
    } else if (material && material->program == "effect") {
        paint.color = paint.color * material->Numbers("_TintColor");
        paint.additive = true;
        const Color cut = material->Numbers("_Area");
        // Red and green are the lower left corner, blue and alpha the upper right: 10, 20, 110, 70
        // clips to 100 by 50. An empty or reversed area clips nothing.
        if (cut.b > cut.r && cut.a > cut.g) painter.Clip({cut.r, cut.g, cut.b - cut.r, cut.a - cut.g});
    }
    if (gradient) {
        // Paint holds a pointer to this colour, so it is a member; a local one would be gone on
        // return.
        bottomColor = paint.color * gradient->bottom;
        paint.color = paint.color * gradient->top;
        paint.bottom = &bottomColor;
        paint.sideways = gradient->sideways;
    }
    return paint;
}

// The mask lies on a page; the whole page is stretched so that the mask's part of it covers the area.
void CutBy(const Sprite& mask, const Rect& area, Painter::Paint& paint) {
    if (!mask.texture || mask.pixels.width <= 0 || mask.pixels.height <= 0) return;
    const float x = area.width / mask.pixels.width, y = area.height / mask.pixels.height;
    const float width = mask.texture->width * x, height = mask.texture->height * y;
    paint.program = Program::Mask;
    paint.second = mask.texture.get();
    // Page pixels count down from the top, units count up. A mask of 128 by 128 at (64, 0) on a
    // page of 512, over an area of 256 at the origin, doubles the page to 1024 and puts it at
    // (-128, -768).
    paint.secondArea = {area.x - mask.pixels.x * x, area.Top() + mask.pixels.y * y - height, width, height};
}

}  // namespace engine
