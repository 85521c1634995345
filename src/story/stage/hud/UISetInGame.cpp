/*
 * Connects the controls of the settings panel with audio, stored settings and the font preview.
 * Init builds a card for each font, and Show loads the present state into the controls. After that
 * a font, spacing or speed handler stores the choice in a current... member, copies it to the
 * temporary values in ZelGameFontLogic and replays the example, which is drawn from those values.
 * The sliders' handlers write straight to AudioManager.
 */
#include "story/stage/hud/UISetInGame.h"

#include "app/SetConfig.h"
#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "engine/Engine.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/hud/UIClick.h"
#include "ui/UIManager.h"

namespace {
// The volume that a mute button returns to; the one before muting is not remembered.
constexpr float kUnmutedVolume = 0.1f;
}  // namespace

bool UISetInGame::Init() {
    // Kept once, because every preview plays the example again from this copy.
    text = exmpleText->Text().Text();
    lineSpaceNormal->Init();
    fontSpeedNormal->Init();
    effectToggle->Init();
    AddFontCards();
    return UIBase::Init();
}

void UISetInGame::AddFontCards() {
    // The first index without a name ends the list. An index that has a name must have font data
    // too, as it is dereferenced at once.
    for (int i = 0; !ZelGameFontLogic::GetFontDisplayNameByIndex(i).empty(); ++i) {
        const FontData& font = *ZelGameFontLogic::GetFontDataByIndex(i);
        auto& card = fontCard.Make<engine::Toggle>();
        for (engine::Label* label : card.Owner().GetAll<engine::Label>(true)) {
            if (label->Name() == "sample") label->SetFamily(font.fontAsset);
            if (label->Name() == "title") label->SetLiteral(font.fontDisplayName);
        }
        // The index is captured by value and is the card's place in the list. InitFontData counts
        // the toggles under fontToggleParent in the same way, so the order of the cards must not
        // change.
        card.onChange.Add(this, [this, i](bool on) { OnFontChange(i, on); });
    }
}

void UISetInGame::Show() {
    UIBase::Show();
    const auto* const hint = UI::UIManager::instance->GetPanel<UIClick>(UI::EUIPanel::UIClick);
    // Adds up over several calls of Show: a hint that was due once stays owed, even if none is due
    // the next time.
    hintIsOwed |= hint && hint->IsDue();
    // Set silently, so the change handlers do not run; the mute flags and marks that they would
    // update are therefore set by hand below.
    slider_music->SetValueSilently(AudioManager::MusicValume);
    slider_sound->SetValueSilently(AudioManager::SoundValume);
    go_music->SetActive(ban_music = AudioManager::MusicValume == 0);
    go_sound->SetActive(ban_sound = AudioManager::SoundValume == 0);
    effectToggle->SetOnAtOnce(SetConfig::EffectsOn());
    InitFontData();
}

void UISetInGame::OnClickClose() {
    UI::UIManager& ui = *UI::UIManager::instance;
    // The temporary choice lies in ZelGameFontLogic and not in this panel, so UIChangeFont can
    // still save or cancel it once the panel has been removed.
    if (ZelGameFontLogic::CheckHaveChange()) ui.OpenPanel(UI::EUIPanel::UIChangeFont);
    ui.RemovePanel(UI::EUIPanel::UISetInGame);
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    EventManager::SendEvent(EEvent::Stage_Resume);
    if (hintIsOwed) ZelGameUILogic::RestartTipTiming();
}

void UISetInGame::FontToggleChage(bool isOn) {
    fontPanel->SetActive(isOn);
    if (isOn) ChangeExampleText();
}

// --- Sound and effects

void UISetInGame::OnValueChangedMusic(float value) {
    go_music->SetActive(ban_music = value == 0);
    AudioManager::SetMusicValume(value);
}

void UISetInGame::OnValueChangedSound(float value) {
    go_sound->SetActive(ban_sound = value == 0);
    AudioManager::SetSoundValume(value);
}

// Not silent, so that the slider's handler sets the volume and flips the mute flag. From 0.7 a
// click gives 0, and the next one gives 0.1.
void UISetInGame::OnClickMusic() { slider_music->SetValue(ban_music ? kUnmutedVolume : 0); }
void UISetInGame::OnClickSound() { slider_sound->SetValue(ban_sound ? kUnmutedVolume : 0); }

