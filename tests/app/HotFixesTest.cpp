// What a publisher may get wrong in a hot-fix. It breaks what it touches, and the reader gets home all the same.

#include "app/start/StartAppMono.h"
#include "engine/io/Assets.h"
#include "hotfix/ScriptManager.h"
#include "net/NetFixture.h"
#include "screens/library/home/UIMain.h"
#include "screens/start/UIInitDownLoad.h"
#include "script/Script.h"
#include "ui/UIManager.h"

namespace {

// How docs/scripts.md begins one.
constexpr std::string_view kBeginning = R"(
var T = importType
var E = T("EEvent")
var Events = T("EventManager")
var Schedule = T("Schedule")
var books = T("BookLogic").Instance
var steps = T("ScheduleLogic").Instance
var ui = T("UI.UIManager").instance
function listen(event, f) {
    var handler = T("GlobalEventHandler")(f)
    Events.AddStaticHandler(handler, event)
    return handler
}
function listenToAll(f) {
    for (var event = 0, 10002) { listen(event, f) }
}
function replace(name, functions) {
    _G[name] = functions
    T("Quelba.ScriptManager").InstanceBindScript(name)
}
)";

struct Slip {
    // Becomes the name of the case in the test report, so it must be unique and made of letters,
    // digits and underscores.
    const char* name;
    // Appended to kBeginning and run as one script with it, so it can use E, Events, listen and
    // replace without declaring them. The empty text leaves just those declarations and shows that
    // the set-up itself gets home.
    const char* script;
};

// The slips differ in when they do harm. Some act as soon as the script runs, some register a
// listener and act when the app sends the event, and those that call replace bind their own
// functions under the name of an app class. A new entry becomes a test case without further code.
constexpr Slip kSlips[] = {
    {"Nothing", ""},

    // Listeners
    {"LeavesWhileCalled", R"(
        heard = listen(E.Book_Refresh_Library, () => { Events.DelStaticHandler(E.Book_Refresh_Library, heard) }))"},
    {"LeavesEveryEvent", R"(
        heard = T("GlobalEventHandler")((id, args) => { Events.DelStaticHandler(id, heard) })
        for (var event = 0, 10002) { Events.AddStaticHandler(heard, event) })"},
    {"FailsInEveryEvent", "listenToAll(() => { nothing.more() })"},
    {"NeverEndsInAnyEvent", "listenToAll(() => { while (true) {} })"},
    {"SendsItsOwnEvent", "listen(E.Book_Refresh_Library, (id, args) => { Events.SendEvent(id) })"},
    {"ClearsWhoListens", "listen(E.Book_Refresh_Library, (id, args) => { Events.ClearStaticHandler(id) })"},
    {"ClearsWhoWaitsForHome", "Events.ClearStaticHandler(E.UI_ShowAfterUpdate)"},
    {"DestroysTheStartScreen", R"(
        listen(E.RefreshUserData, () => { T("StartAppMono").instance.initDownLoad.gameObject.Destroy() }))"},
    {"ChangesArguments", "listenToAll((id, args) => { args.Clear() })"},
    {"TakesTheReadingBarAway", R"(
        listen(E.UI_ShowAfterUpdate, (id, args) => {
            if (args[0] == "UIFrameFront") { ui.GetController("UIFrameFront").Remove() }
        })
        ui.OpenPanel("UIFrameFront"))"},

    // Emptied lists, removed entries, null where an object was
    {"ClearsTheSchedule", R"(
        steps.ScheduleAdd(Schedule.Mail) steps.ScheduleAdd(Schedule.Bag) steps.schedule.Clear())"},
    {"RemovesAStep", R"(
        steps.ScheduleAdd(Schedule.Mail) steps.ScheduleAdd(Schedule.Bag) steps.schedule.Remove(Schedule.Mail))"},
    {"HasNoTexts", "listen(E.RefreshUserData, () => { T('LanguageLogic').languageDict.Clear() })"},
    {"HasNoShelf", R"(
        listen(E.Book_Refresh_Library, () => {
            books.bookShelf.Clear() books.bookBanner.Clear() books.engagement.Clear()
        }))"},
    {"HasNoReader", "T('UserLogic').instance.userData = null"},
    {"HasNoSettings", "T('ConfigLogic').Instance.information.Clear()"},
    {"HasNoReplies", "T('NetProtocolManager').Remove('1021')"},
    {"FailsAtTheLogin", R"(
        T('NetProtocolManager').Remove('1001') T('NetProtocolManager').Add('1001', () => { nothing.more() }))"},
    {"FailsAtTheShelf", R"(
        T('NetProtocolManager').Remove('1002') T('NetProtocolManager').Add('1002', () => { nothing.more() }))"},
    {"StartsServicesAgain", R"(
        foreach (var name in pairs(["LoginLogic", "ScheduleLogic", "UserLogic", "PlayerLogic",
                                    "GameLogic", "ConfigLogic", "UI.UIManager", "AudioManager", "BookLogic",
                                    "ActivityLogic", "RedDotLogic", "BlockedTextLogic", "LanguageLogic",
                                    "ConditionLogic", "OptionADLogic", "ItemLogic", "RecommendBookLogic"])) {
            T(name.value).Init()
        })"},
    {"AsksForAPriceWithoutABook", R"(
        listen(E.RefreshUserData, () => { T('GameLogic').CheckPayOpitionState("1", "a", 5, null) }))"},
    {"StopsTimers", "T('TimerManager').instance.Shutdown()"},

    // Functions in the place of the app's
    {"ReplacesWhatOpensHome", "replace('UI.UIManager', { OpenPanel_Main() { print('home') } })"},
    {"ReplacesWhatShowsPanels", "replace('UI.UIManager', { Show_Ctrl() { print('shown') } })"},
    {"AnotherControllerForHome", "ui.SetController('UIMain', T('UI.CtrlTips')())"},
};

