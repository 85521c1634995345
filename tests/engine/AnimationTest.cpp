/*
 * Checks what moves things in a scene: curves, tweens, clips played by an Animator, shakes, paths
 * and particles. Time passes only through engine.Tick, so each test starts something, advances the
 * clock in known steps and compares places, colours or recorded events. Many tests act from inside
 * a callback or on an inactive object, where ends and events still have to arrive in the right
 * order and number.
 */
#include <pugixml.hpp>

#include "EngineFixture.h"
#include "engine/anim/Animator.h"
#include "engine/anim/ClipFile.h"
#include "engine/anim/Emitter.h"
#include "engine/anim/Tween.h"
#include "engine/io/Assets.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Material.h"

namespace engine {

// Waits for the ends of clips as the story's characters do.
class Actor : public Component {
    CLASS_TYPE(Actor)

public:
    std::function<void()> then;
    void Ended(const std::string& clip) {
        events.push_back("ended " + clip);
        // The function is taken out before it runs, so it acts once, even if it starts a clip
        // whose event leads back here.
        if (then) std::exchange(then, nullptr)();
    }
};
// Clips name the method as text, so it must be registered to be found.
CLASS_MEMBERS(Actor, Component, Ended)

class AnimationTest : public EngineTest {
protected:
    // Advances in steps of 0.1 seconds. Sums of 0.1f are not exact, and the small allowance keeps
    // such an error from adding one more tick: Run(0.5f) makes five.
    void Run(float seconds) {
        for (float t = 0; t < seconds - 1e-4f; t += 0.1f) engine.Tick(0.1f);
    }
    static std::shared_ptr<const Clip> Read(const char* xml) {
        pugi::xml_document document;
        document.load_string(xml);
        return ReadClip(document.document_element());
    }
    // Builds a clip with a single track that lasts until its last key, so "0:0 5:1" runs for 5
    // seconds.
    std::shared_ptr<Clip> MakeClip(const char* name, Clip::Track::Value value, const char* keys) {
        auto clip = std::make_shared<Clip>();
        clip->name = name;
        clip->tracks.push_back({"", value, Curve::Parse(keys)});
        clip->length = clip->tracks[0].curve.Keys().back().time;
        return clip;
    }
};

TEST_F(AnimationTest, CurvesPassThroughTheirPointsAndNeverBeyond) {
    const Curve smooth = Curve::Parse("0:0 0.5:1 1:1"), straight = Curve::Parse("linear 0:0 2:4");
    EXPECT_FLOAT_EQ(smooth(0.5f), 1);
    // The keys at 0.5 and 1 both hold 1, and a smooth curve must not swing above them in between.
    // Past the last key the value stays.
    EXPECT_FLOAT_EQ(smooth(0.75f), 1);
    EXPECT_FLOAT_EQ(smooth(9), 1);
    EXPECT_FLOAT_EQ(straight(0.5f), 1);
    // A curve without keys returns its input.
    EXPECT_FLOAT_EQ(Curve()(0.3f), 0.3f);
    for (const char* wrong : {"", "x", "0:0 0:1", "1:nan", "0"})
        EXPECT_THROW(Curve::Parse(wrong), std::runtime_error) << wrong;
    Curve written;
    EXPECT_TRUE(core::TypeOf<Curve>().FromText(&written, "0:7")) << "as a layout gives one";
    EXPECT_FALSE(core::TypeOf<Curve>().FromText(&written, "x"));
    // The failed attempt has left the earlier curve in place, and a single key holds its value
    // throughout.
    EXPECT_EQ(written(0), 7);
}

TEST_F(AnimationTest, TweensEndOnTheirTargetAndReplaceEachOther) {
    SceneObject& object = Make("a");
    int ended = 0;
    MoveTo(object, {100, 0, 0}, 1).OnEnd([&] { ++ended; });
    Run(0.5f);
    EXPECT_NEAR(object.Transform().LocalPosition().x, 50, 0.1);
    // Starts from about 50 and takes over the same property. Only this end adds its 10; a 1 from
    // the first tween would make 11.
    MoveTo(object, {0, 0, 0}, 1, Ease::Out).OnEnd([&] { ended += 10; });
    Run(2);
    EXPECT_EQ(object.Transform().LocalPosition().x, 0);
    EXPECT_EQ(ended, 10) << "the first was replaced and never ended";
}

TEST_F(AnimationTest, TweensMayStartStopAndDestroyFromTheirEnds) {
    SceneObject &first = Make("first"), &second = Make("second");
    bool again = false;
    // Both calls alter the set of tweens while it is being worked through: one object is destroyed
    // with its tween still running, and a new tween begins on the other.
    ScaleTo(first, {2, 2, 1}, 0.1f).OnEnd([&] {
        second.Destroy();
        FadeTo(first, 0, 0.1f).OnEnd([&] { again = true; });
    });
    MoveTo(second, {5, 5, 0}, 1).OnEnd([] { FAIL() << "its object is gone"; });
    Run(2);
    EXPECT_TRUE(again);
    EXPECT_EQ(first.Get<CanvasGroup>()->Alpha(), 0);
}

TEST_F(AnimationTest, AnErrorEndsOneTweenOnly) {
    int calls = 0;
    // Throws on the first step. A count of 1 shows that the tween was dropped and not tried again,
    // while the other reached its target.
    ValueTo(Make("bad"), 0, 1, 1, [&](float) {
        ++calls;
        throw std::runtime_error("no such row");
    });
    SceneObject& good = Make("good");
    MoveTo(good, {100, 0, 0}, 0.5f);
    Run(1);
    EXPECT_EQ(good.Transform().LocalPosition().x, 100);
    EXPECT_EQ(calls, 1);
}

TEST_F(AnimationTest, TweensMayBeStoppedAndStartedWhileTheSceneCloses) {
    SceneObject& object = Make("a");
    object.Add<Recorder>().on = [&](const std::string&) {
        StopTweens(object);
        FadeTo(object, 0, 1);
    };
    // Drops what was recorded while the object was built, leaving only what closing causes.
    events.clear();
    engine.scene.Close();
    EXPECT_THAT(Events(), testing::ElementsAre("disable a", "destroy a"));
}

TEST_F(AnimationTest, ClipsAddToThePlaceThatTheLayoutGave) {
    SceneObject& object = Make("a", nullptr, {30, 0});
    Animator& animator = object.Add<Animator>();
    animator.AddClip(MakeClip("Show", Clip::Track::X, "0:-200 0.3:0"));
    animator.AddClip(MakeClip("Hide", Clip::Track::X, "0:0 0.3:-200"));
    std::vector<std::string> ends;
    animator.onEnd.Add(&animator, [&](const std::string& clip) { ends.push_back(clip); });
    // Hide leaves the object at 30 - 200 = -170. If the next Show took that as its base, the
    // object would wander further with each round, so the clips have to be added to the original
    // 30. Three rounds of two clips give six ends.
    for (int round = 0; round < 3; ++round) {
        animator.Play("Show");
        // No tick has passed yet: Play applies the first key at once.
        EXPECT_NEAR(object.Transform().AnchoredPosition().x, -170, 0.01);
        Run(0.5f);
        EXPECT_NEAR(object.Transform().AnchoredPosition().x, 30, 0.01);
        animator.Play("Hide");
        Run(0.5f);
    }
    EXPECT_EQ(ends.size(), 6u);
}

TEST_F(AnimationTest, TheEndOfAClipIsAlwaysTold) {
    SceneObject& object = Make("a");
    Animator& animator = object.Add<Animator>();
    animator.AddClip(MakeClip("Show", Clip::Track::Alpha, "0:0 5:1"));
    std::vector<std::string> ends;
    animator.onEnd.Add(&animator, [&](const std::string& clip) { ends.push_back(clip); });
    // A clip that cannot play still owes its end, but tells it at the next tick and not from
    // within Play.
    EXPECT_FALSE(animator.Play("Missing"));
    EXPECT_THAT(ends, testing::IsEmpty());
    engine.Tick(0.1f);
    animator.Play("Show");
    // Switching the object off cuts the running clip short, and the Play after it is refused. Each
    // of the two owes one end, hence "Show" twice.
    object.SetActive(false);
    EXPECT_FALSE(animator.Play("Show"));
    engine.Tick(0.1f);
    EXPECT_THAT(ends, testing::ElementsAre("Missing", "Show", "Show"));

    ends.clear();
    animator.Play("Show");
    object.SetActive(true);
    // This Play succeeds and withdraws the end still pending from the refused one.
    animator.Play("Show");
    engine.Tick(0.1f);
    EXPECT_THAT(ends, testing::IsEmpty()) << "the end of the first try would cut the second short";
}

TEST_F(AnimationTest, TheEventAtTheEndOfAClipAlwaysComes) {
    SceneObject& object = Make("a");
    Actor& actor = object.Add<Actor>();
    Animator& animator = object.Add<Animator>();
    animator.AddClip(Read(R"(<Clip name="Show"><Event time="0.25" method="Ended" text="Show"/></Clip>)"));
    animator.AddClip(Read(R"(<Clip name="Idle" loop="true"><Event time="0.25" method="Ended" text="Idle"/></Clip>)"));

    // Restarts the clip from inside its own event. As the function is used up by then, the second
    // event starts nothing and the count stops at two.
    actor.then = [&] { animator.Play("Show"); };
    animator.Play("Show");
    Run(1);
    EXPECT_THAT(Events(), testing::ElementsAre("ended Show", "ended Show")) << "the event played it once more";

    animator.Play("Idle");
    // Six ticks make 0.6 seconds, and a loop of 0.25 passes its end at 0.25 and 0.5.
    Run(0.6f);
    EXPECT_THAT(Events(), testing::ElementsAre("ended Idle", "ended Idle"));

    object.SetActive(false);
    // The object is inactive, so the clip cannot run, yet its event must come. Play is called
    // during the first tick, and the event follows in the second.
    engine.Post([&] { animator.Play("Show"); });
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), testing::IsEmpty());
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), testing::ElementsAre("ended Show"));
}

