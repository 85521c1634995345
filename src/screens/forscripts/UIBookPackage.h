/*
 * A panel that shows each book of a package in an item of its own.
 */
#pragma once

#include "services/books/records/Bookcase.h"
#include "ui/UIBase.h"
#include "ui/items/ItemBook.h"
#include "ui/lists/PrefabAndParent.h"

// The books of a pick as a plain list.
class UIBookPackage : public UIBase {
    CLASS_TYPE(UIBookPackage)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_cover), (engine::Ref<engine::Label>, txt_description),
                 (UI::PrefabAndParent, prefab))

public:
    // Item i shows book i of the last Refresh; those past the last book are hidden.
    std::vector<engine::Ref<ItemBook>> items;

    void Refresh(const BookPackage& package);
};
