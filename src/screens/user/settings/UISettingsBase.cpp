/*
 * Keeps the volume sliders, their mute marks, the saved settings and AudioManager in step. Slider
 * changes and clicks on the mute buttons end in one OnValueChanged method for each volume, which
 * updates the rest; ShowVolumes calls both by hand. The cache view is computed and refreshed
 * before it is shown.
 */
#include "screens/user/settings/UISettingsBase.h"

#include "app/SetConfig.h"
#include "app/audio/AudioManager.h"
#include "engine/Engine.h"

void UISettingsBase::OnCreate() {
    UIBase::OnCreate();
    slider_music->onChange.Add(this, &UISettingsBase::OnValueChangedMusic);
    slider_sound->onChange.Add(this, &UISettingsBase::OnValueChangedSound);
    btn_music->onClick.Add(this, &UISettingsBase::OnClickMusic);
    btn_sound->onClick.Add(this, &UISettingsBase::OnClickSound);
    btn_clearCache->onClick.Add(this, &UISettingsBase::OnClickClearCache);
}

bool UISettingsBase::Init() {
    viewCache->Init();
    return UIBase::Init();
}

// A slider that stands there already would tell nobody, and the mute marks would be out of date.
void UISettingsBase::ShowVolumes() {
    slider_music->SetValueSilently(AudioManager::MusicValume);
    slider_sound->SetValueSilently(AudioManager::SoundValume);
    OnValueChangedMusic(AudioManager::MusicValume);
    OnValueChangedSound(AudioManager::SoundValume);
}

void UISettingsBase::OnValueChangedMusic(float value) {
    // Exactly 0 counts as muted, and the click on the button reads this flag.
    ban_music = value == 0;
    go_music->SetActive(ban_music);
    engine::Engine::Get().settings.SetFloat(SetConfig::Key_Music, value);
    AudioManager::SetMusicValume(value);
}

void UISettingsBase::OnValueChangedSound(float value) {
    ban_sound = value == 0;
    go_sound->SetActive(ban_sound);
    engine::Engine::Get().settings.SetFloat(SetConfig::Key_Sound, value);
    AudioManager::SetSoundValume(value);
}

// Goes through the slider, whose change does the rest. A slider at 0.4 goes to 0, and the next
// click gives Value_Music, not the 0.4.
void UISettingsBase::OnClickMusic() { slider_music->SetValue(ban_music ? SetConfig::Value_Music : 0); }
void UISettingsBase::OnClickSound() { slider_sound->SetValue(ban_sound ? SetConfig::Value_Sound : 0); }

void UISettingsBase::OnClickClearCache() {
    viewCache->Compute();
    viewCache->Refresh();
    viewCache->SetActive(true);
}

CLASS_MEMBERS(UISettingsBase, UIBase, ban_music, ban_sound, OnValueChangedMusic, OnValueChangedSound, OnClickMusic,
              OnClickSound, OnClickClearCache)