// AppTest brings the engine, the server and the waiting; the parameter brings the slip. A new
// fixture is made for each slip, so what one script breaks is not carried over in its members.
class HotFixes : public AppTest, public testing::WithParamInterface<Slip> {};

TEST_P(HotFixes, LockNobodyOut) {
    // Must be in place before Start, so that the start finds this script. For another path nullopt
    // says that nothing is put in front of it.
    engine.assets->PutInFront([](std::string_view path) -> std::optional<std::string> {
        if (path != "scripts/hotfix/main.script") return std::nullopt;
        return std::string(kBeginning) + GetParam().script;
    });
    Tick();  // the start-up screen that it makes here only waits
    StartAppMono::instance->initDownLoad = UIInitDownLoad::Make(engine.scene.Root());
    server->Tell(R"(answer 1021 {"firstRecommend":[]})");  // which a new reader would see first
    // Made before Start so that it can hold what is logged on the way; it is printed if home is
    // not reached.
    const LogLines log;
    Start();
    // The global replace comes from kBeginning and not from a slip, so this also holds for a
    // script that fails further down. Without this wait, a script that was not loaded at all would
    // pass as harmless.
    const auto hasRun = [] { return !Quelba::ScriptManager::script->GetGlobal("replace").IsNull(); };
    ASSERT_TRUE(Wait(hasRun));
    // A panel that merely exists is not enough: it must be active and have chosen a page, which an
    // index of 0 or more shows. While there is no panel the pointer is null and the answer is
    // false.
    const auto isHome = [] {
        const auto* const home = UI::UIManager::instance->GetPanel<UIMain>(UI::EUIPanel::UIMain);
        return home && home->Owner().Active() && home->currentIndex >= 0;
    };
    EXPECT_TRUE(Wait(isHome)) << log.text;
}

// Without the lambda the cases would be numbered, and a failure would not tell which slip caused
// it.
INSTANTIATE_TEST_SUITE_P(Slips, HotFixes, testing::ValuesIn(kSlips),
                         [](const testing::TestParamInfo<Slip>& info) { return info.param.name; });

}  // namespace
