#include "engine/audio/Audio.h"

#include <SDL.h>
#include <sndfile.h>

#include <cstring>
#include <mutex>
#include <stdexcept>
#include <utility>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/audio/SoundReader.h"

namespace engine {

namespace {
constexpr int kRate = 44100;
constexpr float kFirstPause = 2;
// A voice never starts, stops or changes its loudness faster than this: a jump in the wave is heard as a click.
constexpr float kShortestRamp = 0.006f;
// A longer sound stays packed and is decoded while it plays: three minutes would take 32 MB.
constexpr int kLongestDecodedSeconds = 10;
constexpr int kLongestSeconds = 20 * 60;
}  // namespace

struct SoundClip::Data {
    int channels = 1, rate = kRate;
    std::size_t frames = 0;
    std::vector<std::int16_t> samples;  // of a long one only the first few
    std::string packed;                 // the file of a long one
};

SoundClip::SoundClip(std::string name, std::unique_ptr<Data> data) : name(std::move(name)), data(std::move(data)) {}
SoundClip::~SoundClip() = default;
float SoundClip::Length() const { return static_cast<float>(data->frames) / static_cast<float>(data->rate); }
std::size_t SoundClip::BytesHeld() const { return data->samples.size() * sizeof(std::int16_t) + data->packed.size(); }

std::shared_ptr<SoundClip> SoundClip::Decode(std::string_view bytes, std::string name) {
    SoundReader reader(bytes);
    auto data = std::make_unique<Data>();
    data->channels = reader.channels;
    data->rate = reader.rate;
    const std::int64_t longest = std::int64_t{reader.rate} * kLongestSeconds;
    // Some files do not say how long they are, and some lie.
    const std::int64_t frames = reader.statedFrames <= longest ? reader.statedFrames : reader.CountFrames(longest);
    if (frames > longest) throw std::runtime_error("the sound is longer than 20 minutes");
    if (frames > reader.rate * kLongestDecodedSeconds) {
        reader.ReadOn(data->samples);
        data->frames = static_cast<std::size_t>(frames);
        data->packed = bytes;
    } else {
        while (reader.ReadOn(data->samples)) {
        }
        data->frames = data->samples.size() / data->channels;
    }
    if (data->samples.empty()) throw std::runtime_error("the sound is empty");
    data->samples.shrink_to_fit();
    return std::make_shared<SoundClip>(std::move(name), std::move(data));
}

struct AudioSystem::Mixer {
    struct Voice {
        std::uint64_t id;
        SoundRef clip;
        std::unique_ptr<SoundReader> reader;  // of a long clip
        double at = 0;                        // frames of the clip
        bool loop = false, paused = false, stopping = false, ended = false;
        float gain = 0, target = 1, step = 0;  // gain moves to target by step a frame

        void Ramp(float to, float seconds) {
            target = to;
            step = std::abs(to - gain) / (std::max(seconds, kShortestRamp) * kRate);
        }
        // The beginning is always at hand, so the last frame of a loop can look at the first.
        float Sample(std::size_t frame, int channel) {
            const std::size_t index = frame * clip->data->channels + channel;
            return index < clip->data->samples.size() ? clip->data->samples[index] : reader->Sample(frame, channel);
        }
        // Silent and meant to be: it needs no mixing.
        bool Resting() const { return paused && gain == 0; }
    };

    std::mutex mutex;  // the device's thread mixes
    std::vector<Voice> voices;
    std::uint64_t lastId = 0;
    bool isHeard = false;  // on a device, when there is one
    SDL_AudioDeviceID device = 0;
    float sinceLook = 0, pause = kFirstPause;  // seconds since a device was looked for, and until the next look
    std::vector<float> sum;
    std::vector<std::int16_t> out;
    SNDFILE* recording = nullptr;
    double owed = 0;  // frames that the silent clock has not mixed yet

