#pragma once

// The settings while reading. Volumes and effects change at once. Font, line spacing and speed change only a preview
// (ZelGameFontLogic); on closing, UIChangeFont asks whether to keep it.

#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "story/stage/frames/OviTypewriterWidget.h"
#include "ui/UIBase.h"
#include "ui/touch/SliderToggle.h"

class FontData;

class UISetInGame : public UIBase {
    CLASS_TYPE(UISetInGame)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, go_music, go_sound, fontPanel, soundPanel, fontToggleParent),
                 (engine::Ref<engine::Slider>, slider_music, slider_sound),
                 (engine::Ref<engine::Button>, btn_music, btn_sound, btn_close),
                 (engine::Ref<engine::Toggle>, soundToggle, fontToggle),
                 (engine::Ref<SliderToggle>, lineSpaceNormal, fontSpeedNormal, effectToggle),
                 (engine::Ref<engine::Label>, lineSpaceSliderText, fontSpeedSliderText),
                 (engine::Ref<OviTypewriterWidget>, exmpleText), (engine::Template, fontCard))

public:
    bool ban_music = false, ban_sound = false;  // muted
    int currentFontIndex = 0;
    int currentLineSpace = 0, currentFontSpeed = 0;  // 1: narrow, slow
    std::shared_ptr<FontData> m_CurrentFontData;
    std::string text;  // of the example

    bool Init() override;
    void Show() override;
    void OnClickClose() override;
    void SoundToggleChage(bool isOn) { soundPanel->SetActive(isOn); }
    void FontToggleChage(bool isOn);

    // --- Sound and effects
    void OnValueChangedMusic(float value);
    void OnValueChangedSound(float value);
    void OnClickMusic();
    void OnClickSound();
    void OnToggleChangedEffect(bool isOn);

    // --- Text
    void InitFontData();
    void OnFontChange(int index, bool isOn);
    void LineSpaceNormalToggleChage(bool isOn);
    void FontSpeedNormalToggle(bool isOn);
    void ChangeFont();
    void ChangeFontLineSpace();
    void ChangeFontSpeed();
    void ChangeExampleText();

private:
    void AddFontCards();

    bool hintIsOwed = false;  // to the line below, which waits for a tap
};

class UIChangeFont : public UIBase {
    CLASS_TYPE(UIChangeFont)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_ok, btn_cancel))

public:
    void OnClickOK();
    void OnClickCancel();
};
