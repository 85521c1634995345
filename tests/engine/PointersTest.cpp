/*
 * Plays a finger on a scene of panes and controls and checks who hears of it, and in which order.
 * Send and Tap put raw input in at scene points, with {0, 0} in the middle. Listener and the
 * callbacks of the controls add lines to the shared `events` list, and Events() hands that list
 * over and empties it, so a test takes the list before a step whose lines it wants to see alone.
 * Two tests need no finger: they ask Canvas::At what lies on top, or paint the tree and read the
 * order.
 */
#include "engine/input/Pointers.h"

#include "engine/EngineFixture.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Controls.h"

namespace engine {
namespace {

using testing::ElementsAre;

// Notes what it is told.
class Listener : public Component, public PointerHandler {
    CLASS_TYPE(Listener)

public:
    // A bit mask that Handles reports. Listen replaces it once the component is added, so one
    // class can stand for different mixes of handlers.
    unsigned kinds = Press | Click;
    unsigned Handles() const override { return kinds; }
    void PointerDown(Pointer&) override { Note("down"); }
    void PointerUp(Pointer&) override { Note("up"); }
    void PointerClick(Pointer&) override { Note("click"); }
    void PointerEnter(Pointer&) override { Note("enter"); }
    void PointerExit(Pointer&) override { Note("exit"); }
    void BeginDrag(Pointer&) override { Note("begin"); }
    void Dragged(Pointer&) override { Note("drag"); }
    void EndDrag(Pointer&) override { Note("end"); }

private:
    // The name in front tells who was called, so one list proves both the order and the receiver.
    void Note(const std::string& what) { events.push_back(Name() + " " + what); }
};
CLASS_MEMBERS(Listener, Component)

struct PointersTest : EngineTest {
    SceneObject& MakePane(const std::string& name, SceneObject* parent = nullptr, Vec2 at = {},
                          Vec2 size = {100, 100}) {
        SceneObject& made = Make(name, parent, at, size);
        made.Add<Pane>();
        return made;
    }
    SceneObject& Listen(SceneObject& object, unsigned kinds) {
        object.Add<Listener>().kinds = kinds;
        return object;
    }
    // One tick for each event: no two share a frame, and 0.01 s of engine time passes between
    // them.
    void Send(RawInput::Kind kind, Vec2 at) {
        Feed(kind, at);
        engine.Tick(0.01f);
    }
    std::string TopAt(Vec2 at) {
        Graphic* top = Canvas::At(engine.scene.Root(), at);
        return top ? top->Name() : "";
    }
};

// The icon lies on top but has no handler, so the press climbs to its parent, the button, and
// stops there: the card around them hears nothing.
TEST_F(PointersTest, TheNearestHandlerGetsThePressAndItsRelease) {
    SceneObject& card =
        Listen(MakePane("card", nullptr, {}, {400, 400}), PointerHandler::Press | PointerHandler::Click);
    SceneObject& button = Listen(MakePane("button", &card), PointerHandler::Press | PointerHandler::Click);
    MakePane("icon", &button, {}, {20, 20});
    Events();
    Send(RawInput::Down, {});
    Send(RawInput::Up, {5, 5});
    EXPECT_THAT(Events(), ElementsAre("button down", "button up", "button click"));
    // The button reaches 50 units from the middle, so {100, 100} is off it but still on the card.
    // The release goes to whoever had the press, and neither of them gets a click.
    Send(RawInput::Down, {});
    Send(RawInput::Up, {100, 100});
    EXPECT_THAT(Events(), ElementsAre("button down", "button up"));
    // The card ends at x = 200, so this press meets no pane. It still counts as a press, but its
    // release over the button gives that button neither an up nor a click.
    Send(RawInput::Down, {800, 0});
    EXPECT_FALSE(engine.pointers->OverUi());
    EXPECT_TRUE(engine.pointers->PressedNow());
    Send(RawInput::Up, {});
    EXPECT_THAT(Events(), ElementsAre());
}

// The button is 900 wide and ends at x = 450. Held down it shrinks to 0.96, which puts its edge at
// 432, so a finger resting at 449 is then outside the drawn button and must click all the same.
TEST_F(PointersTest, AButtonThatShrinksUnderTheFingerIsClickedAtItsEdgeToo) {
    SceneObject& button = MakePane("button", nullptr, {}, {900, 104});
    int clicks = 0;
    button.Add<Button>().onClick.Add(&button, [&] { ++clicks; });
    const auto press = [&](Vec2 up) {
        Send(RawInput::Down, {449, 0});
        // Time for the button to shrink before the release; the 20 ticks after the release let it
        // grow back before the next press.
        for (int i = 0; i < 12; ++i) engine.Tick(0.01f);
        Send(RawInput::Up, up);
        for (int i = 0; i < 20; ++i) engine.Tick(0.01f);
    };
    press({449, 0});
    EXPECT_EQ(clicks, 1);
    // 475 lies beyond even the full-size edge at 450.
    press({475, 0});
    EXPECT_EQ(clicks, 1) << "the finger has left it";
    // The cover is made while the release is being told, so the click has to be decided by what
    // lies under the finger after these callbacks.
    engine.pointers->onRelease.Add(&button, [&](const Pointer&) { MakePane("cover", nullptr, {}, {996, 400}); });
    press({449, 0});
    EXPECT_EQ(clicks, 1) << "something has come between";
}

// A tap soon after another at the same spot is dropped if a different object now lies there, since
// the finger was aimed at the earlier one.
TEST_F(PointersTest, ASecondTapIsNotForWhatHasComeOrGoneUnderTheFinger) {
    constexpr unsigned kTouch = PointerHandler::Press | PointerHandler::Click;
    Listen(MakePane("tile", nullptr, {}, {400, 400}), kTouch);
    const auto pass = [&](double seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 100); ++i) engine.Tick(0.01f);
    };
    // True if the tap was heard at all. The list is emptied first, so lines from earlier steps
    // cannot count.
    const auto taps = [&](Vec2 at) {
        Events();
        Send(RawInput::Down, at);
        Send(RawInput::Up, at);
        return !Events().empty();
    };
    EXPECT_TRUE(taps({}) && taps({})) << "twice the same";
    SceneObject& cover = Listen(MakePane("cover", nullptr, {}, {900, 900}), kTouch);
    EXPECT_FALSE(taps({10, 10}));
    // x = 300 is outside the tile, which ends at 200, but on the cover, which ends at 450. It is
    // far from the last tap, so the change does not matter here.
    EXPECT_TRUE(taps({300, 0})) << "another spot";
    EXPECT_TRUE(taps({}));
    // With the cover gone the tile is on top again, but the last tap at this spot went to the
    // cover, so this one is refused until half a second has passed.
    cover.SetActive(false);
    EXPECT_FALSE(taps({}));
    pass(0.5);
    EXPECT_TRUE(taps({}));

