#pragma once

// A category of a book, as a chip in its colour.
//
//     <RowGroup name="item_labels" gap="12"><Use template="book-label"/><Use template="book-label"/></RowGroup>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "ui/items/ItemBase.h"

class BookCategoryInformation;

class ItemLabel : public ItemBase {
    CLASS_TYPE(ItemLabel)
    CLASS_FIELDS((engine::Ref<engine::Image>, background), (engine::Ref<engine::Label>, txt_name),
                 (engine::Ref<engine::SceneObject>, night))  // what the outline of a second label stands on

public:
    using Categories = std::vector<std::shared_ptr<BookCategoryInformation>>;

    // With an odd index it is a second label, which is only outlined.
    void SetLabel(const BookCategoryInformation& label, int index);
    // One for each chip, and the other chips hidden. `alike`: all are first labels.
    static void SetLabels(const std::vector<engine::Ref<ItemLabel>>& chips, const Categories& labels,
                          bool alike = false);
    std::string Label(const std::string& name) const;  // cut to eight characters
    void SetGraphicEnable(engine::Graphic& graphic, bool on) { graphic.SetEnabled(on); }
};
