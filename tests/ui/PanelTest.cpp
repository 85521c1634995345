/*
 * Follows panels from opening to removal and checks the order of their steps, their place in the
 * scene and what remains of them. A test gives the XML through Layout or as a signed bundle
 * through Download, opens the panel, lets time go by with Pass and reads Steps. CtrlProbe stands
 * in as the controller of UISet and writes its steps to a static list. Its hook can act in the
 * middle of a step, and ProbeView calls the same hook before the controller's first step.
 * PanelsTest resets both statics, since they outlive a single test.
 */
#include <functional>

#include "PanelFixture.h"
#include "app/EventManager.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/TemporaryFolder.h"
#include "core/Utf.h"
#include "engine/render/Renderer.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Image.h"
#include "resource/bundles/PublisherKey.h"
#include "services/items/RewardInformation.h"
#include "ui/InFront.h"
#include "ui/Panels.h"

namespace UI {

// Notes its steps, and may do something in the middle of one.
class CtrlProbe : public UICtrlBase {
    CLASS_TYPE(CtrlProbe)
public:
    // Static, so that probes share one list and one hook even when a controller is replaced during
    // a test.
    static inline std::vector<std::string> steps;
    static inline std::function<void(const std::string& step, CtrlProbe& self)> on;
    void Init() override {
        UICtrlBase::Init();
        Note("init");
    }
    void ShowBeforeUpdate() override { Note("before"); }
    // On the first showing m_IsShow is still false here. A panel that was already shown, as after
    // its opening movement, notes "shown again".
    void ShowAfterUpdate() override { Note(m_IsShow ? "shown again" : "shown"); }
    void HideAfter() override { Note("hidden"); }

private:
    void Note(const std::string& step) {
        // The step is noted before the hook runs, so steps that the hook causes come after it in
        // the list.
        steps.push_back(step);
        if (on) on(step, *this);
    }
};
CLASS_MEMBERS(CtrlProbe, UICtrlBase)

class ProbeView : public UIBase {
    CLASS_TYPE(ProbeView)
public:
    bool Init() override {
        // Reaches the hook but not the list of steps. It comes before UIBase::Init and before the
        // controller's "init", which makes it the earliest moment at which a test can interfere.
        // UISet must have a CtrlProbe as its controller, for the pointer is used unchecked.
        if (CtrlProbe::on) CtrlProbe::on("view", *UIManager::instance->GetController<CtrlProbe>("UISet"));
        return UIBase::Init();
    }
};
CLASS_MEMBERS(ProbeView, UIBase)

// Takes the place of panels that other rooms will fill.
class PanelsTest : private TemporaryFolder, public PanelTest {
protected:
    // TemporaryFolder is the first base, so path is ready when PanelTest hands it to the engine,
    // and the folder is still there while the engine is destroyed.
    PanelsTest() : PanelTest(path) {
        CtrlProbe::steps.clear();
        CtrlProbe::on = nullptr;
        ui.SetController("UISet", std::make_unique<CtrlProbe>());
    }
    // A hook may refer to locals of the test body, which are gone by now. It must not be called
    // while the base class takes down the engine and its panels.
    ~PanelsTest() override { CtrlProbe::on = nullptr; }
    // Empties the list as well, so a check sees just the steps since the one before.
    std::vector<std::string> Steps() { return std::exchange(CtrlProbe::steps, {}); }
    UICtrlBase& Set() { return *ui.GetController(EUIPanel::UISet); }
    // The file name is in lower case: the bundle of UISet is ui/uiset below the persistent path.
    static std::string BundleOf(const std::string& panel) {
        return Resource::ResourceManager::PersistentPath("ui/" + core::ToLower(panel));
    }
    // Puts a bundle with one layout where a finished download would lie. Unload comes last, so the
    // next opening reads the new file and not what was in memory.
    void Download(const std::string& panel, const std::string& xml) {
        const Resource::BundleWriter bundle{.name = "ui/" + panel,
                                            .assets = {{panel, Resource::AssetType::Layout, xml}}};
        // The key pair is made once and serves later bundles too. Its public half goes to
        // PublisherKey before the file is written, since the bundle is signed with the private
        // half.
        static const core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();
        Resource::PublisherKey::Trust(keys.publicKey);
        core::Files::Write(BundleOf(panel), bundle.Write(keys.privateKey));
        Unload(panel);
    }
};

using testing::ElementsAre;
using State = UICtrlBase::EState;

// Null and LeftToRight show the panel once. The other types show it a second time after their
// movement, for which 0.5 seconds are enough.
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
        ui.OpenPanel(EUIPanel::UISet);
        Pass(0.5);
        EXPECT_TRUE(Set().IsShow());
        EXPECT_EQ(Steps(), each.steps) << each.showType;
        const engine::SceneObject& view = Set().GetBaseUI()->Owner();
        EXPECT_EQ(view.Parent()->name, "Widget");
        // A movement may change the scale on its way but has to end at exactly 1.
        EXPECT_EQ(view.Child("Content")->Transform().LocalScale(), (engine::Vec3{1, 1, 1})) << each.showType;

