/*
 * Runs the Driver on small files of steps against a panel in a headless window. Drive writes the
 * steps to a file, runs them and returns what was written to standard error, so an empty string
 * means success. The tests then look at clicks, app time and saved pictures to see what the steps
 * did. One table goes through the ways a step can fail and the reason given for each.
 */
#include "engine/platform/Driver.h"

#include "EngineFixture.h"
#include "core/Files.h"
#include "core/TemporaryFolder.h"
#include "engine/anim/Animator.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"

namespace engine {
namespace {

// Each part serves some step. The veil covers the button below, small sits in the middle of row,
// and far lies under the screen's edge. The title has a line break and a # in its text, to be told
// from the start of a comment.
constexpr char kPanel[] = R"(
    <Image name="Panel" touch="true" with="Animator">
        <Clip name="Open" length="1"/><Clip name="Idle" length="1" loop="true"/>
        <Label name="title" text="Two&#10;lines # off" at="0 0 900 120"/>
        <Object name="hidden" active="false"/>
        <Object name="ok" with="Button" at="0 200 200 100"><Label name="Label" text="off"/></Object>
        <Object name="row" with="Button" at="0 400 900 100"><Object name="small" with="Button" width="88"/></Object>
        <Object name="below" with="Button" at="0 600 200 100"/>
        <Image name="veil" touch="true" at="0 600 200 100"/>
        <Object name="far" with="Button" at="0 3000 200 100"/>
        <Image name="name" with="InputField" at="0 800 400 100"/>
        <Object name="list" with="ScrollView TouchArea" at="0 1000 900 500"><Object name="rows" top="0" height="2000"/></Object>
    </Image>)";

class DriverTest : public EngineTest {
protected:
    // What it wrote to standard error; empty when every step held.
    std::string Drive(const std::string& steps) {
        const std::string file = core::Files::Join(folder.path, "steps.txt");
        core::Files::Write(file, steps, core::Files::Access::Normal, core::Files::Flush::Later);
        testing::internal::CaptureStderr();
        const int status = Driver(engine, window, folder.path).Run(file);
        const std::string said = testing::internal::GetCapturedStderr();
        // Ties the two signs of failure together: status 0 goes with silence, and 1 with a
        // message.
        EXPECT_EQ(status, said.empty() ? 0 : 1) << steps;
        return said;
    }
    bool Saved(const char* name) const { return core::Files::Exists(core::Files::Join(folder.path, name)); }

