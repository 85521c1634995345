/*
 * Builds short sounds in memory, plays them through the fixture's AudioSource and compares what
 * comes out with simple sums. Time passes through engine ticks of a hundredth of a second, so
 * playing, pausing and looping can be checked without a device. Where the output itself matters, a
 * test calls Record, plays, and then calls Listen, which ends the recording and measures its
 * loudness and its jumps. Two tests make an AudioSystem of their own and steer SDL through
 * environment variables to see a device lost or found late.
 */
#include "engine/audio/Audio.h"

#include <SDL2/SDL.h>
#include <sndfile.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numbers>
#include <thread>

#include "EngineFixture.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/TemporaryFolder.h"
#include "engine/io/Assets.h"

namespace engine {

namespace {

using namespace std::literals;

constexpr int kRate = 44100;

// A second of a low tone, as a WAV file.
std::string Tone(float seconds = 1) {
    std::string file;
    const auto put = [&](auto value) { file.append(reinterpret_cast<const char*>(&value), sizeof value); };
    const auto count = static_cast<std::uint32_t>(seconds * kRate);
    file += "RIFF";
    // This size leaves out the first eight bytes of the file: 44 bytes of header less 8 are 36,
    // plus two bytes a sample. One second has 44100 samples, so it says 88236.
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

// The same tone as an OGG file, or as another one.
std::string OggTone(float loudness, int seconds = 2, int format = SF_FORMAT_OGG | SF_FORMAT_VORBIS) {
    const TemporaryFolder folder;
    const std::string path = folder.path + "/tone";
    SF_INFO info{0, kRate, 1, format, 0, 0};
    SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
    for (int i = 0; i < seconds * kRate; ++i) {
        // A wave takes 210 samples and 44100 / 210 is 210, so whole seconds end where a wave ends
        // and the tone can loop without a jump. From sample to sample it moves by at most 2π / 210
        // of its loudness: about 353 of 32767 at 0.36.
        const auto sample = static_cast<float>(loudness * std::sin(i * 2 * std::numbers::pi / 210));
        sf_write_float(file, &sample, 1);
    }
    // Closing writes out what is still buffered, so it has to come before the file is read back.
    sf_close(file);
    return core::Files::Read(path).value();
}

// The head says so many frames, in its last five bytes; 0: nobody knows.
std::string FlacTone(int seconds, std::string_view saidFrames) {
    // Bytes 22 to 25 are the low 32 bits of the frame count in the STREAMINFO block. The four bits
    // above them stay 0 for tones this short, so four new bytes replace the whole number. The view
    // must be four bytes long, or everything behind it would shift.
    return OggTone(0.36f, seconds, SF_FORMAT_FLAC | SF_FORMAT_PCM_16).replace(22, 4, saidFrames);
}

}  // namespace

class AudioTest : public EngineTest {
protected:
    AudioSource& source = Make("source").Add<AudioSource>();
    void Run(float seconds) {
        // The small margin keeps float rounding from adding a tick at the end: 0.1 seconds are ten
        // ticks, even if their sum falls just short of 0.1.
        for (float t = 0; t < seconds - 1e-4f; t += 0.01f) engine.Tick(0.01f);
    }

