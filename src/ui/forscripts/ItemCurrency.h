#pragma once

// An amount of a currency or of an item, with its icon.

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "ui/items/ItemBase.h"

class ItemData;

class ItemCurrency : public ItemBase {
    CLASS_TYPE(ItemCurrency)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_obj), (engine::Ref<engine::Label>, txt_count),
                 (engine::Ref<engine::SceneObject>, m_effect))

public:
    engine::SpriteRef img_icon;

    void SetCurrency(int currency, int count) { SetNumber(count); }
    void SetNumber(int count);
    void Refresh(const ItemData& item, int count);
    void UpdateStatus(int status);  // 0, 1 and 2 end its highlight
};
