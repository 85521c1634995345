#pragma once

// Plays one of the interface's sounds when its object is shown, clicked or switched on. Buttons have one:
//
//     <Use template="btn-main" text="Claim" soundType="Reward"/>

#include <string>

#include "engine/scene/SceneObject.h"

ENUM_TYPE(SoundTrigger, None = 0, Active = 1, Button = 2, Toggle = 3)
ENUM_TYPE(Sound, None = 0, Button = 1, Confirm = 2, Cancel = 3, Popup = 4, Toggle = 5, Toggle2 = 6, Reward = 7,
          Purchase = 8)

class AudioHelper : public engine::Component {
    CLASS_TYPE(AudioHelper)

public:
    SoundTrigger trigger = SoundTrigger::None;
    Sound soundType = Sound::None;
    bool loop = false;

    void Play() { Play(soundType); }
    void Play(Sound sound);
    void Play(const std::string& sound);
    // The name of its file; empty when there is none.
    static std::string GetSound(Sound sound);

protected:
    void OnCreate() override;
    void OnEnable() override;
};
