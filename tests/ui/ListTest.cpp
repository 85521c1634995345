// Long lists, carousels, pages, and chips in rows.

#include "WidgetFixture.h"
#include "ui/forscripts/PageScrollRect.h"
#include "ui/forscripts/ScrollHelper.h"
#include "ui/lists/DynamicInfinityListRenderer.h"
#include "ui/lists/InfiniteLoopScroll.h"
#include "ui/lists/LoopScroll.h"
#include "ui/lists/UILayoutUtils.h"
#include "ui/lists/VirtualRows.h"

using testing::ElementsAre;

// Lists are driven in two ways here: Pull and Swipe send raw touches through the input system,
// which also decides who gets them, while Slide calls a carousel's drag handlers directly.
class ListTest : public UI::WidgetFixture {
protected:
    // Each record equals its own index, so the record found in a cell tells which place in the
    // list it shows.
    static std::vector<core::Any> Numbers(int count) {
        std::vector<core::Any> numbers;
        for (int i = 0; i < count; ++i) numbers.emplace_back(i);
        return numbers;
    }
    // Repeats the element by recursion; a count of zero or less gives an empty string.
    static std::string Times(int count, const std::string& element) {
        return count > 0 ? element + Times(count - 1, element) : "";
    }
    // From the middle of the screen, in pixels, y down. The finger stays down.
    void Pull(engine::Vec2 way) {
        Feed(engine::RawInput::Down, middle);
        // The way is covered in ten equal steps, each measured from the middle, so the last lands
        // exactly on the full distance and the direction is plain from the first.
        for (int step = 1; step <= 10; ++step)
            Feed(engine::RawInput::Move, middle + way * (0.1f * static_cast<float>(step)));
    }
    void Swipe(engine::Vec2 way) {
        Pull(way);
        Feed(engine::RawInput::Up, middle + way);
        // Time for the list to swing back or settle on a page before the caller looks.
        Pass(1.5);
    }
    // The whole way arrives as a single drag and no time passes, so the turn that follows is still
    // to come when this returns.
    static void Slide(Carousel& carousel, float way) {
        carousel.OnBeginDrag({way, 0});
        carousel.OnDrag({way, 0});
        carousel.OnEndDrag();
    }
};

// A row is 90 high plus a gap of 10, so a view of 250 touches three rows, which makes six cells in
// two columns however many records there are.
TEST_F(ListTest, AVirtualGridHasOnlyTheCellsInView) {
    auto& scroll = Make<engine::ScrollView>(R"(width="200" height="250")", R"(
        <DynamicInfinityListRenderer CellSize="100 90" SpacingSize="0 10" ColumnCount="2" top="0">
            <DynamicInfinityItem name="RenderGO" template="true"/>
        </DynamicInfinityListRenderer>)");
    auto& list = *scroll.content->Get<DynamicInfinityListRenderer>();
    const auto shown = [&] {
        Pass(0.3);
        // A set sorts the records, so the order in which the reused cells hang in the scene does
        // not matter.
        std::set<int> records;
        for (const auto* cell : list.Owner().GetAll<DynamicInfinityItem>()) records.insert(cell->source.Get<int>());
        return records;
    };
    list.InitRendererList();
    // Refreshing before any records were given is an error and throws.
    EXPECT_THROW(list.RefreshDataProvider(), std::runtime_error);
    list.SetDataProvider(Numbers(1001));
    EXPECT_THAT(shown(), ElementsAre(0, 1, 2, 3, 4, 5));
    // 1001 records in two columns need 501 rows of 100 each, the last one half empty.
    EXPECT_EQ(list.Transform().Height(), 50100);
    list.LocateRenderItemAtTarget(21, 0.1f);  // its end must not end the next one
    // Replaces the movement begun just before. Record 501 is the second in its row, so the view
    // starts with 500.
    list.LocateRenderItemAtTarget(501, 0.2f);
    EXPECT_THAT(shown(), ElementsAre(500, 501, 502, 503, 504, 505));
    list.LocateRenderItemAtIndex(1000, 0);
    EXPECT_EQ(shown().size(), 6u);
    // The last of 1001 records has index 1000, so 1001 is the first that throws.
    EXPECT_THROW(list.LocateRenderItemAtIndex(1001, 0), std::out_of_range);
    EXPECT_LE(std::ssize(list.mList_items), list.mRendererCount);

    // The list is far down when it shrinks to three records; it has to return to where they are
    // and not show an empty stretch.
    list.SetDataProvider(Numbers(3));
    Pass(1);
    EXPECT_THAT(shown(), ElementsAre(0, 1, 2));
    list.SetDataProvider({});
    EXPECT_THAT(shown(), testing::IsEmpty());
    // Without records there is nothing to scroll, so the view's vertical scrolling is off too.
    EXPECT_FALSE(scroll.vertical);
}

