/*
 * Measures a rectangle around the middle of the canvas, shifts it by the canvas's place in the
 * world and gives it as _Area to the materials below the object. Init runs before that whenever
 * NeedsInit asks for it, which is once or, in the subclass, at each call.
 */
#include "ui/effects/UIEffectClip.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Material.h"
#include "ui/UIManager.h"

void UIEffectClip::Compute() {
    if (NeedsInit()) Init();
    // Materials count from the middle of the screen, where a layer need not have its own.
    const engine::SceneObject* const around = Place().Owner().Parent();
    const auto* const canvas = around ? around->GetInParents<engine::Canvas>() : nullptr;
    const engine::Vec3 middle = canvas ? canvas->Transform().WorldPosition() : engine::Vec3{};
    // Left and right move by x, bottom and top by y.
    const engine::Color onScreen{area.r + middle.x, area.g + middle.y, area.b + middle.x, area.a + middle.y};
    for (engine::Graphic* graphic : Owner().GetAll<engine::Graphic>(true))
        if (const auto material = graphic->GetMaterial()) material->Set("_Area", onScreen);
}

void UIEffectClip::Init() {
    if (autoOffset) ComputeOffset();
    const engine::Vec2 middle = Place().LocalPosition().Xy() + offset;
    // A width of 400 at a ratio of 1.5 reaches 300 to either side.
    const engine::Vec2 half = Place().Size() * (UI::UIManager::instance->ScreenRatio() / 2);
    area = {middle.x - half.x, middle.y - half.y, middle.x + half.x, middle.y + half.y};
    once = false;
}

void UIEffectClip::ComputeOffset() {
    offset = Place().LocalPosition().Xy();
    // Adds up local places below the nearest canvas, without regard to scale or rotation.
    for (const engine::SceneObject* at = Place().Owner().Parent(); at && !at->Get<engine::Canvas>(); at = at->Parent())
        offset = offset + at->Transform().LocalPosition().Xy();
    autoOffset = false;
}

CLASS_MEMBERS(UIEffectClip, engine::Component, m_rect, offset, NAMED(auto, &UIEffectClip::autoOffset), once, area,
              Compute, Init, ComputeOffset)
CLASS_MEMBERS(UIEffectClipAreaSetRepeatedly, UIEffectClip, allowInitRepeatedly, NAMED(initOnce, &UIEffectClip::once))
