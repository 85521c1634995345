/*
 * Drives the engine one Tick at a time and checks the order in which components, timers, routines
 * and listeners are called, then how the object tree and its rectangles behave. Recorder
 * components and the closures here append to one shared list, events. Events() hands over what has
 * gathered since its last call, so an expectation covers just the steps before it, and a bare call
 * throws away the noise of the set-up. The geometry tests mostly compare values at once, without
 * running a frame.
 */
#include <stdexcept>

#include "engine/EngineFixture.h"

namespace engine {
namespace {

using testing::ElementsAre;

TEST_F(EngineTest, CreatesAllThenEnablesAllThenStarts) {
    SceneObject& screen = Make("screen");
    // Switched off before anything is added, so no callback runs while the tree is being built;
    // the first expectation is an empty list.
    screen.SetActive(false);
    screen.Add<Recorder>();
    Make("child", &screen).Add<Recorder>();
    EXPECT_THAT(Events(), ElementsAre());

    // Activation goes through the whole branch twice: the child is created before the screen is
    // enabled, so an enable callback can count on its neighbours having been created. Start waits
    // for the next Tick.
    screen.SetActive(true);
    EXPECT_THAT(Events(), ElementsAre("create screen", "create child", "enable screen", "enable child"));
    engine.Tick(0.01f);
    EXPECT_THAT(Events(),
                ElementsAre("start screen", "start child", "frame screen", "frame child", "late screen", "late child"));
    screen.SetActive(false);
    screen.SetActive(true);
    // Destroying an active branch disables all of it, parent first, before the first destroy
    // callback.
    screen.Destroy();
    EXPECT_THAT(Events(), ElementsAre("disable screen", "disable child", "enable screen", "enable child",
                                      "disable screen", "disable child", "destroy screen", "destroy child"));
}

TEST_F(EngineTest, AFrameRunsItsStepsInOrder) {
    Recorder& part = Make("a").Add<Recorder>();
    // The text is taken by value and copied into the closure, because the closures run long after
    // the call to note has returned.
    auto note = [](std::string what) { return [what] { events.push_back(what); }; };
    engine.scene.AddTicker(part, [&](float) { events.push_back("ticker"); });
    // A delay of 0 does not run the call here; it waits for the Tick and comes after the frame
    // callbacks.
    part.After(0, note("delayed"));
    // What is queued from inside a frame-end call belongs to the next frame. Were it run in the
    // same pass, a call that queues itself again would keep the frame from ending.
    engine.AtFrameEnd([&] {
        events.push_back("end");
        engine.AtFrameEnd(note("end of the next frame"));
    });
    engine.Post(note("posted"));
    engine.pointers->onPress.Add(&part, [](const Pointer&) { events.push_back("input"); });
    // Input is only queued by Feed: the listener's "input" shows up after the list is emptied
    // below, as the first event of the Tick.
    Feed(RawInput::Down, {});
    Events();

    // With fixed steps of 0.02 s, a frame of 0.04 s holds two of them, and the following one of
    // 0.01 s holds none. Start comes before the first fixed step.
    engine.Tick(0.04f);
    EXPECT_THAT(Events(), ElementsAre("input", "posted", "start a", "fixed a", "fixed a", "frame a", "delayed",
                                      "ticker", "late a", "end"));
    engine.Tick(0.01f);
    EXPECT_THAT(Events(), ElementsAre("frame a", "ticker", "late a", "end of the next frame"));
}

TEST_F(EngineTest, FixedStepsKeepUpWithTheFrames) {
    Recorder& part = Make("a").Add<Recorder>();
    std::vector<float> lengths;
    part.on = [&](const std::string& call) {
        // Inside a fixed step time.delta is the length of the step, not of the frame around it,
        // which is why 0.02 is expected although the frames last 1/60 s.
        if (call == "fixed") lengths.push_back(engine.time.delta);
    };
    for (int i = 0; i < 60; ++i) engine.Tick(1 / 60.f);
    EXPECT_EQ(lengths, std::vector<float>(50, 0.02f));
    // One long frame catches up on all its steps: 1 / 0.02 = 50 more, which makes 100.
    engine.Tick(1);
    EXPECT_EQ(lengths.size(), 100u);
}

TEST_F(EngineTest, AnObjectMayDestroyTheScreenThatItStandsOn) {
    const std::size_t before = engine.scene.ObjectCount();
    SceneObject& screen = Make("screen");
    Recorder& part = Make("part", &screen).Add<Recorder>();
    // A Ref turns false as soon as its target is destroyed. The plain references screen and part
    // are still used after that, so the objects themselves have to last until the running callback
    // is over.
    const Ref<SceneObject> screenRef = screen;
    const Ref<Recorder> partRef = part;
    part.on = [&](const std::string& call) {
        if (call != "frame") return;
        // Takes down the parent, and with it the very component whose callback is running.
        screen.Destroy();
        EXPECT_FALSE(screenRef || partRef);
        EXPECT_FALSE(part.Owner().Active());
        EXPECT_EQ(SceneObject::Find("screen"), nullptr);
        // What is still put under it goes with it.
        EXPECT_TRUE(SceneObject::Create("late", &screen).Destroyed());
        EXPECT_FALSE(Ref<Recorder>(screen.Add<Recorder>()));
    };
    engine.Tick(0.01f);
    // The count is back where it began, so the late child was removed too. The last event is
    // "destroy part": the Recorder added to the dead screen recorded nothing after it.
    EXPECT_EQ(engine.scene.ObjectCount(), before);
    EXPECT_EQ(Events().back(), "destroy part");
}

TEST_F(EngineTest, AnErrorEndsOneCallbackOnly) {
    // The hook is set after Add, so create and enable have already passed without an error.
    // Recorder notes a call before it runs the hook, hence "start bad" is listed although that
    // call throws.
    Make("bad").Add<Recorder>().on = [](const std::string&) { throw std::runtime_error("broken on purpose"); };
    Make("good").Add<Recorder>();
    Events();
    testing::internal::CaptureStderr();
    engine.Tick(0.01f);
    EXPECT_THAT(Events(), ElementsAre("start bad", "start good", "frame bad", "frame good", "late bad", "late good"));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Recorder.OnFrame of bad: broken"));
    // The hook throws on whatever call comes, so it is taken off before the object gets its
    // remaining ones.
    SceneObject::Find("bad")->Get<Recorder>()->on = nullptr;
}

// --- Routines

Routine Steps(std::string name) {
    // Runs inside Run, up to the first co_await. The name is a parameter by value and so is kept
    // in the routine's frame; a reference to a temporary would dangle after the first wait.
    events.push_back(name + " begins");
    co_await NextFrame{};
    events.push_back(name + " next frame");
    co_await EndOfFrame{};
    events.push_back(name + " end of frame");
    co_await Seconds{0.5};
    events.push_back(name + " seconds");
}

TEST_F(EngineTest, ARoutineWaitsAndEndsWithItsObject) {
    SceneObject& object = Make("a");
    Component& part = object.Add<Component>();
    part.Run(Steps("r"));
    EXPECT_THAT(Events(), ElementsAre("r begins"));
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre("r next frame", "r end of frame"));
    // The half second counts from the end of the first frame, at 0.1 s. These four frames reach
    // 0.5 s, one short of the 0.6 s at which the routine goes on.
    for (int i = 0; i < 4; ++i) engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre());
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre("r seconds"));

    part.Run(Steps("off"));
    part.After(0.2, [] { events.push_back("delayed"); });
    // Switching the object off ends its routines for good, but a delayed call survives it and
    // still comes after the object is on again. Run on an inactive object does not even begin the
    // routine and returns 0.
    object.SetActive(false);
    EXPECT_EQ(part.Run(Steps("never")), 0u);
    object.SetActive(true);
    engine.Tick(0.3f);
    EXPECT_THAT(Events(), ElementsAre("off begins", "delayed"));

    part.After(0.2, [] { events.push_back("delayed"); });
    // Destroying the object, unlike switching it off, drops the delayed call as well.
    object.Destroy();
    engine.Tick(0.3f);
    EXPECT_THAT(Events(), ElementsAre());
}

