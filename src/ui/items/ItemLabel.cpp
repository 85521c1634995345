/*
 * Shows book categories as small chips. SetLabels pairs chips with categories by position and
 * hides the chips left over. SetLabel picks the look: a category's own sprite comes first,
 * otherwise even and odd positions get different backgrounds.
 */
#include "ui/items/ItemLabel.h"

#include "core/Utf.h"
#include "services/books/BookLogic.h"

std::string ItemLabel::Label(const std::string& name) const {
    constexpr int kMostCharacters = 8;
    std::size_t end = 0;
    // Counting characters and not bytes keeps a multi-byte one whole. Adventure has nine, so it
    // becomes Adventur.. while eight stay uncut.
    for (int i = 0; i < kMostCharacters && end < name.size(); ++i) core::NextCharacter(name, end);
    return end < name.size() ? name.substr(0, end) + ".." : name;
}

void ItemLabel::SetLabel(const BookCategoryInformation& label, int index) {
    const BookLogic& library = *BookLogic::Instance;
    const bool second = !label.sprite && index % 2 != 0, first = !label.sprite && !second;
    const bool shaded = first && label.variety.a > 0;
    const engine::Color white;
    txt_name->SetLiteral(Label(label.name));
    txt_name->SetColor(second ? BookCategory::Gray : white);
    background->SetSprite(first ? library.CategoryBackground() : second ? library.CategorySecondary() : label.sprite);
    // A shaded chip is tinted white because its gradient already carries label.color.
    background->SetColor(second ? BookCategory::Gray : first && !shaded ? label.color : white);
    background->SetGradient(shaded ? std::optional(engine::Gradient{label.color, label.variety, true}) : std::nullopt);
    night->SetActive(second);
    SetActive(true);
}

void ItemLabel::SetLabels(const std::vector<engine::Ref<ItemLabel>>& chips, const Categories& labels, bool alike) {
    for (std::size_t i = 0; i < chips.size(); ++i) {
        if (!chips[i]) continue;
        if (i < labels.size() && labels[i])
            chips[i]->SetLabel(*labels[i], alike ? 0 : static_cast<int>(i));
        else
            chips[i]->SetActive(false);
    }
}

CLASS_MEMBERS(ItemLabel, ItemBase, SetLabel, Label, SetGraphicEnable)
