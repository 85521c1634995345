/*
 * On phones, a new press on the UI while the owner is the selected object makes its input field
 * stop editing.
 */
#include "ui/forscripts/InputExtendForceActivate.h"

#include "engine/Engine.h"
#include "engine/platform/Window.h"

void InputExtendForceActivate::OnStart() { input = richInput = Get<engine::InputField>(); }

void InputExtendForceActivate::OnFrame(float) {
    const engine::Pointers& touches = *engine::Engine::Get().pointers;
    if (!engine::Device::IsPhone() || !touches.PressedNow() || !touches.OverUi()) return;
    if (touches.SelectedObject() != &Owner()) return;
    // OnStart points both at the same field, but scripts can set either, so each is tested.
    for (const auto& field : {input, richInput})
        if (field) field->StopEditing();
}

CLASS_MEMBERS(InputExtendForceActivate, engine::Component, input, richInput)