struct Noted {  // lives in a routine's frame
    // Recorded when the routine's frame is freed, which shows both that locals are released and
    // when.
    ~Noted() { events.push_back("released"); }
};

Routine DestroysItsOwner(Component& owner) {
    Noted held;
    co_await NextFrame{};
    // The routine destroys its owner while its own code is running, so its frame may not be freed
    // yet. It runs on to the next co_await and is released there instead of being resumed.
    owner.Owner().Destroy();
    events.push_back("still here");
    co_await NextFrame{};
    events.push_back("never");
}

Routine WaitsForItsOwnEnd(Component& owner) {
    Noted held;
    const Condition ends = [&] {
        // Here the owner goes while the condition is being asked. The condition lies in the
        // routine's frame, so the frame must outlast the call; the true that it returns no longer
        // wakes the routine.
        owner.Owner().Destroy();
        events.push_back("condition");
        return true;
    };
    co_await Until{ends};
    events.push_back("never");
}

Routine Fails() {
    // Waits first, so that the error arises in a later frame and has to travel to the routine that
    // awaits this one.
    co_await NextFrame{};
    throw std::runtime_error("inner");
}

Routine WaitsForOthers(const Condition& open) {
    // The routine keeps only a reference to the condition, so the caller must hold a Condition
    // that outlives the wait, as the named local in the test below does.
    co_await Until{open};
    events.push_back("open");
    co_await Steps("inner");
    try {
        co_await Fails();
    } catch (const std::exception& error) {
        events.push_back(error.what());
    }
}