        // No time passes between closing and the checks: without fadesOut the view is inactive at
        // once. Its object still exists, so the reference to it stays usable.
        ui.ClosePanel(EUIPanel::UISet);
        EXPECT_THAT(Steps(), ElementsAre("hidden"));
        EXPECT_FALSE(view.Active());
        // Destroys the view. Without this the next case would keep the old showType and would not
        // note "init" again.
        ui.RemovePanel(EUIPanel::UISet);
    }
}

// Goes through six things that may happen during loading, for three sources of the layout. A load
// that has begun runs to its end in each case; what happened meanwhile decides whether its one
// view is then shown or hidden.
TEST_F(PanelsTest, WhateverHappensWhileItLoadsItGetsOneView) {
    struct Case {
        const char* meanwhile;
        std::function<void()> act;
        bool shown;
    };
    const auto open = [&] { ui.OpenPanel(EUIPanel::UISet); };
    // Closing and removing during the load end alike, with an inactive view. Where an opening
    // follows a removal, the later call wins.
    const Case cases[] = {{"nothing", [] {}, true},
                          {"opened", open, true},
                          {"closed", [&] { ui.ClosePanel(EUIPanel::UISet); }, false},
                          {"removed", [&] { ui.RemovePanel(EUIPanel::UISet); }, false},
                          {"removed and opened", [&] { ui.RemovePanel(EUIPanel::UISet), open(); }, true},
                          {"begun anew", [&] { Set().RemoveUI(), open(); }, true}};
    const std::string xml = "<UIBase name='UISet' panel.layer='Base'/>";
    // "memory" must come after "the app". It gives no layout of its own and uses the one that the
    // last case left loaded, which is why it too is expected to come from Resources.
    for (const std::string_view from : {"the app", "memory", "a download"}) {
        for (const Case& each : cases) {
            SCOPED_TRACE(fmt::format("from {}, {}", from, each.meanwhile));
            if (from == "the app") Layout("UISet", xml);
            if (from == "a download") Download("UISet", xml);
            open();
            each.act();
            // Even a layout in memory is not shown within OpenPanel. The state is Loading and no
            // step has run until time passes.
            EXPECT_EQ(Set().loadState, State::Loading);
            EXPECT_FALSE(Set().GetBaseUI());
            EXPECT_THAT(Steps(), ElementsAre());
            Pass(0.1);
            EXPECT_EQ(Steps(), (each.shown ? std::vector<std::string>{"init", "before", "shown"}
                                           : std::vector<std::string>{"init", "hidden"}));
            // A second child would mean that the repeated opening had made a view of its own.
            ASSERT_EQ(ui.GetParent(PanelType::Base)->Children().size(), 1u);
            EXPECT_EQ(Set().GetBaseUI()->Owner().Active(), each.shown);
            // The key is the panel's name in lower case, an underscore and the name as it is
            // written.
            EXPECT_EQ(Resource::ResourceManager::GetObjectExtByKey("uiset_UISet")->resGetType,
                      from == "a download" ? Resource::EResGetType::Cache : Resource::EResGetType::Resources);
            // Takes the view away, so that the next case starts its load with an empty layer.
            Set().Remove();
        }
    }
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(PanelsTest, AControllerThatEndsWhileItLoadsLeavesNothing) {
    Download("UISet", "<UIBase name='UISet' panel.layer='Base'/>");
    ui.OpenPanel(EUIPanel::UISet);
    // Replaces the controller whose load is still under way. Set() looks the controller up anew,
    // so the lines below speak to the new one, which has not begun to load.
    ui.SetController("UISet", std::make_unique<CtrlProbe>());
    Set().Remove();
    Pass(0.1);
    EXPECT_EQ(Set().loadState, State::Null);
    // The old load has had time to finish here, and it must not leave a view that belongs to
    // nobody.
    EXPECT_THAT(ui.GetParent(PanelType::Base)->Children(), testing::IsEmpty());
}

// OpenPanel gives a worker one picture to decode, and the panel appears when that is done. Pass
// waits for the worker before it moves time, so 0.1 seconds are enough however slow the decoding
// is.
TEST_F(PanelsTest, ItLoadsUntilAWorkerHasDecodedItsLargePictures) {
    Layout("UISet", "<UIBase name='UISet' panel.layer='Base'><Use template='card-head' close='false'/></UIBase>");
    for (int time = 0; time < 2; ++time) {
        ui.OpenPanel(EUIPanel::UISet);
        EXPECT_EQ(engine.workers->Pending(), 1) << "also for a layout that is in memory";
        Pass(0.1);
        const engine::Image& picture = *Set().GetBaseUI()->Owner().FindDeep("picture")->Get<engine::Image>();
        EXPECT_EQ(picture.GetSprite()->name, "pictures/gifts");
        Set().Remove();
        Pass(0.1);
        // Drops the decoded picture but not the layout, which only Unload would remove. The second
        // round therefore decodes again for a layout that is already in memory.
        engine.assets->Forget();
    }
}

// The second call joins the load of the first. The steps are those of a single opening with
// JellyElasticity, with one "init" and one movement.
TEST_F(PanelsTest, OpenedTwiceBeforeItIsSeenItAppearsOnceAndMoves) {
    Layout("UISet",
           "<UIBase name='UISet' panel.layer='Base' showType='JellyElasticity'><Object name='Content'/></UIBase>");
    ui.OpenPanel(EUIPanel::UISet);
    ui.OpenPanel(EUIPanel::UISet);
    Pass(0.5);
    EXPECT_THAT(Steps(), ElementsAre("init", "before", "shown", "before", "shown again"));
}

// The layout of UIMain asks for Base, yet OpenPanel_Main puts it into Bottom.
TEST_F(PanelsTest, TheHomeScreenLiesLowestAndEndsWithAllButTheMessageBox) {
    Layout("UIMain", "<UIBase name='UIMain' panel.layer='Base'/>");
    engine.Resize({1080, 1920});
    ui.OpenPanel_Main(2);
    ui.OpenPanel_MessageBox("Tips", "x", {}, {}, 0);
    Pass(0.1);
    EXPECT_EQ(ui.GetPanel<UIBase>("UIMain")->Owner().Parent(), ui.GetParent(PanelType::Bottom));
    EXPECT_EQ(ui.GetParent(PanelType::Top)->Transform().Height(), ui.Resolution().y + 90) << "a short screen";
    // The open message box counts as a second panel. Once it is closed, UIMain is the single one
    // again.
    EXPECT_FALSE(ui.IsSinglePanel("UIMain"));
    ui.ClosePanel(EUIPanel::UIMessageBox);
    EXPECT_TRUE(ui.IsSinglePanel("UIMain"));
    AddByName<CtrlProbe>("UIAlbum");
    Layout("UIAlbum", "<UIBase name='UIAlbum' panel.layer='Window'/>");
    ui.OpenPanel("UIAlbum");
    Pass(0.1);
    // Makes sure that the album was there, or its absence after CloseAllPanel would prove nothing.
    ASSERT_TRUE(ui.GetPanel<UIBase>("UIAlbum"));
    // The views of UIMain and UIAlbum are gone after this and not merely hidden. The message box
    // was closed above, but its view still exists and is spared.
    ui.CloseAllPanel();
    EXPECT_FALSE(ui.GetPanel<UIBase>("UIMain") || ui.GetPanel<UIBase>("UIAlbum"));
    EXPECT_TRUE(ui.GetPanel<UIBase>("UIMessageBox"));
}

// To cover the stage, a picture must take touches, lie above it and be large enough. UISelectModel
// fulfils this just as UISet does and differs in its name alone, yet it does not count.
TEST_F(PanelsTest, AStoryIsCoveredByWhatTakesItsTouchesAndIsNotItsOwn) {
    // Made before the panels, so ScriptsOwn comes above it although both lie in Base.
    const engine::SceneObject& stage = engine::SceneObject::Create("Stage", ui.GetParent(PanelType::Base));
    struct Case {
        const char *panel, *layer, *picture;
        bool covers;
    };
    const char* const veil = "<Image touch='true'/>";
    for (const Case& each : {Case{"UISet", "Window", veil, true},
                             {"ScriptsOwn", "Base", veil, true},
                             {"BehindTheStage", "Bottom", veil, false},
                             {"Badge", "Top", "<Image touch='true' at='840 200 120 120'/>", false},
                             {"Frame", "Top", "<Image touch='false'/>", false},
                             {"UISelectModel", "Window", veil, false}}) {
        SCOPED_TRACE(each.panel);
        Layout(each.panel,
               fmt::format("<UIBase name='{}' panel.layer='{}'>{}</UIBase>", each.panel, each.layer, each.picture));
        ui.OpenPanel(each.panel);
        // During the load UISet is the one panel that counts. ScriptsOwn will cover the stage too,
        // but not before it is visible.
        EXPECT_EQ(CoversStory(&stage), std::string_view(each.panel) == "UISet") << "on its way";
        Pass(0.1);
        EXPECT_EQ(CoversStory(&stage), each.covers);
        UIBase& view = *ui.GetPanel<UIBase>(each.panel);
        view.SetActive(false);
        EXPECT_FALSE(CoversStory(&stage)) << "a script has hidden it";
        view.SetActive(true);
        // Hiding counts at once, without a frame in between. The views of earlier cases stay in
        // the scene, so a hidden one that still counted would spoil the cases after it.
        ui.HidePanel(each.panel);
        EXPECT_FALSE(CoversStory(&stage)) << "it fades";
    }
}

// Closes or removes the panel from within five moments of its opening, ten runs in all.
// AnimationScale is used because it also reaches "shown again", and ProbeView because it adds
// "view".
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
            // After a removal there may be no view, after a closing there may be an inactive one.
            // Both are right.
            EXPECT_TRUE(!Set().GetBaseUI() || !Set().GetBaseUI()->Owner().Active()) << moment;
            // Without the hook the second opening must succeed, which shows that the interruption
            // left no state behind that blocks the panel.
            CtrlProbe::on = nullptr;
            ui.OpenPanel(EUIPanel::UISet);
            Pass(0.5);
            EXPECT_TRUE(Set().IsShow() && Set().GetBaseUI()->Owner().Active()) << "later, after " << moment;
            // "view" and "init" come only when a view is made, so the next moment needs a new one.
            ui.RemovePanel(EUIPanel::UISet);
        }
    }
}

