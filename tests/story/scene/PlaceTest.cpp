/*
 * Plays commands to the stage's background and checks what a reader would see, when the story goes
 * on and what survives leaving and returning. The fixture installs two pictures, quay and hall,
 * and Enter builds the view from the scene data the logic holds at that moment. Play sends
 * commands and gives them time to finish, and Seen turns the view into one line of text that can
 * be compared before and after a change. Tests that look into the middle of a change use Do and
 * Pass instead. The last few drive blur, fade and timed effects directly.
 */
#include "SceneFixture.h"
#include "engine/render/View.h"
#include "engine/ui/Label.h"
#include "story/forscripts/ShakeEffect.h"
#include "story/stage/background/BGNodeMono.h"
#include "story/stage/background/BackGroundMono.h"
#include "story/stage/background/effects/BlurEffectMono.h"
#include "story/stage/background/effects/EffectCountTime.h"
#include "story/stage/background/effects/EffectMono.h"
#include "story/stage/background/effects/FlashlightEffect.h"
#include "story/stage/background/effects/TransitionEffectMono.h"
#include "ui/effects/EffectHelper.h"

namespace {

using Scenes = ZelGameSceneLogic;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Commands = std::vector<std::pair<std::string, std::string>>;

class PlaceTest : public SceneFixture {
protected:
    PlaceTest() {
        for (const char* name : {"quay", "hall"}) Install(DownLoadType::background, name, {Picture(name, 8, 9)});
        Enter();
    }
    static void Enter() {
        Scenes::RunPre();
        Scenes::UpdateCurrentScene();
    }
    static BackGroundMono& View() { return *Scenes::currentBG; }
    void Play(const Commands& commands) {
        for (const auto& [command, parameters] : commands) {
            Do(command, parameters);
            Pass(1.2);
        }
    }
    // All that a reader sees of the view.
    static std::string Seen() {
        // Optional parts are added just when they are in force, so an effect that lingers makes
        // the text differ. A position p of 0.25 shows as 231 and 0.75 as -231, on either side of 0
        // for the middle, and zoom does not change them. Blur shows ten times the commanded value:
        // 12 gives 120.
        const BackGroundMono& view = View();
        const engine::Image& look = *view.effect->m_Image;
        std::string seen = fmt::format("{} at {:.0f} x{:.2f}", view.m_CurrentName, view.bgRootTr->AnchoredPosition().x,
                                       view.bgRootTr->LocalScale().x);
        if (view.blurEffect->ActiveAndEnabled()) seen += fmt::format(" blur {:.0f}", view.blurEffect->_blur);
        if (view.effect->isShakeEffect()) seen += " pulse";
        if (look.ActiveAndEnabled() && look.GetSprite())
            seen += fmt::format(" {} {:.1f}", look.SpriteName(), look.Alpha());
        for (const FlashlightEffect* each : view.Owner().GetAll<FlashlightEffect>())
            seen += fmt::format(" light at {:.0f}", each->flashLightObj->Transform().LocalPosition().x);
        for (const EffectHelper* each : view.Owner().GetAll<EffectHelper>()) seen += " " + each->Name();
        return seen;
    }
};

TEST_F(PlaceTest, AReaderComesBackToWhatTheyLeft) {
    const Commands::value_type quay{"background.set", R"("n": "quay", "p": 0.25)"},
        closer{"background.act", R"("scale": {"v": 1.5}, "blur": {"v": 12}, "move": {"v": 0.75, "t": 0.5})"},
        light{"effect.act.flashlight",
              R"("effectActDurTime": "1", "effectActPaths": [{"x": 9, "y": 0}, {"x": "70", "y": 0}])"},
        rain{"effect.weather", R"("n": "rain")"};
    // A new place takes away zoom, blur, shift and light but keeps the weather. Naming the present
    // place again changes nothing, not even p or e, while a set without a name adds to what is
    // there. The name in background.act is ignored. A look or a pulse ends the light before it.
    // The number after the bar is the alpha for Black, 0.5, yet Happy shows at 1.0.
    const std::pair<Commands, std::string> stories[] = {
        {{quay, closer}, "quay at -231 x1.50 blur 120"},
        {{rain, quay, closer, light, {"background.set", R"("n": "hall")"}}, "hall at 0 x1.00 rain"},
        {{quay, closer, {"background.set", R"("n": "quay", "p": 0, "e": "Sad")"}}, "quay at -231 x1.50 blur 120"},
        {{quay, {"background.set", R"("n": "hall", "e": "Sad")"}}, "hall at 0 x1.00 effects/look-sad 1.0"},
        {{quay, closer, {"background.set", R"("e": "Sad")"}}, "quay at -231 x1.50 blur 120 effects/look-sad 1.0"},
        {{quay, {"background.set", R"("p": 0.75)"}, {"background.set", ""}}, "quay at -231 x1.00"},
        {{quay, {"background.act", R"("n": "hall", "scale": {"v": 1.5})"}}, "quay at 231 x1.50"},
        {{quay, {"effect.set", R"("n": "Black|0.5")"}}, "quay at 231 x1.00 effects/look-black 0.5"},
        {{quay, {"effect.set", R"("n": "Ago")"}, {"effect.set", R"("n": "Merry")"}}, "quay at 231 x1.00"},
        {{quay, light}, "quay at 231 x1.00 light at 70"},
        {{quay, light, {"effect.set", R"("n": "Happy|0.5")"}}, "quay at 231 x1.00 effects/look-happy 1.0"},
        {{quay, light, {"effect.act.colorShake", ""}}, "quay at 231 x1.00 pulse"},
        {{quay, rain, {"effect.weather", R"("n": "snow")"}, closer, {"background.set", R"("n": "#00FF00")"}},
         "#00FF00 at 0 x1.00 snow"},
        {{quay, rain, {"effect.weather", R"("n": "null")"}}, "quay at 231 x1.00"},
    };
    for (const auto& [commands, seen] : stories) {
        Play(commands);
        EXPECT_EQ(Seen(), seen);
        const std::string saved = Scenes::GetSceneDataByName("BGMain")->ToJson().ToJson();
        Scenes::Exit();

        advances = 0;
        Scenes::ParseServerScene("BGTel", core::Json::Parse(saved));  // of a call that is long over
        Scenes::ParseServerScene("BGMain", core::Json::Parse(saved));
        Enter();
        // Three frames are too short for a fade, so the restored view has to stand there at once,
        // and restoring must not tell the story to go on.
        Pass(0.05);
        EXPECT_EQ(Seen(), seen);
        EXPECT_EQ(advances, 0);
        Scenes::Exit();
        Enter();
    }
    EXPECT_THAT(log, IsEmpty());
}

TEST_F(PlaceTest, TheStoryGoesOnOnceAfterWhatItWaitsFor) {
    Play({{"background.set", R"("n": "quay")"}});
    // The story should go on after the given seconds: the loop looks 0.1 before that and again 0.3
    // later, when advances must be exactly 1. With 0 the first Pass gets a negative time and runs
    // no frame. The shake takes 0.6 and the move 0.2, so the longer one counts, even though "abc"
    // is no number. A place that cannot be loaded is logged and must not hold up the story.
    const struct {
        const char *command, *parameters;
        double seconds;
        const char* logged;
    } cases[] = {
        {"background.set", R"("n": "quay")", 0, nullptr},
        {"background.set", R"("n": "hall", "backgroundSetFi": 0.2)", 0.7, nullptr},
        {"background.set", R"("n": "cellar")", 0, "cellar"},
        {"background.set", R"("n": "../quay")", 0, "../quay"},
        {"background.act", R"("shake": {"v": "abc", "t": 0.6}, "move": {"v": 0.3, "t": 0.2})", 0.6, nullptr},
        {"effect.act.flashlight", "", 3, nullptr},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.parameters);
        advances = 0;
        Do(each.command, each.parameters);
        Pass(each.seconds - 0.1);
        if (each.seconds > 0) {
            EXPECT_TRUE(advances == 0 && ZelGameJLogic::animationPlaying);
        }
        Pass(0.3);
        EXPECT_EQ(advances, 1);
        EXPECT_TRUE(Scenes::completed() && !ZelGameJLogic::animationPlaying);
        if (each.logged) {
            EXPECT_THAT(std::exchange(log, {}), ElementsAre(HasSubstr(each.logged)));
        }
    }
    EXPECT_EQ(Scenes::GetSceneDataByName("BGMain")->backgroundName, "hall") << "who returns finds what is shown";
    Play({{"effect.weather", R"("n": "hail")"}, {"effect.weather", R"("n": "hail")"}});
    EXPECT_THAT(log, ElementsAre(HasSubstr("hail")));
}

TEST_F(PlaceTest, ANextChapterShowsTheOldPlaceOnlyWhenItStaysThere) {
    const engine::SceneObject& dark = View().transitionEffect->Owner();
    Play({{"background.set", R"("n": "quay")"}});
    // After this call the next place comes without the old one being faded out first: hall is
    // there after 0.1 seconds in spite of the 9 second fade.
    Scenes::BeginNextChapter();
    Do("background.set", R"("n": "hall", "backgroundSetFi": 9)");
    Pass(0.1);
    EXPECT_EQ(View().m_CurrentName, "hall");

    Pass(1);
    Scenes::BeginNextChapter();
    Pass(1);
    EXPECT_TRUE(dark.Active());
    // The darkness waits for the chapter's first node. A line of text that names no new place
    // means the story stays where it was, so hall is uncovered again.
    ZelJDNode line(core::Json::Parse(R"({"k": "1", "t": "n", "n": {"m": "Still here."}})"));
    Scenes::Run(line);
    Pass(1);
    EXPECT_FALSE(dark.Active());
    EXPECT_EQ(View().m_CurrentName, "hall");
}

TEST_F(PlaceTest, ACutShowsNoDarkFrame) {
    const engine::SceneObject& dark = View().transitionEffect->Owner();
    Play({{"background.set", R"("n": "quay")"}});
    Do("background.set", R"("n": "hall", "backgroundSetFi": 0.01, "backgroundSetFo": 0.01)");
    for (int frame = 0; frame < 30; ++frame) {
        Pass(1 / 60.);
        ASSERT_FALSE(dark.Active());
    }
    EXPECT_EQ(View().m_CurrentName, "hall");
}

TEST_F(PlaceTest, NothingOfABookThatWasLeftReachesTheNext) {
    const Commands cut = {{"background.set", R"("n": "hall")"},
                          {"background.act", R"("blur": {"v": 9})"},
                          {"effect.act.flashlight", R"("effectActDurTime": 1)"},
                          {"effect.weather", R"("n": "sunlight")"}};
    // Leaves the book right after the command and then 0.3 seconds into it. Waiting 1.5 seconds
    // afterwards gives a left-over timer or callback the time to show itself in advances or in the
    // new view.
    for (const double after : {0.0, 0.3}) {
        for (const auto& [command, parameters] : cut) {
            Play({{"background.set", R"("n": "quay")"}});
            Do(command, parameters);
            Pass(after);
            Scenes::Exit();
            Enter();
            advances = 0;
            Pass(1.5);
            EXPECT_EQ(advances, 0) << command;
            EXPECT_THAT(Seen(), testing::MatchesRegex(" at -?[0-9]+ x1.00")) << command;
        }
    }
}

TEST_F(PlaceTest, ThePlaceCoversEveryScreenAndNeverDrifts) {
    for (const engine::Vec2 pixels : {engine::Vec2{996, 2160}, {1080, 1920}, {1080, 2400}, {2000, 1200}}) {
        engine.Resize(pixels);
        Play({{"background.set", R"("n": "quay", "p": 0)"}});
        const std::string calm = Seen();
        Scenes::Swing(ESwing::Right);
        Pass(0.1);
        Scenes::Swing(ESwing::Left);
        Pass(0.3);
        const float rest = View().bgRootTr->AnchoredPosition().x;
        float farthest = 0;
        Do("background.act", R"("shake": {"v": "200", "t": 0.5})");
        for (int frame = 0; frame < 40; ++frame) {
            Pass(1 / 60.);
            farthest = std::max(farthest, std::abs(View().bgRootTr->AnchoredPosition().x - rest));
            const engine::Rect screen = engine.scene.Root().Transform().WorldRect();
            const engine::Rect covered =
                screen.Intersection(View().currentNodeMono->background->Transform().WorldRect());
            // The overlap cannot exceed the screen in width or height, so the two sums agree only
            // when the picture covers the screen in both directions.
            ASSERT_NEAR(covered.width + covered.height, screen.width + screen.height, 0.1) << pixels.x;
        }
        EXPECT_EQ(Seen(), calm);
        EXPECT_GT(farthest, 100) << pixels.x;
    }
}

TEST_F(PlaceTest, CloudsComeAndGoBeyondTheWidestScreen) {
    engine.Resize({5120, 1440});
    Play({{"effect.weather", R"("n": "whiteCloud")"}});
    const engine::Rect screen = engine.scene.Root().Transform().WorldRect();
    const auto clouds = [] {
        std::vector<std::pair<std::string, engine::Rect>> all;
        for (const engine::Image* each : View().weatherTr->Owner().GetAll<engine::Image>())
            all.emplace_back(each->SpriteName(), each->Transform().WorldRect());
        return all;
    };
    auto before = clouds();
    ASSERT_FALSE(before.empty());
    for (int step = 0; step < 3000; ++step) {
        engine.Tick(0.1f);
        const auto now = clouds();
        for (const auto& cloud : now) {
            const float x = cloud.second.x;
            // A cloud may be moved elsewhere while its left edge is off the screen. On the screen,
            // a cloud with the same sprite must have been less than 5 units away 0.1 seconds
            // earlier; otherwise it counts as having popped up in view.
            if (x < screen.x || x > screen.Right()) continue;
            const auto isSame = [&](const auto& other) {
                return other.first == cloud.first && std::abs(other.second.x - x) < 5;
            };
            ASSERT_TRUE(std::ranges::any_of(before, isSame)) << cloud.first << " appears at " << x;
        }
        before = now;
    }
}

TEST_F(PlaceTest, EveryVideoCallShowsItsPlace) {
    Play({{"background.set", R"("n": "quay")"}, {"effect.weather", R"("n": "rain")"}});
    auto& picture = engine::SceneObject::Create("call").Add<engine::Image>();
    picture.Transform().SetSize({808, 1708});
    const auto behindTheCaller = std::make_shared<ZelSceneData>();
    behindTheCaller->backgroundName = "hall";
    behindTheCaller->SetPosition(0.5f);
    // The second call must find things as the first did. Both keep one order: hand over the
    // picture, switch to the call's scene, fill and update it, then take back picture and scene,
    // after which quay and its rain are shown again and no extra view is left.
    for (int call = 0; call < 2; ++call) {
        Scenes::SetBackGroundRawImage(&picture);
        Scenes::SetCurrentBG("BGTel");
        Scenes::SetCurrentSceneData(behindTheCaller);
        Scenes::UpdateCurrentScene();
        View().blurEffect->Owner().SetActive(true);  // the caller has no figure
        EXPECT_EQ(Seen(), "hall at 0 x1.00 blur 100");
        EXPECT_TRUE(View().currentNodeMono->ActiveAndEnabled());
        EXPECT_EQ(engine.views.front()->root->name, "Place") << "the blur is drawn before the picture that shows it";
        EXPECT_EQ(picture.NativeSize(), (engine::Vec2{808, 1708}));

        Scenes::SetBackGroundRawImage(nullptr);
        Scenes::SetCurrentBG("BGMain");
        EXPECT_EQ(Seen(), "quay at 0 x1.00 rain");
        EXPECT_THAT(engine.views, IsEmpty());
    }
}

TEST_F(PlaceTest, ALeastBlurOutlastsThePlaceAndLeavesTheStorysOwn) {
    Play({{"background.set", R"("n": "quay")"}});
    // Sets a floor under the blur, apart from the story's own value: against the story's 5 the
    // larger 20 shows as 200, and once the floor drops to 0 the 5 comes back as 50.
    View().SetLeastBlur(20, 0.2f);
    Play({{"background.set", R"("n": "hall")"}, {"background.act", R"("blur": {"v": 5})"}});
    EXPECT_EQ(Seen(), "hall at 0 x1.00 blur 200");
    View().SetLeastBlur(0, 0);
    EXPECT_EQ(Seen(), "hall at 0 x1.00 blur 50");
}

TEST_F(PlaceTest, ATemplateMayBeAPlace) {
    Install(DownLoadType::background, "clock",
            {{"clock", Resource::AssetType::Layout,
              R"(<Object><Image name="Image" sprite="effects/star" width="48" height="48"/></Object>)"}});
    Play({{"background.set", R"("n": "clock")"}});
    const engine::Ref<BGNodeMono> made = View().currentNodeMono;
    EXPECT_NEAR(made->background->Transform().WorldRect().height, 2160, 1);
    Play({{"background.set", R"("n": "quay")"}});
    EXPECT_FALSE(made);
    EXPECT_THAT(log, IsEmpty());
}

TEST_F(PlaceTest, ABlurHasWholeWeightsAtEveryStrength) {
    BlurEffectMono& blur = *View().blurEffect;
    for (const float strength : {0.f, 0.5f, 2.f, 100.f, 400.f}) {
        blur.SetBlur(strength);
        // The first weight is the middle sample and the others are used on both sides, so the
        // whole is twice the sum less the first: 0.4 and 0.3 give 2 * 0.7 - 0.4 = 1. A total other
        // than 1 would brighten or darken the picture.
        EXPECT_NEAR(2 * std::accumulate(blur._weights.begin(), blur._weights.end(), 0.f) - blur._weights[0], 1, 1e-5);
    }
    blur.BlurBg(10, 1);
    Pass(0.5);
    // The fade starts from the 400 set last in the loop and aims at 100, so halfway through it
    // stands at 250.
    EXPECT_NEAR(blur._blur, 250, 10);
    blur.BlurBg(0, 9);
    Pass(0.6);
    EXPECT_FALSE(blur.ActiveAndEnabled());
}

TEST_F(PlaceTest, AFadeThatIsCutShortStillDoesWhatItWasFor) {
    std::string done;
    View().transitionEffect->FadeInAction([&] { done += "first "; }, 1);
    Pass(0.2);
    View().transitionEffect->FadeOutAction([&] { done += "second"; }, 0.2f);
    Pass(1);
    EXPECT_EQ(done, "first second");
}

TEST_F(PlaceTest, TimedEffectsEndOnce) {
    engine::SceneObject& object = engine::SceneObject::Create("clock");
    auto& image = engine::SceneObject::Create("CountImage", &object).Add<engine::Image>();
    auto& text = engine::SceneObject::Create("CountText", &object).Add<engine::Label>();
    auto& count = object.Add<EffectCountTime>();
    auto& shake = object.Add<ShakeEffect>();
    int ends = 0;
    count.complate = shake.complate = [&] { ++ends; };
    count.duration = 3;
    count.autoDisable = false;
    count.ShowAndPlay();
    EXPECT_EQ(text.Text(), "3");
    Pass(0.05);
    EXPECT_NEAR(object.Transform().LocalPosition().x, 20, 0.1);
    Pass(1.35);
    // After 1.4 seconds 1.6 remain and are shown as 2, so the count is not rounded down.
    EXPECT_EQ(text.Text(), "2");
    EXPECT_EQ(object.Transform().LocalPosition().x, 0);
    Pass(2);
    EXPECT_EQ(image.FillAmount(), 1);
    // One end comes from the counter and one from the shake; a repeated call from either would
    // make it 3.
    EXPECT_EQ(ends, 2);
}

}  // namespace
