/*
 * Turns the audio commands of story nodes into calls to the AudioManager, with clips from one
 * bundle per book. LoadInit makes that bundle and must come before playing, as GetAudio finds
 * nothing without it; Exit stops the channels and gives the bundle up. Music goes through
 * PlayMusic, which numbers its wishes so that a clip decoded late cannot replace a newer choice.
 * Sounds are kept in audioClipDict and reused until Exit. m_CurrentBGM carries the music between
 * the saved state and UpdateCurrentAudio, which starts it again.
 */
#include "story/player/scene/ZelGameAudioLogic.h"

#include "app/Config.h"
#include "app/audio/AudioManager.h"
#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/BundleFile.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameScriptLogic.h"

namespace {

// Given as the loop count for the book's music, which is to go on until something stops it.
constexpr int kEndlessly = 10000;  // loops

// Whole seconds, as a number or the name of a story variable.
int FadeSeconds(const ZelCommand& command, const char* key, int otherwise) {
    const std::string text = command.GetText(key);
    if (text.empty()) return otherwise;
    // A text or variable that does not give a whole number falls back to `otherwise`, just as a
    // missing one does.
    return core::TryParseInteger<int>(ZelGameScriptLogic::GetVariousValue(text)).value_or(otherwise);
}

void ReportMissingAudio(const std::string& key) {
    core::Log::Warning("没有找到音频文件: {}{}", key, ForWriters("audio/ has no such sound"));
}

}  // namespace

ZelGameAudioLogic::~ZelGameAudioLogic() {
    Exit();
    Init();
}

void ZelGameAudioLogic::LoadInit() {
    if (audioAb) audioAb->Release();
    audioAb =
        std::make_shared<Resource::AssetBundleExt>(GameLogic::currentBookId + "_audio", ZelGameDownLogic::audioPath);
}

void ZelGameAudioLogic::PreLoadABFile() {
    if (audioAb) audioAb->LoadABFile();
}

// Acts on a bundle that is not open yet and has this very path. inGame is tested last, so the
// bundle opens outside the story too, and just the music is left to UpdateCurrentAudio.
void ZelGameAudioLogic::FileArrived(const std::string& path) {
    if (audioAb && !audioAb->ab && audioAb->path == path && audioAb->OpenNow() && GameLogic::inGame)
        UpdateCurrentAudio();
}

// The channels stop before the clips and the bundle are given up. Stopping the music also raises
// musicWishes, so a piece still being decoded does not start afterwards. LoadInit has to run again
// before the next book can play.
void ZelGameAudioLogic::Exit() {
    StopBackGroundMusic();
    AudioManager::StopStorySounds();
    audioClipDict.clear();
    if (audioAb) audioAb->ReleaseRes();
    UnLoadABFile();
    m_CurrentBGM.clear();  // or the next book would begin with it
    loadedMusic.clear();
}

void ZelGameAudioLogic::UnLoadABFile() {
    // audioAb is already null while ReleaseAb runs, so whatever that reaches finds no bundle half
    // given up.
    if (audioAb) std::exchange(audioAb, nullptr)->ReleaseAb();
}

// Sounds return early because the music's name is the one thing saved here; the music branches
// fall through to UpdateServerAudio at the end.
void ZelGameAudioLogic::ExeCommand(ZelJDNode& curNode) {
    const ZelCommand& command = *curNode.cmd();
    const core::Json& given = command.param();
    const std::string what = command.cmd(), name = command.GetText("n");
    if (what == ZelConfig::sound_auido_play) {
        return PlaySound(name, given.GetInt("loop", 1), static_cast<float>(given.GetDouble("soundPlayV", 1)),
                         command.GetFloatParam("ts"));
    }
    if (what == ZelConfig::sound_auido_stop) return StopSound(name);

    if (what == ZelConfig::background_audio_set) {
        m_CurrentBGM = name;
        PlayMusic(name, kEndlessly, true, static_cast<float>(FadeSeconds(command, "bgmSetFo", 0)));
    } else if (what == ZelConfig::background_audio_stop) {
        FadeMusic(false, FadeSeconds(command, "bgmStopFi", 0));
    } else if (what == ZelConfig::background_audio_fade) {
        FadeMusic(command.GetBoolParam("bgmFadeV"), FadeSeconds(command, "ft", 1));
    } else {
        return;
    }
    UpdateServerAudio();
}

ZelGameAudioLogic::Clip ZelGameAudioLogic::GetAudio(const std::string& resName, ClipAction action) {
    if (!audioAb) return nullptr;
    // With an action and a clip that is not in memory, the result is null and the clip comes
    // through the action, as null if loading fails. In other cases it is loaded before this
    // returns, and the caller may use the result.
    if (action && !Resource::ResourceManager::IsObjectExtByName(audioAb->GetKey(resName))) {
        audioAb->SyncLoadABResT<Clip>(resName, action, [action] { action(nullptr); });
        return nullptr;
    }
    const Clip clip = audioAb->LoadAsset<Clip>(resName);
    // This runs without an action too, and so relies on an empty delegate accepting the call.
    action(clip);
    return clip;
}