TEST_F(PanelsTest, AMovementThatWasCutShortLeavesNoTrace) {
    for (const char* showType : {"JellyElasticity", "RightToLeft", "AnimationScale", "AnimationShift"}) {
        Layout("UISet", std::string("<UIBase name='UISet' panel.layer='Base' showType='") + showType +
                            "'><ColumnGroup name='Content' fitHeight='true' top='300' width='900'>"
                            "<Object width='9' height='700'/></ColumnGroup></UIBase>");
        ui.OpenPanel(EUIPanel::UISet);
        // Five frames, which is in the middle of the movement. Closing must stop it and put the
        // content back.
        Pass(0.08);
        ui.ClosePanel(EUIPanel::UISet);
        Pass(0.5);
        EXPECT_FALSE(Set().GetBaseUI()->Owner().Active()) << showType;
        ui.OpenPanel(EUIPanel::UISet);  // without a movement of its own
        Pass(0.5);
        EXPECT_TRUE(Set().IsShow()) << showType;
        const engine::RectTransform& content = Set().GetBaseUI()->Owner().Child("Content")->Transform();
        EXPECT_EQ(content.LocalScale(), (engine::Vec3{1, 1, 1})) << showType;
        // Measured from the middle of the root, so the result does not depend on where the root
        // lies.
        const engine::Vec2 middle = content.WorldRect().Center() - ui.UI2DRoot()->WorldRect().Center();
        EXPECT_NEAR(middle.x, 0, 0.5) << showType;
        // The content is 700 high and begins 300 below the top, so its centre is 300 + 350 = 650
        // below it. In a root 2160 high, with its middle at 1080, this is 430 above the middle.
        EXPECT_NEAR(middle.y, 430, 0.5) << showType;
        ui.RemovePanel(EUIPanel::UISet);
    }
}