TEST_F(EngineTest, ARoutineMayEndItselfAndWaitForOthers) {
    Component& part = Make("a").Add<Component>();
    part.Run(DestroysItsOwner(part));
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre("still here", "released"));
    Component& other = Make("other").Add<Component>();
    other.Run(WaitsForItsOwnEnd(other));
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre("condition", "released"));

    bool isOpen = false;
    const Condition open = [&] { return isOpen; };
    Make("b").Add<Component>().Run(WaitsForOthers(open));
    engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre());
    isOpen = true;
    // Eight frames are needed: one to see the open condition, one for the inner frame waits, five
    // for the half second and one for Fails.
    for (int i = 0; i < 10; ++i) engine.Tick(0.1f);
    EXPECT_THAT(Events(), ElementsAre("open", "inner begins", "inner next frame", "inner end of frame", "inner seconds",
                                      "inner"));
}

// --- The tree

TEST_F(EngineTest, FindsObjectsByNameAndPath) {
    SceneObject& first = Make("UIRoot");
    Make("other", &first);
    SceneObject& root = Make("UIRoot");
    SceneObject& deep = Make("img", &Make("2DUI", &root));
    // Being inactive does not hide an object from the search. The path leads through the second
    // UIRoot, as the first has no 2DUI: a name shared by several roots must not end the search at
    // the first.
    root.SetActive(false);
    EXPECT_EQ(SceneObject::Find("UIRoot"), &first);
    EXPECT_EQ(SceneObject::Find("UIRoot/2DUI/img"), &deep);
    EXPECT_EQ(root.FindDeep("img"), &deep);
    // The limit counts levels below the start: 2DUI is at 1, img at 2.
    EXPECT_EQ(root.FindDeep("img", 1), nullptr);
    EXPECT_EQ(deep.Path(), "UIRoot/2DUI/img");
    EXPECT_THROW(root.SetParent(&deep), std::logic_error);
}

TEST_F(EngineTest, SiblingsKeepTheirOrder) {
    SceneObject& parent = Make("parent");
    std::vector<SceneObject*> made;
    for (const char* name : {"a", "b", "c", "d"}) made.push_back(&Make(name, &parent));
    auto order = [&] {
        std::string names;
        for (auto& child : parent.Children()) names += child->name;
        return names;
    };
    // The index is the place after the move, counted without the moved child: "a" taken out leaves
    // "bcd", and at 2 it gives "bcad".
    made[0]->SetSiblingIndex(2);
    EXPECT_EQ(order(), "bcad");
    made[3]->SetSiblingIndex(0);
    EXPECT_EQ(order(), "dbca");
    made[1]->SetAsLastSibling();
    EXPECT_EQ(order(), "dcab");
    EXPECT_EQ(made[0]->SiblingIndex(), 2);
}

// --- Rectangles

