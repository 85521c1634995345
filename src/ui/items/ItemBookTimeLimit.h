#pragma once
// A book with chapters that are free for a while: which ones, and for how long still.

#include "ui/effects/TimerText.h"
#include "ui/items/ItemBook.h"

class ItemBookTimeLimit : public ItemBook {
    CLASS_TYPE(ItemBookTimeLimit)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_free), (engine::Ref<TimerText>, txt_countdown))

public:
    core::Delegate<void()> callback;  // the time is over

    // Its taps are not counted, whatever the trigger.
    void Refresh(const std::shared_ptr<BookInformation>& book, const std::string& trigger = {}) override;
};