TEST_F(PanelsTest, ALayoutThatWasMissingIsTriedAgain) {
    ui.SetController("UILate", std::make_unique<UICtrlBase>());
    UICtrlBase& late = *ui.GetController("UILate");
    // The first round has no layout at all, the second one has XML that breaks off.
    for (const char* xml : {"", "<UIBase"}) {
        // Written straight into the map and not through Layout, so nothing is unloaded. The panel
        // has to ask for the layout again by itself, or a failure would last until the app is
        // restarted.
        if (*xml) layouts["layouts/UILate.xml"] = xml;
        ui.OpenPanel("UILate");
        Pass(0.1);
        // The log is emptied with the check, so the second round needs a message of its own.
        EXPECT_THAT(std::exchange(log, {}), testing::Contains(testing::HasSubstr("UILate cannot be shown")));
        // Back at Null and not stuck in Loading, so that the next OpenPanel starts a new load.
        EXPECT_EQ(late.loadState, State::Null);
        EXPECT_TRUE(ui.GetController(EUIPanel::UINotice)->IsShow()) << "the reader is told";
    }
    layouts["layouts/UILate.xml"] = "<UIBase name='UILate' panel.layer='Window'/>";
    ui.OpenPanel("UILate");
    Pass(0.1);
    EXPECT_TRUE(late.IsShow());
}

