/*
 * Drives the script layer from the host side: how scripts hook into services and components, how
 * values and failures cross between script and C++, and which source a script's text is taken
 * from. The tests build on one fixture that ticks an engine by hand, runs script text and gathers
 * the log, so a test usually runs a script, advances some frames and then reads back a script
 * global, a C++ field or the log. Script globals, static event handlers and service instances are
 * shared state, which is why many tests depend on the order of their steps and remove handlers at
 * their end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "app/EventManager.h"
#include "app/helpers/Singleton.h"
#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "app/texts/LanguageLogic.h"
#include "core/Digest.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/TemporaryFolder.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/layout/Layout.h"
#include "hotfix/HotFixManager.h"
#include "hotfix/ScriptComponentBase.h"
#include "hotfix/ScriptManager.h"
#include "hotfix/ScriptTexts.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/BundleFile.h"
#include "resource/bundles/PublisherKey.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/host/MethodRedirect.h"
#include "script/values/Convert.h"
#include "story/data/book/BookInfoObject.h"
#include "story/player/GameLogic.h"
#include "ui/popups/UIMessageBox.h"
#include "ui/popups/UINotice.h"

namespace {

using Quelba::ScriptManager;
using testing::HasSubstr;

// The whole app, started as on a phone, without a display.
class RunningApp : public testing::Test {
protected:
    // The listener is added after the start, so log and errors hold nothing that was written while
    // the app started. Tests that expect an empty log rely on this.
    RunningApp() {
        StartAppMono::Start(engine.scene.Root());
        core::Log::onLine.Add(&listener, [this](core::LogKind kind, const std::string& line) {
            log += line + "\n";
            if (kind == core::LogKind::Error) errors += line + "\n";
        });
    }
    // The dictionary is static and outlives the fixture; without this, a class registered by one
    // test would still be registered in the next.
    ~RunningApp() override { HotFix::HotFixManager::useScriptDict.clear(); }

    // Time moves only here, by 1/60 of a second for each tick. The default of 10 frames is thus
    // about 0.17 seconds of app time, however long the test really takes.
    void Frames(int count = 10) {
        for (int i = 0; i < count; ++i) engine.Tick(1 / 60.f);
    }
    // A script that fails does not throw here: Execute writes the error to the log and returns
    // null. A test that expects a failure therefore has to look into log or errors.
    std::string Run(const std::string& text) { return ScriptManager::instance->Execute(text).ToUtf8(); }

    std::string log;
    std::string errors;  // the lines of the log that the crash reporter gets too
    core::Handled listener;
    // Must be declared before the engine, which takes its path while it is constructed; being
    // destroyed in reverse order, the engine is also gone before the folder is.
    TemporaryFolder folder;
    engine::Engine engine{{.dataFolder = folder.path, .assetFolder = BINARY_DIR "/assets"}};
    Services services;
};

TEST_F(RunningApp, EveryServiceIsCalledAsItsUsersKnowIt) {
    core::Files::Write(Resource::ResourceManager::PersistentPath("mine.png"),
                       core::Files::Read(BINARY_DIR "/assets/logo/logo-mark.png").value());
    const BookInfoObject book(core::Json::Parse(R"({"characterTypes": [{"name": "small"}]})"));
    std::istringstream lines(core::Files::Read(SOURCE_DIR "/tests/host/calls.script").value());
    for (std::string line; std::getline(lines, line);) {
        // Only a line that starts with the slashes is skipped. One with code in front of its
        // expectation is run whole, the expectation being a comment to the script as well.
        if (line.empty() || line.starts_with("//")) continue;
        constexpr std::string_view kExpect = "// expect: ";
        try {
            // A thrown error is caught for this line alone, so one bad call is reported with its
            // text and the lines after it still run.
            const std::string result = ScriptManager::script->LoadString(line).ToUtf8();
            if (const std::size_t at = line.find(kExpect); at != line.npos) {
                EXPECT_EQ(core::Trim(result), core::Trim(line.substr(at + kExpect.size()))) << line;
            }
        } catch (const std::exception& error) {
            ADD_FAILURE() << line << "\n" << error.what();
        }
        // Gives each line at least four frames, and more while workers are busy, so that what one
        // call has started is over before the next line runs.
        for (int frame = 0; frame < 4 || engine.workers->Pending() > 0; ++frame) Frames(1);
    }
    EXPECT_THAT(log, testing::Not(HasSubstr("has failed")));
    EXPECT_THAT(log, HasSubstr("2 of b\n"));
    Quelba::MethodRedirect::Clear();
}

// Each callback is made anew for its call.
TEST_F(RunningApp, NothingWithoutAnEndIsCalledMoreThanTwice) {
    // The loops below depend on a variable that is never changed, so only the runtime can end
    // them; each time it does, the log gets a line with "ran longer".
    const Quelba::LongRuns limit(0.1);
    UI::UIManager& ui = *UI::UIManager::instance;
    for (const std::string way :
         {"T('TimerManager').instance.AddGameTimer(0.01, endless(1))",
          "T('CoroutineManager').WaitForSecondsExec(0.01, endless(1))",
          "T('CoroutineManager').NextFrameExec(endless(1))", "T('CoroutineManager').StartCoroutine(null, endless(1))",
          "T('EventManager').AddStaticHandler(T('GlobalEventHandler')(endless(1)), 70002)",
          "Shop = { Sell = endless(1) }", "Shop = { Sell = endless(1).bind(T) }",
          "class C { Sell() { while (true) {} } } Shop = { Sell = C().Sell }",
          "UI = { UIManager = { Breathe = endless(1) } } T('Quelba.ScriptManager').InstanceBindScript('UI.UIManager')",
          "T('UI.UIManager').instance.OpenPanel_MessageBox('Go on?', '', endless(1), null, 0)"}) {
        // The count below is for one way only, so the lines of the way before must go.
        log.clear();
        Run("T = importType function endless(mine) { return () => { while (mine) {} } } function name() { return @\"" +
            way + "\" }");
        // Four rounds, each of which registers the callback again and then gives it its occasion:
        // frames for timers and coroutines, a click for the box, the event, and the call by path.
        // Without a stop that outlasts the new registration, there would be more than two endings.
        for (int i = 0; i < 4; ++i) {
            Run(way);
            Frames(3);
            if (ui.IsOpen(UI::EUIPanel::UIMessageBox)) {
                while (!ui.GetPanel<UI::UIMessageBox>(UI::EUIPanel::UIMessageBox)) Frames(1);  // it loads meanwhile
                ui.GetPanel<UI::UIMessageBox>(UI::EUIPanel::UIMessageBox)->btn_confirm[0]->Click();
            }
            EventManager::SendEvent(70002);
            ScriptManager::ScriptCall("Shop.Sell");
        }
        int ended = 0;
        // Steps one character past each match to find the next: a match at 10 makes the search go
        // on from 11. The loop ends when find returns npos.
        for (std::size_t at = 0; (at = log.find("ran longer", at)) != log.npos; ++at) ++ended;
        // None would mean that the callback was not reached or not ended by the runtime; three or
        // more, that a callback made anew was let run again.
        EXPECT_TRUE(ended == 1 || ended == 2) << ended << " times: " << way;
    }
}

TEST_F(RunningApp, TheHostCallsByName) {
    const core::Any numbers[] = {2, 3};
    // The script returns a function, which the host then calls with no object as its "this" and
    // with 2 and 3 as a and b.
    EXPECT_EQ(ScriptManager::instance->Execute("return (a, b) => { return a * b }").call({}, numbers).ToUtf8(), "6");
    core::Any path[] = {"a/b"}, number[] = {1};
    EXPECT_EQ(Quelba::Util::Call<std::string>("Common.CommonFunc", "TrimPath", path), "b");
    // The same call gives the text "b", which is no int, so the caller gets 0 instead of an
    // exception.
    EXPECT_EQ(Quelba::Util::Call<int>("Common.CommonFunc", "TrimPath", path), 0);
    // The number does not fit the parameter, and the call reports this by its result.
    EXPECT_FALSE(Quelba::Util::Call("Common.CommonFunc", "TrimPath", number));
}

class SampleHotFix : public RunningApp {
protected:
    // What a reader sees after a notice and the confirmation of a message box.
    std::string Notice() {
        UI::UIManager& ui = *UI::UIManager::instance;
        ui.OpenPanel_MessageBox("Go on reading?", "", nullptr, nullptr, 0);
        // Both panels are opened before any frame runs, and the text is read only after the box is
        // confirmed, so one call passes through the hooks of the notice, of the frames and of the
        // confirmation.
        ui.OpenPanel_Notice("Notice_ConnectionTimedOut", UI::NoticeType::Stay, 5);
        Frames();
        ui.GetPanel<UI::UIMessageBox>(UI::EUIPanel::UIMessageBox)->btn_confirm[0]->Click();
        return ui.GetController<UI::CtrlNotice>(UI::EUIPanel::UINotice)->view->txt_notice->Text();
    }
};

TEST_F(SampleHotFix, ChangesWhatItSaysAndNothingWithoutIt) {
    const std::string builtIn = Notice();
    EXPECT_EQ(builtIn, LanguageLogic::GetText("Notice_ConnectionTimedOut"));
    // Takes away the panel with the built-in words, so that the next Notice() has to open it
    // again, now with the sample's functions in place.
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UINotice);

    ScriptManager::instance->RunScriptFile("sample");
    EXPECT_EQ(Notice(), "No connection. Your place is safe.");
    EXPECT_EQ(Run("return sample.confirmed"), "1");
    // Notice() ran ten frames; the bound leaves room for one that the sample did not count.
    EXPECT_EQ(Run("return sample.frames >= 9"), "true");
    UI::UIManager::instance->OpenPanel_Reward({});
    EXPECT_EQ(Run("return sample.rewards"), "1");
    EXPECT_EQ(log, "");

    // Its functions are taken away while the app runs.
    Run("UI.UIManager.clear(); importType('Quelba.ScriptManager').InstanceBindScript('UI.UIManager')");
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UINotice);
    EXPECT_EQ(Notice(), builtIn);
}

// --- Hooks

class Kiosk : public HotFix::ScriptBase {
    CLASS_TYPE(Kiosk)

public:
    // Set by MakeService and not owned by the class. A test that holds the object in a unique_ptr
    // has to reset this before the object goes, or it would point to freed memory.
    static inline Kiosk* instance = nullptr;
    int opened = 0, price = 5;
    void Open() {
        // The pattern of a hookable method: ScriptCall is true only if a script function ran to
        // its end, and then the built-in body is skipped. So opened counts the calls that no
        // script took over.
        if (!ScriptCall("Open")) ++opened;
    }
};
CLASS_MEMBERS(Kiosk, HotFix::ScriptBase, PROPERTY(instance), opened, price, Open)

using Hooks = RunningApp;

TEST_F(Hooks, ReplaceABodyOnlyWhenTheyRanToTheirEnd) {
    // MakeService hands out a reference to a new object; the unique_ptr takes over its deletion.
    const std::unique_ptr<Kiosk> kiosk(&HotFix::MakeService<Kiosk>());
    kiosk->Open();
    EXPECT_EQ(kiosk->opened, 1) << "unbound";

    // The script reaches the C++ object through self, which the binding puts into the table. The
    // hook succeeds, so price becomes 9 and opened stays at 1.
    Run("Kiosk = { Open() { Kiosk.self.price = 9 } }; importType('Quelba.ScriptManager').InstanceBindScript('Kiosk')");
    kiosk->Open();
    EXPECT_EQ(kiosk->opened, 1);
    EXPECT_EQ(kiosk->price, 9);

    // An error in the function, a value that is no function, the method itself, a delegate that
    // fails, and nothing at all. The third would call itself without end if a hook could be
    // entered again from its own call; instead the body runs exactly once.
    for (const char* broken :
         {"Kiosk.Open = () => { return nothing.at.all }", "Kiosk.Open = 5", "Kiosk.Open = Kiosk.self.Open",
          "Kiosk.Open = importType('Action')(() => { nothing.more() })", "Kiosk.Open = null"}) {
        const int before = kiosk->opened;
        Run(broken);
        kiosk->Open();
        EXPECT_EQ(kiosk->opened, before + 1) << broken;
    }
    EXPECT_THAT(log, testing::ContainsRegex("ScriptComponent.Call is error func:Open  .*Undefined:1"));
    // The global now holds the imported type instead of a table, so there is nothing to bind to.
    // InitScript throws and leaves the global as it was.
    Run("Kiosk = importType('Kiosk')");
    EXPECT_THROW(kiosk->InitScript(), std::exception);
    EXPECT_EQ(Run("return Kiosk.instance.price"), "9") << "the script's own global stays";
    // The unique_ptr deletes the object at the end of this scope, so the pointer is reset first.
    Kiosk::instance = nullptr;
}

TEST_F(Hooks, BindClassesThatScriptsRegisteredOnceTheirServiceIsPublished) {
    // The class is registered while no Kiosk exists. Making the service then binds it, which shows
    // in self being set without a call to InstanceBindScript.
    Run("Kiosk = { }; importType('HotFix.HotFixManager').SetScript('Kiosk', false)");
    const std::unique_ptr<Kiosk> kiosk(&HotFix::MakeService<Kiosk>());
    EXPECT_EQ(Run("return Kiosk.self.price"), "5");
    // Scripts may read instance but not replace it: the assignment leaves the pointer as it was.
    Run("importType('Kiosk').instance = null");
    EXPECT_EQ(Kiosk::instance, kiosk.get());
    Kiosk::instance = nullptr;
}

TEST_F(Hooks, KeepTheTableOfAClassInANamespace) {
    UI::UIManager& ui = *UI::UIManager::instance;
    ScriptManager::instance->AddBindScript(ui, "");
    Run("_G['UI.UIManager'].Show_Ctrl = () => {}");
    // Binding a second time must find the table of the first, or the function just put into it
    // would be lost. The table lies under one global key that contains the dot, not in a table UI.
    ScriptManager::instance->AddBindScript(ui, "");
    EXPECT_TRUE(ui.ScriptCall("Show_Ctrl"));

    // Its hook hears also of a notice without words.
    Run("_G['UI.UIManager'].OpenPanel_Notice = () => { heard = _G['UI.UIManager'].self.m_Script.GetGlobal('five') }");
    // Set only after the hook was defined: the hook looks the global up when the notice opens, so
    // it sees 5.
    Run("five = 5");
    ui.OpenPanel_Notice("", UI::NoticeType::Fade);
    EXPECT_EQ(Run("return heard"), "5");

    // A namespace of that name is no table.
    Run("UI = importNamespace('UI')");
    ScriptManager::instance->AddBindScript(ui, "");
    EXPECT_TRUE(ui.ScriptCall("Show_Ctrl"));
}

TEST_F(Hooks, TheFunctionForEveryFrameIsTheOneOfTheBinding) {
    Run("runs = ''; UI = { UIManager = { Breathe() { runs += 'a'; nothing.more() } } }");
    ScriptManager::InstanceBindScript("UI.UIManager");
    // Changing the table does not reach the function that the binding has already taken. The two
    // frames run the first one, which gives "aa" although it fails each time; after the second
    // binding the new one adds "b".
    Run("UI.UIManager.Breathe = () => { runs += 'b' }");
    Frames(2);
    ScriptManager::InstanceBindScript("UI.UIManager");
    Frames(1);
    EXPECT_EQ(Run("return runs"), "aab");
    EXPECT_THAT(log, HasSubstr("func:Breathe"));
    // A failure in the function for every frame is logged, but not as an error, so it does not
    // reach the crash reporter.
    EXPECT_THAT(errors, testing::Not(HasSubstr("func:Breathe")));
}

class Banner : public HotFix::ScriptComponentBase {
    CLASS_TYPE(Banner)
    int shown = 0;

protected:
    // Counts the frames that the C++ side gets, to be compared with those that the script's Update
    // counts.
    void OnFrame(float) override { ++shown; }
};
CLASS_MEMBERS(Banner, HotFix::ScriptComponentBase, shown)

TEST_F(Hooks, ComponentsGetTheirFramesFromTheScriptToo) {
    auto& banner = engine::SceneObject::Create("banner").Add<Banner>();
    banner.hotFixTextAsset =
        "Banner = { frames = 0, Update() { Banner.frames += 1 }, OnDisable() { Banner.off = true } }";
    ScriptManager::instance->AddMonoBindScript(banner, "");
    Frames(5);
    EXPECT_EQ(Run("return Banner.frames"), "5");
    EXPECT_EQ(banner.shown, 5);
    EXPECT_EQ(Run("return Banner.gameObject.name + Banner.com.shown"), "banner5");
    // Deactivating the owner calls OnDisable and stops Update: the count stays at 5 over the two
    // further frames.
    banner.Owner().SetActive(false);
    Frames(2);
    EXPECT_EQ(Run("return Banner.frames + '' + Banner.off"), "5true");

    auto& late = engine::SceneObject::Create("late").Add<Banner>();
    // The second component of the class gets a table name of its own, so it does not share the
    // table Banner with the first.
    ScriptManager::instance->AddMonoBindScript(late, "Late");
    // Gives a component that is already bound a new Update, which runs from the next frame on.
    Run("Late.com.ScriptScriptFunctionSwitch('Update', () => { late = true })");
    Frames(1);
    EXPECT_EQ(Run("return late"), "true");
    banner.Owner().Destroy();
    // The script still holds its reference, but it compares equal to null once the object is
    // destroyed.
    EXPECT_EQ(Run("return Banner.com == null"), "true");
}

TEST_F(Hooks, AComponentRunsItsTextsInOrderAndOutlivesTheirFailures) {
    auto& banner = engine::SceneObject::Create("banner").Add<Banner>();
    // Sets order and then fails on purpose: the two texts that follow must still run and add their
    // parts.
    banner.hotFixObject = std::make_shared<HotFix::HotFixObject>(HotFix::HotFixObject{"order = 'asset'; nothing()"});
    // The line break puts the failing call on the second line, which is where the "Banner:2" in
    // the log comes from.
    banner.hotFixTextAsset = "order += ' text'; Banner = { LateUpdate() {\n nothing.more() } }";
    // Answers for this one path; nullopt leaves any other path to the sources behind it.
    engine.assets->PutInFront([](std::string_view path) {
        return path == "scripts/hotfix/Banner.script" ? std::optional<std::string>("order += ' class'") : std::nullopt;
    });
    ScriptManager::instance->AddMonoBindScript(banner, "");
    Frames(2);
    EXPECT_EQ(Run("return order"), "asset text class");
    EXPECT_EQ(banner.shown, 2);
    // LateUpdate had two frames to fail in, while the log may hold only one report.
    const std::size_t failure = log.find("Banner:2");
    EXPECT_NE(failure, log.npos);
    EXPECT_EQ(log.find("Banner:2", failure + 1), log.npos) << "once, not in every frame";
}

TEST_F(Hooks, AComponentHearsTouchesWhileItsTableWantsThem) {
    engine::SceneObject& button =
        engine::SceneObject::Create("button", UI::UIManager::instance->GetParent(UI::PanelType::Top));
    engine::SceneObject& label = engine::SceneObject::Create("banner", &button);
    button.Add<engine::Button>();
    ScriptManager::instance->AddMonoBindScript(label.Add<Banner>(), "");
    // Asks anew on each call, since the answer changes with the functions in the script's table. A
    // press on the label goes to the button above it in the tree unless the label wants it itself.
    const auto pressed = [&] { return engine::HandlerFor(&label, engine::PointerHandler::Press); };
    EXPECT_EQ(pressed().first, &button);

    // OnMouseEnter is no press, so the button keeps the press; only OnMouseDown moves it to the
    // label.
    Run("Banner.OnMouseEnter = () => {}");
    EXPECT_EQ(pressed().first, &button);
    Run("Banner.OnMouseDown = () => { heard = true }");
    // An assertion that ends the test, because the handler is dereferenced next.
    ASSERT_EQ(pressed().first, &label);
    engine::Pointer finger;
    pressed().second->PointerDown(finger);
    EXPECT_EQ(Run("return heard"), "true");
    Run("Banner.OnMouseDown = null");
    EXPECT_EQ(pressed().first, &button);
}

TEST_F(Hooks, OfAClassGiveTheirResult) {
    Run("Kiosk = { Price(count) { return count * 5 } }");
    Quelba::ScriptValue price;
    // No Kiosk was made or bound: the hook is found through the type's name alone. It gets 3 as
    // count and puts 15 into price.
    EXPECT_TRUE(HotFix::CallClassHook(Kiosk::StaticType(), "Price", EventArgs{3}, &price));
    EXPECT_EQ(price.ToUtf8(), "15");
}

TEST_F(Hooks, ALayoutBringsNoScripts) {
    const auto layout = engine::LayoutFile::Parse("<Banner hotFixTextAsset=\"from = 'somebody'\"/>", "downloaded");
    // The component itself is made from the layout; only its script text is not run, so the global
    // from stays null.
    auto& banner = *layout->Make(nullptr).Get<Banner>();
    ScriptManager::instance->AddMonoBindScript(banner, "");
    EXPECT_EQ(Run("return from"), "null");
}

// --- The runtime

using Runtime = RunningApp;

TEST_F(Runtime, CallsFunctionsByName) {
    ScriptManager& manager = *ScriptManager::instance;
    Run("function show(a, b) { return '' + this + '|' + a + '|' + b }");
    // With a text as argument, the function gets its own name as "this". With a list of arguments,
    // as below, "this" is null and each element fills one parameter.
    EXPECT_EQ(manager.ExecuteFunc("show", "").ToUtf8(), "show|null|null");
    EXPECT_EQ(manager.ExecuteFunc("show", "x").ToUtf8(), "show|x|null");
    EXPECT_EQ(manager.ExecuteFunc("show", EventArgs{"x", 2}).ToUtf8(), "null|x|2");
    EXPECT_TRUE(manager.ExecuteFunc("absent", "").IsNull());
    Run("five = 5");
    // A global that is no function is treated like an absent one: null, and no exception.
    EXPECT_TRUE(manager.ExecuteFunc("five", "").IsNull());
    EXPECT_FALSE(ScriptManager::ScriptCall("five.more"));
    EXPECT_TRUE(manager.Execute("this is no script").IsNull());
    EXPECT_THAT(errors, HasSubstr("Exec Codethis is no script \n StackInfo: "));
}

TEST_F(Runtime, ScriptsCallFunctionsByPath) {
    Run("Shop = { Sell(a, b) { sold = a + b } }; Call = importType('Quelba.ScriptManager').ScriptCall");
    // ScriptCall tells only whether the function ran, not what it returned, so the function leaves
    // its sum in a global.
    EXPECT_EQ(Run("return Call('Shop.Sell', 1, 2) + ' ' + sold"), "true 3");
    EXPECT_EQ(Run("return Call('Nothing.Sell')"), "false");
    EXPECT_EQ(log, "");

    // A guest made from the app's script defines f in its own text, and both calls by path and
    // plain scripts of the app find it.
    const auto book = std::make_shared<Quelba::Guest>(*ScriptManager::script, "tab");
    book->LoadString("book", "function f() { return 'read' }");
    EXPECT_EQ(Run("return Call('f') + ' ' + f()"), "true read");
    EXPECT_EQ(Run("return importType('HotFix.ScriptBase').ScriptStaticCall('f') + ' ' + f()"), "true read");
    EXPECT_EQ(log, "");
    // A missing method leaves a line in the log here, unlike the failed ScriptCall above, which
    // left the log empty.
    EXPECT_FALSE(HotFix::ScriptBase::ScriptStaticCall("Shop", "Buy"));
    EXPECT_THAT(log, HasSubstr("ScriptComponent.Call is error func:Shop.Buy  "));
}

TEST_F(Runtime, PrintWritesALineForEachValue) {
    // The switch is static, so its old value is kept and put back below for the tests that follow.
    const bool before = std::exchange(core::Log::printLines, true);
    Run("print(1, null, true, '{}')");
    testing::internal::CaptureStdout();
    Run("print = null; printf('{} of {}', 2, 5)");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "2 of 5\n");
    Run("_m1 = (n) => { return n + 1 }; importType('Quelba.ScriptManager').instance.Test()");
    core::Log::printLines = before;
    EXPECT_THAT(log, HasSubstr("FFFFFFFFFFFFF: 14\n"));
    const auto line = [](const std::string& text) { return "<color=#ff0000>[Quelba Log]:  " + text + "</color>\n"; };
    // The three lines follow each other directly, so null has written none of its own. The braces
    // come out unchanged: print takes them as text, while printf fills them in.
    EXPECT_THAT(log, HasSubstr(line("1") + line("True") + line("{}")));
}

TEST_F(Runtime, ScriptsLeaveOutWhatTheAppFillsIn) {
    Frames(1);  // the texts are read when the app starts to run
    EXPECT_EQ(Run("return importType('LanguageLogic').GetText('Notice_ConnectionTimedOut')"),
              LanguageLogic::GetText("Notice_ConnectionTimedOut"));
    // The time to show the notice is left out, and the default of the C++ method is used.
    Run("ui = importType('UI.UIManager').instance; Stay = importType('UI.NoticeType').Stay;"
        "ui.OpenPanel_Notice('short', Stay); shown = ui.GetController('UINotice').content");
    // The type has no default, so the call fails and the script ends before its assignment; shown
    // keeps the value from before.
    Run("ui.OpenPanel_Notice('without a type'); shown = 'too short'");
    EXPECT_EQ(Run("return shown"), "short");
}

TEST_F(Runtime, APanelWhoseControllerCannotTakeItsDataIsNamedInTheLog) {
    Run("importType('UI.UIManager').instance.SetController('UIReward', importType('UI.CtrlTips')())");
    UI::UIManager::instance->OpenPanel_Reward({});
    EXPECT_THAT(log, HasSubstr("The panel UIReward opens without what the app gave it to show"));
}

TEST_F(Runtime, AnEventThatSendsItselfEndsWithAnErrorThatSaysSo) {
    Run("Events = importType('EventManager'); again = importType('GlobalEventHandler')(() => { Events.SendEvent(70002) "
        "})");
    Run("Events.AddStaticHandler(again, 70002); Events.SendEvent(70002)");
    // Static handlers outlive the test, and this one would send the event again to itself whenever
    // it came.
    EventManager::ClearStaticHandler(70002);
    EXPECT_THAT(log, HasSubstr("the last at Undefined:1. Does one call itself"));
}

TEST_F(Runtime, ScriptsAddComponentsAndNothingElse) {
    engine::SceneObject::Create("child").SetParent(&engine::SceneObject::Create("plain"));
    Run("child = importType('SceneObject').Find('plain').FindDeep('child')");
    Run("child.AddComponent(importType('Quelba.ScriptManager'))");
    EXPECT_THAT(log, HasSubstr("needs a component type"));
    EXPECT_EQ(Run("return child.AddComponent(importType('Label')) == child.GetComponent(importType('Label'))"), "true");
}

TEST_F(Runtime, ScriptsStartTimers) {
    // The 7 after the callback arrives as args[0]. The 20 frames below are a third of a second,
    // enough for several rounds of 0.1, so 7 also shows that the timer fires once.
    Run("done = 0; importType('TimerManager').AddGameTimer(0.1, (timer, args) => { done += args[0] }, 7)");
    // Two line breaks put the failing call on the third line, which the log must name.
    Run("fails = importType('TimerCallBack')(() => {\n\n nothing.more() });"
        "importType('TimerManager').AddGameTimer(0.05, fails)");
    Frames(20);
    EXPECT_EQ(Run("return done"), "7");
    EXPECT_THAT(log, HasSubstr("TimeCallBack is error : Undefined:3"));
}

TEST_F(Runtime, AnObjectMayEndByItsOwnMethod) {
    // Nothing else holds the bundle than the list of what it has loaded.
    Run("bundle = importType('Resource.AssetBundleExt')('loose', ''); asset = bundle.AddObjectExt('itself', bundle)");
    Run("bundle = null");
    EXPECT_EQ(Run("return asset.abExt != null"), "true");
    // Release drops the list that holds the last reference to the object it is called on, so the
    // object has to be kept alive until the method returns.
    Run("asset.abExt.Release()");
    EXPECT_EQ(Run("return asset.abExt == null"), "true");
    EXPECT_EQ(errors, "");
}

TEST_F(Runtime, ScriptsSendEvents) {
    std::string heard;
    const auto listen = [&](int event, const EventArgs& args) {
        heard += std::to_string(event);
        for (const core::Any& each : args) heard += " " + each.ToText();
        heard += ";";
    };
    // One handler for two ids, one given as an enum value and one as a plain number.
    EventManager::AddStaticHandler(GlobalEventHandler(EventManager::instance, listen), {EEvent::CoinChanged, 70001});
    // Values after the id become one argument each, but an object array becomes the argument list
    // itself: the second event carries the single argument "y".
    Run("Events = importType('EventManager'); Events.SendEvent(70001, 'x', true); Events.SendEvent(70001, "
        "['y'].toObjectArr())");
    Run("Events.SendEvent(importType('EEvent').CoinChanged)");
    EXPECT_EQ(heard, "70001 x True;70001 y;" + std::to_string(static_cast<int>(EEvent::CoinChanged)) + ";");
    EventManager::ClearStaticHandler(EEvent::CoinChanged);
    EventManager::ClearStaticHandler(70001);
}

TEST_F(Runtime, NumbersAndNamesInEventsAreTheAppsOwn) {
    EventArgs heard;
    EventManager::AddStaticHandler([&](int, const EventArgs& args) { heard = args; }, {70001});
    // Whole numbers arrive as int if they fit. 10000000000 exceeds 32 bits and arrives as double,
    // and the one written with L can still be read as int.
    Run("importType('EventManager').SendEvent(70001, 1800, 2.5, 10000000000, 1800L)");
    ASSERT_EQ(heard.size(), 4u);
    EXPECT_EQ(heard[0].Get<int>(), 1800);
    EXPECT_EQ(heard[1].Get<double>(), 2.5);
    EXPECT_EQ(heard[2].Get<double>(), 1e10);
    EXPECT_EQ(heard[3].Get<int>(), 1800);
    EventManager::ClearStaticHandler(70001);

    Run("asked = false; importType('EventManager').SendEvent(21, 'Go on?', '', () => { asked = true }, null, 1)");
    const auto box = [] { return UI::UIManager::instance->GetPanel<UI::UIMessageBox>(UI::EUIPanel::UIMessageBox); };
    while (!box()) Frames(1);  // no longer: soon the app says in the same box that there is no server
    // The confirm button is picked by the last argument of the box: 1 here, 0 for the boxes opened
    // in the tests above.
    box()->btn_confirm[1]->Click();
    EXPECT_EQ(Run("return asked"), "true");

    // A script may give an enum value by its number or by its name; both must arrive as the enum
    // that the app's own handler expects.
    for (const auto& [style, expected] :
         {std::pair("3", ExitOPStyle::FinishBookMenu), {"'LeftMenu'", ExitOPStyle::LeftMenu}}) {
        Run("importType('EventManager').SendEvent(1001, " + std::string(style) + ")");
        EXPECT_EQ(GameLogic::exitOpStyle, expected);
    }
}

TEST_F(Runtime, ListenersOfAnEventShareItsArguments) {
    std::string heard;
    // The script's handler is added first and so runs first. It changes the list in place: 1
    // becomes 2 and "new" is appended, which the C++ handler then sees as "2new".
    Run("keep = importType('GlobalEventHandler')((id, args) => { args[0] += 1; args.Add('new'); kept = args })");
    Run("importType('EventManager').AddStaticHandler(keep, 70001)");
    const auto hear = [&](int, const EventArgs& args) {
        heard = std::to_string(args[0].Get<int>()) + args.at(1).ToText();
    };
    EventManager::AddStaticHandler(hear, {70001});
    EventManager::SendEvent(70001, {1});
    EXPECT_EQ(heard, "2new");
    // The script kept the list itself, which stays valid after the event is over.
    EXPECT_EQ(Run("return kept[0] + kept[1]"), "2new");
    EventManager::ClearStaticHandler(70001);
}

TEST_F(Runtime, ScriptsHearOfThePanelsThatTheStoryOpens) {
    Run("panels = ''; listen = importType('GlobalEventHandler')((id, args) => { panels += args[0] })");
    Run("importType('EventManager').AddStaticHandler(listen, importType('EEvent').UI_Show)");
    Run("importType('ZelGameUILogic').ShowFrontFrame()");
    EXPECT_EQ(Run("return panels"), "UIFrameFront");
}

// --- Where texts come from

class Publisher : public RunningApp {
protected:
    Publisher() {
        Resource::PublisherKey::Trust(keys.publicKey);
        // Stands in for the app's own scripts: the same text for whatever name is asked for in
        // that folder, so a test can tell by the global from which source was used.
        engine.assets->PutInFront([](std::string_view path) -> std::optional<std::string> {
            // As some editors save it.
            return path.starts_with("scripts/hotfix/") ? std::optional("\uFEFFfrom = 'the app'") : std::nullopt;
        });
    }
    // Writes a bundle with the single asset "main" to where the app looks for downloaded ones,
    // signed with the fixture's own key, whichever key is trusted at that moment.
    void Publish(const std::string& bundle, const std::string& text) {
        const Resource::BundleWriter writer{.name = "text/" + bundle,
                                            .assets = {{"main", Resource::AssetType::Text, text}}};
        core::Files::Write(Resource::ResourceManager::PersistentPath(writer.name), writer.Write(keys.privateKey));
    }
    std::string Start() {
        ScriptManager::instance->LoadMainScript();
        return Run("return from");
    }
    // Made anew for each test, and ready before the constructor's body, which trusts the public
    // half.
    const core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();
};

TEST_F(Publisher, SignedTextsReplaceThoseOfTheApp) {
    EXPECT_EQ(Start(), "the app");
    // The mark that the source puts in front of the text is gone after loading.
    EXPECT_EQ(HotFix::ScriptTexts::Load("hotfix", "LoginLogic"), "from = 'the app'");
    // The bundle holds only "main". Once it is there, it replaces the app's texts as a whole, so a
    // name that it lacks is not looked up in the app.
    Publish("hotfix", "from = 'the publisher'");
    EXPECT_EQ(Start(), "the publisher");
    EXPECT_EQ(HotFix::ScriptTexts::Load("hotfix", "LoginLogic"), "") << "he has taken it away";
    EXPECT_TRUE(HotFix::ScriptTexts::Load("hotfix", "../../secret").empty());
}

TEST_F(Publisher, AHotFixThatKeptTheReaderOutIsLeftOutOnce) {
    const auto startAnew = [this] {
        // Without this, a start that leaves the hotfix out would still show the value of the start
        // before.
        Run("from = null");
        Singletons::End();
        return Start();
    };
    EXPECT_EQ(Start(), "the app");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(startAnew(), "the app") << "a reader may close the app while it starts";
    // Three starts have not reached the home screen, so the fourth runs without the hotfix. It is
    // left out this once and tried again on the fifth.
    EXPECT_EQ(startAnew(), "null");
    EXPECT_EQ(startAnew(), "the app");
    Publish("hotfix", "from = 'the publisher'");
    EXPECT_EQ(startAnew(), "the publisher");
    EXPECT_EQ(startAnew(), "the publisher");
    UI::UICtrlBase& home = *UI::UIManager::instance->GetController(UI::EUIPanel::UIMain);
    // Frames alone do not end the trial: while the home screen is loading, the setting stays.
    home.loadState = UI::UICtrlBase::EState::Loading;
    Frames(100);
    EXPECT_TRUE(engine.settings.Has("hotFixOnTrial")) << "the home screen is not there yet";
    home.loadState = UI::UICtrlBase::EState::Null;
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIMain);
    while (engine.settings.Has("hotFixOnTrial")) Frames(1);
    EXPECT_EQ(startAnew(), "the publisher");
}

TEST_F(Publisher, AHotFixThatHoldsTheAppUpHasFailedThoughTheReaderWasHome) {
    Publish("hotfix",
            "from = 'the publisher' function slow() { for (var i = 1, 10000000) {} } function endless() { while (true) "
            "{} }");
    EXPECT_EQ(Start(), "the publisher");
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIMain);
    while (engine.settings.Has("hotFixOnTrial")) Frames(1);
    // Ten million rounds take a while but stay within the limit, so the hotfix is not put on trial
    // again.
    Run("slow()");
    Frames(1);
    EXPECT_FALSE(engine.settings.Has("hotFixOnTrial"));
    Run("endless()");
    EXPECT_THAT(errors, HasSubstr("ran longer"));
    // The home screen is open all the while, yet these frames do not clear the setting: being
    // ended by force counts against the hotfix even after the trial was passed.
    Frames(100);
    EXPECT_TRUE(engine.settings.Has("hotFixOnTrial"));
}

TEST_F(Publisher, RequireReadsTheirTextsAndNoFiles) {
    Publish("hotfix", "return 'the publisher'");
    // A plain file of exactly the required name, in a folder that is searched before "hotfix". The
    // result shows that require passes it over for the text in the bundle.
    core::Files::Write(folder.path + "/main", "return 'somebody'");
    EXPECT_EQ(Run("pushSearch('" + folder.path + "') pushSearch('hotfix') return require('main')"), "the publisher");
    EXPECT_EQ(Run("return require('other')"), "null");
    EXPECT_THAT(errors, HasSubstr("require 找不到文件 : other"));
}

TEST_F(Publisher, AnEmptyTextIsOneToo) {
    Publish("hotfix", "");
    EXPECT_EQ(Run("pushSearch('hotfix') return require('main') == null"), "true");
}

TEST_F(Publisher, TextsOfOthersAreRefused) {
    // Replaces the key trusted by the fixture, while Publish goes on signing with the old one, so
    // its bundles no longer match.
    Resource::PublisherKey::Trust(core::Ed25519::MakeKeys().publicKey);
    Publish("hotfix", "from = 'somebody'");
    EXPECT_EQ(Start(), "the app");
    EXPECT_THAT(errors, testing::ContainsRegex("text/hotfix is not opened: .* not signed by the publisher"));
    // The source in front answers only for the hotfix folder, so a refused bundle of this name has
    // no text of the app to fall back to.
    Publish("ingamescript", "from = 'somebody'");
    EXPECT_EQ(HotFix::ScriptTexts::Load("ingamescript", "main"), "") << "there is none of the app's own";
}

}  // namespace
