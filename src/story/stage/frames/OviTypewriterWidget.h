#pragma once

// Types the text of its label word by word, at the speed that the reader chose.
//
//     <Label name="typeText" with="OviTypewriterWidget" rich="true" style="story"/>
//
// The label gets the whole text at once and only uncovers it, so no word changes its line while the others come.

#include <string>
#include <vector>

#include "app/EventManager.h"
#include "engine/ui/Label.h"

class OviTypewriterWidget : public engine::Component {
    CLASS_TYPE(OviTypewriterWidget)

public:
    bool playing = false;
    // Seconds for a word. It is read anew from the reader's setting when the object is shown for the first time: set
    // one of your own after that.
    float typeWriterCharInterval = 0.05f;
    core::Delegate<void()> writeOneAction;  // for each word after the first
    core::Delegate<void()> complete;        // once, an interval after the last word

    void Init();
    void PlayText(const std::string& text);
    void Advance();
    void CompleteCurrentText();
    // Lays a text out and shows none of it, so that what stands around it can take its size.
    void Prepare(const std::string& text);

    engine::Label& Text() const;  // throws when its object has no label
    float GetRendererHeight() const;
    void RefreshGameFontSpeed(int event, const EventArgs& args);

    int m_CurIndex = 0;  // of the next word

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;

private:
    std::string _text;
    std::vector<int> wordEnds;  // in characters that are seen
    float _currentTime = 0;
};