    // Adds a voice to `to` (stereo), or only moves it on when there is nobody to hear it.
    static void Mix(Voice& voice, float* to, int frames) {
        const SoundClip::Data& data = *voice.clip->data;
        const double speed = static_cast<double>(data.rate) / kRate;
        const auto length = static_cast<double>(data.frames);
        const bool stereo = data.channels == 2;
        for (int i = 0; i < frames; ++i) {
            if (voice.gain != voice.target) {
                const float left = voice.target - voice.gain;
                voice.gain = std::abs(left) <= voice.step ? voice.target : voice.gain + std::copysign(voice.step, left);
                if (voice.gain == 0 && voice.target == 0 && voice.stopping) voice.ended = true;
            }
            if (voice.ended || voice.Resting()) return;
            if (voice.at >= length) {
                if (!voice.loop) {
                    voice.ended = true;
                    return;
                }
                voice.at = std::fmod(voice.at, length);
            }
            if (to) {
                const auto frame = static_cast<std::size_t>(voice.at);
                std::size_t next = frame + 1;
                if (next >= data.frames) next = voice.loop ? 0 : frame;
                const float part = static_cast<float>(voice.at - static_cast<double>(frame));
                for (int side = 0; side < 2; ++side) {
                    const int channel = stereo ? side : 0;
                    const float a = voice.Sample(frame, channel), b = voice.Sample(next, channel);
                    to[i * 2 + side] += (a + (b - a) * part) * voice.gain;
                }
            }
            voice.at += speed;
        }
    }

    const std::vector<std::int16_t>& MixAll(int frames, bool heard) {
        sum.assign(heard ? frames * 2 : 0, 0.f);
        for (Voice& voice : voices) Mix(voice, heard ? sum.data() : nullptr, frames);
        // A source that played is asked whether it still does, so only what nobody can ask about is taken away here.
        std::erase_if(voices, [](const Voice& v) { return v.ended; });
        out.resize(sum.size());
        for (std::size_t i = 0; i < sum.size(); ++i) {
            // Several loud sounds at once bend softly instead of being cut off.
            const float x = sum[i] / 32768.f, loud = std::abs(x);
            const float y = loud <= 0.8f ? x : std::copysign(0.8f + 0.2f * std::tanh((loud - 0.8f) / 0.2f), x);
            out[i] = static_cast<std::int16_t>(std::lround(y * 32767.f));
        }
        if (recording) sf_write_short(recording, out.data(), static_cast<sf_count_t>(out.size()));
        return out;
    }

    Voice* Find(std::uint64_t id) {
        for (Voice& voice : voices)
            if (voice.id == id) return &voice;
        return nullptr;
    }

