#include "engine/ui/Flattened.h"

#include <cmath>

#include "engine/render/Renderer.h"
#include "engine/ui/Canvas.h"

namespace engine {

CLASS_MEMBERS(Flattened, Graphic)

void Flattened::OnDisable() {
    target.reset();
    Graphic::OnDisable();
}

void Flattened::Paint(Painter& painter) {
    constexpr float kLongestSide = 4096;
    const Rect reach = Owner().Reach();
    const float scale = painter.PixelScale().x * std::sqrt(std::abs(painter.ToWorld().Determinant()));
    if (!(reach.width * scale > 0 && reach.height * scale > 0)) return;

    // While it grows or shrinks the old picture is stretched, and a sharp one follows when it has come to rest.
    const bool resting = std::exchange(lastScale, scale) == scale;
    if (!target || resting || painter.exact)
        drawnScale = scale;
    else
        painter.AskForAnother();
    drawnScale = std::min(drawnScale, kLongestSide / std::max(reach.width, reach.height));

    const Vec2 pixels{std::ceil(reach.width * drawnScale), std::ceil(reach.height * drawnScale)};
    if (!target || target->width != pixels.x || target->height != pixels.y) {
        target = std::make_shared<RenderTarget>(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
        target->list = std::make_unique<Painter>();
        target->list->exact = true;
    }
    const Rect area{reach.x, reach.y, pixels.x / drawnScale, pixels.y / drawnScale};
    target->list->Begin(area, pixels);
    Canvas::PaintChildren(Owner(), *target->list);

    const Painter::Paint paint = BeginPaint(painter, area);
    // On whole pixels it is as sharp as its parts would be.
    Affine place = painter.ToWorld();
    const Vec2 corner = place({area.x, area.y}), at = painter.ToPixels(corner);
    const Vec2 shift = painter.FromPixels({std::round(at.x), std::round(at.y)}) - corner;
    place.tx += shift.x;
    place.ty += shift.y;
    painter.Move(place);
    painter.Quad(*target, area, paint);
    painter.Pop();
}

}  // namespace engine
