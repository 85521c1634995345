/*
 * Plays music on one channel and sounds on a group of others, all in static state that Init must
 * set up first: without its channels the calls here do nothing. A sound goes through StartEffect,
 * a piece of music through StartMusic, and both reach Start, which counts the channel's plays. A
 * story's sound also gets a timer and an entry in storySounds; the timer ends the sound, and the
 * entries decide how far the music is lowered. SystemPause and SystemResume hold channels and
 * timers together, so that the two stay in step.
 */
#include "app/audio/AudioManager.h"

#include <algorithm>

#include "app/audio/AudioHelper.h"
#include "app/time/TimerManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "engine/anim/Tween.h"
#include "hotfix/ForScripts.h"
#include "resource/ResourceManager.h"

namespace {

constexpr float kMusicFade = 0.6f;  // seconds from one piece to the next

AudioChannel& AddChannel(const std::string& name, engine::SceneObject& parent) {
    return engine::SceneObject::Create(name, &parent).Add<AudioChannel>();
}
engine::SoundRef LoadSound(const std::string& name) { return Resource::ResourceManager::LoadSound(name); }
engine::SoundRef LoadMusic(const std::string& name) { return Resource::ResourceManager::LoadMusic(name); }

// Leaves SoundValume alone, so the channel's next sound starts at the reader's volume again, which
// StartEffect sets.
void FadeSound(AudioChannel& channel, float toVolume, float seconds) {
    channel.Fade(channel.Volume(), toVolume, seconds, [&channel](float volume) { channel.SetVolume(volume); });
}

// True means that a script has taken the call over, and the callers then skip their own work.
bool Hook(const char* name, std::vector<core::Any> args = {}) {
    return HotFix::CallClassHook(AudioManager::StaticType(), name, args);
}

}  // namespace

void AudioChannel::Fade(float from, float to, float seconds, std::function<void(float)> set,
                        std::function<void()> action) {
    // The old fade goes first; otherwise two would set the same value in turn.
    fade.Stop();
    set(from);
    fade = engine::ValueTo(Owner(), from, to, seconds, std::move(set));
    if (action) fade.OnEnd(std::move(action));
}

// --- Start and volumes

AudioManager::~AudioManager() {
    // These members are static and would outlive the manager, with sounds and timers of a session
    // that is over.
    audioClipDict.clear();
    storySounds.clear();
    systemPause = false;
}

void AudioManager::Init() {
    if (ScriptCall("Init")) return;
    if (!gameObject) gameObject = engine::SceneObject::Find("GameObjectInstance");
    if (!gameObject) return core::Log::Warning("Find GameObject Instance!!!");
    soundSource = AddChannel("AudioSound", *gameObject);
    musicSource = AddChannel("AudioMusic", *gameObject);
    const core::Settings& settings = engine::Engine::Get().settings;
    const float music = settings.GetFloat("MusicValue", 1), sound = settings.GetFloat("SoundValue", 1);
    // After the channels are made, because both setters return early without one.
    SetMusicValume(music);
    SetSoundValume(sound);
}

void AudioManager::SetMusicValume(float val) {
    if (!musicSource) return;
    MusicValume = std::clamp(val, 0.f, 1.f);
    // A running fade keeps its share and goes on from there at the new volume. With no fade the
    // share returns to 1, so the reader hears the volume just chosen.
    SetMusicShare(musicSource->fade.Running() ? musicShare : 1);
    engine::Engine::Get().settings.SetFloat("MusicValue", MusicValume);
}

void AudioManager::SetSoundValume(float val) {
    if (!soundSource) return;
    SoundValume = std::clamp(val, 0.f, 1.f);
    engine::Engine::Get().settings.SetFloat("SoundValue", SoundValume);
    for (AudioChannel* each : soundSource->Owner().GetAll<AudioChannel>(true)) each->SetVolume(SoundValume);
}

void AudioManager::SetMusicShare(float share) {
    musicShare = share;
    // Three factors, so that each can change without knowing the others: a reader's volume of 0.5,
    // a fade at 0.5 and a story's share of 0.4 give 0.1.
    if (musicSource) musicSource->SetVolume(MusicValume * share * shareUnderSounds);
}

// For the last of the story's sounds that still has its channel.
void AudioManager::MakeMusicGiveWay() {
    // An entry goes when its timer is over, its channel is gone, or the channel has a newer count
    // of plays and so belongs to another sound.
    std::erase_if(storySounds, [](const StorySound& each) {
        return each.end->IsOver() || !each.channel || each.channel->plays != each.play;
    });
    // The latest entry wins. With shares 0.5 and then 0.2 the music plays at 0.2, goes back to 0.5
    // when the second sound ends, and to 1 after the first.
    shareUnderSounds = storySounds.empty() ? 1 : storySounds.back().musicShare;
    SetMusicShare(musicShare);
}