    // What costs something is read first, and not by a finger that taps on and on.
    SceneObject& play = MakePane("play", nullptr, {}, {900, 900});
    int bought = 0;
    auto& button = play.Add<Button>();
    button.SetPriced(true);
    button.onClick.Add(&play, [&] { ++bought; });
    // The pause stands in the loop's step, so it also follows the tenth tap. With the pause below,
    // about 0.6 s lie before the tap that buys, against 0.3 s between those that do not.
    for (int i = 0; i < 10; ++i, pass(0.3)) taps({});
    EXPECT_EQ(bought, 0);
    pass(0.3);
    taps({});
    EXPECT_EQ(bought, 1);
}

TEST_F(PointersTest, ADragGoesToTheNearestHandlerOfDrags) {
    SceneObject& list = Listen(MakePane("list", nullptr, {}, {400, 400}), PointerHandler::Drag);
    Listen(MakePane("button", &list), PointerHandler::Press | PointerHandler::Click);
    Send(RawInput::Down, {});
    // 10 units are too little to begin a drag; the 30 units of the next move are enough.
    Send(RawInput::Move, {0, 10});
    EXPECT_THAT(Events(), ElementsAre("button down"));
    Send(RawInput::Move, {0, 30});
    Send(RawInput::Up, {0, 30});
    // The finger is still on the button, which reaches to y = 50, but the list has taken the drag
    // over: the button gets its up early and no click.
    EXPECT_THAT(Events(), ElementsAre("button up", "list begin", "list drag", "list end"));

    // One that handles both still gets its click.
    Listen(MakePane("knob", &list, {200, 0}), PointerHandler::Press | PointerHandler::Click | PointerHandler::Drag);
    Send(RawInput::Down, {200, 0});
    Send(RawInput::Move, {200, 30});
    Send(RawInput::Up, {200, 30});
    EXPECT_THAT(Events(), ElementsAre("knob down", "knob begin", "knob drag", "knob up", "knob click", "knob end"));

    Send(RawInput::Down, {});
    Send(RawInput::Move, {0, 30});
    // The drag is cut short by the loss of focus, and an Up follows as well, yet the list may hear
    // of only one end.
    engine.Focus(false);
    Send(RawInput::Up, {0, 30});
    EXPECT_THAT(Events(), ElementsAre("button down", "button up", "list begin", "list drag", "list end"));
}

