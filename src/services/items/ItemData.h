#pragma once

// Things that readers own or are given: the unit of the bag and of every list of rewards.

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "engine/render/Sprite.h"

ENUM_TYPE(ItemPropType, Diamond = 0, Null = 0, BookTicket = 1, GiftBox = 2, CommonTicket = 3)

// What tasks and letters say of an item.
class PropInformation : public core::Object {
    CLASS_TYPE(PropInformation)

public:
    PropInformation() = default;
    explicit PropInformation(const core::Json& json);
    int propID = 0;
    std::string name, sprite;
    int count = 0;

    static std::vector<std::shared_ptr<PropInformation>> ListOf(const core::Json& array);
};
using PropList = std::vector<std::shared_ptr<PropInformation>>;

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

    mutable engine::SpriteRef m_SpriteIcon;

    bool ParseJson(const core::Json& json);  // false when it is no item
    // Those of a list of what was given, each with its "quantity".
    static std::vector<ItemRef> ListOf(const core::Json& array);
    static std::vector<ItemRef> FromProps(const PropList& props);

    std::string name() const { return propName; }
    std::string localKey() const;  // items that have the same share a cell of the bag
    int realDownSeconds() const;   // that are left of it

    // Null when the app has no such picture.
    engine::SpriteRef icon() const;
    static engine::SpriteRef GetPropSprite(const std::string& icon, int index = 0);
    // What a screen shows for it: a parcel in place of an icon that is missing.
    static engine::SpriteRef OrParcel(engine::SpriteRef icon);
};