TEST_F(PanelsTest, ADamagedDownloadGivesWayToTheAppsOwnLayout) {
    Resource::ResourceManager::instance->Init();
    // Two kinds of damage: this file is no bundle at all, while the one for UIWaitting is well
    // signed but holds a layout that cannot be parsed. Both panels must still appear from the
    // asset folder.
    core::Files::Write(BundleOf("UIMessageBox"), "no bundle");
    Download("UIWaitting", "no XML");
    ui.OpenPanel_MessageBox("Tips", "x", {}, {}, 0);
    ui.OpenPanel_Waitting("Waitting_Loading");
    Pass(0.1);
    EXPECT_TRUE(ui.GetController(EUIPanel::UIMessageBox)->IsShow());
    EXPECT_TRUE(ui.GetController(EUIPanel::UIWaitting)->IsShow());
}

TEST_F(PanelsTest, NoDownloadReplacesTheOfferOfANewApp) {
    Download("UICheckVersion", "<UIBase name='UICheckVersion' panel.layer='Base'/>");
    ui.OpenPanel(EUIPanel::UICheckVersion);
    Pass(0.1);
    // The downloaded layout has no skipBtn. Finding one proves that the app's own layout was used.
    EXPECT_TRUE(ui.GetController(EUIPanel::UICheckVersion)->GetBaseUI()->Owner().FindDeep("skipBtn"));
}

TEST_F(PanelsTest, ViewsOfALayerLieInTheirOrderTheLastShownAboveItsEquals) {
    for (const auto& [name, order] : {std::pair("A", 5), {"B", 0}, {"C", 5}}) {
        Layout(name,
               std::string("<UIBase name='") + name + "' panel.layer='Window' order='" + std::to_string(order) + "'/>");
        ui.OpenPanel(name);
        // Lets each view appear before the next is opened, so the order of showing is A, B, C.
        Pass(0.05);
    }
    const auto views = [&] {
        std::string names;
        for (const auto& child : ui.GetParent(PanelType::Window)->Children()) names += child->name;
        return names;
    };
    // B has order 0 and lies lowest. A and C share order 5, so C, shown later, lies above A.
    EXPECT_EQ(views(), "BAC");
    // Opening A again raises it above C at once, but it would not pass a view of higher order.
    ui.OpenPanel("A");
    EXPECT_EQ(views(), "BCA");
}