void AudioManager::Start(AudioChannel& channel, const engine::SoundRef& clip, bool loop, float fadeIn) {
    // Makes older timers and entries for this channel stale. A timer that noted 3 finds 4 and
    // leaves the new sound alone.
    ++channel.plays;
    channel.clip = clip;
    channel.loop = loop;
    if (!systemPause) return channel.Play(fadeIn);
    channel.Play(kMusicFade);  // from silence, so that nothing is heard before it is paused
    channel.Pause();
    // SystemResume wakes what is in this list, so a sound begun in the background is heard once
    // the app is back.
    paused.push_back(channel);
}

// --- Sounds

void AudioManager::StartEffect(AudioChannel& channel, const engine::SoundRef& clip, bool loop) {
    channel.fade.Stop();  // it was meant for the sound before
    channel.Stop();
    channel.SetVolume(SoundValume);
    Start(channel, clip, loop);
    // The new count has made a former story sound on this channel stale, so the music may rise
    // again here.
    MakeMusicGiveWay();
}

// Loads a sound once and keeps it until Release. A null clip is kept as well, so a missing sound
// is not looked for each time. The prefix in the key keeps music and sounds of the same name
// apart.
const AudioClipRef& AudioManager::Cached(const std::string& key, engine::SoundRef (*load)(const std::string& name),
                                         const std::string& name) {
    AudioClipRef& cached = audioClipDict[key];
    if (!cached) {
        cached = std::make_shared<AudioClipStruct>();
        cached->clip = load(name);
    }
    return cached;
}

// Uses the first channel, so a new interface sound cuts off what plays there, a story's static
// sound included.
void AudioManager::PlaySound(const std::string& sound, bool loop) {
    if (sound.empty() || !soundSource) return;
    StartEffect(*soundSource, Cached("sound_" + sound, LoadSound, sound)->clip, loop);
}

void AudioManager::PlayButton1() {
    if (!Hook("PlayButton1")) PlaySound(AudioHelper::GetSound(Sound::Confirm));
}

void AudioManager::PlaySoundByStruct(const AudioClipRef& clipStruct, int loopCount, float bgmVol, float sec) {
    if (!clipStruct || !soundSource) return;
    engine::SceneObject& parent = soundSource->Owner();
    const std::vector<AudioChannel*> channels = parent.GetAll<AudioChannel>();
    // Overlapping sounds need channels of their own: an idle one is used again, and a new one is
    // made when all are busy. Its name is the number of channels so far, which SoundTimerCallBack
    // reads later to decide whether to keep it.
    const auto idle = std::find_if(channels.begin(), channels.end(), [](auto* each) { return !each->Playing(); });
    AudioChannel& channel = idle != channels.end() ? **idle : AddChannel(std::to_string(channels.size()), parent);
    // Noted before StartStorySound, which lowers the music.
    clipStruct->bgmVol = musicSource->Volume();
    // A count of 2 or more means looping until the timer ends it; 0 and 1 play once.
    StartStorySound(clipStruct, channel, loopCount > 1, bgmVol, sec);
}

void AudioManager::PlayStaticSound(const std::string& sound, bool isLoop, float bgmVol, float sec) {
    if (Hook("PlayStaticSound", {sound, isLoop}) || !soundSource) return;
    PlayStaticSoundByStruct(Cached("sound_" + sound, LoadSound, sound), isLoop, bgmVol, sec);
}

// Stays on the first channel, so it replaces what plays there instead of overlapping it.
void AudioManager::PlayStaticSoundByStruct(const AudioClipRef& clipStruct, bool loop, float bgmVol, float sec) {
    if (!clipStruct || !soundSource) return;
    clipStruct->bgmVol = bgmVol;
    StartStorySound(clipStruct, *soundSource, loop, bgmVol, sec);
}

void AudioManager::StartStorySound(const AudioClipRef& clipStruct, AudioChannel& channel, bool loop, float bgmVol,
                                   float sec) {
    // Must come before the timer and the entry below, since both note the count of plays that it
    // raises.
    StartEffect(channel, clipStruct->clip, loop);
    clipStruct->audioSrouce = channel;
    clipStruct->isAutoComplete = sec <= 0;
    // A given time wins over the clip's length: for a clip of 3.5 seconds, `sec` 2 gives 2 and
    // `sec` 0 gives 3.5. Without a clip the time is 0.
    clipStruct->seconed = sec > 0 ? sec : clipStruct->clip ? clipStruct->clip->Length() : 0;
    const TimerRef end = TimerManager::AddGameTimer(clipStruct->seconed, &AudioManager::SoundTimerCallBack,
                                                    {clipStruct, engine::Ref<AudioChannel>(channel), channel.plays});
    // The sound itself waits in the background, and a running timer would end it before it is
    // heard.
    if (systemPause) end->Pause();
    storySounds.push_back({clipStruct, end, channel, channel.plays, clipStruct->isAutoComplete, bgmVol});
    // Needed again after StartEffect, whose call came before this sound had its entry.
    MakeMusicGiveWay();
}

