/*
 * Works out a rectangle in world space, shifted by an offset, and hands it to the effect materials
 * of the graphics it finds from its owner.
 */
#include "ui/UIEffectClip.h"

#include "engine/ui/Material.h"

void UIEffectClip::Compute() {
    const engine::Rect around = (m_rect ? *m_rect : Transform()).WorldRect();
    area = {around.x + offset.x, around.y + offset.y, around.Right() + offset.x, around.Top() + offset.y};
    for (engine::Graphic* graphic : Owner().GetAll<engine::Graphic>(true)) {
        const std::shared_ptr<engine::Material> material = graphic->GetMaterial();
        // Materials of other programs are left alone.
        if (material && material->program == "effect") material->Set("_Area", area);
    }
}

CLASS_MEMBERS(UIEffectClip, engine::Component, m_rect, offset, area, Compute)
CLASS_MEMBERS(UIEffectClipAreaSetRepeatedly, UIEffectClip, allowInitRepeatedly)
