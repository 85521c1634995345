/*
 * Shows a number or a plain text; only a number changes the colour.
 */
#include "ui/items/ItemText.h"

void ItemText::SetText(int number) {
    if (!text) return;
    const auto index = static_cast<std::size_t>(number);
    // With three colours, 2 takes the third, while 3 and -1 both take the first.
    if (!colors.empty()) text->SetColor(colors[number >= 0 && index < colors.size() ? index : 0]);
    text->SetText(std::to_string(number));
}

void ItemText::SetText(const std::string& value) {
    if (text) text->SetText(value);
}

CLASS_MEMBERS(ItemText, engine::Component, colors, OVERLOAD(SetText, void(int)),
              OVERLOAD(SetText, void(const std::string&)))