    TemporaryFolder folder;
    Window window{engine, {.width = 166, .height = 360, .headless = true}};
    SceneObject& panel = LayoutFile::Parse(kPanel, "Panel")->Make(nullptr);
};

TEST_F(DriverTest, DoesWhatTheFileSays) {
    int clicks = 0;
    Button& ok = *panel.Child("ok")->Get<Button>();
    ok.onClick.Add(core::Delegate<void()>([&] { ++clicks; }));
    // The hidden object appears five seconds after the situation is shown, which the wait of up to
    // six seconds below has to cover.
    Driver::AddSituation("later", [&] { ok.After(5, [&] { panel.Child("hidden")->SetActive(true); }); });
    std::string command;
    Driver::server = [&](const std::string& words) { return command = words; };

    EXPECT_EQ(Drive(R"(# a comment
        wait Panel
        tap Panel/ok    # by name
        tap Panel/ok/Label
        tap 100 250
        hold Panel/ok 1.2
        expect Panel/title "Two\nlines # off"
        expect Panel/ok "off"
        expect Panel/hidden off
        expect Closed/anything off
        show later
        wait Panel/hidden 6
        expect Panel/hidden on
        tap Panel/name
        type "Anne"
        key backspace
        expect Panel/name "Ann"
        drag 400 1400 400 1100 0.3
        server say "two words"
        sleep 3600
        size 200 400
        shot end)"),
              "");
    // The server is shared by all drivers and refers to a local string here. The table of failures
    // also counts on there being none.
    Driver::server = nullptr;
    // Three taps and the hold: by name, through the label inside the button, at the point 100 250
    // in its middle, and held for 1.2 seconds.
    EXPECT_EQ(clicks, 4);
    EXPECT_GT(panel.Child("list/rows")->Transform().AnchoredPosition().y, -750);
    EXPECT_EQ(command, "say two words");
    // The sleep of 3600, the wait of 5, the hold of 1.2 and the drag of 0.3 make 3606.5; the taps
    // and keys add a little.
    EXPECT_NEAR(engine.time.app, 3607, 1);
    EXPECT_EQ(engine.ScreenPixels(), (Vec2{200, 400}));
    EXPECT_LE(engine.FramesDrawn(), 2u) << "only for the picture";
    EXPECT_TRUE(Saved("end.png"));
    EXPECT_FALSE(Saved("failed.png"));
}

TEST_F(DriverTest, NamesTheLineAndWhatWasThereInstead) {
    // A step and a part of the message it must cause. A number at the end of a wait is its limit
    // in seconds. The point 100 3050 is the middle of far: 0 + 200 / 2 and 3000 + 100 / 2.
    const std::pair<const char*, const char*> cases[] = {
        {"jump", "there is no step \"jump\""},
        {"wait Other", "Other never came"},
        {"wait Panel/hidden 1", "is there, but not shown"},
        {"wait gone Panel 1", "Panel is still shown"},
        {"wait Panel/ok \"on\" 1", "Panel/ok shows \"off\""},
        {"tap", "not complete"},
        {"tap Panel/nothing", "there is nothing named Panel/nothing"},
        {"tap Panel/below", "Panel/veil would take the touch in place of Panel/below"},
        {"tap Panel/row", "Panel/row/small would take the touch"},
        {"tap Panel/far", "lies off the screen, at 100 3050"},
        {"tap 500 9000", "lies off the screen"},
        {"tap Panel/ok twice", "\"twice\" has no meaning"},
        {"hold Panel/ok", "a number is missing"},
        {"drag 1 2 3 four", "\"four\" is no number"},
        {"type \"Ann\"", "tap a field first"},
        {"key f1", "the keys are"},
        {"expect Panel/ok \"on\"", "Panel/ok shows \"off\""},
        {"expect Panel/ok \"of", "closing quotation mark"},
        {"expect Panel/ok off", "Panel/ok is shown"},
        {"expect Panel/hiden off", "there is nothing named Panel/hiden"},
        {"expect Panel/veil \"\"", "shows no text"},
        {"shot ../out", "../out"},
        {"show nothing", "no situation has that name"},
        {"sleep inf", "\"inf\" is no number"},
        {"sleep -1", "cannot be waited"},
        {"size 0 0", "100 to 8000 pixels"},
        {"server drop", "without a local server"},
    };
    for (const auto& [step, reason] : cases) {
        // Removed before each run, so that a picture found afterwards belongs to this step.
        core::Files::Remove(core::Files::Join(folder.path, "failed.png"));
        EXPECT_THAT(
            Drive(std::string("sleep 0.1\n\n") + step + "\nshot never"),
            testing::AllOf(testing::HasSubstr(std::string("steps.txt:3: ") + step), testing::HasSubstr(reason)));
        EXPECT_TRUE(Saved("failed.png")) << step;
    }
    EXPECT_FALSE(Saved("never.png"));
}

TEST_F(DriverTest, AWaitEndsWhenAllHasComeToRest) {
    Animator& opening = *panel.Get<Animator>();
    // Measures in app time, which the driver moves forward itself, so the lengths do not depend on
    // the speed of the machine.
    const auto waited = [&](const std::string& steps) {
        const double start = engine.time.app;
        EXPECT_EQ(Drive(steps), "");
        return engine.time.app - start;
    };
    opening.Play("Open");
    EXPECT_NEAR(waited("wait Panel/ok"), 1, 0.2);
    // A looping clip never comes to rest, so a wait must not count it. Opening for one second and
    // moving for two are waited for.
    opening.Play("Idle");
    EXPECT_LT(waited("wait Panel/ok \"off\""), 0.2);
    MoveTo(*panel.Child("ok"), {}, 2);
    EXPECT_NEAR(waited("wait Panel/ok"), 2, 0.2);
}

TEST_F(DriverTest, AButtonThatWasWaitedForTakesTheNextTap) {
    SceneObject& small = *panel.Child("row/small");
    // The first tap hides small, which lay over the middle of row at 450 450. After the wait the
    // same point has to reach row, whose single click is that second tap.
    small.Get<Button>()->onClick.Add(core::Delegate<void()>([&] { small.SetActive(false); }));
    int clicks = 0;
    panel.Child("row")->Get<Button>()->onClick.Add(core::Delegate<void()>([&] { ++clicks; }));
    EXPECT_EQ(Drive("tap Panel/row/small\nwait Panel/row\ntap 450 450"), "");
    EXPECT_EQ(clicks, 1);
}

TEST_F(DriverTest, TheLastStepMayEndTheApp) {
    Driver::AddSituation("quit", [this] { engine.Quit(); });
    // The comment and the empty line behind the last step are not steps, so quitting there is no
    // failure. The second run starts with the app already gone and has to say so.
    EXPECT_EQ(Drive("show quit\n# nothing more\n"), "");
    EXPECT_THAT(Drive("sleep 1"), testing::HasSubstr("the app has quit"));
}

TEST_F(DriverTest, AppTimeWaitsForWhatIsOutstanding) {
    // While this object lives, a quarter of a second of app time takes about as long in real time.
    // Without one, the first test gets through an hour of sleep without waiting it out.
    const Outstanding request;
    const double start = engine.clock.Real();
    EXPECT_EQ(Drive("sleep 0.25"), "");
    EXPECT_GT(engine.clock.Real() - start, 0.22);
}

}  // namespace
}  // namespace engine
