#pragma once

// Music and sounds of the app: one music channel, and a sound channel that grows more when sounds overlap.

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Any.h"
#include "engine/anim/Tween.h"
#include "engine/audio/Audio.h"
#include "hotfix/ScriptBase.h"

class Timer;

// A channel, and how many sounds it has played: the end of one must not stop the next.
class AudioChannel : public engine::AudioSource {
    CLASS_TYPE(AudioChannel)

public:
    int plays = 0;
    engine::TweenHandle fade;
    // Takes the place of a fade that still runs, whose action is dropped.
    void Fade(float from, float to, float seconds, std::function<void(float)> set, std::function<void()> action = {});
};

// A sound that is kept in memory, and how it is being played.
class AudioClipStruct : public core::Object {
    CLASS_TYPE(AudioClipStruct)

public:
    engine::SoundRef clip;  // null when there is no such sound
    engine::Ref<engine::AudioSource> audioSrouce;
    bool isAutoComplete = false;  // plays to its end
    float seconed = 0;            // how long it plays
    float bgmVol = 0;             // the music's volume before it, or its share while it plays on the first channel
    int loop = 0;
};
using AudioClipRef = std::shared_ptr<AudioClipStruct>;

class AudioManager : public HotFix::ScriptBase {
    CLASS_TYPE(AudioManager)

public:
    static inline AudioManager* instance = nullptr;

    ~AudioManager() override;
    void Init();

    // --- Volumes, 0 to 1, kept for the next start
    static inline float SoundValume = 1, MusicValume = 1;
    static void SetMusicValume(float val);
    static void SetSoundValume(float val);

    // --- Sounds of the interface
    static void PlaySound(const std::string& sound, bool loop = false);
    static void PlayButton1();

    // --- Sounds of a story: the music is lower while they play. `sec` 0: to the sound's end.
    static void PlaySoundByStruct(const AudioClipRef& clipStruct, int loopCount, float bgmVol, float sec);
    static void PlayStaticSound(const std::string& sound, bool isLoop, float bgmVol, float sec);
    static void PlayStaticSoundByStruct(const AudioClipRef& clipStruct, bool loop, float bgmVol, float sec);
    static void StopStaticSound(const std::string& sound);
    static void StopSound(const std::string& sound);
    static void StopSoundByStruct(const AudioClipRef& clipStruct);  // but not where it plays for a given time
    static void StopStorySounds();                                  // all of them
    static void SoundFade(const std::string& sound, float toVolume, float durtime);
    static void AllSoundFade(float toVolume, float durtime);
    static void PushPlaySoundByStruct(const AudioClipRef& clipStruct);
    // The sound's time is over: args are its struct, its channel and the channel's count of plays then.
    static void SoundTimerCallBack(Timer& timer, const std::vector<core::Any>& args);

    // --- Music
    static void PlayMusicVal(const engine::SoundRef& clip, int loop) { StartMusic(clip, loop, 0); }
    static void StartMusic(const engine::SoundRef& clip, int loop, float fadeIn);  // seconds from silence
    static void PlayBackGround(const std::string& str, int loop, bool isSync);
    // In shares of the reader's volume, which may change meanwhile; from the share of now when that is negative.
    static void FadeMusic(float toShare, float seconds, float fromShare = -1, std::function<void()> action = {});
    // The same in volumes.
    static void BackGroundFade(float toVolume, float durtime, float fromVolum = -1,
                               const std::function<void()>& action = {});
    static void StopBackGroundMusic();
    static void PauseBackGroundMusic();
    static void ResumeBackGroundMusic();
    static void BGMTimerCallBack(Timer&, const std::vector<core::Any>&) { StopBackGroundMusic(); }

    // --- The app goes to the background and comes back. What begins in between waits too.
    static void SystemPause();
    static void SystemResume();

    // --- Memory
    static void Release();
    static void PreLoadAudio(const std::string& key);
    static void PreLoadResource();

private:
    static const AudioClipRef& Cached(const std::string& key, engine::SoundRef (*load)(const std::string& name),
                                      const std::string& name);
    static void SetMusicShare(float share);
    static void MakeMusicGiveWay();
    static void Start(AudioChannel& channel, const engine::SoundRef& clip, bool loop, float fadeIn = 0);
    static void StartEffect(AudioChannel& channel, const engine::SoundRef& clip, bool loop);
    static void StartStorySound(const AudioClipRef& clipStruct, AudioChannel& channel, bool loop, float bgmVol,
                                float sec);

    static inline engine::Ref<engine::SceneObject> gameObject;
    static inline engine::Ref<AudioChannel> soundSource, musicSource;
    static inline float musicShare = 1;        // of the reader's volume
    static inline float shareUnderSounds = 1;  // and of that, while a story's sound plays
    static inline bool musicEnds = false;      // the fade leads to silence
    static inline std::string awaitedMusic;  // plays when it has been loaded, unless other music or silence came first
    static inline std::map<std::string, AudioClipRef> audioClipDict;
    static inline std::vector<AudioClipRef> audioClipStructList;
    static inline bool systemPause = false;                       // the app is in the background
    static inline std::vector<engine::Ref<AudioChannel>> paused;  // go on when it comes back

    struct StorySound {
        AudioClipRef sound;
        std::shared_ptr<Timer> end;  // waits while the app is in the background
        engine::Ref<AudioChannel> channel;
        int play;  // of the channel
        bool isAutoComplete;
        float musicShare;  // meanwhile
    };
    static inline std::vector<StorySound> storySounds;
};
