/*
 * Brings diamonds, tickets and props into one form, a list of items. Currency is kept as plain
 * amounts and becomes items only when a list is asked for.
 */
#include "services/items/RewardInformation.h"

// Free and paid amounts are added up: 10 free and 5 paid diamonds give 15. Props are not read from
// the JSON and stay empty.
RewardInformation::RewardInformation(const core::Json& json)
    : title(json.GetText("noticeTitle")),
      diamond(json.GetInt("freeDiamond") + json.GetInt("paidDiamond")),
      bookcoupons(json.GetInt("freeTicket") + json.GetInt("paidTicket")) {}

std::vector<ItemRef> RewardInformation::CurrencyToList(int diamond, int bookcoupons) {
    std::vector<ItemRef> list;
    const auto add = [&](ItemPropType type, const char* name, const char* icon, int number) {
        // Amounts of 0 and below make no item, so callers can pass plain differences between two
        // balances.
        if (number <= 0) return;
        auto item = std::make_shared<ItemData>();
        item->propType = type;
        item->propId = static_cast<int>(type);
        item->propName = name;
        item->iconString = icon;
        item->number = number;
        list.push_back(std::move(item));
    };
    add(ItemPropType::Diamond, "Diamonds", "diamond", diamond);
    add(ItemPropType::BookTicket, "Tickets", "bookTicket", bookcoupons);
    return list;
}

std::vector<ItemRef> RewardInformation::PropWithCurrency() const {
    std::vector<ItemRef> all = props;
    // Currency follows the props, diamonds before tickets. Moving is fine here, since currency()
    // returns a new list, while props is copied and stays whole.
    for (ItemRef& each : currency()) all.push_back(std::move(each));
    return all;
}

CLASS_MEMBERS(RewardInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(int, int, std::vector<ItemRef>),
              CONSTRUCTOR(const core::Json&), title, description, diamond, bookcoupons, props, CurrencyToList,
              PROPERTY(currency), PROPERTY(PropWithCurrency))
