#pragma once

// What a story gives the reader to do: a clock to punch and a box to open.

#include <string>
#include <vector>

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "story/stage/props/StoryPopUp.h"

class PunchCardUI : public StoryPopUp {
    CLASS_TYPE(PunchCardUI)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_touchHelper, obj_breathe),
                 (engine::Ref<engine::Label>, txt_hour, txt_minute), (engine::Ref<engine::Button>, btn_punchCard))

public:
    float interval = 3;         // seconds without a touch, after which a hand points at the button
    double punchCardTimer = 0;  // what the clock shows, in seconds; it runs
    bool touchActive = false, breatheActive = true;

    void Init() override;
    void Show(int seconds, Callback completion);
    void Show(const std::string& time, Callback completion);  // "19:42:00"; a missing part is 0
    void ShowOrHideTouchHelper(bool active);
    void Refresh(float seconds);
    void Breathe();  // the colon blinks
    void OnClickPunchCard() { Finish(); }

protected:
    void OnFrame(float dt) override;

private:
    double touchTimer = 0;  // app time at which the hand comes
    float breatheTimer = 0;
};

class BoxUI : public StoryPopUp {
    CLASS_TYPE(BoxUI)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, box),  // closed, open
                 (engine::Ref<engine::SceneObject>, effect_get, tips),
                 (engine::Ref<engine::Button>, btn_open, ben_get, btn_close))

public:
    int currentBox = 0;

    void Init() override;
    void Show(Callback completion) { Open(std::move(completion)); }
    void SwitchBox(int index);
    void StartUpTimer();  // the open box begins to shine after three seconds
    void ShowOrHideCloseButton(bool active) { btn_close->Owner().SetActive(active); }

    void OnClickOpen();
    void OnClickGet() { ShowOrHideCloseButton(true); }
    void OnClickClose();

protected:
    void OnFrame(float dt) override;

private:
    float helperTimer = 0;
    bool helperState = false;
};
