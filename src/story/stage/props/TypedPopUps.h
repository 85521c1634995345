#pragma once

// The two pop-ups that type a text in a size and at a pace that the story gives. Both get their numbers as texts; one
// that is empty, or no number, leaves the usual value.

#include <string>

#include "engine/ui/Controls.h"
#include "story/stage/frames/OviTypewriterWidget.h"
#include "story/stage/props/StoryPopUp.h"

class TypedPopUp : public StoryPopUp {
    CLASS_TYPE(TypedPopUp)

public:
    virtual void Show() { Open({}); }

protected:
    static void SetType(OviTypewriterWidget& typewriter, const std::string& fontSize, float lineFactor,
                        const std::string& interval, float usualInterval);

private:
    void HideFromScript(Callback unused) { Hide(); }
};

// Words on black. The first tap shows them all; a little later the next one goes on.
class BlackTypeWriteMono : public TypedPopUp {
    CLASS_TYPE(BlackTypeWriteMono)
    CLASS_FIELDS((engine::Ref<OviTypewriterWidget>, typeText), (engine::Ref<engine::Button>, btn))

public:
    bool m_IsDurtion = false;  // the reader may close it

    // After Show. The reader decides how long it stays, whatever `displayTime` says.
    void TypeText(const std::string& text, const std::string& fontSize, const std::string& interval,
                  const std::string& displayTime, Callback completion);
    void OnClick();
    void AfterExec();  // shows the hint to tap
    void Hide() override;
};

// A sign that warns, with a button or to be closed by any tap. Neither works until it has been typed.
class WarningTextMono : public TypedPopUp {
    CLASS_TYPE(WarningTextMono)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, anyStyle, okStyle, anyHint),
                 (engine::Ref<engine::Button>, anyBtn, okBtn), (engine::Ref<engine::Image>, anyImageBG, okImageBg),
                 (engine::Ref<OviTypewriterWidget>, anyTypeText, okTypeText))

public:
    bool isShowOK = false;
    engine::Ref<OviTypewriterWidget> typeText;  // these two of the style that is shown
    engine::Ref<engine::Image> typeImageBG;

    void Show() override;
    // After Show. showButton: "show" for the style with a button.
    void WarningText(const std::string& text, const std::string& showButton, const std::string& fontSize,
                     const std::string& interval, Callback completion);
    void ForceUpdateFrameSize(const std::string& text);
    void OKOnClick();
    void Hide() override;
};