TEST_F(PointersTest, EnteringAndLeaving) {
    Listen(MakePane("a", nullptr, {-50, 0}), PointerHandler::Hover);
    Listen(MakePane("b", nullptr, {50, 0}), PointerHandler::Hover);
    // a covers x from -100 to 0, b from 0 to 100, and 300 is on neither. The old pane is left
    // before the new one is entered.
    for (float x : {-50.f, 50.f, 300.f}) Send(RawInput::Move, {x, 0});
    EXPECT_THAT(Events(), ElementsAre("a enter", "a exit", "b enter", "b exit"));
}

TEST_F(PointersTest, TheTopmostTouchableGraphicIsHit) {
    SceneObject& low = MakePane("low");
    SceneObject& high = MakePane("high");
    EXPECT_EQ(TopAt({}), "high");
    high.Get<Pane>()->touch = false;
    EXPECT_EQ(TopAt({}), "low");
    high.Get<Pane>()->touch = true;

    // An order counts only together with ownOrder; until then the later sibling stays on top.
    Canvas& canvas = low.Add<Canvas>();
    canvas.SetOrder(10);
    EXPECT_EQ(TopAt({}), "high");  // no order of its own
    canvas.ownOrder = true;
    EXPECT_EQ(TopAt({}), "low");
    canvas.SetOrder(-1000);
    EXPECT_EQ(TopAt({}), "high");
    canvas.SetOrder(10);
    canvas.touch = false;
    EXPECT_EQ(TopAt({}), "high");

    // low is already out of reach because its canvas has touch off, so nothing is left to hit.
    high.Add<CanvasGroup>().touch = false;
    EXPECT_EQ(TopAt({}), "");
    high.Get<CanvasGroup>()->touch = true;
    SceneObject& part = MakePane("part", &high, {100, 0});
    EXPECT_EQ(TopAt({100, 0}), "part");
    // The part covers x from 50 to 150 and its parent ends at 50. The mask cuts off what sticks
    // out, for touches too, even at 51.
    high.Add<ClipMask>();
    EXPECT_EQ(TopAt({100, 0}), "");
    EXPECT_EQ(TopAt({51, 0}), "");
    high.Get<ClipMask>()->SetEnabled(false);
    // Turned by 45 degrees, the square becomes a diamond reaching 70.7 units from its middle.
    // {100, 65} is inside it though above the unturned square; {145, 45} was inside the square and
    // is now out, as 45 + 45 is more than 70.7.
    part.Transform().SetLocalEuler({0, 0, 45});
    EXPECT_EQ(TopAt({100, 65}), "part");
    EXPECT_EQ(TopAt({145, 45}), "");
    // A scale of 0 leaves no area to hit, and no inverse to bring the point into the part's own
    // space.
    part.Transform().SetLocalScale({0, 1, 1});
    EXPECT_EQ(TopAt({100, 0}), "");
}

TEST_F(PointersTest, CanvasesArePaintedInTheirOrder) {
    SceneObject& ui = MakePane("ui");
    SceneObject& top = MakePane("top", &ui);
    SceneObject& stage = MakePane("stage", &ui);
    MakePane("far", &ui, {5000, 0});
    MakePane("unseen", &ui).Add<CanvasGroup>().SetAlpha(0);
    MakePane("last");
    for (auto [object, order] : {std::pair{&top, 50}, {&stage, -1000}}) {
        object->Add<Canvas>().ownOrder = true;
        object->Get<Canvas>()->SetOrder(order);
    }
    Painter painter;
    painter.Begin(engine.scene.Root().Transform().WorldRect());
    Canvas::PaintTree(engine.scene.Root(), painter);
    // -1000 comes before even its own parent and 50 after everything else; between them the tree
    // order holds. "far" lies outside the painted rectangle and "unseen" has no alpha, so neither
    // is painted.
    EXPECT_THAT(Events(), ElementsAre("paint stage", "paint ui", "paint last", "paint top"));
}

