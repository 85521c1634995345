/*
 * Fetches a text by key and writes it into the labels; a delivery gets there through Create, which
 * drops it unless its key is still the wanted one.
 */
#include "resource/forscripts/RenewableText.h"

void RenewableText::SetText(const std::string& wanted, int order, Callback callBack) {
    current = wanted;
    Get(wanted, {}, order, std::move(callBack));
}

void RenewableText::SetText(const std::string& value) {
    const std::vector<engine::Label*> labels = Owner().GetAll<engine::Label>(true);
    // The label found is remembered, so later calls write to the same one.
    if (!text && !richText && !labels.empty()) text = labels.front();
    if (text) text->SetText(value);
    if (richText) richText->SetText(value);
}

void RenewableText::Create(const Delivery& handle) {
    if (current == handle.key) SetText(handle.buffer());
}

CLASS_MEMBERS(RenewableText, RenewableBase, text, richText, OVERLOAD(SetText, void(const std::string&, int, Callback)),
              OVERLOAD(SetText, void(const std::string&)))
