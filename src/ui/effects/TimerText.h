#pragma once

// A clock, or a countdown that hides itself at its end, spread over labels for days, hours, minutes and seconds.

#include "app/time/Countdown.h"
#include "core/Delegate.h"
#include "engine/ui/Label.h"

ENUM_TYPE(TimeType, Real = 0, Game = 1, Countdown = 2)
// Which units there are: S seconds, M minutes, H hours, D days, M month, Y year.
ENUM_TYPE(TimeDisplay, SMHDMY = 0, SMHDM = 1, SMHD2 = 2, SMHD = 3, SMH = 4, SM = 5, S = 6)

class TimerText : public engine::Component {
    CLASS_TYPE(TimerText)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_detail), (std::vector<engine::Ref<engine::Label>>, txt_colon),
                 (engine::Ref<engine::Label>, txt_countdown, txt_second, txt_minute, txt_hour, txt_day),
                 (std::vector<engine::Ref<engine::SceneObject>>, obj_respire))

public:
    static constexpr int Day = 86400, Hour = 3600, Minute = 60;

    core::Delegate<void()> callBack;  // when a countdown ends
    TimeType type = TimeType::Real;
    TimeDisplay display = TimeDisplay::SMHDMY;
    float interval = 0.5f;   // between two looks at the time
    bool countdown = false;  // below `number` seconds, txt_countdown alone shows them
    int number = -1;
    bool breathe = false;  // obj_respire blinks once a second
    bool work = false, respire = false, reverse = false;
    int total = 0, day = 0, hour = 0, minute = 0, second = 0;

    void CountDown(float seconds, core::Delegate<void()> callBack);
    void StartUp();
    void Stop();
    void SetText(float seconds);
    // Makes labels for hours, minutes and seconds, for a timer whose layout has none.
    void Create();

protected:
    void OnFrame(float dt) override;

private:
    // What scripts know of the end: the app time at which it is reached, if the app does not sleep until then.
    double Terminal() const;
    void SetTerminal(double time);
    void SetActive(bool active);
    void ShowNow();
    void ShowDate();
    void ShowUnits(int month, int year);
    void Breathe(float dt);
    Countdown left;
    float timer_update = 0, timer_breathe = 0;
};
