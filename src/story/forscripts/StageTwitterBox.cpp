/*
 * Shows a message on the reader's or the other side, fits the row's height to the text, and swaps
 * the font on request.
 */
#include "story/forscripts/StageTwitterBox.h"

#include "core/Utf.h"
#include "resource/ResourceManager.h"

void StageTwitterBox::ShowMessage(bool isSelf, const std::string& message) {
    self->SetActive(isSelf);
    target->SetActive(!isSelf);
    if (Write(isSelf ? *self : *target, message)) SetHeight(m_Message->PreferredHeight() + 60);
}

void StageTwitterBox::ReplaceFont(const std::string& fontName) {
    if (!m_Message) return;
    // Noted before the first change, since afterwards the original family could no longer be asked
    // for.
    if (defaultFont.empty()) defaultFont = m_Message->Family();
    if (fontName.empty()) return m_Message->SetFamily(defaultFont);
    if (fontName == m_Message->Family()) return;
    if (const auto font = Resource::ResourceManager::LoadFont(core::ToLower(fontName), fontName))
        m_Message->SetFamily(font->values.GetText("family"));
}

CLASS_MEMBERS(StageTwitterBox, PhoneRow, ShowMessage, ReplaceFont)
