/*
 * Makes the links in a label answer to taps. The label tells which link lies under the pointer,
 * and its value chooses a legal text or a web address. For an address the visible words are looked
 * up, since the link's own value is just "3".
 */
#include "ui/touch/LinkText.h"

#include "engine/platform/Window.h"
#include "ui/UIManager.h"

namespace {

// What a reader sees of the link under a point.
std::string WordsOfLink(const engine::Label& label, engine::Vec2 world) {
    const engine::Vec2 origin = label.LinesOrigin(), at = label.Transform().ToLocal(world);
    // The label's y grows upwards and that of the lines downwards, hence the swapped subtraction.
    const std::uint32_t byte = label.Lines().ByteAt({at.x - origin.x, origin.y - at.y});
    const engine::RichText text = engine::ParseTags(label.Text());
    // Spans count bytes of the text without its tags. The end is accepted too: a span from 4 to 9
    // takes byte 9 but yields 5 bytes.
    for (const engine::TextSpan& span : text.spans)
        if (span.kind == engine::TextSpan::Link && byte >= span.begin && byte <= span.end)
            return text.plain.substr(span.begin, span.end - span.begin);
    return {};
}

}  // namespace

void LinkText::OnCreate() {
    if (!txt_rich) txt_rich = Get<engine::Label>();
    if (txt_rich) txt_rich->touch = true;
}

void LinkText::PointerClick(engine::Pointer& pointer) {
    const std::string* const link = txt_rich ? txt_rich->LinkAt(pointer.position) : nullptr;
    if (!link) return;
    UI::UIManager& ui = *UI::UIManager::instance;
    if (*link == "1") ui.OpenPanel_UserAgreementAndPrivacyPolicy("User Agreement", "useragreement");
    if (*link == "2") ui.OpenPanel_UserAgreementAndPrivacyPolicy("Privacy Policy", "privacypolicy");
    if (*link == "3") engine::Device::OpenUrl(WordsOfLink(*txt_rich, pointer.position));
}

CLASS_MEMBERS(LinkText, engine::Component, txt_rich)
