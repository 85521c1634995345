/*
 * Shows a thing's icon, name and number, and reports a tap with its id. Both Refresh overloads
 * pass through Fill and then make the item visible; the one for ItemData also sets the timer.
 */
#include "ui/items/ItemProp.h"

#include "services/items/ItemMetaList.h"

void ItemProp::OnCreate() {
    // propID is read at the time of the tap, so an item that has been filled again sends its new
    // id.
    if (button) button->onClick.Add(this, [this] { onClick(propID); });
}

void ItemProp::Fill(int id, engine::SpriteRef icon, const std::string& name, int number) {
    propID = id;
    if (img_icon) img_icon->SetSprite(ItemData::OrParcel(std::move(icon)));
    if (txt_name) txt_name->SetLiteral(name);
    RefreshNumber(number);
}

void ItemProp::Refresh(const PropInformation& prop) {
    Fill(prop.propID, ItemData::GetPropSprite(prop.sprite), ItemMetaList::NameFor(prop.name, prop.sprite), prop.count);
    SetActive(true);
}

void ItemProp::Refresh(const ItemData& item) {
    Fill(item.id, item.icon(), ItemMetaList::NameFor(item.propName, item.iconString), item.number);
    // Timed only when the item has a limit in minutes; the seconds are what is left of it.
    RefreshTimer(item.limitMinute > 0, item.realDownSeconds());
    SetActive(true);
}

void ItemProp::RefreshNumber(int number) {
    if (txt_number) txt_number->SetText(std::to_string(number));
}

void ItemProp::RefreshTimer(bool timed, int seconds) {
    if (!txt_timer) return;
    // Stopped in either case, or an item used again for a thing without a limit would go on with
    // the old countdown.
    txt_timer->Stop();
    // With 90 seconds left it counts down from 90; at 0 or less no countdown begins.
    if (timed && seconds > 0) txt_timer->CountDown(static_cast<float>(seconds), {});
}

void ItemPropAchievement::UpdateStatus(int status) {
    if (effect && status >= 0 && status <= 2) effect->SetActive(false);
}

CLASS_MEMBERS(ItemBase, engine::Component, SetActive)
CLASS_MEMBERS(ItemProp, ItemBase, onClick, onPress, propID, OVERLOAD(Refresh, void(const PropInformation&)),
              OVERLOAD(Refresh, void(const ItemData&)), RefreshNumber, RefreshTimer)
CLASS_MEMBERS(ItemPropAchievement, ItemProp, UpdateStatus)
