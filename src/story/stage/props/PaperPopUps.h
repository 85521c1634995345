#pragma once

// What a story gives the reader to read: a letter and a newspaper.

#include <string>
#include <vector>

#include "engine/ui/Controls.h"
#include "story/stage/frames/OviTypewriterWidget.h"
#include "story/stage/props/StoryPopUp.h"

class LetterUI : public StoryPopUp {
    CLASS_TYPE(LetterUI)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_letterClose, obj_letterOpening, obj_LetterOpenEnd),
                 (engine::Ref<OviTypewriterWidget>, typewriterWidget))

public:
    std::string textValue;

    void Init() override;
    // Shows it open. The last line is the signature. interval: seconds for a word; 0: the usual ones.
    void Show(const std::vector<std::string>& lines, float interval, Callback completion);
    void Seal() { ShowParts(true, false, false); }  // after Show: the reader is to open it
    void OpenLetter();                              // a tap on the closed one
    void OpenLetterContent();
    void OnClickRead() { Finish(); }

private:
    void ShowParts(bool closed, bool envelope, bool sheet);
    float wordInterval = 0.1f;
};

class NewsPaperUI : public StoryPopUp {
    CLASS_TYPE(NewsPaperUI)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_paper, txt_title, txt_subtitle, textOnlyMid),
                 (engine::Ref<engine::SceneObject>, panel), (engine::Ref<engine::Image>, img_photo),
                 (engine::Ref<engine::Button>, btn_read))

public:
    void Init() override;
    // Body, title and subtitle, in which '*' stands for a space. Without a third part the title stands alone.
    void Show(const std::vector<std::string>& parts, Callback completion);
    void OnClickRead() { Finish(); }
};
