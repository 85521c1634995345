#pragma once

// A piece of music of the content server: that of a book's cover.

#include "engine/audio/Audio.h"
#include "resource/renewable/RenewableBase.h"

class RenewableAudio : public RenewableBase {
    CLASS_TYPE(RenewableAudio)

public:
    RenewableAudio() { cache = RPKey::AudioCover; }

    bool enable = false, loop = false;
    engine::SoundRef m_clip;

    void PlayMusic(const std::string& key, int order = 0, Callback callBack = {});
    // Only while enabled, and never over a story.
    void Play(const engine::SoundRef& clip);

    DownloadFileType fileType() const override { return DownloadFileType::Audio; }
    void Create(const Delivery& handle) override;
};
