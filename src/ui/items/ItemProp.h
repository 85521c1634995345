/*
 * Declares the item that shows a thing with its number, and a variant with an effect object. The
 * owner calls one of the Refresh overloads and listens to onClick.
 */
#pragma once

// A thing and how many of it: rewards, the bag, tasks.

#include "engine/ui/Controls.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "ui/effects/TimerText.h"
#include "ui/items/ItemBase.h"

class ItemData;
class PropInformation;

class ItemProp : public ItemBase {
    CLASS_TYPE(ItemProp)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_icon, img_board), (engine::Ref<engine::Label>, txt_name, txt_number),
                 (engine::Ref<TimerText>, txt_timer), (engine::Ref<engine::Button>, button))

public:
    core::Signal<int> onClick{"ItemProp.onClick"};  // with propID
    core::Signal<int> onPress{"ItemProp.onPress"};
    // Set by Fill with each Refresh, and sent by onClick.
    int propID = 0;

    void Refresh(const PropInformation& prop);
    void Refresh(const ItemData& item);
    // Changes the number alone, without a new icon or name.
    void RefreshNumber(int number);
    void RefreshTimer(bool timed, int seconds);

protected:
    // Connects the button, so a subclass that overrides it has to call it as well.
    void OnCreate() override;

private:
    // The part that both Refresh overloads share; it does not change whether the item is visible.
    void Fill(int id, engine::SpriteRef icon, const std::string& name, int number);
};

class ItemPropAchievement : public ItemProp {
    CLASS_TYPE(ItemPropAchievement)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, effect))

public:
    void UpdateStatus(int status);
};
