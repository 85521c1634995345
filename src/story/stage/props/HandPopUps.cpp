/*
 * Runs two props that the reader works by hand: a clock that counts on from a given time, and a
 * box that is opened and then closed. Show and the clicks set a few timers and flags, and OnFrame
 * acts on them. The clock's frame moves the time, blinks the colon and brings or hides the
 * pointing hand. The box's frame does nothing until the box is open, then waits to light its
 * effect.
 */
#include "story/stage/props/HandPopUps.h"

#include <fmt/format.h>

#include <climits>

#include "app/helpers/Extensions.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "story/player/GameLogic.h"

// --- The clock

void PunchCardUI::Init() {
    StoryPopUp::Init();
    ShowOrHideTouchHelper(false);
}

void PunchCardUI::Show(int seconds, Callback completion) {
    punchCardTimer = seconds;
    Refresh(static_cast<float>(seconds));
    Open(std::move(completion));
}

void PunchCardUI::Show(const std::string& time, Callback completion) {
    const std::vector<std::string> parts = Extensions::ToStringList(time, ':');
    // Each step multiplies by 60 and adds the next part: "19:42:00" goes 19, 1182, 70920. The sum
    // has 64 bits, so large parts cannot overflow before the clamp.
    std::int64_t seconds = 0;
    for (int i = 0; i < 3; ++i)
        seconds = seconds * 60 + core::TryParseInteger<int>(Extensions::GetValueByIndex(parts, i)).value_or(0);
    Show(static_cast<int>(std::clamp<std::int64_t>(seconds, 0, INT_MAX)), std::move(completion));
}

void PunchCardUI::ShowOrHideTouchHelper(bool active) {
    touchActive = active;
    touchTimer = engine::Engine::Get().time.app + double{interval};
    obj_touchHelper->SetActive(active);
}

void PunchCardUI::Refresh(float seconds) {
    // The cap keeps the cast within an int. Hours do not wrap: 90000 seconds show 25:00.
    const int whole = seconds > 0 ? static_cast<int>(std::min(seconds, 1e9f)) : 0;
    txt_hour->SetText(fmt::format("{:02}", whole / 3600));
    txt_minute->SetText(fmt::format("{:02}", whole / 60 % 60));
}

void PunchCardUI::Breathe() {
    breatheTimer = 0;
    breatheActive = !breatheActive;
    obj_breathe->SetActive(breatheActive);
}

void PunchCardUI::OnFrame(float dt) {
    if (GameLogic::Stands()) return;
    const engine::Engine& app = engine::Engine::Get();
    // Summed as a double, since a float near 70920 moves in steps of about 0.008 and would distort
    // each frame's share.
    Refresh(static_cast<float>(punchCardTimer += double{dt}));
    if ((breatheTimer += dt) > 1) Breathe();
    if (!touchActive && app.time.app > touchTimer) ShowOrHideTouchHelper(true);
    // Comes last, so a press hides a hand that appeared in this same frame and restarts the wait.
    if (app.pointers->PressedNow()) ShowOrHideTouchHelper(false);
}

// --- The box

void BoxUI::Init() {
    StoryPopUp::Init();
    StartUpTimer();
    SwitchBox(0);
    ShowOrHideCloseButton(false);
    tips->SetActive(true);
}

void BoxUI::StartUpTimer() {
    effect_get->SetActive(false);
    helperState = true;
    helperTimer = 0;
}

void BoxUI::SwitchBox(int index) {
    currentBox = index;
    for (std::size_t i = 0; i < box.size(); ++i)
        if (box[i]) box[i]->SetActive(static_cast<int>(i) == index);
    if (index == 1) ShowOrHideCloseButton(true);
}

void BoxUI::OnClickOpen() {
    SwitchBox(1);
    tips->SetActive(false);
}

void BoxUI::OnClickClose() {
    if (currentBox == 1) Finish();
}

void BoxUI::OnFrame(float dt) {
    // The order matters: time is added only while the open box shows and the effect is still due.
    if (currentBox != 1 || !helperState || (helperTimer += dt) <= 3) return;
    helperState = false;
    effect_get->SetActive(true);
}

CLASS_MEMBERS(PunchCardUI, StoryPopUp, interval, punchCardTimer, touchActive, breatheActive, touchTimer, breatheTimer,
              OVERLOAD(Show, void(int, Callback)), OVERLOAD(Show, void(const std::string&, Callback)),
              ShowOrHideTouchHelper, Refresh, Breathe, OnClickPunchCard)
CLASS_MEMBERS(BoxUI, StoryPopUp, currentBox, helperTimer, helperState, Show, SwitchBox, StartUpTimer,
              ShowOrHideCloseButton, OnClickOpen, OnClickGet, OnClickClose)