TEST_F(ListTest, AnEndlessCarouselReportsTheRecordThatComesToRest) {
    // Seven records are shared out among fewer cells, with different numbers of cells and
    // reserves, and the outcome must be the same for each.
    for (const char* cells : {R"(count="5" reserve="2")", R"(count="4" reserve="2")", R"(count="3" reserve="1")"}) {
        SCOPED_TRACE(cells);
        auto& carousel = Make<InfiniteLoopScroll>(std::string(R"(direction="Horizontal" )") + cells, R"(
            <InfiniteLoopContent name="content" size="200 100"><InfiniteLoopItem name="prefab" template="true"/>
            </InfiniteLoopContent>)");
        int told = -1;
        carousel.onValueChanged = [&told](int, const core::Any& record) { told = record.Get<int>(); };
        carousel.Refresh(Numbers(7));
        const auto expectAtRest = [&](int record) {
            // The record is reported as soon as the turn is decided, hence the check before time
            // passes. Afterwards the cell nearest the middle must hold that record and stand
            // exactly there.
            EXPECT_EQ(told, record);
            Pass(1.2);
            const auto distance = [](const auto& item) { return std::abs(item->Position().x); };
            const auto& nearest = *std::ranges::min_element(carousel.items, {}, distance);
            EXPECT_EQ(nearest->Index, record);
            EXPECT_NEAR(nearest->Position().x, 0, 0.5);
        };
        // Front goes to the record before and Back to the one after, both around the end: from 0
        // to 6 and 5, then by way of 6 and 0 to 1.
        for (const int record : {6, 5}) carousel.Front(), expectAtRest(record);
        for (const int record : {6, 0, 1}) carousel.Back(), expectAtRest(record);
        // Cells are 200 wide. A drag of 20 springs back and one of 40 turns a page; -450 covers
        // two cells, from 1 to 3; 1410 covers seven, a full circle that ends on 3 again.
        for (const auto& [way, record] : {std::pair(-20.f, 1), {-40.f, 2}, {40.f, 1}, {-450.f, 3}, {1410.f, 3}})
            Slide(carousel, way), expectAtRest(record);
        carousel.Back();
        // Ignored while the first turn is still running, so only one step is made, from 3 to 4.
        carousel.Back();  // too soon after the first
        expectAtRest(4);
        carousel.Refresh({});  // leaves the old cells, which no longer turn
        carousel.Back(), expectAtRest(4);
        Slide(carousel, -450), expectAtRest(4);
    }
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(ListTest, ACarouselOfChildrenTurnsOnePageForAShortDrag) {
    const auto make = [this](int children) -> LoopScroll& {
        auto& carousel =
            Make<LoopScroll>(R"(direction="Horizontal" content="strip")",
                             R"(<Content name="strip" size="200 100">)" + Times(children, "<Object/>") + "</Content>");
        // Gives the carousel a moment to arrange its children before the first drag.
        Pass(0.1);
        return carousel;
    };
    LoopScroll& carousel = make(4);
    int told = -1;
    carousel.callBack = [&told](int index) { told = index; };
    // The children wrap around as well: 40 leads from 0 back to 3, and -420 goes two pages on,
    // from 0 to 2. The first drag is too short to turn, yet it still reports child 0.
    for (const auto& [way, child] : {std::pair(-20.f, 0), {40.f, 3}, {-40.f, 0}, {-420.f, 2}}) {
        Slide(carousel, way);
        Pass(1.2);
        EXPECT_EQ(told, child) << way;
        EXPECT_NEAR(carousel.m_childs[child]->AnchoredPosition().x, 0, 0.5) << way;
    }
    // Four children end at index 3, so this jump is out of range and reports nothing.
    carousel.Jump(4);
    EXPECT_EQ(told, 2);
    // A lone child has no neighbour to turn to and must not move at all under the drag.
    LoopScroll& single = make(1);
    Slide(single, 150);
    EXPECT_EQ(single.m_childs[0]->AnchoredPosition().x, 0);
}

TEST_F(ListTest, ADragAcrossAStripScrollsThePageAroundIt) {
    for (const std::string strip :
         {R"(<ScrollRectPro vertical="false"><Object name="moved" left="0" width="3000"/></ScrollRectPro>)",
          R"(<LoopScroll direction="Horizontal" multi="true" content="strip"><Content name="strip" size="900 100">
                <Object name="moved"/><Object/><Object/></Content></LoopScroll>)"}) {
        auto& page = Make<engine::ScrollView>("", R"(<Object top="0" height="9000">)" + strip + "</Object>");
        Pass(0.1);
        const engine::RectTransform& moved = page.Owner().FindDeep("moved")->Transform();
        const float x = moved.AnchoredPosition().x, y = page.content->AnchoredPosition().y;
        // Mostly sideways, so the strip takes the whole drag and the page must not move by even a
        // fraction.
        Swipe({-300, -60});
        EXPECT_EQ(page.content->AnchoredPosition().y, y);
        EXPECT_LT(moved.AnchoredPosition().x, x - 200);
        // Mostly upwards: the drag starts on the strip again but now has to reach the page around
        // it.
        Swipe({60, -300});
        EXPECT_GT(page.content->AnchoredPosition().y, y + 200);
        // Otherwise this page would still lie in the middle of the screen and could catch the
        // touches meant for the next one.
        page.Owner().Destroy();
    }
    // At exactly 45 degrees neither direction wins.
    for (const engine::Vec2 diagonal : {engine::Vec2{5, 5}, {-5, -5}})
        EXPECT_FALSE(ScrollUtils::Horizontal(diagonal) || ScrollUtils::Vertical(diagonal));
}

TEST_F(ListTest, PagesTurnAfterAFifthOfTheirWidth) {
    auto& pages =
        Make<PageScrollRect>(R"(vertical="false" pageNumText="number" pageNextButton="next" m_ButtonPageEnable="true")",
                             R"(<RowGroup left="0" width="1992"><Object width="996"/><Object width="996"/></RowGroup>
                                          <Label name="number"/><Button name="next" at="0 0 88 88"/>)");
    Pass(0.1);
    // A fifth of 996 is about 199: 150 springs back and 300 turns the page. The third swipe pulls
    // beyond the last page and stays there.
    for (const auto& [way, label] : {std::pair(-150.f, "1/2"), {-300.f, "2/2"}, {-300.f, "2/2"}, {300.f, "1/2"}}) {
        Swipe({way, 0});
        EXPECT_EQ(pages.pageNumText->Text(), label);
        // Position and page number agree only because there are two pages, at 0 and 1; with three,
        // the middle one would stand at 0.5.
        EXPECT_NEAR(pages.Normalized().x, pages.currentPage, 0.001);
        EXPECT_EQ(pages.pageNextButton->Interactable(), pages.currentPage == 0);
    }
}

TEST_F(ListTest, AListThatIsPulledAndHeldTellsSo) {
    auto& scroll = Make<engine::ScrollView>(R"(with="ScrollHelper" space="100" duration="0.5")",
                                            R"(<Object pivot="0.5 1" top="0" height="4000"/>)");
    int told = 0;
    scroll.Get<ScrollHelper>()->onTop.Add(&guard, [&told] { ++told; });
    Pass(0.1);
    // Pulled well beyond the 100 needed but let go at once, so it does not count.
    Swipe({0, 400});
    EXPECT_EQ(told, 0);
    Pull({0, 400});
    // The finger is still down, and 0.6 seconds exceed the required half second. It is told once,
    // not again for each further frame.
    Pass(0.6);
    EXPECT_EQ(told, 1);
}

TEST_F(ListTest, TheEndOfAListStaysInSightWhenItsViewGrows) {
    auto& list = Make<VirtualRows>(R"(width="400" height="500")", R"(<Object name="content"/>)");
    list.make = [](int) { return &engine::SceneObject::Create("row"); };
    // The returned number is the row's height: thirty rows of 100 far exceed the view, both at 500
    // and at 900.
    list.fill = [](engine::SceneObject&, int) { return 100.f; };
    list.Reload(30);
    list.ShowEnd();
    list.Transform().SetSize(engine::Axis::Vertical, 900);
    Pass(1);
    // A row has an object only while it is needed, so this must hold before the edges are
    // compared. The y of a rectangle is its lower edge.
    ASSERT_TRUE(list.RowOf(29));
    EXPECT_NEAR(list.RowOf(29)->Transform().WorldRect().y, list.Transform().WorldRect().y, 1);
}

TEST_F(ListTest, ChipsFlowIntoRowsAndMakeRoomForTheirTail) {
    using Rects = UILayoutUtils::Rects;
    // Which of the three functions a case goes through: Plain never places the tail, ToBreak shows
    // it only if chips had to be left out, ToEnd shows it after the last chip in any case.
    enum Way { Plain, ToBreak, ToEnd };
    const struct {
        Way way;
        std::vector<float> widths;
        const char* places;  // row:x of each chip, and of the tail
    } cases[] = {
        {Plain, {40, 50, 150, 60, 60}, "0:0 0:50 1:0 2:0 - -"},
        {ToBreak, {60, 60}, "0:0 1:0 -"},
        {ToBreak, {60, 60, 60}, "0:0 1:0 - 1:70"},
        {ToBreak, {60, 50, 40, 60}, "0:0 1:0 - - 1:60"},
        {ToEnd, {60, 60}, "0:0 1:0 1:70"},
        {ToEnd, {90, 90, 90}, "0:0 1:0 - 2:0"},
        {ToEnd, {60, 60, 60, 60}, "0:0 1:0 - - 2:0"},
    };
    for (const auto& each : cases) {
        // Chips and tail start inactive, so one that shows up in the result was switched on by the
        // function under test. Rows are active and carry their number as name.
        const auto make = [](float width, int name = -1) {
            engine::SceneObject& object = engine::SceneObject::Create(std::to_string(name));
            object.Transform().SetSizeDelta({width, 10});
            object.SetActive(name >= 0);
            return engine::Ref(&object.Transform());
        };
        const Rects rows{make(100, 0), make(100, 1), make(100, 2)};
        Rects chips;
        for (const float width : each.widths) chips.push_back(make(width));
        const auto tail = make(20);
        // Rows are 100 wide and gaps 10: chips of 40 and 50 fill the first exactly, the 150 gets a
        // row to itself though it is too wide, and the last 60 would start at 70 and is dropped.
        if (each.way == Plain) UILayoutUtils::Horizontal(rows, chips, 10);
        // Row 1 is the last that may be used. With 60, 50, 40, 60 the third chip would fit at 60,
        // but as the fourth does not, it gives its place to the tail.
        if (each.way == ToBreak) UILayoutUtils::HorizontalToBreak(rows, chips, *tail, 1, 10);
        if (each.way == ToEnd) UILayoutUtils::HorizontalToEnd(rows, chips, *tail, 10);
        // Added only after the flow, so that the tail is written last in the result.
        chips.push_back(tail);
        std::string places;
        // A placed chip hangs below its row, so the name of its parent is the row number.
        for (const auto& chip : chips)
            places += chip->Owner().Active()
                          ? fmt::format("{}:{} ", chip->Owner().Parent()->name, chip->AnchoredPosition().x)
                          : "- ";
        EXPECT_EQ(places, each.places + std::string(" "));
    }
}