void AudioManager::SoundTimerCallBack(Timer&, const TimerArgs& args) {
    if (args.size() == 1) {  // a script names the sound alone: its time is over now
        // Walks a copy, because each call comes back into this function and MakeMusicGiveWay then
        // removes entries from the list.
        for (const StorySound& each : std::vector(storySounds))
            if (each.sound.get() == args[0].Object()) each.end->Call();
        return;
    }
    if (args.size() != 3 || !args[0].As<AudioClipRef>()) return;
    const auto channel = args[1].Get<engine::Ref<AudioChannel>>();
    // The channel may have been destroyed or have started another sound since; then there is
    // nothing left to stop.
    if (channel && channel->plays == args[2].Get<int>()) {
        channel->Stop();
        // Two more channels are kept for the next sounds.
        if (core::TryParseInteger<int>(channel->Name()).value_or(0) > 2) channel->Owner().Destroy();
    }
    MakeMusicGiveWay();
}

// Stops the first channel whatever it plays; the name is for the script's hook.
void AudioManager::StopStaticSound(const std::string& sound) {
    if (Hook("StopStaticSound", {sound}) || !soundSource) return;
    soundSource->Stop();
    // Raised without a new sound, so that the stopped one's entry is dropped and its timer finds
    // nothing to stop.
    ++soundSource->plays;
    MakeMusicGiveWay();
}

void AudioManager::StopSound(const std::string& sound) {
    if (Hook("StopSound", {sound}) || !soundSource) return;
    const auto found = audioClipDict.find("sound_" + sound);
    if (found != audioClipDict.end()) StopSoundByStruct(found->second);
}

// Their ends come early.
void AudioManager::StopSoundByStruct(const AudioClipRef& clipStruct) {
    // A copy again, since ending a sound changes the list. Sounds with a given time are passed
    // over and run until their timer.
    for (const StorySound& each : std::vector(storySounds))
        if (each.sound == clipStruct && each.isAutoComplete) each.end->Call();
}

void AudioManager::StopStorySounds() {
    for (const StorySound& each : std::vector(storySounds)) each.end->Call();
}

void AudioManager::SoundFade(const std::string& sound, float toVolume, float durtime) {
    if (Hook("SoundFade", {sound, toVolume, durtime}) || !soundSource) return;
    // Compares the clip's own name, without the "sound_" of the cache, and fades the first channel
    // that has it.
    for (AudioChannel* each : soundSource->Owner().GetAll<AudioChannel>())
        if (each->clip && each->clip->name == sound) return FadeSound(*each, toVolume, durtime);
}

void AudioManager::AllSoundFade(float toVolume, float durtime) {
    if (!soundSource) return;
    for (AudioChannel* each : soundSource->Owner().GetAll<AudioChannel>()) FadeSound(*each, toVolume, durtime);
}

void AudioManager::PushPlaySoundByStruct(const AudioClipRef& clipStruct) {
    if (!clipStruct) return;
    // The same clip is listed once and its loops add up: 1 and then 2 make one entry with 3.
    const auto same = std::find_if(audioClipStructList.begin(), audioClipStructList.end(),
                                   [&](const AudioClipRef& each) { return each->clip == clipStruct->clip; });
    if (same == audioClipStructList.end())
        audioClipStructList.push_back(clipStruct);
    else
        (*same)->loop += clipStruct->loop;
}

// --- Music

void AudioManager::StartMusic(const engine::SoundRef& clip, int loop, float fadeIn) {
    if (!musicSource) return;
    // A piece still loading would otherwise replace this one when it arrives.
    awaitedMusic.clear();
    // The end of the former piece would take the new one with it.
    if (musicEnds && musicSource->fade.Running()) {
        musicSource->fade.Stop();
        SetMusicShare(1);
    }
    // Pieces cross over in 0.6 seconds; after silence the new one starts at once.
    const float fade = musicSource->Playing() ? kMusicFade : 0;
    musicSource->Stop(fade);
    if (fadeIn > 0) FadeMusic(1, fadeIn, 0);  // first, or its beginning would be heard at full volume
    Start(*musicSource, clip, loop > 1, fade);
}

