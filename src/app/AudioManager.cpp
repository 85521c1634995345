/*
 * Lists the members of the audio types for reflection; starting, pausing and resuming do nothing.
 */
#include "app/AudioManager.h"

void AudioManager::Init() {}
void AudioManager::SystemPause() {}
void AudioManager::SystemResume() {}

CLASS_MEMBERS(AudioClipStruct, core::Object, isAutoComplete, seconed, bgmVol, loop)
CLASS_MEMBERS(AudioManager, HotFix::ScriptBase, PROPERTY(instance), Init, SoundValume, MusicValume)
