#pragma once

// Under which names the settings screens keep what the reader chose. The two volumes stand there for scripts: the app
// itself hears at those that AudioManager keeps.

#include <string>

#include "core/Type.h"

class SetConfig : public core::Object {
    CLASS_TYPE(SetConfig)

public:
    static inline const std::string Key_Music = "Key_Music", Key_Sound = "Key_Sound";
    static inline const std::string Key_Effect = "Key_Effect";  // 0: on
    static constexpr float Value_Music = 0.1f, Value_Sound = 0.1f;

    static bool EffectsOn();  // off: no weather, no particles, no glow, no loops
};