TEST_F(EngineTest, RectanglesHangOnTheirParents) {
    struct Case {
        const char* what;
        Vec2 anchorMin, anchorMax, pivot, position, sizeDelta;
        Rect world;  // in a parent of 400 x 200 whose centre is (100, 50)
    };
    // World rectangles are given by their left bottom corner, with y upwards; the parent spans
    // -100 to 300 and -50 to 150. For "left top" the anchor is (-100, 150), the offset makes it
    // (-92, 142), and a height of 50 below that puts the bottom at 92.
    const Case cases[] = {
        {"centre", {0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {10, 20}, {100, 50}, {60, 45, 100, 50}},
        {"left top", {0, 1}, {0, 1}, {0, 1}, {8, -8}, {100, 50}, {-92, 92, 100, 50}},
        {"fills", {0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {-20, -40}, {-90, -30, 380, 160}},
        {"foot, as wide", {0, 0}, {1, 0}, {0.5f, 0}, {0, 0}, {0, 30}, {-100, -50, 400, 30}},
        {"right half", {0.5f, 0}, {1, 1}, {0, 0}, {5, 0}, {0, 0}, {105, -50, 200, 200}},
    };
    SceneObject& parent = Make("parent", nullptr, {100, 50}, {400, 200});
    parent.SetActive(false);
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        RectTransform& rect = Make("child", &parent).Transform();
        rect.SetAnchors(each.anchorMin, each.anchorMax);
        rect.SetPivot(each.pivot);
        rect.SetAnchoredPosition(each.position);
        rect.SetSizeDelta(each.sizeDelta);
        EXPECT_EQ(rect.WorldRect(), each.world);

        // Every other way to say the same gives the same.
        const Vec2 min = rect.OffsetMin(), max = rect.OffsetMax();
        // Moves the left bottom corner alone. The opposite corner stays, so the size shrinks by as
        // much as the corner moves.
        rect.SetOffsetMin(min + Vec2{3, 4});
        EXPECT_EQ(rect.WorldRect(),
                  (Rect{each.world.x + 3, each.world.y + 4, each.world.width - 3, each.world.height - 4}));
        rect.SetOffsetMin(min);
        rect.SetOffsetMax(max);
        rect.SetSize(each.world.Size());
        rect.SetLocalPosition(rect.LocalPosition());
        EXPECT_EQ(rect.WorldRect(), each.world);
    }
    parent.Transform().SetSizeDelta({600, 200});
    // The third child, "fills", is stretched between its anchors and follows the parent by itself:
    // 600 - 20 = 580.
    EXPECT_EQ(parent.Children()[2]->Transform().Width(), 580);
}

TEST_F(EngineTest, PlacesCountFromTheParentsLeftTop) {
    Make("card").Transform().Place(48, 100, 900, 200);
    // Place measures down from the top, world y runs up: the left edge is at -498 + 48, the bottom
    // at 1080 - 100 - 200.
    EXPECT_EQ(SceneObject::Find("card")->Transform().WorldRect(), (Rect{48 - 498, 1080 - 300, 900, 200}));
}

TEST_F(EngineTest, ANewParentMayKeepThePlaceInTheWorld) {
    SceneObject& big = Make("big", nullptr, {100, 0});
    big.Transform().SetLocalScale({2, 2, 1});
    big.Transform().SetLocalEuler({0, 0, 90});
    SceneObject& child = Make("child", &big, {10, 0});
    // The child's (10, 0) is doubled to (20, 0), turned by 90 degrees to (0, 20) and moved by the
    // parent's (100, 0).
    EXPECT_NEAR(child.Transform().WorldPosition().x, 100, 1e-3);
    EXPECT_NEAR(child.Transform().WorldPosition().y, 20, 1e-3);
    const Affine before = child.Transform().ToWorld();
    child.SetParent(nullptr, true);
    const Affine after = child.Transform().ToWorld();
    // Goes through the six fields by pointers to members, so that scale and turn are compared as
    // well as the place.
    for (auto field : {&Affine::a, &Affine::b, &Affine::c, &Affine::d, &Affine::tx, &Affine::ty}) {
        EXPECT_NEAR(before.*field, after.*field, 1e-3);
    }
    child.Transform().SetWorldPosition({0, 0, 0});
    EXPECT_EQ(child.Transform().LocalPosition(), Vec3());
}

class SizeWatcher : public Component {
    CLASS_TYPE(SizeWatcher)
    void OnResize() override { events.push_back(Name() + " " + std::to_string(static_cast<int>(Transform().Width()))); }
};
CLASS_MEMBERS(SizeWatcher, Component)

TEST_F(EngineTest, ComponentsHearOfNewSizesParentsFirst) {
    SceneObject& parent = Make("parent");
    SceneObject& child = Make("child", &parent);
    child.Transform().SetAnchors({0, 0}, {1, 1});
    child.Transform().SetSizeDelta({-10, 0});
    // The child gets its watcher first, so the expected order can only come from the tree and not
    // from the order of adding.
    for (SceneObject* each : {&child, &parent}) each->Add<SizeWatcher>();
    engine.Tick(0.01f);
    EXPECT_THAT(Events(), ElementsAre("parent 100", "child 90"));
    // Moving without resizing calls nobody. Below, the child hears of a change that was made to
    // its parent only: 200 - 10 = 190.
    parent.Transform().SetAnchoredPosition({5, 5});
    engine.Tick(0.01f);
    EXPECT_THAT(Events(), ElementsAre());
    parent.Transform().SetSizeDelta({200, 100});
    engine.Tick(0.01f);
    EXPECT_THAT(Events(), ElementsAre("parent 200", "child 190"));
}

TEST_F(EngineTest, UsingWhatIsGoneIsAnErrorAndNoCrash) {
    // Two kinds of empty reference: one whose object was destroyed and one that was never set.
    // Using either must throw instead of touching memory.
    const Ref<SceneObject> gone = Make("gone"), never;
    gone->Destroy();
    EXPECT_THROW(gone->SetActive(true), std::runtime_error);
    EXPECT_THROW(*never, std::runtime_error);
}

TEST_F(EngineTest, AMessageReachesThoseWhoListenForItsName) {
    SceneObject& sky = Make("sky");
    // The listener is bound to sky, so destroying sky removes it: of the two thunders only the
    // first is heard. Emitting a name without listeners does nothing.
    engine.scene.Message("thunder").Add(&sky, [] { events.push_back("flash"); });
    engine.scene.Message("rain").Emit();
    engine.scene.Message("thunder").Emit();
    sky.Destroy();
    engine.scene.Message("thunder").Emit();
    EXPECT_THAT(Events(), testing::ElementsAre("flash"));
}

}  // namespace
}  // namespace engine
