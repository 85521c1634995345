#include "app/audio/AudioHelper.h"

#include "app/audio/AudioManager.h"
#include "engine/ui/Controls.h"

// Wired, so that a view which takes its own listeners off does not silence the button.
void AudioHelper::OnCreate() {
    if (trigger == SoundTrigger::Toggle) {
        const auto playIfOn = [this](bool on) {
            if (on) Play();
        };
        if (auto* toggle = Get<engine::Toggle>()) toggle->onChange.AddWired({this, playIfOn});
    } else if (trigger == SoundTrigger::Button) {
        if (auto* button = Get<engine::Button>()) button->onClick.AddWired({this, [this] { Play(); }});
    }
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
