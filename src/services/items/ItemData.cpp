/*
 * Turns the server's JSON into items and finds their pictures and remaining time. Bag entries and
 * gifts come through ParseJson, while the rewards of tasks and letters pass through
 * PropInformation first and become items in FromProps. Time and pictures also depend on ItemLogic,
 * which knows when the bag was read and holds the atlas.
 */
#include "services/items/ItemData.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "resource/ResourceManager.h"
#include "services/items/ItemLogic.h"
#include "services/items/ItemMetaList.h"

using core::Json;

PropInformation::PropInformation(const Json& json)
    : propID(json.GetInt("propId")), sprite(json.GetText("icon")), count(json.GetInt("qty")) {}

PropList PropInformation::ListOf(const Json& array) {
    PropList props;
    for (const Json& each : array.Items()) props.push_back(std::make_shared<PropInformation>(each));
    return props;
}

bool ItemData::ParseJson(const Json& json) {
    // Checked before any field is written, so a failed parse leaves the item as it was.
    if (!json.IsObject()) return false;
    id = json.GetInt("bagItemId");
    itemName = propName = json.GetText("propName");
    brief = json.GetText("brief");
    iconString = json.GetText("icon");
    limitMinute = json.GetInt("limitMinute");
    propId = json.GetInt("propId");
    txtAttr1 = json.GetText("txtAttr1");
    endTime = json.GetLong("endTime");
    remainSecond = json.GetInt("remainSecond");
    iconIndex = json.GetInt("iconIndex");
    propType = static_cast<ItemPropType>(json.GetInt("propType"));

    const auto groups = json["propGroupList"].Items();
    // The old contents go only when new ones came. The groups are then joined into one list:
    // groups of 2 and 3 items give 5.
    if (!groups.empty()) itemGroupList.clear();
    for (const Json& group : groups) std::ranges::move(ListOf(group["propList"]), std::back_inserter(itemGroupList));
    return true;
}

std::vector<ItemRef> ItemData::ListOf(const Json& array) {
    std::vector<ItemRef> items;
    for (const Json& each : array.Items()) {
        auto item = std::make_shared<ItemData>();
        if (!item->ParseJson(each)) continue;
        // ParseJson does not read the amount, so it is set here.
        item->number = each.GetInt("quantity");
        items.push_back(std::move(item));
    }
    return items;
}

std::vector<ItemRef> ItemData::FromProps(const PropList& props) {
    std::vector<ItemRef> items;
    // Null entries are skipped. The items keep id 0, which realDownSeconds takes as not from the
    // bag.
    for (const auto& prop : props)
        if (prop) items.push_back(std::make_shared<ItemData>(*prop));
    return items;
}

// Kind 5 ending at 1700 gives "5_1700", so the same kind with another end gets another key.
std::string ItemData::localKey() const { return fmt::format("{}_{}", propId, endTime); }

int ItemData::realDownSeconds() const {
    if (id == 0) return static_cast<int>(remainSecond);  // just given: the bag's clock began earlier
    constexpr float kMost = 2e9f;                        // within an int
    const auto now = static_cast<float>(engine::Engine::Get().time.real);
    // With the bag read at 100, now 130 and 3600 seconds left then, 3570 remain. The result turns
    // negative once the time is over. Clamping comes first because converting a float beyond the
    // range of int is undefined.
    return static_cast<int>(
        std::clamp(ItemLogic::getSceneTime - now + static_cast<float>(remainSecond), -kMost, kMost));
}

engine::SpriteRef ItemData::icon() const {
    // A picture is kept once found. A null is not, so the next call looks again.
    if (!m_SpriteIcon) m_SpriteIcon = GetPropSprite(iconString, iconIndex);
    return m_SpriteIcon;
}

engine::SpriteRef ItemData::GetPropSprite(const std::string& icon, int index) {
    // The index counts only here. A known icon never falls through to the atlas, which is searched
    // by name alone.
    if (const auto known = ItemMetaList::instance()->GetDataByIconString(icon))
        return Extensions::GetValueByIndex(known->iconList, index);
    const ItemLogic* const bag = ItemLogic::instance;
    return bag && bag->itemDataAtlas ? bag->itemDataAtlas->GetSprite(icon) : nullptr;
}

engine::SpriteRef ItemData::OrParcel(engine::SpriteRef icon) {
    return icon ? icon : engine::Assets::Get().GetSprite("icons/gift");
}

CLASS_MEMBERS(PropInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), propID, name, sprite, count)
CLASS_MEMBERS(ItemData, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const PropInformation&), id, itemName, brief,
              iconString, limitMinute, propId, propName, propType, m_SpriteIcon, txtAttr1, itemGroupList, number,
              endTime, remainSecond, iconIndex, ParseJson, PROPERTY(name), PROPERTY(localKey),
              PROPERTY(realDownSeconds), PROPERTY(icon), GetPropSprite)
