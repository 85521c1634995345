/*
 * Uncovers a text that its label already holds in full, one word for each interval. PlayText notes
 * where the words end and shows the first; OnFrame counts the time and calls Advance, which shows
 * the next or, after the last, ends in CompleteCurrentText. That can also be called early to show
 * the rest at once, and runs the callback either way.
 */
#include "story/stage/frames/OviTypewriterWidget.h"

#include <stdexcept>
#include <utility>

#include "core/Utf.h"
#include "story/player/ZelGameFontLogic.h"

void OviTypewriterWidget::OnCreate() {
    Init();
    EventManager::AddStaticHandler({this, &OviTypewriterWidget::RefreshGameFontSpeed}, {EEvent::RefreshGameFontSpeed});
}

void OviTypewriterWidget::Init() { typeWriterCharInterval = ZelGameFontLogic::typeWriterCharInterval(); }
void OviTypewriterWidget::RefreshGameFontSpeed(int, const EventArgs&) { Init(); }

engine::Label& OviTypewriterWidget::Text() const {
    auto* const label = Get<engine::Label>();
    if (!label) throw std::runtime_error(Owner().Path() + " has a typewriter, but no label to type into");
    return *label;
}

float OviTypewriterWidget::GetRendererHeight() const { return Text().Lines().Size().y; }

void OviTypewriterWidget::Prepare(const std::string& text) {
    // Typing stops here, because the ends in wordEnds belong to the text before.
    playing = false;
    _text = text;
    Text().SetText(text);
    Text().SetVisibleCharacters(0);
}

void OviTypewriterWidget::PlayText(const std::string& text) {
    Prepare(text);
    const std::string& plain = Text().PlainText();
    wordEnds.clear();
    int characters = 0;
    // Each space notes how many characters stand before it, and the whole length closes the list.
    // "He rows." gives 2 and 8: "He" is seen at once, the rest after one interval, and the end
    // comes after another. An empty text gives a single 0.
    for (std::size_t at = 0; at < plain.size(); ++characters)
        if (core::NextCharacter(plain, at) == ' ') wordEnds.push_back(characters);
    wordEnds.push_back(characters);

    Text().SetVisibleCharacters(wordEnds.front());
    m_CurIndex = 1;
    _currentTime = 0;
    playing = true;
}

void OviTypewriterWidget::OnFrame(float dt) {
    // The interval is read in each frame, so a new speed also holds for a text that is being
    // typed.
    if (playing && (_currentTime += dt) >= typeWriterCharInterval) Advance();
}

void OviTypewriterWidget::Advance() {
    _currentTime = 0;
    const auto next = static_cast<std::size_t>(m_CurIndex);
    if (next >= wordEnds.size()) return CompleteCurrentText();
    Text().SetVisibleCharacters(wordEnds[next]);
    ++m_CurIndex;
    writeOneAction();
}

void OviTypewriterWidget::CompleteCurrentText() {
    // Both this and the emptying of the callback come before the call, so the callback may start
    // the next text.
    playing = false;
    Text().SetText(_text);
    Text().SetVisibleCharacters(-1);
    std::exchange(complete, {})();
}

CLASS_MEMBERS(OviTypewriterWidget, engine::Component, playing, typeWriterCharInterval, writeOneAction, complete,
              m_CurIndex, Init, PlayText, Advance, CompleteCurrentText, GetRendererHeight, RefreshGameFontSpeed)