TEST_F(AnimationTest, ClipsChangeColoursAndPictures) {
    Image& image = Make("a").Add<Image>();
    Animator& animator = image.Owner().Add<Animator>();
    animator.AddClip(Read(R"(<Clip name="Open"><Track value="Green" keys="linear 0:1 1:0"/>
                             <Track value="Sprite" sprites="shut open" keys="linear 0:0 1:2"/></Clip>)"));
    animator.Play("Open");
    // Green has gone from 1 to 0.6. The picture track stands at 0.8, which still means the first
    // picture; its end value of 2 lies past the list and shows the last one. The list of missing
    // pictures tells which were asked for.
    Run(0.4f);
    EXPECT_NEAR(image.GetColor().g, 0.6, 0.01);
    EXPECT_THAT(engine.assets->Missing(), testing::ElementsAre("picture shut"));
    Run(1);
    EXPECT_THAT(engine.assets->Missing(), testing::ElementsAre("picture shut", "picture open"));
    // A picture track without a list of pictures is refused.
    EXPECT_THROW(Read(R"(<Clip name="Open"><Track value="Sprite" keys="0:0"/></Clip>)"), std::runtime_error);
}

TEST_F(AnimationTest, AShakeLeavesItsObjectWhereItWas) {
    SceneObject& object = Make("a", nullptr, {30, 0});
    const RectTransform& place = object.Transform();
    for (const bool stopped : {false, true}) {
        // Each shake begins while the one before still holds the object off its place. The new one
        // must keep 30 as its centre and not the shifted position, both when it runs out and when
        // it is stopped.
        for (int again = 0; again < 3; ++again) {
            Shake(object, {20, 0, 0}, 1);
            ShakeTurn(object, {0, 0, 3}, 1, Ease::SineIn);
            Run(0.1f);
            EXPECT_GT(std::abs(place.AnchoredPosition().x - 30), 5);
            EXPECT_GT(std::abs(place.LocalEuler().z), 0.5);
        }
        if (stopped) StopTweens(object);
        Run(1);
        EXPECT_NEAR(place.AnchoredPosition().x, 30, 1e-3);
        EXPECT_NEAR(place.LocalEuler().z, 0, 1e-3);
    }
}

TEST_F(AnimationTest, APathIsWalkedAtAnEvenPace) {
    SceneObject& object = Make("light", &Make("stage", nullptr, {100, 0}));
    // The points are world positions. From (100, 0) the way is 300 and then 100 long, so half the
    // time covers 200 of 400 and reaches x = 300, still on the first stretch.
    MoveAlong(object, {{400, 0, 0}, {400, 100, 0}}, 1).OnEnd([] { events.push_back("end"); });
    Run(0.5f);
    EXPECT_NEAR(object.Transform().WorldPosition().x, 300, 0.1);
    Run(0.6f);
    EXPECT_EQ(object.Transform().WorldPosition(), (Vec3{400, 100, 0}));
    EXPECT_THAT(Events(), testing::ElementsAre("end"));
}

TEST_F(AnimationTest, WhatMovesSlowlyLetsEverySecondFrameRest) {
    SceneObject& cloud = Make("cloud");
    Animator& drift = cloud.Add<Animator>();
    drift.movesPerSecond = 30;
    drift.AddClip(MakeClip("Drift", Clip::Track::X, "linear 0:0 9:900"));
    drift.Play("Drift");
    int moves = 0;
    float passed = 0;
    for (int frame = 0; frame < 60; ++frame) {
        // Uneven frames of 0.02, 0.015 and 0.015 seconds add up to 1 second over 60 frames, so 30
        // moves a second means half of them.
        const float before = cloud.Transform().AnchoredPosition().x, dt = frame % 3 ? 0.015f : 0.02f;
        engine.Tick(dt);
        passed += dt;
        const float now = cloud.Transform().AnchoredPosition().x;
        if (now == before) continue;
        ++moves;
        // The clip covers 900 in 9 seconds, or 100 a second. A frame that moves has to include the
        // time of the one that rested, or the object would fall behind.
        EXPECT_NEAR(now, passed * 100, 0.01) << frame;
    }
    EXPECT_EQ(moves, 30);
}

TEST_F(AnimationTest, ParticlesObeyTheirMaterial) {
    Emitter& emitter = Make("sparks").Add<Emitter>();
    emitter.sprite = engine.assets->GetSprite("any");
    emitter.SetMaterial(std::make_shared<Material>("effect"));
    emitter.GetMaterial()->Set("_TintColor", Color{1, 0, 0, 1});
    emitter.GetMaterial()->Set("_Area", Color{-10, -10, 10, 10});
    Run(0.5f);
    Painter painter;
    painter.Begin({-500, -500, 1000, 1000});
    Canvas::PaintTree(emitter.Owner(), painter);
    ASSERT_EQ(painter.Batches().size(), 1u);
    // The area is given as two corners but clips as a place with a size, so -10 to 10 becomes a
    // width of 20.
    EXPECT_EQ(painter.Batches()[0].clip, (Rect{-10, -10, 20, 20}));
    // Only the lowest byte is set, although the tint's alpha is 1 as well.
    EXPECT_EQ(painter.Vertices()[0].color, 0xFFu) << "red light";
}

TEST_F(AnimationTest, ParticlesKeepToTheirLimitAndBeginAfresh) {
    Emitter& emitter = Make("rain").Add<Emitter>();
    emitter.rate = 1000;
    emitter.limit = 50;
    Run(0.5f);
    // Half a second at this rate would make 500 particles; the limit holds them at 50.
    EXPECT_EQ(emitter.Alive(), 50);
    emitter.Owner().SetActive(false);
    emitter.Owner().SetActive(true);
    EXPECT_EQ(emitter.Alive(), 0);

    // With settings this large the emitter needs a bound of its own: the counts must not overflow,
    // and filling it in advance must come to an end.
    emitter.limit = emitter.burst = std::numeric_limits<int>::max();
    emitter.rate = emitter.life.max = 1e30f;
    emitter.prewarm = true;
    // Switched off and on again so that the emitter starts anew with these settings.
    emitter.Owner().SetActive(false);
    emitter.Owner().SetActive(true);
    Run(0.2f);
    EXPECT_THAT(emitter.Alive(), testing::AllOf(testing::Gt(300), testing::Lt(10000))) << "numbers without end";
}

}  // namespace engine
