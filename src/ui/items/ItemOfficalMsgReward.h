/*
 * Declares a reward and the gift cell that it repeats: the reward sets its title, then hands one
 * item to each cell, which shows the icon and the number.
 */
#pragma once

// One reward of an official message: a title above a strip of gifts.

#include "engine/layout/Layout.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

class ItemData;
class RewardInformation;

class ItemOfficalMsgGiftItem : public engine::Component {
    CLASS_TYPE(ItemOfficalMsgGiftItem)
    CLASS_FIELDS((engine::Ref<engine::Label>, text_Count), (engine::Ref<engine::Image>, img_Reward))

public:
    // Needs both text_Count and img_Reward set by the layout.
    void Refresh(const ItemData& item);
};

class ItemOfficalMsgReward : public engine::Component {
    CLASS_TYPE(ItemOfficalMsgReward)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_MsgTitle), (engine::Ref<engine::SceneObject>, giftContent),
                 (engine::Template, gift))

public:
    // Without giftContent nothing changes, not even the title.
    void Refresh(const RewardInformation& reward);
};
