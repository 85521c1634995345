// `home`: from wherever the app stands to its home screen, by touches and the back key alone.

#include <algorithm>
#include <map>
#include <optional>
#include <regex>

#include "net/NetManager.h"
#include "story/driving/strain/Finger.h"
#include "story/driving/strain/StrainSteps.h"
#include "story/player/GameLogic.h"

namespace {

// Seeing the first tab is not enough: it must also be among the controls a touch can reach, so a
// pop-up that covers it means the app is not home yet.
bool IsAtHome(engine::Driver& driver, const std::vector<Finger::Control>& controls) {
    if (GameLogic::GetInGameOrLoadGame() || !NetManager::NetIsOpen() || !driver.IsShown("UIMain/menu[0]")) return false;
    const std::string firstTab = driver.Find("UIMain/menu[0]")->Path();
    return std::ranges::any_of(controls, [&](const auto& each) { return each.path == firstTab; });
}

// How little a person who wants to leave expects of it.
int Reluctance(const Finger::Control& control) {
    // Far above what the count of tries can add, which is 150 at most. Such a control is pressed
    // only when nothing else is on offer.
    constexpr int kNever = 1'000'000;
    // The word must stand in the last part of the path: `a/btn_Close` matches, `close/list` does
    // not, nor does `background`.
    static const std::regex kWayOut("(close|back(?!ground)|cancel|return|home|skip)[^/]*$", std::regex::icase);
    if (Finger::WouldQuit(control.pixels)) return kNever;
    if (Finger::WouldLeaveBook(control.pixels)) return -kNever;
    if (control.path.find("UIMessageBox/Content/view") != control.path.npos)
        return control.path.ends_with("[1]") ? 0 : 2;
    return std::regex_search(control.path, kWayOut) ? 0 : 4;
}

}  // namespace

void FindTheWayHome(engine::Driver& driver, engine::StepWords&) {
    constexpr int kTries = 150, kHastyTries = 90;
    constexpr double kLooking = 0.8;  // seconds
    std::map<std::string, int> tried;
    std::optional<engine::Outstanding> realTime;  // in which the app gives up a silent connection
    for (int tries = 0; tries < kTries; ++tries) {
        if (tries == kHastyTries) realTime.emplace();
        driver.Frames(kLooking);
        if (engine::Engine::Get().QuitAsked()) throw std::runtime_error("the app has quit");
        const std::vector<Finger::Control> controls = Finger::Controls();
        if (IsAtHome(driver, controls)) return;
        // An open message box is answered by touch even in a book, where leaving it has the lowest
        // cost.
        if (GameLogic::inGame && !driver.IsShown("UIMessageBox")) {
            Finger::Key(engine::Keys::Back);
            Finger::Key(engine::Keys::Back);
        } else if (!controls.empty()) {
            // Each press makes a control dearer by 1, so a way out that leads nowhere gives way:
            // after four presses a cost of 0 has risen to 4, level with an ordinary control.
            const auto best = std::ranges::min_element(
                controls, {}, [&](const auto& each) { return Reluctance(each) + tried[each.path]; });
            ++tried[best->path];
            Finger::Press(best->pixels, 1);
        }
    }
    // Looks again, since the last press may have changed what can be touched.
    std::string offered;
    for (const Finger::Control& each : Finger::Controls()) offered += "\n        " + each.path;
    throw std::runtime_error("no way leads to the home screen; what can be touched:" + offered);
}