    const TemporaryFolder folder;
    // Declared after the folder, because members are made in that order and this one reads the
    // folder's path.
    const std::string path = folder.path + "/heard.wav";
    struct Heard {
        int loudest = 0, largestStep = 0, last = 0;
    };
    // Ends the recording.
    Heard Listen() {
        // Comes first, so that the file is complete when it is read. What follows the 44 bytes of
        // header is taken as 16-bit samples.
        engine.audio->StopRecording();
        const std::string wav = core::Files::Read(path).value();
        std::vector<std::int16_t> samples((wav.size() - 44) / 2);
        std::memcpy(samples.data(), wav.data() + 44, samples.size() * 2);
        Heard heard;
        // Steps by two to follow one channel of the stereo recording; comparing left with right
        // would count as a jump. The first sample is compared with 0, so a sound that starts
        // abruptly shows up as well.
        for (std::size_t i = 0; i < samples.size(); i += 2) {
            heard.loudest = std::max(heard.loudest, std::abs(samples[i]));
            heard.largestStep = std::max(heard.largestStep, std::abs(samples[i] - heard.last));
            heard.last = samples[i];
        }
        return heard;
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
    // Half a second and 0.3 make 0.8 of the one-second clip, as the two paused seconds do not
    // count. The next half second passes its end.
    Run(0.3f);
    EXPECT_TRUE(source.Playing());
    Run(0.5f);
    EXPECT_FALSE(source.Playing());
    source.loop = true;
    source.Play();
    Run(3);
    EXPECT_TRUE(source.Playing());
    // A volume that is not a number is taken as silence.
    source.SetVolume(std::nanf(""));
    EXPECT_EQ(source.Volume(), 0);
}

// Twelve seconds hold whole waves, so the loop has no seam. The first five pass while nobody listens.
TEST_F(AudioTest, LongMusicIsDecodedWhileItPlays) {
    // The two FLAC heads claim 0 and 4294967295 frames, yet the length must come out as 12 seconds
    // each time. The first needs the sv suffix: as a plain C string it would end at its first zero
    // and be empty.
    for (const std::string& file : {OggTone(0.36f, 12), FlacTone(12, "\0\0\0\0"sv), FlacTone(12, "\xff\xff\xff\xff")}) {
        source.clip = SoundClip::Decode(file, "music");
        EXPECT_EQ(source.clip->Length(), 12);
        // Decoded, twelve seconds would take 12 * 44100 * 2 = 1058400 bytes. The bound shows that
        // the clip keeps about the size of its file instead.
        EXPECT_LT(source.clip->BytesHeld(), file.size() + 5000);
        source.loop = true;
        source.Play();
        Run(5);
        source.Pause();
        Run(0.1f);
        engine.audio->Record(path);
        source.Resume();
        Run(9);
        // Five seconds before the pause and nine after it make 14, which is 2 into the second
        // round. The recording therefore holds the seam at 12.
        EXPECT_NEAR(source.Position(), 2, 0.1);
        const Heard heard = Listen();
        EXPECT_GT(heard.loudest, 11000);
        EXPECT_LT(heard.largestStep, 700);
    }
    // A short sound is held decoded, two bytes a sample, even when its head does not know the
    // length.
    EXPECT_EQ(SoundClip::Decode(FlacTone(2, "\0\0\0\0"sv), "short")->BytesHeld(), 2 * kRate * sizeof(std::int16_t));
}

// The tone itself never changes by more than 360 from one sample to the next, so a larger step is a click.
TEST_F(AudioTest, NothingClicks) {
    // This tone does not end on a whole wave, so its seam would be a jump of its own. The test
    // stays clear of it: the sound plays for about 0.7 seconds in all, less than the clip's one.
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
    const Heard heard = Listen();
    EXPECT_GT(heard.loudest, 11000);
    EXPECT_LT(heard.largestStep, 500);
    // After Stop the sound has faded out completely within the last tenth of a second.
    EXPECT_EQ(heard.last, 0);
}

TEST_F(AudioTest, MusicThatOvershootsDoesNotCrackle) {
    // The peaks reach 1.1 * 32767, about 36000, more than 16 bits hold. If they wrapped around,
    // the step would be near 65000; the tone itself moves by about 1080 at most.
    source.clip = SoundClip::Decode(OggTone(1.1f), "loud");
    engine.audio->Record(path);
    source.Play();
    Run(0.5f);
    const Heard heard = Listen();
    EXPECT_GT(heard.loudest, 30000);
    EXPECT_LT(heard.largestStep, 3000);
}

// A file stands for the device, and a full disk for its loss.
TEST_F(AudioTest, SoundComesBackWithItsDevice) {
    setenv("SDL_AUDIODRIVER", "disk", 1);
    // SDL reads these variables when it opens a device, so they are set before the AudioSystem is
    // made. The second path takes effect when the device is opened anew.
    setenv("SDL_DISKAUDIOFILE", "/dev/full", 1);
    AudioSystem audio(true);
    setenv("SDL_DISKAUDIOFILE", path.c_str(), 1);
    // The loop is the check: it ends once sound data has reached the new file. Until then the file
    // may not exist, which counts as empty. The short sleep leaves SDL's own thread time to write.
    while (core::Files::Read(path).value_or("").empty()) {
        audio.Advance(1);
        std::this_thread::sleep_for(1ms);
    }
}

TEST_F(AudioTest, ASoundServerThatStartsAfterTheAppIsFound) {
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "/no/such/folder", 1);
    AudioSystem audio(true);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    // One step of ten seconds has to be enough for a new attempt, which then finds the other
    // driver.
    audio.Advance(10);
    EXPECT_STREQ(SDL_GetCurrentAudioDriver(), "dummy");
}

TEST_F(AudioTest, BrokenSoundsAreRefusedWithAReason) {
    // Twenty bytes of the WAV file end right behind the size of its format block, before any of
    // the format itself.
    for (const std::string& bytes : {std::string(), std::string("not a sound"), Tone().substr(0, 20)})
        EXPECT_THROW(SoundClip::Decode(bytes, "broken"), std::runtime_error);
}

TEST_F(AudioTest, ASoundThatIsCutShortIsReportedOnceAndStaysSilent) {
    std::string ogg = OggTone(0.5f);
    // The start stays valid, so the fault lies at the end of the file and not in its head.
    ogg.resize(ogg.size() - 100);
    engine.assets->PutInFront([&](std::string_view) { return ogg; });
    core::Log::onLine.Add(&source, [](core::LogKind, const std::string& line) { events.push_back(line); });
    // The sound is asked for and played twice, but the list below allows a single line in the log.
    for (int again = 0; again < 2; ++again) {
        source.clip = engine.assets->GetSound("rain");
        source.Play();
        EXPECT_FALSE(source.Playing());
    }
    EXPECT_THAT(Events(), testing::ElementsAre(testing::HasSubstr("sounds/rain.ogg: the sound is cut short")));
}

}  // namespace engine
