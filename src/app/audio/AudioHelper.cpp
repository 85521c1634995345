#include "app/audio/AudioHelper.h"

#include "app/audio/AudioManager.h"
#include "engine/ui/Controls.h"

// First, so that a button is heard which closes its own panel, and what a click plays is heard in place of the button's
// own sound; and both, because a script sets the trigger after it has added this.
void AudioHelper::OnCreate() {
    const auto playAt = [this](SoundTrigger heard) {
        if (trigger == heard) Play();
    };
    const auto playIfOn = [playAt](bool on) {
        if (on) playAt(SoundTrigger::Toggle);
    };
    if (auto* toggle = Get<engine::Toggle>()) toggle->onChange.AddFirst({this, playIfOn});
    if (auto* button = Get<engine::Button>()) button->onClick.AddFirst({this, [=] { playAt(SoundTrigger::Button); }});
}

void AudioHelper::OnEnable() {
    if (trigger == SoundTrigger::Active) Play();
}

void AudioHelper::Play(Sound sound) { Play(GetSound(sound)); }
void AudioHelper::Play(const std::string& sound) { AudioManager::PlaySound(sound, loop); }

std::string AudioHelper::GetSound(Sound sound) {
    static constexpr const char* names[] = {"", "U_001", "U_001", "U_002", "U_003", "U_004", "U_005", "U_006", "U_007"};
    const auto index = static_cast<std::size_t>(sound);
    return index < std::size(names) ? names[index] : "";
}

CLASS_MEMBERS(AudioHelper, engine::Component, trigger, soundType, loop, OVERLOAD(Play, void()),
              OVERLOAD(Play, void(Sound)), OVERLOAD(Play, void(const std::string&)), GetSound)
