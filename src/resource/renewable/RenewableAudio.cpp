/*
 * Plays a piece of music by key, from the pool at once or after a fetch that ends in Create. Both
 * ways meet in Play, which decides whether it is heard.
 */
#include "resource/renewable/RenewableAudio.h"

#include "app/audio/AudioManager.h"
#include "core/Log.h"
#include "resource/renewable/RenewablePool.h"
#include "story/player/GameLogic.h"

void RenewableAudio::PlayMusic(const std::string& wanted, int order, Callback callBack) {
    if (wanted.empty()) return;
    Want(wanted);
    const auto clip = RenewablePool::Pop<engine::SoundRef>(cache, wanted);
    if (!clip) return Get(wanted, {}, order, callBack);
    key = wanted;
    callBack();
    Play(clip);
}

void RenewableAudio::Create(const Delivery& handle) {
    // Views that share a fetch get the same secret, so the first one pools the sound and the
    // others find it there.
    if (!RenewablePool::Exist(cache, handle.key, handle.secret)) {
        if (!handle.Get<engine::SoundRef>()) return core::Log::Warning("{} 无法解析！", handle.key);
        RenewablePool::Push(cache, handle.key, handle.secret, handle.recent, handle.source);
    }
    // Pooled even when this view is inactive or wants another key by now; just the playing is
    // skipped.
    if (Owner().Active() && current == handle.key) Play(RenewablePool::Pop<engine::SoundRef>(cache, handle.key));
}

void RenewableAudio::Play(const engine::SoundRef& clip) {
    if (!enable || !clip) return;
    // Kept before the check for a story, so m_clip holds the piece even when it is not started.
    m_clip = clip;
    if (!GameLogic::inGame) AudioManager::PlayMusicVal(clip, loop ? 2 : 0);
}

CLASS_MEMBERS(RenewableAudio, RenewableBase, enable, loop, m_clip, PlayMusic, Play)
