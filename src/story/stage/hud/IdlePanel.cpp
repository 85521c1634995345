/*
 * Counts the seconds in which the reader does nothing, and calls OnIdle once they exceed the
 * interval.
 */
#include "story/stage/hud/IdlePanel.h"

#include "story/player/GameLogic.h"

void IdlePanel::ResetTiming() {
    tips_timer = 0;
    tips_state = false;
}

void IdlePanel::StartTiming() {
    tips_timer = 0;
    tips_state = true;
}

void IdlePanel::OnFrame(float dt) {
    // A pause holds the time and does not clear it. Nothing here ends the count, so OnIdle comes
    // again in each frame until it stops the count itself.
    if (tips_state && !tips_pause && !GameLogic::Stands() && (tips_timer += dt) > tips_interval) OnIdle();
}

CLASS_MEMBERS(IdlePanel, UIBase, tips_interval, tips_timer, tips_state, tips_pause,
              NAMED(Pause, &IdlePanel::tips_pause), ResetTiming, StartTiming)