    void OpenDevice() {
        if (!SDL_WasInit(SDL_INIT_AUDIO) && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
        SDL_AudioSpec wanted{};
        wanted.freq = kRate;
        wanted.format = AUDIO_S16SYS;
        wanted.channels = 2;
        wanted.samples = 512;  // 12 ms: a press is heard within a frame
        wanted.userdata = this;
        wanted.callback = [](void* self, Uint8* to, int bytes) {
            auto& m = *static_cast<Mixer*>(self);
            const std::lock_guard lock(m.mutex);
            std::memcpy(to, m.MixAll(bytes / 4, true).data(), static_cast<std::size_t>(bytes));
        };
        device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (device) SDL_PauseAudioDevice(device, 0);
    }

    // A device that was pulled out, or whose sound server has ended, never plays again, and nobody tells when that
    // server is back.
    void KeepDevice(float dt) {
        if (SDL_GetAudioDeviceStatus(device) != SDL_AUDIO_STOPPED) {
            pause = kFirstPause;
            return;
        }
        if (device) SDL_CloseAudioDevice(std::exchange(device, 0));
        if ((sinceLook += dt) < pause) return;
        sinceLook = 0;
        pause = std::min(2 * pause, 60.f);  // a look may stop the app for 0.1 s, and some machines have no sound
        // SDL keeps to the kind of sound server that it found first, and that may have been none.
        if (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 && SDL_GetNumAudioDevices(0) != 0) OpenDevice();
    }
};

AudioSystem::AudioSystem(bool device) : mixer(std::make_unique<Mixer>()) {
    if (!device) return;
    mixer->isHeard = true;
    mixer->OpenDevice();
    if (!mixer->device)
        core::Log::Warning("No sound: this device's audio output cannot be opened ({}).", SDL_GetError());
}

AudioSystem::~AudioSystem() {
    if (mixer->device) SDL_CloseAudioDevice(mixer->device);
    StopRecording();
}

void AudioSystem::Advance(float dt) {
    if (mixer->isHeard) mixer->KeepDevice(dt);
    if (mixer->device) return;
    mixer->owed += static_cast<double>(dt) * kRate;
    const int frames = static_cast<int>(mixer->owed);
    mixer->owed -= frames;
    if (frames > 0 && (mixer->recording || !mixer->voices.empty())) mixer->MixAll(frames, mixer->recording != nullptr);
}

void AudioSystem::Record(const std::string& wavPath) {
    StopRecording();
    SF_INFO info{};
    info.samplerate = kRate;
    info.channels = 2;
    info.format = SF_FORMAT_WAV | SF_FORMAT_PCM_16;
    SNDFILE* file = sf_open(wavPath.c_str(), SFM_WRITE, &info);
    if (!file) throw std::runtime_error("cannot write " + wavPath + ": " + sf_strerror(nullptr));
    const std::lock_guard lock(mixer->mutex);
    mixer->recording = file;
}

void AudioSystem::StopRecording() {
    const std::lock_guard lock(mixer->mutex);
    if (mixer->recording) sf_close(mixer->recording);
    mixer->recording = nullptr;
}

// --- One channel

void AudioSource::SetVolume(float value) {
    volume = value > 0 ? std::min(value, 1.f) : 0;  // what is no number would silence every other sound too
    auto& mixer = *Engine::Get().audio->mixer;
    const std::lock_guard lock(mixer.mutex);
    if (auto* playing = mixer.Find(voice); playing && !playing->paused && !playing->stopping) playing->Ramp(volume, 0);
}

void AudioSource::Play(float fadeIn) {
    Stop();
    if (!clip) return;
    auto& mixer = *Engine::Get().audio->mixer;
    AudioSystem::Mixer::Voice started;
    if (!clip->data->packed.empty()) started.reader = std::make_unique<SoundReader>(clip->data->packed);
    const std::lock_guard lock(mixer.mutex);
    started.id = voice = ++mixer.lastId;
    started.clip = clip;
    started.loop = loop;
    // A short sound begins with its own attack; only a fade starts from silence.
    if (fadeIn > 0)
        started.Ramp(volume, fadeIn);
    else
        started.gain = started.target = volume;
    mixer.voices.push_back(std::move(started));
}

void AudioSource::Stop(float fadeOut) {
    auto& mixer = *Engine::Get().audio->mixer;
    const std::lock_guard lock(mixer.mutex);
    if (auto* playing = mixer.Find(voice)) {
        playing->stopping = true;
        playing->Ramp(0, fadeOut);
        if (playing->gain == 0) playing->ended = true;
    }
    voice = 0;
}

void AudioSource::Pause() {
    auto& mixer = *Engine::Get().audio->mixer;
    const std::lock_guard lock(mixer.mutex);
    if (auto* playing = mixer.Find(voice)) {
        playing->paused = true;
        playing->Ramp(0, 0);
    }
}

void AudioSource::Resume() {
    auto& mixer = *Engine::Get().audio->mixer;
    const std::lock_guard lock(mixer.mutex);
    if (auto* playing = mixer.Find(voice)) {
        playing->paused = false;
        playing->Ramp(volume, 0);
    }
}

bool AudioSource::Playing() const {
    auto& mixer = *Engine::Get().audio->mixer;
    const std::lock_guard lock(mixer.mutex);
    const auto* playing = mixer.Find(voice);
    return playing && !playing->paused;
}

float AudioSource::Position() const {
    auto& mixer = *Engine::Get().audio->mixer;
    const std::lock_guard lock(mixer.mutex);
    const auto* playing = mixer.Find(voice);
    return playing ? static_cast<float>(playing->at / playing->clip->data->rate) : 0;
}

void AudioSource::OnDisable() { Stop(); }
void AudioSource::OnDestroy() { Stop(); }

CLASS_MEMBERS(AudioSource, Component, loop, Play, Stop, Pause, Resume, Playing, Position,
              ACCESSOR(volume, Volume, SetVolume))

}  // namespace engine