// --- Music

void ZelGameAudioLogic::UpdateCurrentAudio() {
    if (GameLogic::onlyTextRead) return;
    // The name may still be that of the book before.
    if (!audioAb || !audioAb->ab || !audioAb->ab->Find(m_CurrentBGM)) return StopBackGroundMusic();
    PlayBackGround(m_CurrentBGM, kEndlessly, true);
}

void ZelGameAudioLogic::PlayBackGround(const std::string& key, int loop, bool isSync) {
    PlayMusic(key, loop, isSync, 0);
}

void ZelGameAudioLogic::PlayMusic(const std::string& key, int loop, bool isSync, float fadeIn) {
    // Only one piece stays in memory; the channel keeps the one before until that has faded.
    const std::string before = std::exchange(loadedMusic, key);
    // The same piece asked for again keeps its clip, so it need not be decoded anew.
    if (audioAb && before != key) audioAb->RemoveRes(before);

    // The number is taken when the wish is made and compared when the clip arrives. If A was wish
    // 5 and B is wish 6, A's late clip finds 5 against 6 and is dropped.
    const ClipAction play = [key, loop, fadeIn, wish = ++musicWishes](const Clip& clip) {
        if (wish != musicWishes) return;
        if (!clip) {
            ReportMissingAudio(key);
            // A missing piece ends the one before it, so the old music does not run on under the
            // wrong scene.
            return AudioManager::StopBackGroundMusic();
        }
        AudioManager::StartMusic(clip, loop, fadeIn);
    };
    if (isSync)
        GetAudio(key, play);
    else
        play(GetAudio(key));
}

void ZelGameAudioLogic::FadeMusic(bool up, int seconds) {
    if (up && seconds > 0) return AudioManager::FadeMusic(1, static_cast<float>(seconds));
    // Cleared when the fade begins, so the state saved right after is already silence, although
    // the music can still be heard.
    m_CurrentBGM.clear();
    if (seconds <= 0) return StopBackGroundMusic();
    // Without this, a piece still being decoded could start in the middle of the fade.
    ++musicWishes;
    AudioManager::FadeMusic(0, static_cast<float>(seconds), -1, &AudioManager::StopBackGroundMusic);
}

void ZelGameAudioLogic::BackGroundFade(float toVolume, float durtime, float fromVolume, core::Delegate<void()> action) {
    AudioManager::BackGroundFade(toVolume, durtime, fromVolume, action);
}

void ZelGameAudioLogic::StopBackGroundMusic() {
    ++musicWishes;
    AudioManager::StopBackGroundMusic();
}

void ZelGameAudioLogic::UpdateServerAudio() {
    GameLogic::SendUpdateVariousJson("audio", GameLogic::EVariourType::BGM, core::Json::Object({{"m", m_CurrentBGM}}));
}

void ZelGameAudioLogic::ParseServerToAudio(const std::string&, const core::Json& jd) {
    // A null value leaves the name as it was. Nothing starts here; UpdateCurrentAudio does that
    // later.
    if (!jd.IsNull()) m_CurrentBGM = jd.GetText("m");
}

// --- Sounds

void ZelGameAudioLogic::PlaySound(const std::string& key, int loopCount, float bgmVol, float sec) {
    if (key.empty()) return;
    AudioClipRef sound = Extensions::GetValue(audioClipDict, key);
    if (!sound) {
        sound = std::make_shared<AudioClipStruct>();
        // Loaded without an action, so the caller waits for the first play of a sound; later ones
        // take it from audioClipDict.
        sound->clip = GetAudio(key);
        if (!sound->clip) return ReportMissingAudio(key);
        // Entered once there is a clip, so a missing sound is looked for and reported again at the
        // next try. StopSound finds the same struct by this key.
        audioClipDict[key] = sound;
    }
    AudioManager::PlaySoundByStruct(sound, loopCount, bgmVol, sec);
}

void ZelGameAudioLogic::StopSound(const std::string& key) {
    AudioManager::StopSoundByStruct(Extensions::GetValue(audioClipDict, key));
}

void ZelGameAudioLogic::PlaySelectAudio() {
    const std::string silent = Config::Value("story.silentChoices").ToText();
    // The test for empty matters: without it, an unset value would equal an empty currentBookId
    // and silence the choice.
    if (silent.empty() || silent != GameLogic::currentBookId) AudioManager::PlaySound("U_007");
}

void ZelGameAudioLogic::PlayTypeWriterSound() { AudioManager::PlaySound("U_typeWrite"); }

CLASS_MEMBERS(ZelGameAudioLogic, core::Object, PROPERTY(instance), Init, LoadInit, PreLoadABFile, RunPre,
              UpdateCurrentAudio, Run, ExeCommand, Reset, Exit, UnLoadABFile, m_CurrentBGM, PlayBackGround,
              BackGroundFade, StopBackGroundMusic, UpdateServerAudio, ParseServerToAudio, PlaySound, StopSound,
              PlaySelectAudio, PlayTypeWriterSound, GetAudio, audioAb, audioClipDict)
