// Rows of tabs, the idle hint, and fitting to the screen.

#include "PanelFixture.h"
#include "engine/input/Pointers.h"
#include "engine/layout/Layout.h"
#include "engine/ui/LayoutGroup.h"
#include "ui/forscripts/MyToggleGroup.h"
#include "ui/forscripts/ScreenFit.h"
#include "ui/touch/ToggleGroupHelper.h"
#include "ui/touch/UIHandle.h"

namespace UI {

class ToggleTest : public PanelTest {
protected:
    // T must sit on the outermost element of the layout, since it is looked up on the object that
    // Make returns.
    template <class T>
    T& Make(const std::string& xml) {
        Layout("Sample", xml);
        return *engine.assets->GetLayout("Sample")->Make(&ui.UI2DRoot()->Owner()).Get<T>();
    }
    // Three tabs side by side, each 100 units wide. The third has no ToggleHelper, which makes it
    // the one the marker does not go to.
    ToggleGroupHelper& Tabs() {
        return Make<ToggleGroupHelper>(R"(<ToggleGroupHelper cursor="marker">
            <Toggle on="true" with="ToggleHelper" at="0 0 100 100"><Object name="marker" width="8" height="8"/></Toggle>
            <Toggle with="ToggleHelper" at="100 0 100 100"/>
            <Toggle at="200 0 100 100"/></ToggleGroupHelper>)");
    }
    std::vector<int> chosen;
};

TEST_F(ToggleTest, TheMarkerSlidesToTabsThatTakeIt) {
    ToggleGroupHelper& tabs = Tabs();
    tabs.OnClick.Add(&guard, [this](int tab) { chosen.push_back(tab); });
    // Tab 0 is already on and tab 7 does not exist, so 1 is the first choice to be reported.
    for (const int tab : {0, 7, 1}) tabs.DesignatedIndex(tab);
    Pass(0.5);
    // The marker already belongs to the second tab and starts 100 units to its left, so -50 is
    // halfway. The tolerance allows for the length of a frame.
    EXPECT_NEAR(tabs.cursor->LocalPosition().x, -50, 3);
    Pass(0.6);
    tabs.DesignatedIndex(2);
    EXPECT_THAT(chosen, testing::ElementsAre(1, 2));
    // Tab 2 was reported as chosen, yet the marker rests at the centre of tab 1.
    EXPECT_EQ(tabs.cursor->Owner().Parent(), &tabs.toggles[1]->Owner());
    EXPECT_EQ(tabs.cursor->LocalPosition().x, 0);
}

TEST_F(ToggleTest, ScriptsKnowTogglesByTheirPlace) {
    ToggleGroupHelper& tabs = Tabs();
    MyToggleGroup::ModifyToggleGroup(tabs, [this](int tab) { chosen.push_back(tab); });
    MyToggleGroup::SetSelectIndex(tabs, 1);
    EXPECT_EQ(MyToggleGroup::GetSelectIndex(tabs), 1);
    // -1 ends on the last tab, index 2, and the callback is not told: the list below still holds
    // only the 1.
    MyToggleGroup::SetSelectIndex(tabs, -1);
    EXPECT_EQ(MyToggleGroup::GetSelectIndex(tabs), 2);
    EXPECT_THAT(chosen, testing::ElementsAre(1));
    // A count above the number of tabs is harmless: 10 shows the three there are.
    for (const auto& [count, shown] : {std::pair{2, 2u}, {10, 3u}}) {
        MyToggleGroup::SetVisible(tabs, count);
        EXPECT_EQ(tabs.Owner().GetAll<engine::Toggle>().size(), shown);
    }
}

TEST_F(ToggleTest, TheIdleHintShowsOverTheHomeScreenAloneAndUntilATouch) {
    auto& hint = Make<UIHandle>(R"(<UIHandle interval="1" handles="hand"><Object name="hand"/></UIHandle>)");
    for (const char* panel : {"UIMain", "UIHelp"}) {
        Layout(panel, "<UIBase/>");
        ui.SetController(panel, std::make_unique<UICtrlBase>());
        ui.OpenPanel(panel);
    }
    // Longer than the interval of one second, but UIHelp was opened after UIMain, so the home
    // screen is not alone and the hint must wait.
    Pass(1.5);
    EXPECT_FALSE(hint.handles.at(0)->Active());
    ui.HidePanel("UIHelp");
    Pass(3);
    EXPECT_TRUE(hint.handles.at(0)->Active());
    engine.pointers->Feed({.kind = engine::RawInput::Down, .pixels = {10, 10}});
    Pass(0.1);
    EXPECT_FALSE(hint.handles.at(0)->Active());
}

TEST_F(ToggleTest, AreasAndPlacesAreFittedToTheScreen) {
    auto& grid = Make<engine::GridGroup>(R"(<GridGroup with="AppalchGridLayoutGroup" height="200"/>)");
    Pass(0.1);
    EXPECT_FLOAT_EQ(grid.cell.x, 124);
    EXPECT_FLOAT_EQ(grid.cell.y, 194);

    UIManager::FillScreen(*ui.UI2DRoot(), true);  // as the stage does
    engine.Resize({1992, 2160});                  // twice as wide as the design
    Pass(0.1);
    EXPECT_FLOAT_EQ(Make<UISuit>(R"(<UISuit content="."/>)").Transform().LocalScale().x, 0.56f);
    // The design is 996 by 2160. Measured from the centre, the corner is at (996, 1080). Covering
    // the screen takes a scale of max(2, 1) = 2, which halves that to (498, 540); fitting within
    // it takes min(2, 1) = 1 and leaves it.
    const engine::Vec3 covering = UIUtils::Position_Format({1992, 2160, 0}, {}, false);
    const engine::Vec3 within = UIUtils::Position_Format({1992, 2160, 0}, {}, true);
    EXPECT_THAT((std::vector{covering.x, covering.y, within.x, within.y}),
                testing::Pointwise(testing::FloatNear(0.01f), {498.f, 540.f, 996.f, 1080.f}));
}

}  // namespace UI