// Events sent before the view exists are kept, even those from before the opening. They are handed
// over in the order they were sent, after the view's Init begins and before the controller's
// "init", so handlers can use the view but run ahead of the first step.
TEST_F(PanelsTest, EventsThatNeedTheViewWaitForIt) {
    Layout("UISet", "<ProbeView name='UISet' panel.layer='Base'/>");
    std::vector<std::string> got;
    Set().RegEventAgent_CheckCreated(
        77, GlobalEventHandler([&](int, const EventArgs& args) { got.push_back(args[0].ToText()); }));
    // The steps go into the same list as the events, which makes their order to each other
    // visible.
    CtrlProbe::on = [&](const std::string& step, CtrlProbe&) { got.push_back(step); };
    EventManager::SendEvent(77, {std::string("early")});
    ui.OpenPanel(EUIPanel::UISet);
    EventManager::SendEvent(77, {std::string("loading")});
    EXPECT_THAT(got, ElementsAre());
    Pass(0.1);
    EventManager::SendEvent(77, {std::string("late")});
    EXPECT_THAT(got, ElementsAre("view", "early", "loading", "init", "before", "shown", "late"));
}

TEST_F(PanelsTest, OpenedByEventsWithNamesOrNumbers) {
    Layout("UISet", "<UIBase name='UISet' panel.layer='Base'/>");
    EventManager::SendEvent(EEvent::UI_Show, {std::string("UISet"), std::string("Null"), 3});
    Pass(0.05);
    // The layout asks for Base, but the event names a layer by the number 3 and that one wins.
    EXPECT_EQ(Set().GetBaseUI()->Owner().Parent()->name, "Window");
    // SendOrFail lets the exception out to the caller, so a wrong name can be checked here.
    EXPECT_THROW(EventManager::SendOrFail(EEvent::UI_Show, {std::string("UISet"), std::string("Nope")}),
                 std::invalid_argument);
    EventManager::SendEvent(EEvent::UI_Remove, {std::string("UISet")});
    EXPECT_FALSE(Set().GetBaseUI());
}

TEST_F(PanelsTest, WhatWasSeenFadesOnTheWholeScreenWhenItCloses) {
    // The negative inset makes the picture reach far beyond the view, so that the pixel at the
    // edge of the screen is red too.
    Layout("UISet", "<UIBase name='UISet' fadesOut='true'><Image inset='-2000' color='#FF0000'/></UIBase>");
    engine.SetRenderer(engine::Renderer::Create(nullptr, 1, 1));
    engine.Resize({320, 200});
    const auto redAtTheEdge = [&] {
        engine.DrawNow();
        // The first byte of the picture: 255 while the red image is fully there, 0 when nothing of
        // it is left.
        return static_cast<int>(engine.GetRenderer()->Screenshot()[0]);
    };
    ui.OpenPanel(EUIPanel::UISet);
    Pass(0.1);
    EXPECT_EQ(redAtTheEdge(), 255);
    ui.ClosePanel(EUIPanel::UISet);
    // Closed, but no time has passed, so the fade starts from full strength.
    EXPECT_EQ(redAtTheEdge(), 255);
    Pass(0.1);
    // About half is left after 0.1 seconds. The wide tolerance allows for a frame more or less.
    EXPECT_NEAR(redAtTheEdge(), 128, 30);
    Pass(0.2);
    EXPECT_EQ(redAtTheEdge(), 0);

    ui.OpenPanel(EUIPanel::UISet);
    // Opened and removed without a frame in between, so there is nothing to fade.
    ui.RemovePanel(EUIPanel::UISet);
    EXPECT_EQ(redAtTheEdge(), 0) << "nobody has seen it";
}

