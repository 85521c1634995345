#include "app/SetConfig.h"

CLASS_MEMBERS(SetConfig, core::Object, Key_Music, Key_Sound, Key_Effect, Value_Music, Value_Sound)
