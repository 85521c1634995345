/*
 * Feeds pointer events to scroll views frame by frame and checks where their content ends up after
 * drags, releases, wheel turns and jumps. The fixture's helpers send one event per frame, so
 * speeds follow from the distance per step. A normalized position of 1 is the top of the content
 * and 0 the bottom; world y runs upwards and a view of 400 around the origin has its top at 200.
 */
#include "engine/ui/ScrollView.h"

#include <cmath>
#include <utility>
#include <vector>

#include "engine/EngineFixture.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {
namespace {

struct ScrollViewTest : EngineTest {
    // A view of 400 x 400 around a content that hangs on its top.
    ScrollView& MakeView(Vec2 contentSize, SceneObject* parent = nullptr, Vec2 size = {400, 400}) {
        SceneObject& object = Make("view", parent, {}, size);
        // The content stands under the object before the ScrollView is added; nothing here assigns
        // view.content, which the tests then use.
        Make("content", &object).Transform().Place(0, 0, contentSize.x, contentSize.y);
        return object.Add<ScrollView>();
    }
    void Send(RawInput::Kind kind, Vec2 at) {
        Feed(kind, at);
        engine.Tick(1 / 60.f);
    }
    // Leaves the finger down, so a test can look at the view in the middle of a drag; it has to
    // send Up itself.
    void Drag(Vec2 from, Vec2 to, int frames = 10) {
        Send(RawInput::Down, from);
        for (int i = 1; i <= frames; ++i) Send(RawInput::Move, Lerp(from, to, static_cast<float>(i) / frames));
    }
    void Wait(float seconds) {
        for (; seconds > 0; seconds -= 1 / 60.f) engine.Tick(1 / 60.f);
    }
};

TEST_F(ScrollViewTest, FollowsTheFingerGlidesAndComesBack) {
    ScrollView& view = MakeView({400, 2000});
    Wait(0.1f);
    EXPECT_EQ(view.Normalized(), (Vec2{0, 1}));

    // The first 24 units, here two steps, tell a drag from a tap and do not move it.
    Drag({0, -100}, {0, 100});
    // Ten steps of 20: the first two are lost and the other eight count. The content's top goes
    // from 200 to 200 + 160 = 360.
    EXPECT_NEAR(view.content->WorldRect().Top(), 200 + 200 - 40, 0.1);
    Send(RawInput::Up, {0, 100});
    const float released = view.Normalized().y;
    Wait(0.3f);
    EXPECT_LT(view.Normalized().y, released - 0.05f);  // glides on
    // A touch alone stops the glide.
    Send(RawInput::Down, {});
    EXPECT_EQ(view.Velocity(), Vec2());
    Send(RawInput::Up, {});

    // Over the end it follows less, and comes back.
    view.SetNormalized({0, 1});
    Drag({0, 150}, {0, -150});
    EXPECT_GT(view.Normalized().y, 1.02f);
    // The content hangs back: a drag of 300 pulls its top down by less than 168.
    EXPECT_GT(view.content->WorldRect().Top(), 200 - 280 * 0.6f);
    Send(RawInput::Up, {0, -150});
    Wait(1.5f);
    EXPECT_FLOAT_EQ(view.Normalized().y, 1);

    view.elastic = false;
    Drag({0, 150}, {0, -150});
    EXPECT_FLOAT_EQ(view.Normalized().y, 1);
    Send(RawInput::Up, {0, -150});
}

TEST_F(ScrollViewTest, AShortListLiesAtTheTop) {
    ScrollView& view = MakeView({400, 100});
    Drag({0, 150}, {0, -100});
    EXPECT_GT(view.Normalized().y, 1);
    Send(RawInput::Up, {0, -100});
    Wait(1.5f);
    EXPECT_NEAR(view.content->WorldRect().Top(), 200, 0.01);
    EXPECT_FLOAT_EQ(view.Normalized().y, 1);
}

TEST_F(ScrollViewTest, ADragTheOtherWayMovesTheOuterView) {
    ScrollView& outer = MakeView({400, 1000});
    ScrollView& inner = MakeView({900, 200}, &outer.content->Owner(), {400, 400});
    // Puts the row into the upper half of the outer view, y from 0 to 200, where both drags begin.
    inner.Transform().Place(0, 0, 400, 200);
    inner.horizontal = true;
    inner.vertical = false;
    Drag({0, 150}, {-100, 150});
    Send(RawInput::Up, {-100, 150});
    EXPECT_GT(inner.Normalized().x, 0.1f);
    EXPECT_FLOAT_EQ(outer.Normalized().y, 1);
    inner.SetNormalized({0, 1});
    Drag({0, 100}, {0, 190});
    EXPECT_TRUE(outer.Dragging());
    EXPECT_FALSE(inner.Dragging());
    // Of the 90 units 63 count after three steps of 10 - 0.105 of the 600 that can be scrolled.
    EXPECT_LT(outer.Normalized().y, 0.95f);
    EXPECT_FLOAT_EQ(inner.Normalized().x, 0);
}

TEST_F(ScrollViewTest, AWheelOverARowMovesTheListAroundIt) {
    ScrollView& list = MakeView({400, 1000});
    ScrollView& row = MakeView({900, 200}, &list.content->Owner());
    row.Transform().Place(0, 0, 400, 200);
    row.horizontal = true;
    row.vertical = false;
    const auto turn = [&](Vec2 steps) {
        Send(RawInput::Move, {0, 150});
        engine.pointers->Feed({.kind = RawInput::Wheel, .pixels = steps});
        engine.Tick(1 / 60.f);
        // Whole percents: how far the row is to the right and the list is down. One step moves 120
        // units, which is 20% of the list's 600 and 24% of the row's 500.
        return std::pair{std::lround(100 * row.Normalized().x), std::lround(100 - 100 * list.Normalized().y)};
    };
    EXPECT_EQ(turn({0, -1}), (std::pair{0l, 20l})) << "down";
    EXPECT_EQ(turn({0, 1}), (std::pair{0l, 0l})) << "and up";
    EXPECT_EQ(turn({1, 0}), (std::pair{24l, 0l})) << "to the right";
    list.vertical = false;
    EXPECT_EQ(turn({0, -1}), (std::pair{48l, 0l})) << "nothing else takes it";
}

TEST_F(ScrollViewTest, ShowsARowThatWasAddedJustNow) {
    ScrollView& view = MakeView({400, 10});
    SceneObject& list = view.content->Owner();
    list.Add<ColumnGroup>().SetFitHeight(true);
    std::vector<Vec2> told;
    view.onChange.Add(&view, [&](Vec2 at) { told.push_back(at); });
    for (int i = 0; i < 10; ++i) Make("row", &list, {}, {400, 100});
    // Only right if the new rows are laid out at once; the content was 10 high before them. The
    // listener hears of it once, although two frames pass.
    view.SetNormalized({0, 0});
    EXPECT_FLOAT_EQ(view.Normalized().y, 0);
    engine.Tick(0.01f);
    engine.Tick(0.01f);
    EXPECT_EQ(told, (std::vector<Vec2>{{0, 0}}));

    view.Show(list.Children()[1]->Transform(), false);
    EXPECT_NEAR(list.Children()[1]->Transform().WorldRect().Top(), 200, 0.01);
    // Scrolls just as far as needed: the row lay below the view, so its bottom meets the view's
    // bottom at -200. Without the false it takes time, hence the wait.
    view.Show(list.Children()[5]->Transform());
    Wait(1);
    EXPECT_NEAR(list.Children()[5]->Transform().WorldRect().y, -200, 0.01);
}

}  // namespace
}  // namespace engine