TEST_F(PanelsTest, MeasuresTheScreen) {
    struct Case {
        engine::Vec2 pixels, fit;
    };
    // The first screen gets the height 2160, and its width follows: 2160 * 1080 / 1920 = 1215. On
    // the second the same height would give a width of 972, so the width is held at 996 and the
    // height grows to 996 * 1600 / 720, which is 2213 when rounded.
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
        const std::string xml = fmt::format(
            "<UIBase name='P{}' panel.layer='Window' order='{}' showType='{}'><Image name='Content' "
            "sprite='{}'/></UIBase>",
            i, i % 3, kinds[i % 6], i % 5 ? "box" : "pictures/me");
        if (i == 7) continue;  // no layout
        // Every fourth panel comes as a download, P15 has broken XML and P7 above has none. These
        // two are the failures that the log may show at the end.
        i % 4 == 0 ? Download(names.back(), xml) : Layout(names.back(), i == 15 ? "<UIBase" : xml);
    }
    core::Random& random = engine.random;
    // There are 24 names, so the upper bound of Between must lie outside its range.
    const auto any = [&]() -> const std::string& { return names[static_cast<std::size_t>(random.Between(0, 24))]; };
    const auto gift = std::make_shared<RewardInformation>(5, 1, std::vector<ItemRef>());
    int depth = 0, opened = 0, whileLoading = 0;
    std::function<void()> act = [&] {
        // Steps and callbacks call act again from inside act. At most four calls are nested, or
        // the chain might not end.
        if (depth > 3) return;
        ++depth;
        const std::string& panel = any();
        // Counts how often a panel was picked during its load. The check at the end makes sure
        // that the run did reach this state.
        whileLoading += ui.GetController(panel)->loadState == State::Loading;
        switch (random.Between(0, 12)) {
            case 0:
                ui.HidePanel(panel);
                break;
            case 1:
                ui.GetController(panel)->Remove();
                break;
            case 2:
                // The box gets act as its callback, so answering it starts another random action.
                ui.OpenPanel_MessageBox("Tips", panel, act, {}, 0);
                break;
            case 3:
                ui.OpenPanel_Reward(gift, act);
                break;
            case 4:
                // Clicks the last button of a pop-up that can be seen, and so runs the callbacks
                // given above.
                for (const char* name : {"UIMessageBox", "UIReward"})
                    if (UIBase* view = ui.GetPanel<UIBase>(name); view && view->Owner().Active())
                        view->Owner().GetAll<engine::Button>().back()->Click();
                break;
            case 5:
                ui.RemovePanel(random.Between(0, 2) ? EUIPanel::UIMessageBox : EUIPanel::UIReward);
                break;
            // Reads the panel from its source again instead of from memory, and in about half of
            // the cases removes it while it loads.
            case 6:
            case 7:
                ui.GetController(panel)->Remove();
                Unload(panel);
                ui.OpenPanel(panel);
                if (random.Between(0, 2)) ui.GetController(panel)->Remove();
                break;
            default:
                // Four of the twelve values come here. Openings by other branches or with other
                // panels are not counted towards the thousand.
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
    // Taken after the setup has settled and before the first panel, as the number to come back to.
    const std::size_t before = engine.scene.ObjectCount();
    while (opened < 1000) {
        act();
        // A frame passes about every other time, so several actions often meet the same unfinished
        // load.
        if (random.Between(0, 2) == 0) Pass(1 / 60.);
    }
    // From here on no step starts anything new, and what is still loading or moving can come to
    // rest.
    CtrlProbe::on = nullptr;
    Pass(1);
    for (; ui.IsOpen(EUIPanel::UIReward); Pass(0.1)) ui.RemovePanel(EUIPanel::UIReward);  // gifts wait for each other
    EXPECT_GT(whileLoading, 0);
    // Pop-ups opened by the actions or by failed loads must be removed too, or they would spoil
    // the count of objects.
    names.insert(names.end(), {"UIMessageBox", "UIReward", "UINotice"});
    for (const std::string& name : names) {
        UICtrlBase& panel = *ui.GetController(name);
        // The controller and its view must agree on whether the panel is shown, whatever
        // interrupted them.
        EXPECT_EQ(panel.IsShow(), panel.GetBaseUI() && panel.GetBaseUI()->Owner().Active()) << name;
        EXPECT_NE(panel.loadState, State::Loading) << name;
        panel.Remove();
    }
    Pass(0.3);  // what was open fades
    EXPECT_EQ(engine.scene.ObjectCount(), before);
    // Complaints may be about P7 and P15 alone. The names end at P23, so the pattern fits no other
    // panel.
    for (const std::string& line : log) EXPECT_THAT(line, testing::ContainsRegex("(layout|panel|资源:) \"?P(7|15)"));
}

}  // namespace UI
