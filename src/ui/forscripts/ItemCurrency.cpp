/*
 * Writes an amount into a label and, for an item, its icon into an image.
 */
#include "ui/forscripts/ItemCurrency.h"

#include "services/items/ItemData.h"

void ItemCurrency::SetNumber(int count) { txt_count->SetText(std::to_string(count)); }

void ItemCurrency::Refresh(const ItemData& item, int count) {
    // The image may be missing; the count label has to be set.
    if (img_obj) img_obj->SetSprite(item.icon());
    SetNumber(count);
}

void ItemCurrency::UpdateStatus(int status) {
    if (m_effect && status >= 0 && status <= 2) m_effect->SetActive(false);
}

CLASS_MEMBERS(ItemCurrency, ItemBase, img_icon, SetCurrency, SetNumber, Refresh, UpdateStatus)
