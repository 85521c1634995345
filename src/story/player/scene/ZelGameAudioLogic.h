#pragma once

// The music and sounds of the open book. The name of the music is saved, so a reader comes back to it. The channels are
// the AudioManager's.

#include <map>
#include <memory>
#include <string>

#include "core/Delegate.h"
#include "core/Json.h"
#include "core/Type.h"

namespace engine {
class SoundClip;
}
namespace Resource {
class AssetBundleExt;
}
class AudioClipStruct;
class ZelJDNode;

class ZelGameAudioLogic : public core::Object {
    CLASS_TYPE(ZelGameAudioLogic)

public:
    using Clip = std::shared_ptr<engine::SoundClip>;
    using ClipAction = core::Delegate<void(Clip clip)>;
    static inline ZelGameAudioLogic* instance = nullptr;
    ~ZelGameAudioLogic() override;

    // --- For the session and the runner
    static void Init() { m_CurrentBGM.clear(); }
    static void LoadInit();
    static void PreLoadABFile();
    static void RunPre() {}
    static void UpdateCurrentAudio();  // plays the saved music, or none
    static void Run(ZelJDNode& curNode) {}
    static void ExeCommand(ZelJDNode& curNode);
    static void Reset(bool inGame) {}
    static void Exit();
    static void UnLoadABFile();
    // What came too late for the beginning is heard from now on.
    static void FileArrived(const std::string& path);

    // --- Music. isSync: a worker decodes it, and it begins a little later.
    static inline std::string m_CurrentBGM;  // that should be playing; empty: none
    static void PlayBackGround(const std::string& key, int loop, bool isSync);
    // From the volume of now when fromVolume is negative.
    static void BackGroundFade(float toVolume, float durtime, float fromVolume = -1,
                               core::Delegate<void()> action = {});
    static void StopBackGroundMusic();
    static void UpdateServerAudio();
    static void ParseServerToAudio(const std::string& name, const core::Json& jd);

    // --- Sounds. bgmVol: the music's share meanwhile. `sec` 0: to its end, and only then can it be stopped.
    static void PlaySound(const std::string& key, int loopCount = 1, float bgmVol = 1, float sec = 0);
    static void StopSound(const std::string& key);
    static void PlaySelectAudio();  // but in the book named "story.silentChoices" in config.json
    static void PlayTypeWriterSound();

    // With an action, that gets it, at once when it is in memory, else later. Null when there is none.
    static Clip GetAudio(const std::string& resName, ClipAction action = {});
    static inline std::shared_ptr<Resource::AssetBundleExt> audioAb;
    static inline std::map<std::string, std::shared_ptr<AudioClipStruct>> audioClipDict;

private:
    static void PlayMusic(const std::string& key, int loop, bool isSync, float fadeIn);
    static void FadeMusic(bool up, int seconds);

    static inline std::string loadedMusic;
    static inline int musicWishes = 0;  // a piece that arrives after a later wish is not played
};
