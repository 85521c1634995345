#pragma once

// Sounds and where they are played. Without a device sounds run silently and still end in time.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace engine {

class SoundClip {
public:
    // From the bytes of an OGG, WAV or MP3 file; throws with the reason. Workers may call it.
    static std::shared_ptr<SoundClip> Decode(std::string_view bytes, std::string name);
    const std::string name;
    float Length() const;           // seconds
    std::size_t BytesHeld() const;  // a long one stays packed, and is decoded while it plays
    struct Data;
    std::unique_ptr<Data> data;
    SoundClip(std::string name, std::unique_ptr<Data> data);
    ~SoundClip();
};
using SoundRef = std::shared_ptr<SoundClip>;

// One channel: what it plays can be paused, replaced, and made louder without a click.
class AudioSource : public Component {
    CLASS_TYPE(AudioSource)

public:
    SoundRef clip;
    bool loop = false;
    float Volume() const { return volume; }
    void SetVolume(float value);  // 0 to 1, heard at once
    void Play(float fadeIn = 0);  // from the start
    void Stop(float fadeOut = 0);
    void Pause();
    void Resume();
    bool Playing() const;  // false while paused, and once the clip has ended
    float Position() const;

protected:
    void OnDisable() override;
    void OnDestroy() override;

private:
    float volume = 1;
    std::uint64_t voice = 0;
};

class AudioSystem {
public:
    explicit AudioSystem(bool device);
    ~AudioSystem();
    // Without a device: moves the silent clock on, and mixes into the recording where one is kept.
    void Advance(float dt);
    // All that would be heard, 44.1 kHz stereo 16 bit, to a WAV file; for tests and driven runs.
    void Record(const std::string& wavPath);
    void StopRecording();

private:
    friend class AudioSource;
    struct Mixer;
    std::unique_ptr<Mixer> mixer;
};

}  // namespace engine
