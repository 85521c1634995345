#pragma once

// What a reader was given, in the form in which every part of the app hands it to the screens that show rewards.

#include "services/items/ItemData.h"

class RewardInformation : public core::Object {
    CLASS_TYPE(RewardInformation)

public:
    RewardInformation() = default;
    RewardInformation(int diamond, int bookcoupons, std::vector<ItemRef> props)
        : diamond(diamond), bookcoupons(bookcoupons), props(std::move(props)) {}
    explicit RewardInformation(const core::Json& json);

    std::string title, description;  // without a title the screen has one
    int diamond = 0, bookcoupons = 0;
    std::vector<ItemRef> props;

    // Amounts above 0 as items.
    static std::vector<ItemRef> CurrencyToList(int diamond, int bookcoupons);
    std::vector<ItemRef> currency() const { return CurrencyToList(diamond, bookcoupons); }
    std::vector<ItemRef> PropWithCurrency() const;  // all of it in one list
};
using RewardRef = std::shared_ptr<RewardInformation>;
