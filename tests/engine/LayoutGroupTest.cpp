/*
 * Places child boxes with row, column and grid groups and compares the result with places worked
 * out by hand, counted from the group's left top corner. A table covers single groups: each case
 * builds an object with children, adds its group, ticks the engine and compares, then moves the
 * children away and asks for the same layout at once while the object is off. A second test nests
 * two groups and follows how a change inside the inner one moves what stands in the outer one.
 */
#include "engine/ui/LayoutGroup.h"

#include "engine/EngineFixture.h"
#include "engine/ui/Label.h"

namespace engine {
namespace {

struct Box {
    float width = 0, height = 0;
    // When set, the child gets a LayoutItem and this fills it in. Left empty, the child has no
    // such component and goes by its own size.
    std::function<void(LayoutItem&)> asks{};
};

// From the group's left top, y down: as the design writes places.
Rect PlaceIn(const SceneObject& group, const SceneObject& child) {
    const Rect outer = group.Transform().WorldRect(), inner = child.Transform().WorldRect();
    // World y points up, so y comes from the distance between the two tops: an outer top at 100
    // and an inner one at 90 give 10.
    return {inner.x - outer.x, outer.Top() - inner.Top(), inner.width, inner.height};
}

// Lets groups of different types share one table: the result adds a Group, sets it up and returns
// it as a LayoutGroup. The setter is captured by value because the returned function outlives this
// call.
template <class Group>
std::function<LayoutGroup&(SceneObject&)> With(std::function<void(Group&)> set) {
    return [set](SceneObject& object) -> LayoutGroup& {
        auto& group = object.Add<Group>();
        set(group);
        return group;
    };
}

TEST_F(EngineTest, GroupsPlaceTheirChildren) {
    struct Case {
        const char* what;
        std::function<LayoutGroup&(SceneObject&)> add;  // to an object of 300 x 200
        std::vector<Box> boxes;
        std::vector<Rect> places;
        Vec2 size{300, 200};  // of the group afterwards
    };
    // In the row whose part gives way, 260 + 100 is 60 more than 300. That would leave the second
    // part 40, but its least width of 60 holds, so the row ends at 320.
    const Case cases[] = {
        {"a row from the left, all of one height line",
         With<RowGroup>([](auto& g) {
             // The first number is the space above and the last that on the left. The second box
             // starts at 20 + 50 + 5 = 75.
             g.SetPadding({10, 20, 10, 20});
             g.SetGap({5, 0});
         }),
         {{50, 40}, {60, 30}},
         {{20, 10, 50, 40}, {75, 10, 60, 30}}},
        {"a row in the middle",
         With<RowGroup>([](auto& g) {
             // The two boxes take 100 of 300, so they start at 100. Each is centred by its own
             // height: (200 - 40) / 2 = 80 and (200 - 20) / 2 = 90.
             g.SetAlignX(GroupAlign::Center);
             g.SetAlignY(GroupAlign::Center);
         }),
         {{50, 40}, {50, 20}},
         {{100, 80, 50, 40}, {150, 90, 50, 20}}},
        {"a row whose second part takes what is free",
         With<RowGroup>([](auto& g) {
             // The boxes and two gaps take 160, and the 140 left go to the growing part: 50 + 140
             // = 190.
             g.SetGap({10, 0});
         }),
         {{50, 40}, {50, 40, [](auto& i) { i.growX = 1; }}, {40, 40}},
         {{0, 0, 50, 40}, {60, 0, 190, 40}, {260, 0, 40, 40}}},
        {"a part that grows gives way as well, down to its least width",
         With<RowGroup>([](auto&) {}),
         {{260, 40}, {100, 40, [](auto& i) { i.growX = 1, i.minWidth = 60; }}},
         {{0, 0, 260, 40}, {260, 0, 60, 40}}},
        {"a row that goes on below",
         With<RowGroup>([](auto& g) {
             // 140 + 10 + 150 just fills 300, so the third box starts a new line. The first line
             // is as high as its highest box, hence 50 + 8 = 58, and 58 + 20 = 78 in all.
             g.wrap = true;
             g.SetGap({10, 8});
             g.SetFitHeight(true);
         }),
         {{140, 30}, {150, 50}, {10, 20}},
         {{0, 0, 140, 30}, {150, 0, 150, 50}, {0, 58, 10, 20}},
         {300, 78}},
        {"a column that is as high as its parts",
         With<ColumnGroup>([](auto& g) {
             // The height is 8 + 40 + 4 + 60 + 8 = 120, and each box ends at the right edge: 300 -
             // 80 = 220.
             g.SetPadding({8, 0, 8, 0});
             g.SetGap({0, 4});
             g.SetFitHeight(true);
             g.SetAlignX(GroupAlign::End);
         }),
         {{100, 40}, {80, 60}},
         {{200, 8, 100, 40}, {220, 52, 80, 60}},
         {300, 120}},
        {"a column at the foot, one part as wide as it, one not placed",
         With<ColumnGroup>([](auto& g) { g.SetAlignY(GroupAlign::End); }),
         {{10, 50, [](auto& i) { i.growX = 1; }}, {30, 30, [](auto& i) { i.ignore = true; }}},
         {{0, 150, 300, 50}, {135, 85, 30, 30}}},
        {"wishes win over the present size",
         With<ColumnGroup>([](auto& g) { g.controlWidth = true; }),
         {{10, 10, [](auto& i) { i.width = 70, i.height = 20; }}, {10, 10, [](auto& i) { i.minHeight = 90; }}},
         {{0, 0, 70, 20}, {0, 20, 10, 90}}},
        {"a grid of as many columns as fit",
         With<GridGroup>([](auto& g) {
             // Three cells and two gaps take 290, and a fourth cell would not fit. The boxes of 1
             // x 1 take the size of the cell.
             g.cell = {90, 50};
             g.SetGap({10, 5});
             g.SetFitHeight(true);
         }),
         {{1, 1}, {1, 1}, {1, 1}, {1, 1}},
         {{0, 0, 90, 50}, {100, 0, 90, 50}, {200, 0, 90, 50}, {0, 55, 90, 50}},
         {300, 105}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        SceneObject& object = Make("group", nullptr, {}, {300, 200});
        std::vector<SceneObject*> children;
        for (const Box& box : each.boxes) {
            // A child starts in the middle of its parent, where the ignored one stays: (300 - 30)
            // / 2 = 135 and (200 - 30) / 2 = 85.
            SceneObject& child = Make("child", &object, {}, {box.width, box.height});
            if (box.asks) box.asks(child.Add<LayoutItem>());
            children.push_back(&child);
        }
        LayoutGroup& group = each.add(object);
        engine.Tick(0.01f);
        for (std::size_t i = 0; i < children.size(); ++i) {
            EXPECT_EQ(PlaceIn(object, *children[i]), each.places[i]) << "child " << i;
        }
        EXPECT_EQ(object.Transform().Size(), each.size);
        // The same at once, and while switched off.
        object.SetActive(false);
        // Moved away first, or the check below would pass on the places left by the tick.
        for (SceneObject* child : children) child->Transform().SetAnchoredPosition({7, 7});
        group.RebuildNow();
        EXPECT_EQ(PlaceIn(object, *children[0]), each.places[0]);
        object.Destroy();
    }
}

TEST_F(EngineTest, GroupsFollowWhatIsInsideThem) {
    SceneObject& list = Make("list", nullptr, {}, {300, 200});
    list.Transform().Place(0, 0, 300, 200);
    list.Add<ColumnGroup>().SetFitHeight(true);
    // The 10 gives way to the height of what is inside, 60, which puts the last child at 60 and
    // makes the list 100 high.
    SceneObject& row = Make("row", &list, {}, {300, 10});
    row.Add<ColumnGroup>().SetFitHeight(true);
    SceneObject& part = Make("part", &row, {}, {50, 60});
    SceneObject& last = Make("last", &list, {}, {50, 40});
    engine.Tick(0.01f);
    EXPECT_EQ(PlaceIn(list, last), (Rect{0, 60, 50, 40}));
    EXPECT_EQ(list.Transform().Height(), 100);

    // One tick carries the change through both groups: the row grows to 90 and the list to 130.
    part.Transform().SetSizeDelta({50, 90});
    engine.Tick(0.01f);
    EXPECT_EQ(PlaceIn(list, last), (Rect{0, 90, 50, 40}));
    // What hangs on the top of its parent grows downwards.
    EXPECT_EQ(PlaceIn(engine.scene.Root(), list), (Rect{0, 0, 300, 130}));

    // A part that is off takes no room, so the row shrinks to nothing and the last child moves up
    // to 0.
    part.SetActive(false);
    engine.Tick(0.01f);
    EXPECT_EQ(PlaceIn(list, last), (Rect{0, 0, 50, 40}));
    row.Destroy();
    last.Destroy();
    engine.Tick(0.01f);
    EXPECT_EQ(list.Transform().Height(), 0);
}

}  // namespace
}  // namespace engine
