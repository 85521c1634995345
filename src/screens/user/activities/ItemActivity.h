/*
 * Declares the row for one activity and the looks it can wear. ActivityConfig finds the looks by
 * activity type, and the screen hands them to the row's Refresh together with the activity. The
 * row draws both but does not act on a tap; it reports the activity through callBack.
 */
#pragma once

// A row of the screen of activities, and the looks of each kind, which stand in that screen's layout.

#include "engine/ui/Controls.h"
#include "engine/ui/LayoutGroup.h"
#include "services/activities/ActivityInformation.h"
#include "ui/effects/TimerText.h"
#include "ui/items/ItemBase.h"
#include "ui/items/UIRedDot.h"

// Left moves the row's content to the start; otherwise it is centred.
ENUM_TYPE(ActivityStyle, Normal = 0, Left = 1)

class ActivityConfigInformation : public engine::Component {
    CLASS_TYPE(ActivityConfigInformation)

public:
    ActivityType type = ActivityType::None;
    ActivityStyle style = ActivityStyle::Normal;
    // Without a background the row uses a stock picture; without a button sprite it keeps the one
    // it has.
    engine::SpriteRef background, button;
    // ItemActivity::Refresh relies on this default when a type has no looks.
    bool buttonEnable = false;
    std::string title = "SALE";
    int titleFontSize = 72;
    std::string description = "DIAMOND + TICKET", enter = "GO";
    engine::Color buttonFontColor{1, 1, 1, 1}, buttonBackgroundColor{1, 1, 1, 1};
};

class ActivityConfig : public engine::Component {
    CLASS_TYPE(ActivityConfig)
    CLASS_FIELDS((std::vector<engine::Ref<ActivityConfigInformation>>, data))

public:
    ActivityConfigInformation* Get(ActivityType activity) const;  // null when there is none
};

class ItemActivity : public ItemBase {
    CLASS_TYPE(ItemActivity)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, go_button),
                 (engine::Ref<engine::Image>, img_background, img_button),
                 (engine::Ref<engine::Label>, txt_title, txt_description, txt_button),
                 (engine::Ref<TimerText>, txt_countdown), (engine::Ref<engine::Button>, btn_enter, btn_background),
                 (engine::Ref<UIRedDot>, reddot), (engine::Ref<engine::LayoutGroup>, layout))

public:
    core::Delegate<void(ActivityRef)> callBack;
    ActivityRef activity;

    // The entry may be null, and default looks are then used; a null activity leaves the drawn row
    // as it was.
    void Refresh(const ActivityRef& activity, ActivityConfigInformation* entry);
    // Called by Refresh, and again by the row itself when a countdown ends.
    void RefreshAdvertisement(ActivityConfigInformation& entry);
    void OnClick();

protected:
    void OnCreate() override;

private:
    void ShowButton(const std::string& text, engine::Color ground);
    void SetInteractable(bool on);
};
