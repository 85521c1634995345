/*
 * Shows a hint after a time without touches and hides it at a touch or after its duration. One
 * timer serves both waits, and active tells which is running.
 */
#include "ui/touch/UIHandle.h"

#include "engine/Engine.h"
#include "ui/UIManager.h"

void UIHandle::OnFrame(float dt) {
    if (!alive) return;
    timer += dt;
    if (active && timer > interval) {
        // Reset even when another panel is open, so the next try comes a whole interval later.
        timer = 0;
        if (UI::UIManager::instance->IsSinglePanel("UIMain")) return Restart(true);
    }
    const bool over = !active && duration > 0 && timer > duration;
    if (over || engine::Engine::Get().pointers->PressedNow()) Restart(false);
}

void UIHandle::Stop() {
    timer = 0;
    ShowHint(false);
}

void UIHandle::Restart(bool shown) {
    timer = 0;
    active = !shown;
    ShowHint(shown);
}

void UIHandle::ShowHint(bool shown) {
    for (const auto& part : handles)
        if (part) part->SetActive(shown);
}

CLASS_MEMBERS(UIHandle, engine::Component, handles, interval, duration, alive, timer, active, Begin, Stop)
