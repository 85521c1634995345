#include "services/items/ItemData.h"

#include "engine/io/Assets.h"

PropInformation::PropInformation(const core::Json& json)
    : propID(json.GetInt("propId")), sprite(json.GetText("icon")), count(json.GetInt("qty")) {}

int ItemData::realDownSeconds() const { return static_cast<int>(remainSecond); }

engine::SpriteRef ItemData::GetPropSprite(const std::string& icon, int) {
    engine::Assets& assets = engine::Assets::Get();
    const std::string picture = "icons/" + (icon == "bookTicket" ? "book-ticket" : icon);
    return assets.GetSprite(assets.HasSprite(picture) ? picture : "icons/gift");
}

CLASS_MEMBERS(PropInformation, core::Object, propID, name, sprite, count)
CLASS_MEMBERS(ItemData, core::Object, id, itemName, brief, iconString, limitMinute, propId, propName, propType,
              txtAttr1, itemGroupList, number, endTime, remainSecond, iconIndex, PROPERTY(realDownSeconds),
              PROPERTY(icon), GetPropSprite)
