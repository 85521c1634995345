/*
 * Plays generated tones and stored sounds through a real engine and checks the result in two ways:
 * from a recording written to disk, or from the state of the channels. Tone builds a clip in
 * memory, ReadLeft turns a recording into samples, and Loudness measures one pitch in them. The
 * fixture owns the engine, the services and a temporary folder, and Pass is what moves time, frame
 * by frame, for sounds, fades and timers alike. The tests therefore follow a timeline: start
 * something, pass some seconds, then look at a channel.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstring>
#include <numbers>
#include <thread>

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "app/start/Services.h"
#include "app/time/TimerManager.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/ui/Controls.h"

namespace {

// Tone writes at this rate and the tests expect recordings at it too, so a sample index is always
// seconds * kRate: 1.75 s is sample 77175.
constexpr int kRate = 44100;

// A steady tone of whole waves, so that it has no seam when it is played round and round.
engine::SoundRef Tone(const std::string& name, int hertz, double seconds) {
    // Nothing checks that hertz * seconds is whole, so the caller must see to it: 220 Hz for 1 s
    // gives 220 waves, 200 Hz for 0.5 s gives 100.
    std::vector<std::int16_t> samples(static_cast<std::size_t>(kRate * seconds));
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] =
            static_cast<std::int16_t>(9000 * std::sin(2 * std::numbers::pi * hertz * static_cast<double>(i) / kRate));
    // Takes the first bytes of the value as they lie in memory, which is the order a WAV header
    // needs when the machine is little-endian: number(1, 2) gives 01 00.
    const auto number = [](std::uint32_t value, int bytes) {
        return std::string(reinterpret_cast<const char*>(&value), static_cast<std::size_t>(bytes));
    };
    const std::string data(reinterpret_cast<const char*>(samples.data()), samples.size() * 2);
    const auto size = static_cast<std::uint32_t>(data.size());
    // The header takes 44 bytes, and its first length leaves out the 8 bytes up to and including
    // itself, hence size + 36. The sound is mono with 16 bits, so a second takes kRate * 2 bytes.
    return engine::SoundClip::Decode("RIFF" + number(size + 36, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) +
                                         number(1, 2) + number(kRate, 4) + number(kRate * 2, 4) + number(2, 2) +
                                         number(16, 2) + "data" + number(size, 4) + data,
                                     name);
}

// The left channel of a recording.
std::vector<int> ReadLeft(const std::string& file) {
    const std::string wav = core::Files::Read(file).value();
    // Skips the four letters of the tag and the four bytes of length behind it.
    const std::size_t begin = wav.find("data") + 8;
    std::vector<std::int16_t> heard((wav.size() - begin) / 2);
    std::memcpy(heard.data(), wav.data() + begin, heard.size() * 2);
    std::vector<int> left;
    // The samples of the two channels alternate, left first, so the result has one entry for each
    // moment and its size is a duration in samples.
    for (std::size_t i = 0; i < heard.size(); i += 2) left.push_back(heard[i]);
    return left;
}

// How loud one tone is in the tenth of a second from `seconds` on; 1 is as Tone makes it.
double Loudness(const std::vector<int>& heard, int hertz, double seconds) {
    constexpr int kCount = kRate / 10;
    // at() checks the sample just behind the window, so a recording that is too short throws here
    // and the loop below can't read past its end.
    const int* const from = &heard.at(static_cast<std::size_t>(seconds * kRate) + kCount) - kCount;
    std::complex<double> sum;
    // Multiplies the samples by a wave of the wanted pitch; other pitches cancel out if they too
    // make whole waves in the window. In a tenth of a second 220 Hz makes 22 and 330 Hz makes 33,
    // so neither shows up in the measure of the other.
    for (int i = 0; i < kCount; ++i) sum += std::polar(1.0, 2 * std::numbers::pi * hertz * i / kRate) * (1.0 * from[i]);
    // A sine of height A adds up to A * kCount / 2 whatever its phase, so this gives A back, as a
    // share of the 9000 that Tone uses.
    return std::abs(sum) * 2 / kCount / 9000;
}

class Audio : public testing::Test {
protected:
    // With both settings at 1, the volumes that the tests read later are the plain factors of
    // sounds and fades.
    Audio() {
        engine::SceneObject::Create("GameObjectInstance");
        AudioManager::instance->Init();
        AudioManager::SetMusicValume(1);
        AudioManager::SetSoundValume(1);
        Pass(0.1);
    }
    void Pass(double seconds) {
        // The 0.001 absorbs rounding in the sum of sixtieths: Pass(0.1) runs six frames, and a sum
        // slightly below 0.1 can't add a seventh.
        for (double passed = 0; passed < seconds - 0.001; passed += 1 / 60.0) {
            // Waits for background loading with ticks of no length, so that a slow disk or machine
            // doesn't shift the timeline.
            for (; engine.workers->Pending() > 0; engine.Tick(0)) std::this_thread::yield();
            engine.Tick(1 / 60.f);
            TimerManager::instance->OnUpdate();
        }
    }
    // The object must exist and carry a channel, since both results are used without a check.
    static AudioChannel& Channel(const char* name) { return *engine::SceneObject::Find(name)->Get<AudioChannel>(); }
    static std::size_t Channels() { return engine::SceneObject::Find("AudioSound")->GetAll<AudioChannel>().size(); }

    // The order matters: the engine needs the path of the folder, and destruction runs backwards,
    // so the services go before the engine and the folder goes last.
    TemporaryFolder folder;
    engine::Engine engine{{.dataFolder = folder.path, .assetFolder = BINARY_DIR "/assets"}};
    Services services;
};

TEST_F(Audio, MusicChangesWithoutGapOrClickAndAPressIsHeardWithinAFrame) {
    const std::string file = folder.path + "/heard.wav";
    AudioManager::PlaySound("U_001");  // read once
    Pass(0.5);
    // Times in the checks below count from here: the second tone begins at 1.5 s, the volume
    // changes at 2.5 s, the button sounds at 3.0 s and the recording ends at 3.5 s.
    engine.audio->Record(file);
    AudioManager::PlayMusicVal(Tone("first", 220, 1), 2);
    Pass(1.5);
    AudioManager::PlayMusicVal(Tone("second", 330, 1), 2);
    Pass(1);
    AudioManager::SetMusicValume(0.5f);
    Pass(0.5);
    AudioManager::PlayButton1();
    Pass(0.5);
    engine.audio->StopRecording();

    const std::vector<int> left = ReadLeft(file);
    ASSERT_NEAR(static_cast<double>(left.size()), 3.5 * kRate, 0.05 * kRate);

    // Between two samples the tones move by 9000 * 2 pi * 330 / 44100 = 423 at most; a jump would be a click.
    const std::size_t press = static_cast<std::size_t>(3.0 * kRate);
    int steepest = 0;
    // Ends 800 samples, about 18 ms, before the expected press, so that its own steep start isn't
    // taken for a click in the music.
    for (std::size_t i = 1; i < press - 800; ++i) steepest = std::max(steepest, std::abs(left[i] - left[i - 1]));
    EXPECT_LT(steepest, 650);
    // Ten milliseconds hold two waves of the lowest tone.
    int quietest = 32767;
    // Looks at the peak of each 10 ms. At half volume a tone still peaks at 4500, so a peak below
    // 3500 means a gap.
    for (std::size_t i = 441; i + 441 < press; i += 441)
        quietest = std::min(quietest, *std::max_element(&left[i], &left[i + 441]));
    EXPECT_GT(quietest, 3500);
    // Halfway through the change each piece has half of its loudness; a new volume is there at once.
    EXPECT_NEAR(Loudness(left, 220, 1.75), 0.5, 0.1);
    EXPECT_NEAR(Loudness(left, 330, 1.75), 0.5, 0.1);
    EXPECT_NEAR(Loudness(left, 220, 2.2), 0, 0.02);
    // Begins 20 ms after the setting was halved; a volume that slid slowly to its new value would
    // still measure too high.
    EXPECT_NEAR(Loudness(left, 330, 2.52), 0.5, 0.02);
    // The press has much higher tones than the music.
    std::size_t first = press - 800;
    while (first < left.size() && std::abs(left[first] - 2 * left[first - 1] + left[first - 2]) < 60) ++first;
    // The loop above looks for a bend between three neighbouring samples. The music at half volume
    // bends by about 4500 * (2 pi * 330 / 44100)^2 = 10, well below 60. The press may come one
    // frame, 735 samples, late, plus 800 for latency; without a press the search runs to the end
    // and fails here.
    EXPECT_LT(first, press + kRate / 60 + 800);
}

TEST_F(Audio, AStorySoundEndsOnItsOwnChannelOnly) {
    const auto sound = std::make_shared<AudioClipStruct>();
    sound->clip = Tone("rain", 200, 5);
    // The tone lasts 5 s, so it is the last argument, 1 s, that ends it. The third is the volume
    // of the music meanwhile.
    AudioManager::PlaySoundByStruct(sound, 2, 0.5f, 1);
    EXPECT_FLOAT_EQ(Channel("AudioMusic").Volume(), 0.5f);
    Pass(0.5);
    AudioManager::PlaySoundByStruct(sound, 2, 0.5f, 1);  // again, on a second channel
    Pass(0.25);
    AudioManager::PlaySound("U_006");  // takes the first channel
    Pass(0.4);
    // At 1.15 s the time of the first rain is over, but its channel now belongs to U_006 and must
    // not be stopped. The second rain began at 0.5 s and has until 1.5 s.
    EXPECT_TRUE(Channel("AudioSound").Playing());
    EXPECT_TRUE(Channel("1").Playing());
    Pass(0.5);
    EXPECT_FALSE(Channel("1").Playing());
    // The music is loud again once the last sound that lowered it has ended.
    EXPECT_FLOAT_EQ(Channel("AudioMusic").Volume(), 1);
}

TEST_F(Audio, ChannelsGrowWithTheSoundsAndTwoMoreAreKept) {
    for (int i = 0; i < 4; ++i) {
        const auto sound = std::make_shared<AudioClipStruct>();
        sound->clip = Tone("step", 200, 0.5);
        AudioManager::PlaySoundByStruct(sound, 1, 1, 0);
    }
    // No time passes between the four calls, so no channel is free for reuse and each sound needs
    // its own.
    EXPECT_EQ(Channels(), 4u);
    Pass(1);
    EXPECT_EQ(Channels(), 3u);
}

TEST_F(Audio, ASoundIsStoppedByItsNameUnlessAnotherHasItsChannel) {
    AudioManager::PlayStaticSound("U_006", true, 1, 0);
    AudioManager::StopSound("U_001");
    EXPECT_TRUE(Channel("AudioSound").Playing());
    AudioManager::StopSound("U_006");
    EXPECT_FALSE(Channel("AudioSound").Playing());

    AudioManager::PlayStaticSound("U_006", true, 1, 0);
    // Takes the channel over from U_006, so the old name must no longer stop what plays there.
    AudioManager::PlaySound("U_007", true);
    AudioManager::StopSound("U_006");
    EXPECT_TRUE(Channel("AudioSound").Playing());

    AudioManager::PlayStaticSound("U_006", true, 1, 5);  // its time was given
    AudioManager::StopSound("U_006");
    EXPECT_TRUE(Channel("AudioSound").Playing());
}

TEST_F(Audio, PausesWithTheAppAndResumesOnce) {
    AudioManager::PlayMusicVal(Tone("music", 220, 1), 2);
    AudioChannel& music = Channel("AudioMusic");
    AudioManager::SystemPause();
    // Pauses are not counted: the single resume below has to undo both.
    AudioManager::SystemPause();
    EXPECT_FALSE(music.Playing());
    AudioManager::SystemResume();
    EXPECT_TRUE(music.Playing());
    AudioManager::PauseBackGroundMusic();  // on purpose
    AudioManager::SystemPause();
    AudioManager::SystemResume();
    // A pause that was asked for outlasts the system's own pause and resume.
    EXPECT_FALSE(music.Playing());
}

TEST_F(Audio, WhatBeginsInTheBackgroundWaitsForTheReader) {
    const AudioChannel &music = Channel("AudioMusic"), &sound = Channel("AudioSound");
    const std::string file = folder.path + "/heard.wav";
    AudioManager::SystemPause();
    engine.audio->Record(file);
    AudioManager::PlayMusicVal(Tone("music", 220, 1), 2);
    AudioManager::PlaySound("U_006");
    // Even an explicit resume must stay silent while the app is paused; it takes effect with
    // SystemResume.
    AudioManager::ResumeBackGroundMusic();
    Pass(0.5);
    engine.audio->StopRecording();
    EXPECT_THAT(ReadLeft(file), testing::Each(0));
    AudioManager::SystemResume();
    EXPECT_TRUE(music.Playing());
    EXPECT_TRUE(sound.Playing());

    AudioManager::SystemPause();
    AudioManager::PauseBackGroundMusic();  // on purpose, while the reader is away
    AudioManager::SystemResume();
    EXPECT_FALSE(music.Playing());
}

TEST_F(Audio, TheFadeOfASoundDoesNotTakeTheNextOneWithIt) {
    AudioManager::PlaySound("U_006");
    AudioManager::AllSoundFade(0, 1);
    Pass(0.2);
    AudioManager::PlaySound("U_007");
    Pass(0.2);
    // The fade would have brought the channel to 0.6 by now, had it stayed with the channel and
    // not with the sound.
    EXPECT_FLOAT_EQ(Channel("AudioSound").Volume(), 1);
}

TEST_F(Audio, MusicThatComesLateDoesNotReplaceWhatWasAskedForSince) {
    // Both names yield the same bytes, so the two pieces can't be told apart by their content.
    engine.assets->PutInFront([](std::string_view path) -> std::optional<std::string> {
        if (path != "sounds/music/one.ogg" && path != "sounds/music/two.ogg") return std::nullopt;
        return core::Files::Read(SOURCE_DIR "/tests/drive/quiet_water.ogg");
    });
    const AudioChannel& music = Channel("AudioMusic");
    AudioManager::PlayBackGround("one", 2, true);
    // No frame has run since the request, so the file arrives after this stop and must be dropped.
    AudioManager::StopBackGroundMusic();
    Pass(0.2);
    EXPECT_FALSE(music.Playing());

    AudioManager::PlayBackGround("two", 2, true);
    AudioManager::PlayBackGround("one", 2, true);  // is there already
    // Piece "one" was loaded earlier and starts at once, while "two" is still on its way and must
    // not replace it when it arrives.
    const engine::SoundRef one = music.clip;
    EXPECT_TRUE(music.Playing());
    Pass(0.2);
    EXPECT_EQ(music.clip, one);
    AudioManager::PlayBackGround("two", 2, true);
    EXPECT_NE(music.clip, one);
}

TEST_F(Audio, AFadeToSilenceDoesNotTakeTheNextPieceWithIt) {
    AudioManager::PlayMusicVal(Tone("old", 220, 1), 2);
    // The callback would stop the music 1 s from now, which is 0.5 s into the new piece.
    AudioManager::BackGroundFade(0, 1, -1, [] { AudioManager::StopBackGroundMusic(); });
    Pass(0.5);
    AudioManager::PlayMusicVal(Tone("new", 330, 1), 2);
    Pass(1);
    EXPECT_TRUE(Channel("AudioMusic").Playing());
    EXPECT_FLOAT_EQ(Channel("AudioMusic").Volume(), 1);

    int ended = 0;
    AudioManager::BackGroundFade(0.25f, 0.5f, -1, [&ended] { ++ended; });
    Pass(1);
    EXPECT_EQ(ended, 1);
    EXPECT_FLOAT_EQ(Channel("AudioMusic").Volume(), 0.25f);
}

TEST_F(Audio, TheLastFadeCounts) {
    const AudioChannel& music = Channel("AudioMusic");
    AudioManager::PlayMusicVal(Tone("music", 220, 1), 2);
    AudioManager::BackGroundFade(0, 1, -1, [] { AudioManager::StopBackGroundMusic(); });
    Pass(0.2);
    // Replaces the first fade together with its callback; if that still ran at 1 s, the music
    // would be stopped.
    AudioManager::BackGroundFade(0.75f, 0.3f);
    Pass(1);
    EXPECT_TRUE(music.Playing());
    EXPECT_FLOAT_EQ(music.Volume(), 0.75f);

    AudioManager::BackGroundFade(0, 1);
    AudioManager::StopBackGroundMusic();
    Pass(1.2);
    EXPECT_FLOAT_EQ(music.Volume(), 1);  // the next piece is heard
}

TEST_F(Audio, TheReadersVolumeCountsWhileMusicFades) {
    const AudioChannel& music = Channel("AudioMusic");
    // Lets 0.1 s pass before reading, which the times around the calls allow for: 0.9 + 0.1 is the
    // middle of the fade of 2 s.
    const auto heard = [&](float setting) {
        AudioManager::SetMusicValume(setting);
        Pass(0.1);
        return music.Volume();
    };
    AudioManager::SetMusicValume(0);
    AudioManager::StartMusic(Tone("music", 220, 1), 2, 2);
    Pass(0.9);
    EXPECT_NEAR(heard(1), 0.5, 0.02);
    EXPECT_FLOAT_EQ(heard(0), 0);
    Pass(1);
    EXPECT_FLOAT_EQ(music.Volume(), 0);
    EXPECT_FLOAT_EQ(heard(0.8f), 0.8f);
    AudioManager::BackGroundFade(0.4f, 1);
    Pass(0.9);
    // The target 0.4 was given while the setting was 0.8, so the fade ends at a factor of 0.5.
    // With the setting at 0.4 that makes 0.2.
    EXPECT_NEAR(heard(0.4f), 0.2, 0.01);
}

TEST_F(Audio, EveryInterfaceSoundIsThereAndPlaysOnItsOccasion) {
    for (int i = 1; i <= 8; ++i) {
        AudioManager::PlaySound(AudioHelper::GetSound(static_cast<Sound>(i)));
        EXPECT_TRUE(Channel("AudioSound").Playing()) << AudioHelper::GetSound(static_cast<Sound>(i));
    }
    Pass(3);
    engine::SceneObject& object = engine::SceneObject::Create("button");
    // Stays inactive until the helper has its trigger and its sound, because it may read them when
    // it becomes active.
    object.SetActive(false);
    auto& button = object.Add<engine::Button>();
    button.onClick.Add([&object] { object.Destroy(); });  // as one that closes its panel
    auto& helper = object.Add<AudioHelper>();
    helper.trigger = SoundTrigger::Button;
    helper.soundType = Sound::Cancel;
    object.SetActive(true);
    EXPECT_FALSE(Channel("AudioSound").Playing());
    button.Click();
    // The click destroys the object that carries the helper, and the sound must be heard all the
    // same.
    EXPECT_TRUE(Channel("AudioSound").Playing());

    AudioManager::SetSoundValume(1.5f);
    AudioManager::SetMusicValume(-0.2f);
    // Settings outside 0 to 1 are stored as the nearest limit.
    EXPECT_EQ(engine.settings.GetFloat("SoundValue"), 1);
    EXPECT_EQ(engine.settings.GetFloat("MusicValue"), 0);
}

TEST_F(Audio, ASoundThatWaitsWithTheAppIsHeardToItsEnd) {
    // The sound begins either just before the pause or during it; in the second case the app is
    // paused twice.
    for (const bool begunBefore : {true, false}) {
        const auto sound = std::make_shared<AudioClipStruct>();
        sound->clip = Tone("bell", 440, 1);
        if (!begunBefore) AudioManager::SystemPause();
        AudioManager::PlaySoundByStruct(sound, 2, 0.5f, 1);
        AudioManager::SystemPause();
        // Twice the length of the sound: if its time ran on during the pause, it would be over
        // before the resume. Afterwards it must still play at 0.8 s and be over at 1.2 s.
        Pass(2);
        AudioManager::SystemResume();
        Pass(0.8);
        EXPECT_TRUE(sound->audioSrouce->Playing());
        Pass(0.4);
        EXPECT_FALSE(sound->audioSrouce->Playing());
    }
}

}  // namespace
