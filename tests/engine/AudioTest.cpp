#include "engine/audio/Audio.h"

#include <cmath>
#include <cstring>

#include "EngineFixture.h"
#include "core/Files.h"
#include "engine/io/Workers.h"

namespace engine {

namespace {

constexpr int kRate = 44100;

// A second of a low tone, as a WAV file.
std::string Tone(float seconds = 1) {
    std::string file;
    const auto put = [&](auto value) { file.append(reinterpret_cast<const char*>(&value), sizeof value); };
    const auto count = static_cast<std::uint32_t>(seconds * kRate);
    file += "RIFF";
    put(36 + count * 2);
    file += "WAVEfmt ";
    put(std::uint32_t{16});
    put(std::uint16_t{1});
    put(std::uint16_t{1});
    put(std::uint32_t{kRate});
    put(std::uint32_t{kRate * 2});
    put(std::uint16_t{2});
    put(std::uint16_t{16});
    file += "data";
    put(count * 2);
    for (std::uint32_t i = 0; i < count; ++i) put(static_cast<std::int16_t>(12000 * std::sin(i * 0.03)));
    return file;
}

}  // namespace

class AudioTest : public EngineTest {
protected:
    AudioSource& source = Make("source").Add<AudioSource>();
    void Run(float seconds) {
        for (float t = 0; t < seconds - 1e-4f; t += 0.01f) engine.Tick(0.01f);
    }
};

TEST_F(AudioTest, SoundsEndInTimeWithoutADevice) {
    source.clip = SoundClip::Decode(Tone(), "tone");
    EXPECT_NEAR(source.clip->Length(), 1, 1e-3);
    source.Play();
    Run(0.5f);
    EXPECT_TRUE(source.Playing());
    source.Pause();
    Run(2);
    EXPECT_FALSE(source.Playing());
    source.Resume();
    Run(0.3f);
    EXPECT_TRUE(source.Playing());
    Run(0.5f);
    EXPECT_FALSE(source.Playing());
    source.loop = true;
    source.Play();
    Run(3);
    EXPECT_TRUE(source.Playing());
    source.SetVolume(std::nanf(""));
    EXPECT_EQ(source.Volume(), 0);
}

// The tone itself never changes by more than 360 from one sample to the next, so a larger step is a click.
TEST_F(AudioTest, NothingClicks) {
    const std::string path = testing::TempDir() + "clicks.wav";
    source.clip = SoundClip::Decode(Tone(), "tone");
    source.loop = true;
    engine.audio->Record(path);
    source.Play(0.2f);
    Run(0.4f);
    source.SetVolume(0.1f);
    Run(0.1f);
    source.SetVolume(1);
    Run(0.1f);
    source.Pause();
    Run(0.1f);
    source.Resume();
    Run(0.1f);
    source.Stop();
    Run(0.1f);
    engine.audio->StopRecording();

    const std::string wav = core::Files::Read(path).value();
    std::vector<std::int16_t> samples((wav.size() - 44) / 2);
    std::memcpy(samples.data(), wav.data() + 44, samples.size() * 2);
    int largest = 0, loudest = 0;
    for (std::size_t i = 2; i < samples.size(); i += 2) {
        largest = std::max(largest, std::abs(samples[i] - samples[i - 2]));
        loudest = std::max(loudest, std::abs(samples[i]));
    }
    EXPECT_GT(loudest, 11000);
    EXPECT_LT(largest, 500);
    EXPECT_EQ(samples.back(), 0);
    core::Files::Remove(path);
}

TEST_F(AudioTest, BrokenSoundsAreRefusedWithAReason) {
    for (const std::string& bytes : {std::string(), std::string("not a sound"), Tone().substr(0, 20)})
        EXPECT_THROW(SoundClip::Decode(bytes, "broken"), std::runtime_error);
}

TEST_F(AudioTest, WorkersAnswerOnTheMainThreadUnlessNobodyWaits) {
    SceneObject& gone = Make("gone");
    std::vector<int> answers;
    std::string error;
    engine.workers->Run<int>(
        nullptr, [] { return 1; }, [&](int n) { answers.push_back(n); });
    engine.workers->Run<int>(
        gone, [] { return 2; }, [&](int n) { answers.push_back(n); });
    engine.workers->Run<int>(
        nullptr, []() -> int { throw std::runtime_error("no bytes"); }, [&](int n) { answers.push_back(n); },
        [&](const std::string& text) { error = text; });
    gone.Destroy();
    EXPECT_EQ(Outstanding::Count(), 3);
    while (engine.workers->Pending()) engine.Tick(0.001f);
    EXPECT_THAT(answers, testing::ElementsAre(1));
    EXPECT_EQ(error, "no bytes");
    EXPECT_EQ(Outstanding::Count(), 0);
}

}  // namespace engine
