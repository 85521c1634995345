/*
 * Fits its object's scale to the window in every late frame.
 */
#include "ui/effects/Backdrop.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/Canvas.h"

void Backdrop::OnLateFrame(float) {
    const auto* const canvas = Owner().GetInParents<engine::CanvasScaler>();
    const engine::Vec2 size = Transform().Size();
    if (!canvas || size.x <= 0 || size.y <= 0) return;
    const engine::Vec2 window = canvas->Transform().Size();
    const float low = canvas->Transform().ToLocal(Transform().ToWorld()({})).y;  // of its middle, from the window's
    // A middle that is off by 100 needs 200 more height: 1000 x 2000 in a window of 1500 x 1800
    // gives 1.5 and 1.
    const float wide = window.x / size.x, high = (window.y + 2 * std::abs(low)) / size.y;
    const float scale = wide > 1 ? std::max(wide, high) : 1;
    Transform().SetLocalScale({scale, scale, 1});
}

CLASS_MEMBERS(Backdrop, engine::Component)
