/*
 * Fills and opens a letter and a newspaper. The letter's three parts are switched together by
 * ShowParts. Its Show joins the lines and goes straight on to OpenLetterContent, which plays them;
 * after Seal, OpenLetter leads there again by way of the envelope alone. The newspaper chooses
 * between two layouts by the number of parts it is given.
 */
#include "story/stage/props/PaperPopUps.h"

#include <algorithm>

#include "app/helpers/Extensions.h"

// --- The letter

void LetterUI::Init() {
    StoryPopUp::Init();
    ShowParts(false, false, false);
}

void LetterUI::ShowParts(bool closed, bool envelope, bool sheet) {
    obj_letterClose->SetActive(closed);
    obj_letterOpening->SetActive(envelope);
    obj_LetterOpenEnd->SetActive(sheet);
}

void LetterUI::Show(const std::vector<std::string>& lines, float interval, Callback completion) {
    textValue.clear();
    for (const std::string& line : lines) {
        // Compares addresses, not texts, so a repeated line is not mistaken for the first or last.
        // A single line is both: no break, but set to the right.
        if (&line != &lines.front()) textValue += "\n\t";
        textValue += &line == &lines.back() ? "<align=\"right\">" + line + "</align>" : line;
    }
    wordInterval = interval > 0 ? interval : 0.1f;
    ShowParts(false, false, false);
    Open(std::move(completion));
    OpenLetterContent();
}

void LetterUI::OpenLetter() {
    ShowParts(false, true, false);
    After(0.2, [this] { OpenLetterContent(); });
}

void LetterUI::OpenLetterContent() {
    ShowParts(false, true, true);
    typewriterWidget->typeWriterCharInterval = wordInterval;  // after it was switched on, which reads the reader's
    typewriterWidget->PlayText(textValue);
}

// --- The newspaper

void NewsPaperUI::Init() {
    StoryPopUp::Init();
    panel->SetActive(false);
    textOnlyMid->Owner().SetActive(false);
}

void NewsPaperUI::Show(const std::vector<std::string>& parts, Callback completion) {
    const auto part = [&](int index) {
        std::string text = Extensions::GetValueByIndex(parts, index);
        std::ranges::replace(text, '*', ' ');
        return text;
    };
    // Two parts put the second into textOnlyMid and keep the panel off; three or more use
    // txt_title and the panel.
    const bool whole = parts.size() >= 3;
    txt_paper->SetText(part(0));
    (whole ? txt_title : textOnlyMid)->SetText(part(1));
    txt_subtitle->SetText(part(2));
    panel->SetActive(whole);
    textOnlyMid->Owner().SetActive(!whole);
    Open(std::move(completion));
}

CLASS_MEMBERS(LetterUI, StoryPopUp, textValue, Show, Seal, OpenLetter, OpenLetterContent, OnClickRead)
CLASS_MEMBERS(NewsPaperUI, StoryPopUp, Show, OnClickRead)
