/*
 * Gives each child the scale of height over designed, at most 1: 600 over 800 makes 0.75.
 */
#include "ui/effects/ShrinkToFit.h"

#include <algorithm>

void ShrinkToFit::OnResize() {
    const float scale = designed > 0 ? std::clamp(Transform().Height() / designed, 0.f, 1.f) : 1;
    for (const auto& child : Owner().Children()) child->Transform().SetLocalScale({scale, scale, 1});
}

CLASS_MEMBERS(ShrinkToFit, engine::Component, designed)
