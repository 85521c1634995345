#include <functional>

#include "PanelFixture.h"
#include "engine/ui/Controls.h"
#include "services/RewardInformation.h"

namespace UI {

// Notes its steps, and may do something in the middle of one.
class CtrlProbe : public UICtrlBase {
    CLASS_TYPE(CtrlProbe)
public:
    static inline std::vector<std::string> steps;
    static inline std::function<void(const std::string& step, CtrlProbe& self)> on;
    void Init() override {
        UICtrlBase::Init();
        Note("init");
    }
    void ShowBeforeUpdate() override { Note("before"); }
    void ShowAfterUpdate() override { Note(m_IsShow ? "shown again" : "shown"); }
    void HideAfter() override { Note("hidden"); }

private:
    void Note(const std::string& step) {
        steps.push_back(step);
        if (on) on(step, *this);
    }
};
CLASS_MEMBERS(CtrlProbe, UICtrlBase)

class ProbeView : public UIBase {
    CLASS_TYPE(ProbeView)
public:
    bool Init() override {
        if (CtrlProbe::on) CtrlProbe::on("view", *UIManager::instance->GetController<CtrlProbe>("UISet"));
        return UIBase::Init();
    }
};
CLASS_MEMBERS(ProbeView, UIBase)

// Takes the place of panels that other rooms will fill.
class PanelsTest : public PanelTest {
protected:
    PanelsTest() {
        CtrlProbe::steps.clear();
        CtrlProbe::on = nullptr;
        ui.SetController("UISet", std::make_unique<CtrlProbe>());
    }
    ~PanelsTest() override { CtrlProbe::on = nullptr; }
    std::vector<std::string> Steps() { return std::exchange(CtrlProbe::steps, {}); }
    UICtrlBase& Set() { return *ui.GetController(EUIPanel::UISet); }
};

using testing::ElementsAre;

TEST_F(PanelsTest, EachWayOfOpeningGoesThroughItsSteps) {
    struct Case {
        const char* showType;
        std::vector<std::string> steps;
    };
    const std::vector<std::string> once{"init", "before", "shown"},
        twice{"init", "before", "shown", "before", "shown again"};
    for (const Case& each :
         {Case{"Null", once}, Case{"JellyElasticity", twice}, Case{"LeftToRight", once}, Case{"RightToLeft", twice},
          Case{"AnimationScale", twice}, Case{"AnimationShift", twice}, Case{"AnimationFade", twice}}) {
        Layout("UISet", std::string("<UIBase name='UISet' panel.layer='Widget' showType='") + each.showType +
                            "'><Object name='Content'/></UIBase>");
        engine.assets->Forget();
        ui.OpenPanel(EUIPanel::UISet);
        EXPECT_FALSE(Set().IsShow()) << "shown at the end of the frame, complete";
        Pass(0.5);
        EXPECT_TRUE(Set().IsShow());
        EXPECT_EQ(Steps(), each.steps) << each.showType;
        const engine::SceneObject& view = Set().GetBaseUI()->Owner();
        EXPECT_EQ(view.Parent()->name, "Widget");
        EXPECT_EQ(view.Child("Content")->Transform().LocalScale(), (engine::Vec3{1, 1, 1})) << each.showType;

        ui.ClosePanel(EUIPanel::UISet);
        EXPECT_THAT(Steps(), ElementsAre("hidden"));
        EXPECT_FALSE(view.Active());
        ui.RemovePanel(EUIPanel::UISet);
    }
}

TEST_F(PanelsTest, WhatIsClosedBeforeItIsSeenStaysHidden) {
    Layout("UISet", "<UIBase name='UISet' panel.layer='Base'/>");
    ui.OpenPanel(EUIPanel::UISet);
    ui.OpenPanel(EUIPanel::UISet);
    ui.ClosePanel(EUIPanel::UISet);
    Pass(0.1);
    EXPECT_THAT(Steps(), ElementsAre("init", "hidden"));
    EXPECT_FALSE(Set().GetBaseUI()->Owner().Active());
}

TEST_F(PanelsTest, OpenedTwiceBeforeItIsSeenItAppearsOnceAndMoves) {
    Layout("UISet",
           "<UIBase name='UISet' panel.layer='Base' showType='JellyElasticity'><Object name='Content'/></UIBase>");
    ui.OpenPanel(EUIPanel::UISet);
    ui.OpenPanel(EUIPanel::UISet);
    Pass(0.5);
    EXPECT_THAT(Steps(), ElementsAre("init", "before", "shown", "before", "shown again"));
}

TEST_F(PanelsTest, TheHomeScreenLiesLowestAndEndsWithAllButTheMessageBox) {
    Layout("UIMain", "<UIBase name='UIMain' panel.layer='Base'/>");
    engine.Resize({1080, 1920});
    ui.OpenPanel_Main(2);
    ui.OpenPanel_MessageBox("Tips", "x", {}, {}, 0);
    Pass(0.1);
    EXPECT_EQ(ui.GetPanel<UIBase>("UIMain")->Owner().Parent(), ui.GetParent(PanelType::Bottom));
    EXPECT_EQ(ui.GetParent(PanelType::Top)->Transform().Height(), ui.Resolution().y + 90) << "a short screen";
    EXPECT_FALSE(ui.IsSinglePanel("UIMain"));
    ui.ClosePanel(EUIPanel::UIMessageBox);
    EXPECT_TRUE(ui.IsSinglePanel("UIMain"));
    ui.CloseAllPanel();
    EXPECT_FALSE(ui.GetPanel<UIBase>("UIMain"));
    EXPECT_TRUE(ui.GetPanel<UIBase>("UIMessageBox"));
}

TEST_F(PanelsTest, AStepMayCloseOrRemoveThePanelThatItBelongsTo) {
    Layout("UISet", "<ProbeView name='UISet' panel.layer='Base' showType='AnimationScale'/>");
    for (const bool remove : {false, true}) {
        for (const std::string_view moment : {"view", "init", "before", "shown", "shown again"}) {
            CtrlProbe::on = [&](const std::string& step, CtrlProbe&) {
                if (step == moment) remove ? ui.RemovePanel(EUIPanel::UISet) : ui.ClosePanel(EUIPanel::UISet);
            };
            ui.OpenPanel(EUIPanel::UISet);
            Pass(0.5);
            EXPECT_FALSE(Set().IsShow()) << moment;
            EXPECT_TRUE(!Set().GetBaseUI() || !Set().GetBaseUI()->Owner().Active()) << moment;
            CtrlProbe::on = nullptr;
            ui.OpenPanel(EUIPanel::UISet);
            Pass(0.5);
            EXPECT_TRUE(Set().IsShow() && Set().GetBaseUI()->Owner().Active()) << "later, after " << moment;
            ui.RemovePanel(EUIPanel::UISet);
        }
    }
}

TEST_F(PanelsTest, AMovementThatWasCutShortLeavesNoTrace) {
    for (const char* showType : {"JellyElasticity", "RightToLeft", "AnimationScale", "AnimationShift"}) {
        Layout("UISet", std::string("<UIBase name='UISet' panel.layer='Base' showType='") + showType +
                            "'><Object name='Content'/></UIBase>");
        engine.assets->Forget();
        ui.OpenPanel(EUIPanel::UISet);
        Pass(0.08);
        ui.ClosePanel(EUIPanel::UISet);
        Pass(0.5);
        EXPECT_FALSE(Set().GetBaseUI()->Owner().Active()) << showType;
        ui.OpenPanel(EUIPanel::UISet);  // without a movement of its own
        Pass(0.5);
        EXPECT_TRUE(Set().IsShow()) << showType;
        const engine::RectTransform& content = Set().GetBaseUI()->Owner().Child("Content")->Transform();
        EXPECT_EQ(content.LocalScale(), (engine::Vec3{1, 1, 1})) << showType;
        EXPECT_EQ(content.LocalPosition().x, 0) << showType;
        ui.RemovePanel(EUIPanel::UISet);
    }
}

TEST_F(PanelsTest, ALayoutThatWasMissingIsTriedAgain) {
    ui.OpenPanel("UILater");
    Pass(0.1);
    EXPECT_THAT(log, testing::Contains(testing::HasSubstr("UILater")));
    Layout("UILater", "<UIBase name='UILater' panel.layer='Window'/>");
    ui.OpenPanel("UILater");
    Pass(0.1);
    EXPECT_TRUE(ui.GetController("UILater")->IsShow());
}

TEST_F(PanelsTest, ViewsOfALayerLieInTheirOrderTheLastShownAboveItsEquals) {
    for (const auto& [name, order] : {std::pair("A", 5), {"B", 0}, {"C", 5}}) {
        Layout(name,
               std::string("<UIBase name='") + name + "' panel.layer='Window' order='" + std::to_string(order) + "'/>");
        ui.OpenPanel(name);
        Pass(0.05);
    }
    const auto views = [&] {
        std::string names;
        for (const auto& child : ui.GetParent(PanelType::Window)->Children()) names += child->name;
        return names;
    };
    EXPECT_EQ(views(), "BAC");
    ui.OpenPanel("A");
    EXPECT_EQ(views(), "BCA");
}

TEST_F(PanelsTest, EventsThatNeedTheViewWaitForIt) {
    Layout("UISet", "<UIBase name='UISet' panel.layer='Base'/>");
    std::vector<std::string> got;
    Set().RegEventAgent_CheckCreated(
        77, GlobalEventHandler([&](int, const EventArgs& args) {
            got.push_back(args[0].ToText() + " after " + std::to_string(CtrlProbe::steps.size()));
        }));
    EventManager::SendEvent(77, {std::string("early")});
    EXPECT_THAT(got, ElementsAre());
    ui.OpenPanel(EUIPanel::UISet);
    EventManager::SendEvent(77, {std::string("late")});
    EXPECT_THAT(got, ElementsAre("early after 0", "late after 1"));
}

TEST_F(PanelsTest, OpenedByEventsWithNamesOrNumbers) {
    Layout("UISet", "<UIBase name='UISet' panel.layer='Base'/>");
    EventManager::SendEvent(EEvent::UI_Show, {std::string("UISet"), std::string("Null"), 3});
    Pass(0.05);
    EXPECT_EQ(Set().GetBaseUI()->Owner().Parent()->name, "Window");
    EXPECT_THROW(EventManager::SendEvent(EEvent::UI_Show, {std::string("UISet"), std::string("Nope")}),
                 std::invalid_argument);
    EventManager::SendEvent(EEvent::UI_Remove, {std::string("UISet")});
    EXPECT_FALSE(Set().GetBaseUI());
}

TEST_F(PanelsTest, MeasuresTheScreen) {
    struct Case {
        engine::Vec2 pixels, fit;
    };
    for (const Case& each : {Case{{1080, 1920}, {1215, 2160}}, Case{{720, 1600}, {996, 2213}}}) {
        engine.Resize(each.pixels);
        EXPECT_EQ(ui.AutoFitSize(), each.fit);
    }
}

// Panels come and go at random, some cannot be loaded, and their steps open, close and destroy others.
TEST_F(PanelsTest, AThousandPanelsLeaveNothingBehind) {
    const char* const kinds[] = {"Null",           "JellyElasticity", "RightToLeft",
                                 "AnimationScale", "AnimationShift",  "AnimationFade"};
    std::vector<std::string> names;
    for (int i = 0; i < 24; ++i) {
        names.push_back("P" + std::to_string(i));
        ui.SetController(names.back(), std::make_unique<CtrlProbe>());
        if (i == 7) continue;  // no layout
        Layout(names.back(), i == 15 ? "<UIBase"
                                     : "<UIBase name='" + names.back() + "' panel.layer='Window' order='" +
                                           std::to_string(i % 3) + "' showType='" + kinds[i % 6] +
                                           "'><Object name='Content'><Label text='x'/></Object></UIBase>");
    }
    core::Random& random = engine.random;
    const auto any = [&]() -> const std::string& { return names[static_cast<std::size_t>(random.Between(0, 24))]; };
    const auto gift = std::make_shared<RewardInformation>(5, 1, std::vector<ItemRef>());
    int depth = 0, opened = 0;
    std::function<void()> act = [&] {
        if (depth > 3) return;
        ++depth;
        const std::string& panel = any();
        switch (random.Between(0, 10)) {
            case 0:
                ui.HidePanel(panel);
                break;
            case 1:
                ui.GetController(panel)->Remove();
                break;
            case 2:
                ui.OpenPanel_MessageBox("Tips", panel, act, {}, 0);
                break;
            case 3:
                ui.OpenPanel_Reward(gift, act);
                break;
            case 4:
                for (const char* name : {"UIMessageBox", "UIReward"})
                    if (UIBase* view = ui.GetPanel<UIBase>(name); view && view->Owner().Active())
                        view->Owner().GetAll<engine::Button>().back()->Click();
                break;
            case 5:
                ui.RemovePanel(random.Between(0, 2) ? EUIPanel::UIMessageBox : EUIPanel::UIReward);
                break;
            default:
                ++opened;
                ui.OpenPanel(panel);
                break;
        }
        --depth;
    };
    CtrlProbe::on = [&](const std::string&, CtrlProbe&) {
        if (random.Between(0, 3) == 0) act();
    };
    Pass(0.1);
    const std::size_t before = engine.scene.ObjectCount();
    while (opened < 1000) {
        act();
        if (random.Between(0, 2) == 0) engine.Tick(1 / 60.f);
    }
    CtrlProbe::on = nullptr;
    Pass(1);
    names.insert(names.end(), {"UIMessageBox", "UIReward"});
    for (const std::string& name : names) {
        UICtrlBase& panel = *ui.GetController(name);
        EXPECT_EQ(panel.IsShow(), panel.GetBaseUI() && panel.GetBaseUI()->Owner().Active()) << name;
        panel.Remove();
    }
    Pass(0.1);
    EXPECT_EQ(engine.scene.ObjectCount(), before);
    for (const std::string& line : log)
        EXPECT_THAT(line, testing::AllOf(testing::HasSubstr("layout"), testing::ContainsRegex("P7|P15")));
}

}  // namespace UI
