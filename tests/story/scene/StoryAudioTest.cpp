/*
 * Sends music and sound commands to the story and compares what then sounds with a written list of
 * clips and volumes. The constructor puts an audio bundle in place and then enters the story,
 * because the commands look for their clips in it. From there a test alternates Do, which runs a
 * command, with Pass, which lets fades and decoding go on, and reads the result through Heard. The
 * audio state is shared by the steps of a test, so each step starts from what the one before left.
 * Leaving and returning is Exit followed by Enter.
 */
#include "SceneFixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class StoryAudioTest : public SceneFixture {
protected:
    StoryAudioTest() {
        const std::string bytes = *core::Files::Read(SOURCE_DIR "/assets/sounds/U_007.ogg");
        std::vector<Asset> clips;
        // The clips share the same samples, so a test can tell them apart by name but not by
        // sound.
        for (const char* name : {"waltz", "march", "bell", "gong"})
            clips.push_back({name, Resource::AssetType::Audio, bytes});
        Install(DownLoadType::audio, "audio", clips);
        Enter();
    }
    static void Enter() {
        ZelGameAudioLogic::LoadInit();
        ZelGameAudioLogic::PreLoadABFile();
        ZelGameAudioLogic::UpdateCurrentAudio();
    }
    // Lists the playing channels as "name volume " with a space behind each, so "" means silence.
    // The volume is rounded to one decimal.
    std::string Heard() {
        std::string heard;
        for (const AudioChannel* each : engine.scene.Root().GetAll<AudioChannel>())
            if (each->Playing()) heard += fmt::format("{} {:.1f} ", each->clip->name, each->Volume());
        return heard;
    }
};

TEST_F(StoryAudioTest, TheLastWishForMusicHolds) {
    // The steps build on each other. A fade in over 2 s stands at 0.5 after 1 s; the fade out
    // starts from there, so 0.8 s of its 2 s leave 0.5 * (1 - 0.4) = 0.3. The saved name changes
    // with the command, not with the sound: it is empty during the fade out and "tango" though
    // nothing plays.
    const struct {
        const char *command, *parameters;
        double seconds;
        const char *heard, *saved;
    } steps[] = {
        {"bgm.set", R"("n": "waltz", "bgmSetFo": "2")", 1, "waltz 0.5 ", "waltz"},
        {"bgm.stop", R"("bgmStopFi": "2")", 0.8, "waltz 0.3 ", ""},
        {"bgm.set", R"("n": "march")", 3, "march 1.0 ", "march"},
        {"bgm.fade", R"("bgmFadeV": true)", 1.1, "march 1.0 ", "march"},
        {"bgm.fade", R"("ft": "soon")", 1.1, "", ""},
        {"bgm.set", R"("n": "waltz")", 0, "", "waltz"},  // it is still being decoded
        {"bgm.stop", "", 1, "", ""},
        {"bgm.set", R"("n": "march")", 0.1, "march 1.0 ", "march"},
        {"bgm.set", R"("n": "tango")", 0.1, "", "tango"},
    };
    for (const auto& each : steps) {
        Do(each.command, each.parameters);
        Pass(each.seconds);
        EXPECT_EQ(Heard(), each.heard) << each.command << each.parameters;
        EXPECT_EQ(ZelGameAudioLogic::m_CurrentBGM, each.saved);
    }
    EXPECT_THAT(log, ElementsAre(HasSubstr("tango (node "), HasSubstr("tango"))) << "for the writer, and of the bundle";
}

TEST_F(StoryAudioTest, MusicThatFadesInBeginsWithSilence) {
    Do("bgm.set", R"("n": "waltz")");  // its samples are there from now on
    Pass(0.1);
    Do("bgm.stop");
    Pass(0.1);
    const std::string path = folder.path + "/heard.wav";
    engine.audio->Record(path);
    Do("bgm.set", R"("n": "waltz", "bgmSetFo": "9")");
    Pass(0.1);
    engine.audio->StopRecording();
    const std::string wav = core::Files::Read(path).value();
    int loudest = 0;
    // Samples of two bytes follow the 44 bytes of the WAV header.
    for (std::size_t at = 44; at + 1 < wav.size(); at += 2) {
        std::int16_t sample;
        std::memcpy(&sample, &wav[at], sizeof sample);
        loudest = std::max(loudest, std::abs(sample));
    }
    // After 0.1 s of a 9 s fade the volume is near 0.011, and 32767 * 0.011 is about 364.
    EXPECT_LT(loudest, 400);
}

TEST_F(StoryAudioTest, OnlyALineThatTheStoryShowsIsHeard) {
    ZelJDNode earlier(
        core::Json::Parse(R"({"k": "1", "t": "n", "n": {"m": "Ding."}, "l": [{"n": "soundPlay", "p": ["bell"]}]})"));
    EXPECT_EQ(ZelGameJLogic::GetMessage(earlier), "Ding.");
    EXPECT_EQ(Heard(), "");
}

TEST_F(StoryAudioTest, MusicIsLowOnlyWhileAStorysSoundPlays) {
    Do("bgm.set", R"("n": "march")");
    Pass(0.1);
    // The newest sound sets how low the music is, and when it stops the value of the one before
    // returns: 0.5, 0.2, 0.5.
    const struct {
        const char *command, *parameters, *heard;
    } steps[] = {
        {"sound.play", R"("n": "bell", "loop": 9, "ts": 2, "soundPlayV": 0.5)", "bell 1.0 march 0.5 "},
        {"sound.play", R"("n": "gong", "soundPlayV": 0.2)", "bell 1.0 gong 1.0 march 0.2 "},
        {"sound.stop", R"("n": "gong")", "bell 1.0 march 0.5 "},
        {"sound.stop", R"("n": "bell")", "bell 1.0 march 0.5 "},  // its time was given
    };
    for (const auto& each : steps) {
        Do(each.command, each.parameters);
        EXPECT_EQ(Heard(), each.heard) << each.command << each.parameters;
    }
    AudioManager::SetMusicValume(0.8f);
    // The reader's volume and the sound's factor multiply: 0.8 * 0.5 = 0.4.
    EXPECT_EQ(Heard(), "bell 1.0 march 0.4 ");
    AudioManager::PlaySound("U_001");  // takes the bell's channel
    EXPECT_EQ(Heard(), "U_001 1.0 march 0.8 ");
}

TEST_F(StoryAudioTest, TheMusicComesBackWithTheReaderAndNothingSoundsMeanwhile) {
    Do("bgm.set", R"("n": "march")");
    Do("sound.play", R"("n": "bell", "loop": 9, "ts": 30)");
    Do("sound.stop", R"("n": "bell")");
    Do("sound.play", R"("n": "horn")");
    Pass(0.1);
    EXPECT_EQ(Heard(), "bell 1.0 march 1.0 ");
    EXPECT_THAT(log, ElementsAre(HasSubstr("horn")));

    ZelGameAudioLogic::Exit();
    EXPECT_EQ(Heard(), "");
    // The restored name differs from the march that played before, so the waltz can only come from
    // the saved state.
    ZelGameAudioLogic::ParseServerToAudio("audio", core::Json::Parse(R"({"m": "waltz"})"));
    Enter();
    Pass(0.1);
    EXPECT_EQ(Heard(), "waltz 1.0 ");

    ZelGameAudioLogic::Exit();
    ZelGameAudioLogic::m_CurrentBGM = "of-another-book";
    Enter();
    Pass(0.1);
    EXPECT_EQ(Heard(), "");
    // The unknown name is passed over in silence: the one entry is still that of the horn.
    EXPECT_EQ(log.size(), 1);
}

}  // namespace