// --- Controls

TEST_F(PointersTest, ButtonsAndTogglesAnswerToAFinger) {
    SceneObject& bar = Make("bar");
    bar.Add<ToggleGroup>();
    std::vector<Toggle*> tabs;
    for (float x : {-200.f, 0.f, 200.f}) {
        tabs.push_back(&Make("tab" + std::to_string(tabs.size()), &bar, {x, 0}).Add<Toggle>());
        tabs.back()->onChange.Add(
            tabs.back(), [tab = tabs.back()](bool on) { events.push_back(tab->Name() + (on ? " on" : " off")); });
    }
    Tap({0, 0});
    Tap({0, 0});
    Tap({200, 0});
    EXPECT_THAT(Events(), ElementsAre("tab1 on", "tab1 off", "tab2 on"));
    // Silent only for tab0 itself: the tab that the group switches off for it still reports.
    tabs[0]->SetOnSilently(true);
    EXPECT_THAT(Events(), ElementsAre("tab2 off"));
    EXPECT_EQ(bar.Get<ToggleGroup>()->On(), tabs[0]);
    bar.Destroy();

    Button& button = Make("button").Add<Button>();
    // The handler destroys the button that is calling it, so the Up below is the last step that
    // may use `button`.
    button.onClick.Add(&button, [&] {
        events.push_back("click");
        button.Owner().Destroy();  // buttons close the screen that they stand on
    });
    button.SetInteractable(false);
    Tap({});
    EXPECT_THAT(Events(), ElementsAre());
    button.SetInteractable(true);
    Send(RawInput::Down, {});
    for (int i = 0; i < 20; ++i) engine.Tick(0.01f);
    EXPECT_FLOAT_EQ(button.Transform().LocalScale().x, 0.96f);
    Send(RawInput::Up, {});
    EXPECT_THAT(Events(), ElementsAre("click"));
}

TEST_F(PointersTest, ASliderFollowsTheFinger) {
    SceneObject& bar = Make("slider", nullptr, {}, {200, 88});
    SceneObject& fill = Make("fill", &bar);
    Slider& slider = bar.Add<Slider>();
    slider.fill = fill.Transform();
    slider.max = 10;
    slider.whole = true;
    slider.onChange.Add(&slider, [](float value) { events.push_back(std::to_string(static_cast<int>(value))); });
    // The bar runs from -100 to 100 and stands for 0 to 10. -50 gives 2.5, rounded to 3; -49 gives
    // 2.55, again 3, so nothing is told; 39 gives 6.95, so 7; 900 is held at 10.
    Send(RawInput::Down, {-50, 0});
    Send(RawInput::Move, {-49, 0});
    Send(RawInput::Move, {39, 0});
    Send(RawInput::Move, {900, 0});
    EXPECT_THAT(Events(), ElementsAre("3", "7", "10"));
    slider.SetValueSilently(5);
    EXPECT_EQ(fill.Transform().Width(), 100);
    EXPECT_THAT(Events(), ElementsAre());
}

TEST_F(PointersTest, AFingerThatIsLostIsReleasedWithoutAClick) {
    SceneObject& button = Listen(MakePane("button"), PointerHandler::Press | PointerHandler::Click);
    engine.pointers->onRelease.Add(&button, [](const Pointer&) { events.push_back("released"); });
    Send(RawInput::Down, {0, 0});
    Send(RawInput::Down, {300, 300});
    EXPECT_NEAR(engine.pointers->First().position.x, 0, 0.01) << "a second finger does not count";
    // The pause takes the finger away: onRelease is told first, then the button, without a click.
    // The Up that comes later adds nothing, and the button stays selected.
    engine.Pause(true);
    Send(RawInput::Up, {0, 0});
    EXPECT_THAT(Events(), ElementsAre("button down", "released", "button up"));
    EXPECT_EQ(engine.pointers->SelectedObject(), &button);
}

}  // namespace
}  // namespace engine
