/*
 * Looks at the time whenever more than interval seconds have passed, and takes it from the local
 * date, the app's time or the rest of a countdown, as type says. SetText and ShowDate split it
 * into day, hour, minute and second, and ShowUnits writes those that display asks for. CountDown
 * shows its first value at once and then starts; StartUp and Stop switch the object together with
 * work.
 */
#include "ui/effects/TimerText.h"

#include <fmt/core.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/Engine.h"

namespace {

// Thirty years: what the server names may be longer than an int can count.
constexpr float kLongest = 1e9f;

}  // namespace

void TimerText::CountDown(float seconds, core::Delegate<void()> end) {
    callBack = std::move(end);
    type = TimeType::Countdown;
    left = seconds;
    SetText(seconds);
    StartUp();
}

// With the app's time at 100 and 30 seconds left this is 130; setting it to 150 leaves 50.
double TimerText::Terminal() const { return engine::Engine::Get().time.app + static_cast<double>(left); }
void TimerText::SetTerminal(double time) { left = static_cast<float>(time - engine::Engine::Get().time.app); }

void TimerText::StartUp() {
    work = true;
    SetActive(true);
}

void TimerText::Stop() {
    work = false;
    SetActive(false);
}

void TimerText::SetActive(bool active) {
    if (Owner().ActiveSelf() != active) Owner().SetActive(active);
}

void TimerText::OnFrame(float dt) {
    if (!work) return;
    timer_update += dt;
    if (timer_update > interval) {
        // The surplus can be dropped, because ShowNow reads the time anew and does not add up
        // intervals.
        timer_update = 0;
        ShowNow();
    }
    // Asked again, since ShowNow may just have ended the countdown.
    if (work && breathe) Breathe(dt);
}

void TimerText::ShowNow() {
    switch (type) {
        case TimeType::Real:
            return ShowDate();
        case TimeType::Game:
            return SetText(static_cast<float>(engine::Engine::Get().time.app));
        case TimeType::Countdown:
            break;
    }
    SetText(left);
    if (left > 0) return;
    // Stopping comes first, so that a callback which starts the next countdown is not switched off
    // afterwards.
    Stop();
    callBack();
}

void TimerText::Breathe(float dt) {
    timer_breathe += dt;
    // The objects change state after each second or so, which makes a full turn of on and off
    // about two.
    if (timer_breathe <= 1) return;
    timer_breathe = 0;
    respire = !respire;
    for (const auto& object : obj_respire)
        if (object && object->ActiveSelf() != respire) object->SetActive(respire);
}

void TimerText::SetText(float seconds) {
    // Clamped before the cast, as a float beyond the range of int has no defined result. Negative
    // time shows as 0.
    total = static_cast<int>(std::clamp(seconds, 0.0f, kLongest));
    if (display == TimeDisplay::S) {
        day = hour = minute = 0;
        second = total;
    } else {
        // 93784 seconds split into 1 day, 2 hours, 3 minutes and 4 seconds.
        day = total / Day;
        hour = total % Day / Hour;
        minute = total % Hour / Minute;
        second = total % Minute;
    }
    ShowUnits(0, 0);
}

void TimerText::ShowDate() {
    using namespace std::chrono;
    const core::Clock& clock = engine::Engine::Get().clock;
    // The offset is added before rounding down to days, so that midnight is the local one.
    const auto now = floor<std::chrono::seconds>(clock.Now() + clock.LocalOffset());
    const auto midnight = floor<days>(now);
    const year_month_day date = midnight;
    const hh_mm_ss time(now - midnight);
    second = static_cast<int>(time.seconds().count());
    minute = static_cast<int>(time.minutes().count());
    hour = static_cast<int>(time.hours().count());
    day = static_cast<int>(static_cast<unsigned>(date.day()));
    ShowUnits(static_cast<int>(static_cast<unsigned>(date.month())), static_cast<int>(date.year()));
}

void TimerText::ShowUnits(int month, int year) {
    const auto set = [](const engine::Ref<engine::Label>& label, const std::string& text) {
        // A layout may leave out labels; those are passed over.
        if (label) label->SetText(text);
    };
    const auto two = [](int value) { return fmt::format("{:02}", value); };
    total = second + minute * Minute + hour * Hour + day * Day;
    // With countdown on and number at 10, the last 9 seconds go to txt_countdown alone and
    // obj_detail is hidden. The default of -1 never gets there, as total is not negative.
    reverse = countdown && total < number;
    if (obj_detail && obj_detail->ActiveSelf() == reverse) obj_detail->SetActive(!reverse);
    if (reverse) return set(txt_countdown, std::to_string(total));

    // From one day on, this display shows only "3 days" and blanks the other units and the colons;
    // below that they come back.
    const bool daysOnly = display == TimeDisplay::SMHD2 && day >= 1;
    if (display == TimeDisplay::SMHDMY) set(txt_day, fmt::format("{}.{} {}", year, month, day));
    if (display == TimeDisplay::SMHDM) set(txt_day, fmt::format("{} {}", month, day));
    if (display == TimeDisplay::SMHD2) {
        set(txt_day, daysOnly ? fmt::format("{} days", day) : "");
        for (const auto& colon : txt_colon) set(colon, daysOnly ? "" : ":");
    }
    if (display == TimeDisplay::SMHD) set(txt_day, two(day));
    // The enum's values fall as units are added, so this takes in SMH and every display with days
    // or months.
    if (display <= TimeDisplay::SMH) set(txt_hour, daysOnly ? "" : two(hour));
    // For SM, 7384 seconds give "2:03" in the minute label and "04" in the second label.
    const int hours = display == TimeDisplay::SM ? total / Hour : 0;  // without a text of their own
    const std::string minutes = hours > 0 ? fmt::format("{}:{:02}", hours, minute) : two(minute);
    if (display <= TimeDisplay::SM) set(txt_minute, daysOnly ? "" : minutes);
    set(txt_second, daysOnly ? "" : display == TimeDisplay::S ? std::to_string(total) : two(second));
    set(txt_countdown, "");
}

void TimerText::Create() {
    engine::SceneObject& content = engine::SceneObject::Create("Content", &Owner());
    const auto add = [&content](const char* name, const char* text, float x) -> engine::Label& {
        auto& label = engine::SceneObject::Create(name, &content).Add<engine::Label>();
        label.Transform().SetSizeDelta({60, 60});
        label.Transform().SetAnchoredPosition({x, 0});
        label.SetFontSize(48);
        label.SetWrap(false);
        label.SetAlign(engine::TextAlign::Center);
        label.SetPlace(engine::TextPlace::Middle);
        label.SetColor({1, 1, 1, 1});
        label.SetText(text);
        return label;
    };
    txt_hour = add("H", "00", -72);
    // The colons need not be in txt_colon, which is written for SMHD2 only.
    add(":", ":", -36);
    txt_minute = add("M", "00", 0);
    add(":", ":", 36);
    txt_second = add("S", "00", 72);
    display = TimeDisplay::SMH;
}

CLASS_MEMBERS(TimerText, engine::Component, callBack, type, display, interval, number, countdown, breathe, work,
              respire, reverse, ACCESSOR(terminal, Terminal, SetTerminal), total, day, hour, minute, second, CountDown,
              StartUp, Stop, SetText, Create, Day, Hour, Minute)
