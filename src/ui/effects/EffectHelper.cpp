/*
 * Shows its object only while both the screen (active) and the reader's setting (ctrlActive) want
 * it. OnStart reads the setting, notices change it later, and both paths end in SetActive. Order
 * and tint are set at the start and again by Refresh.
 */
#include "ui/effects/EffectHelper.h"

#include "app/SetConfig.h"
#include "engine/Engine.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Material.h"

void EffectHelper::OnCreate() {
    // At the end of the frame, because rows with effects may be made while this event is sent.
    engine::Engine::Get().AtFrameEnd([self = engine::Ref<EffectHelper>(this)] {
        // The object may be gone by the end of the frame, hence the test of the reference.
        if (self) EventManager::AddStaticHandler({self.Get(), &EffectHelper::OnNotice}, {EEvent::Notice_Effect});
    });
}

void EffectHelper::OnStart() {
    ctrlActive = ignore || SetConfig::EffectsOn();
    SetOrder();
    SetLighteness(lighteness);
    SetActive(active && ctrlActive);
}

void EffectHelper::OnNotice(int, const EventArgs& args) {
    if (ignore || args.empty()) return;
    // A notice with 0 allows effects, any other number hides them.
    ctrlActive = args[0].Get<int>() == 0;
    SetActive(active && ctrlActive);
}

void EffectHelper::ShowOrHide(bool show) {
    active = show;
    SetActive(active && ctrlActive);
}

void EffectHelper::SetActive(bool on) {
    if (Owner().ActiveSelf() != on) Owner().SetActive(on);
}

void EffectHelper::Refresh() {
    SetOrder();
    SetLighteness(lighteness);
}

engine::Canvas* EffectHelper::GetCanvas(engine::RectTransform* from) const {
    return from ? from->Owner().GetInParents<engine::Canvas>() : nullptr;
}

void EffectHelper::SetOrder() {
    if (!autoOrder) return;
    engine::SceneObject* const parent = Owner().Parent();
    // The search begins at the parent, so that the canvas added below is not taken for the
    // surrounding one. With that at order 5, everything here gets 6.
    const engine::Canvas* const around = GetCanvas(parent ? &parent->Transform() : nullptr);
    const int order = around ? around->Order() + 1 : 0;
    Owner().GetOrAdd<engine::Canvas>();
    for (engine::Canvas* each : Owner().GetAll<engine::Canvas>(true)) {
        each->ownOrder = true;
        each->SetOrder(order);
    }
}

void EffectHelper::SetLighteness(int value) {
    if (!variety) return;
    lighteness = value;
    // Values below 1 are remembered but leave the materials as they are.
    if (value < 1) return;
    if (m_materials.empty())
        for (engine::Graphic* graphic : Owner().GetAll<engine::Graphic>(true))
            if (graphic->GetMaterial()) m_materials.push_back(graphic->GetMaterial());
    // All four channels get the same share, alpha too: 51 gives 0.2.
    const float part = static_cast<float>(value) / 255;
    color = {part, part, part, part};
    for (const auto& material : m_materials)
        if (material->Has("_TintColor")) material->Set("_TintColor", color);
}

CLASS_MEMBERS(EffectHelper, engine::Component, NAMED(auto, &EffectHelper::autoOrder), ignore, variety, color,
              lighteness, active, ctrlActive, SetOrder, SetLighteness, SetActive, ShowOrHide, Refresh, GetCanvas)
