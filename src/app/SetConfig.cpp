/*
 * Answers whether effects are on, and lists the settings keys for scripts.
 */
#include "app/SetConfig.h"

#include "engine/Engine.h"

bool SetConfig::EffectsOn() { return engine::Engine::Get().settings.GetInt(Key_Effect) == 0; }

CLASS_MEMBERS(SetConfig, core::Object, Key_Music, Key_Sound, Key_Effect, Value_Music, Value_Sound)
