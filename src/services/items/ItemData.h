#pragma once

// Things that readers own or are given: the unit of the bag and of every list of rewards.

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "engine/render/Sprite.h"

ENUM_TYPE(ItemPropType, Diamond = 0, BookTicket = 1, GiftBox = 2, CommonTicket = 3)

// What tasks and letters say of an item.
class PropInformation : public core::Object {
    CLASS_TYPE(PropInformation)

public:
    PropInformation() = default;
    explicit PropInformation(const core::Json& json);
    int propID = 0;
    std::string name, sprite;
    int count = 0;
};

class ItemData;
using ItemRef = std::shared_ptr<ItemData>;

class ItemData : public core::Object {
    CLASS_TYPE(ItemData)

public:
    ItemData() = default;
    explicit ItemData(const PropInformation& prop) : iconString(prop.sprite), propId(prop.propID), number(prop.count) {}

    int id = 0;  // in the bag; 0 elsewhere
    std::string itemName, brief, iconString;
    int limitMinute = 0;  // more than 0: it runs out
    int propId = 0;       // its kind
    std::string propName;
    ItemPropType propType = ItemPropType::Diamond;
    std::string txtAttr1;
    std::vector<ItemRef> itemGroupList;  // what a gift box holds
    int number = 0;
    std::int64_t endTime = 0, remainSecond = 0;
    int iconIndex = 0;

    int realDownSeconds() const;  // that are left of it
    engine::SpriteRef icon() const { return GetPropSprite(iconString, iconIndex); }
    static engine::SpriteRef GetPropSprite(const std::string& icon, int index = 0);
};