void AudioManager::PlayBackGround(const std::string& str, int loop, bool isSync) {
    if (instance->ScriptCall("AsynPlayBackGround") || !musicSource) return;
    const std::string key = "music_" + str;
    if (!isSync || audioClipDict.contains(key)) return PlayMusicVal(Cached(key, LoadMusic, str)->clip, loop);
    // The latest request counts. If A and then B are asked for, A is still cached when it arrives,
    // but only B plays.
    awaitedMusic = key;
    Resource::ResourceManager::LoadMusic(str, true, [key, loop](const engine::SoundRef& clip) {
        AudioClipRef& cached = audioClipDict[key];
        // Another request for the same piece may have filled the entry during the load; that one
        // is kept.
        if (!cached) {
            cached = std::make_shared<AudioClipStruct>();
            cached->clip = clip;
        }
        if (awaitedMusic == key) PlayMusicVal(cached->clip, loop);
    });
}

void AudioManager::FadeMusic(float toShare, float seconds, float fromShare, std::function<void()> action) {
    if (!musicSource) return;
    // Lets StartMusic tell a fade that ends the piece from one that merely changes its share.
    musicEnds = toShare <= 0;
    musicSource->Fade(fromShare < 0 ? musicShare : fromShare, toShare, seconds, &AudioManager::SetMusicShare,
                      std::move(action));
}

void AudioManager::BackGroundFade(float toVolume, float durtime, float fromVolum, const std::function<void()>& action) {
    // Turns volumes into shares: at a reader's volume of 0.5, a target of 0.25 is a share of 0.5.
    // The default of -1 stays negative and so still means the share of now. At volume 0 it divides
    // by 1 instead.
    const float whole = MusicValume > 0 ? MusicValume : 1;
    FadeMusic(toVolume / whole, durtime, fromVolum / whole, action);
}

void AudioManager::StopBackGroundMusic() {
    if (!musicSource) return;
    awaitedMusic.clear();
    musicSource->fade.Stop();
    musicSource->Stop();
    SetMusicShare(1);  // a fade may have led to silence, which the next piece should not inherit
}
void AudioManager::PauseBackGroundMusic() {
    if (!musicSource) return;
    musicSource->Pause();
    // Music paused on purpose must stay so when the app comes back.
    std::erase(paused, musicSource);
}
void AudioManager::ResumeBackGroundMusic() {
    // In the background it only joins the list, and SystemResume starts it.
    if (systemPause)
        paused.push_back(musicSource);
    else if (musicSource)
        musicSource->Resume();
}

// --- The app as a whole

void AudioManager::SystemPause() {
    if (!gameObject) return;
    systemPause = true;
    for (const StorySound& each : storySounds) each.end->Pause();
    for (AudioChannel* each : gameObject->GetAll<AudioChannel>()) {
        // A channel that was already silent or paused must not be woken by SystemResume.
        if (!each->Playing()) continue;
        each->Pause();
        paused.push_back(each);
    }
}

void AudioManager::SystemResume() {
    systemPause = false;
    for (const StorySound& each : storySounds) each.end->Play();
    // The list is emptied as it is read, and channels destroyed meanwhile are skipped.
    for (const auto& each : std::exchange(paused, {}))
        if (each) each->Resume();
}

// --- Memory

void AudioManager::Release() {
    Resource::ResourceManager::RemoveABAllRes("music");
    Resource::ResourceManager::RemoveABAllRes("sound");
    // Later calls load anew. Story sounds under way keep their structs through their own
    // references.
    audioClipDict.clear();
}

void AudioManager::PreLoadAudio(const std::string&) { instance->ScriptCall("PreLoadAudio"); }
void AudioManager::PreLoadResource() {
    PreLoadAudio("DaAo");
    PreLoadAudio("DaAo_2");
}

// A script has no timer for it.
static void EndSound(Timer*, const TimerArgs& args) {
    // The callback does not use its timer but takes a reference, so an empty one stands in for the
    // script's pointer.
    AudioManager::SoundTimerCallBack(*Timer::Create(TimerType::Game, {}), args);
}

CLASS_MEMBERS(AudioChannel, engine::AudioSource, plays)
CLASS_MEMBERS(AudioClipStruct, core::Object, audioSrouce, isAutoComplete, seconed, bgmVol, loop, clip)
CLASS_MEMBERS(AudioManager, HotFix::ScriptBase, PROPERTY(instance), SoundValume, MusicValume, SetMusicValume,
              SetSoundValume, PlaySound, PlayButton1, PlaySoundByStruct, PlayStaticSound, PlayStaticSoundByStruct,
              StopStaticSound, StopSound, SoundFade, AllSoundFade, PushPlaySoundByStruct, PlayMusicVal, PlayBackGround,
              BackGroundFade, BGMTimerCallBack, StopBackGroundMusic, PauseBackGroundMusic, ResumeBackGroundMusic,
              SystemPause, SystemResume, Release, PreLoadAudio, PreLoadResource, Init,
              NAMED(SoundTimerCallBack, &EndSound), READ_ONLY(gameObject), READ_ONLY(soundSource),
              READ_ONLY(musicSource), audioClipDict, audioClipStructList, READ_ONLY(systemPause))
