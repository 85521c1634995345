#pragma once

// The currency bar: diamonds, book tickets, and the time until the next free ticket. It keeps itself up to date.
//
//     <Use template="money" top="100"/>

#include "app/EventManager.h"
#include "engine/anim/Animator.h"
#include "ui/effects/NumberText.h"
#include "ui/effects/TimerText.h"

class UITitle : public engine::Component {
    CLASS_TYPE(UITitle)
    CLASS_FIELDS((engine::Ref<NumberText>, txt_coupons, txt_diamond), (engine::Ref<TimerText>, txt_countdown))

public:
    engine::Ref<engine::SceneObject> target;
    engine::Ref<engine::Animator> animator;  // with the clips "Diamond" and "Bookcoupons"
    // Seconds between two rocks of the diamond and of the ticket, and since the last ones.
    std::vector<float> interval{6, 9}, timer{0, 0};

    void Refresh();
    void Rock(int index);
    void SetActive(bool active);

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;

private:
    void OnCoins(int, const EventArgs&) { Refresh(); }
};