void UISetInGame::OnToggleChangedEffect(bool isOn) {
    // The setting and the event both hold the reverse of the toggle: 1 means that effects are off.
    const int off = isOn ? 0 : 1;
    engine::Engine::Get().settings.SetInt(SetConfig::Key_Effect, off);
    EventManager::SendEvent(EEvent::Notice_Effect, {off});
}

// --- Text

void UISetInGame::InitFontData() {
    ZelGameFontLogic::OpenChoiceFontPanel();
    currentFontIndex = ZelGameFontLogic::currentFontIndex;
    currentLineSpace = ZelGameFontLogic::currentLineSpaceIndex;
    currentFontSpeed = ZelGameFontLogic::currentFontSpeedIndex;
    lineSpaceNormal->SetOnAtOnce(currentLineSpace != 0);
    fontSpeedNormal->SetOnAtOnce(currentFontSpeed != 0);
    int index = 0;
    // Silently, or OnFontChange would run while the cards are still being set. An index of -1
    // matches no card, so none is on, although the first font is previewed.
    for (engine::Toggle* card : fontToggleParent->GetAll<engine::Toggle>(true))
        card->SetOnSilently(index++ == currentFontIndex);
    // Called directly, because the toggle handlers return early when a value is unchanged. The
    // example comes last, since it reads what the other three have set.
    ChangeFont();
    ChangeFontLineSpace();
    ChangeFontSpeed();
    ChangeExampleText();
}

void UISetInGame::OnFontChange(int index, bool isOn) {
    // The card that goes off reports as well, and only the one that goes on counts.
    if (!isOn) return;
    currentFontIndex = index;
    ChangeFont();
    ChangeExampleText();
}

void UISetInGame::LineSpaceNormalToggleChage(bool isOn) {
    // Stores the new value and compares the old one in a single step. With 1 stored, a report of
    // true changes nothing and the example is not replayed.
    if (std::exchange(currentLineSpace, isOn) == isOn) return;
    ChangeFontLineSpace();
    ChangeExampleText();
}

void UISetInGame::FontSpeedNormalToggle(bool isOn) {
    if (std::exchange(currentFontSpeed, isOn) == isOn) return;
    ChangeFontSpeed();
    ChangeExampleText();
}

// A font that this app does not know is previewed as the first one.
void UISetInGame::ChangeFont() {
    // The index is passed on as it is, even when negative; only the data for the preview falls
    // back to index 0.
    ZelGameFontLogic::tempFontIndex = currentFontIndex;
    m_CurrentFontData = ZelGameFontLogic::GetFontDataByIndex(std::max(0, currentFontIndex));
    ZelGameFontLogic::m_TempFontData = m_CurrentFontData;
}

void UISetInGame::ChangeFontLineSpace() {
    lineSpaceSliderText->SetText(currentLineSpace ? "narrow" : "normal");
    ZelGameFontLogic::tempLineSpaceIndex = currentLineSpace;
}

void UISetInGame::ChangeFontSpeed() {
    fontSpeedSliderText->SetText(currentFontSpeed ? "slow" : "normal");
    ZelGameFontLogic::tempFontSpeedIndex = currentFontSpeed;
}

void UISetInGame::ChangeExampleText() {
    // Interval and font are set before PlayText, so that the replay runs with them from its first
    // letter.
    exmpleText->typeWriterCharInterval = ZelGameFontLogic::tempWriterCharInterval();
    ZelGameFontLogic::SetFontsDataByPos(&exmpleText->Text(), FontSettingPos::ExampleText, true);
    exmpleText->PlayText(text);
}

// Either answer settles the temporary choice before the panel goes: this one saves it,
// OnClickCancel drops it.
void UIChangeFont::OnClickOK() {
    ZelGameFontLogic::SaveChoiceFontChange();
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIChangeFont);
}

void UIChangeFont::OnClickCancel() {
    ZelGameFontLogic::CancelFontChange();
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIChangeFont);
}

CLASS_MEMBERS(UISetInGame, UIBase, ban_music, ban_sound, currentFontIndex, currentLineSpace, currentFontSpeed,
              m_CurrentFontData, text, SoundToggleChage, FontToggleChage, OnValueChangedMusic, OnValueChangedSound,
              OnClickMusic, OnClickSound, OnToggleChangedEffect, InitFontData, OnFontChange, LineSpaceNormalToggleChage,
              FontSpeedNormalToggle, ChangeFont, ChangeFontLineSpace, ChangeFontSpeed, ChangeExampleText)
CLASS_MEMBERS(UIChangeFont, UIBase, OnClickOK, OnClickCancel)
