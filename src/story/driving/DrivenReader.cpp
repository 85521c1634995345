/*
 * Plays a chapter by touching the screen. Read goes frame by frame: it looks whether the goal or
 * an end is reached, lets CheckProgress throw when nothing moves any more, and then touches the
 * point that Aim picks for the current node. The story's state is read from globals such as
 * ZelGameJLogic::currentNode, and two handlers catch what comes and goes within a frame. The waits
 * run driver.Frame() themselves, so the app moves on while they last. Read sets the clocks that
 * CheckProgress compares.
 */
#include "story/driving/DrivenReader.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMono.h"
#include "story/stage/choices/OviBranchOptionWidget.h"
#include "story/stage/frames/OviTypewriterWidget.h"

namespace {

// Seconds of app time.
constexpr double kBetweenTouches = 0.2;
// A message box gets the shorter limit, because Read touches nothing while one is open and so
// cannot get past it.
constexpr double kStandstill = 60, kStandstillAtBox = 3;
constexpr double kUntilNextChapter = 3, kUntilEndScreen = 8, kPopUpOpens = 1;

double AppTime() { return engine::Engine::Get().time.app; }

bool ChapterHasEnded() { return ZelGameJLogic::runState == GameRunState::End && GameLogic::state == GameState::Run; }

std::vector<OviBranchOptionWidget*> OptionsOnStage() {
    if (!ZelGameJLogic::stageMono) return {};
    return ZelGameJLogic::stageMono->Owner().GetAll<OviBranchOptionWidget>();
}

// Of a long line, which waits for a tap to go on.
bool StandsAtPage() {
    StageMono* const stage = ZelGameJLogic::stageMono.Get();
    return stage && stage->HidesWords() &&
           std::ranges::none_of(stage->Owner().GetAll<OviTypewriterWidget>(), &OviTypewriterWidget::playing);
}

// A point at which a touch reaches no button and no panel. Without the stage, the list of lines takes it.
std::optional<engine::Vec2> FreeSpot() {
    const engine::Engine& engine = engine::Engine::Get();
    // On a screen of 1000 by 2000 the first tries are (500, 800), (20, 800) and (500, 500); when
    // something lies at all eight, the middle is taken.
    const engine::Vec2 screen = engine.ScreenPixels();
    for (const float y : {0.4f, 0.25f, 0.6f, 0.9f})
        for (const float x : {0.5f, 0.02f})
            if (const engine::Vec2 spot{x * screen.x, y * screen.y}; !engine.pointers->GraphicAt(spot)) return spot;
    return engine::Vec2{screen.x / 2, screen.y / 2};
}

}  // namespace

void DrivenReader::Read() {
    // The reader may just have asked for the next chapter.
    if (ChapterHasEnded()) Within(kUntilNextChapter, [] { return !ChapterHasEnded(); });
    lastChange = boxSince = AppTime();
    // wasOpen keeps an Exit state from before the book opened from counting as leaving it.
    bool wasOpen = false, wasTaken = false, hasEnded = false;
    // An option comes and goes within one frame, and so may an end.
    core::Object listener;
    // Both handlers write to locals of this call, so they must not outlive it. Without `until` the
    // comparison is false for every key.
    ZelGameJLogic::onRead.Add(
        &listener, [&](ZelJDNode& node) { wasTaken |= node.type() == ZelType::BrachOption && node.key == until; });
    EventManager::AddStaticHandler({&listener, [&](int, const EventArgs&) { hasEnded = true; }}, {EEvent::Stage_End});
    for (double touched = 0;; driver.Frame()) {
        const ZelGameJLogic::Node node = ZelGameJLogic::currentNode;
        // Comes before the checks for an end: an option that was asked for may be the last thing
        // in the chapter.
        if (wasTaken) return;
        if (node && node->key == until && !ChapterHasEnded()) return AwaitShowing(*node);
        // Without the stage, a chapter's end leaves the book at once.
        const bool left = wasOpen && GameLogic::state == GameState::Exit;
        if (until && (left || ChapterHasEnded())) throw std::runtime_error("the chapter ended before node " + *until);
        if (hasEnded || ChapterHasEnded()) return AwaitEndScreens();
        if (left) throw std::runtime_error("the book was left before its chapter had ended");
        wasOpen = GameLogic::state == GameState::Run;
        // Stands ahead of the conditions for a touch, so that a standstill is also noticed while
        // nothing may be touched.
        CheckProgress();

        if (!node || !GameLogic::inGame || !ZelGameJLogic::isPlaying() || AppTime() < touched + kBetweenTouches)
            continue;
        if (driver.IsShown("UIMessageBox") || driver.IsShown("UILoadingBook")) continue;
        if (const std::optional<engine::Vec2> pixels = Aim(*node)) {
            // Within one frame, so that what the finger lifts from is what it came down on.
            engine::Engine::Get().pointers->Feed({engine::RawInput::Down, *pixels});
            engine::Engine::Get().pointers->Feed({engine::RawInput::Up, *pixels});
            touched = AppTime();
        }
    }
}

// --- Waiting

bool DrivenReader::Within(double seconds, const std::function<bool()>& holds) {
    // Asks before it looks at the clock, so a condition that holds at once costs no frame, and one
    // that comes true in the last frame still counts.
    for (const double end = AppTime() + seconds; !holds(); driver.Frame())
        if (AppTime() >= end) return false;
    return true;
}

void DrivenReader::AwaitEndScreens() {
    // The result is dropped: a chapter that shows no end screen in time has still been read to its
    // end.
    Within(kUntilEndScreen, [this] {
        return driver.IsShown("UIChapterCompleted") || driver.IsShown("UIBookCompleted") ||
               !GameLogic::GetInGameOrLoadGame();
    });
}

void DrivenReader::AwaitShowing(ZelJDNode& node) {
    const auto hasMovedOn = [turn = runner::turn] { return turn != runner::turn || openBook.chapter.asked; };
    const auto isShown = [&] {
        if (!GameLogic::inGame || driver.IsShown("UILoadingBook")) return false;
        // A command has no words to wait for; the last line of this method gives its pop-up a
        // second to open.
        if (node.type() == ZelType::Command) return true;
        if (node.type() != ZelType::Branch)
            return !ZelGameJLogic::animationPlaying && (ZelGameJLogic::GetCompleted() || StandsAtPage());
        const auto options = OptionsOnStage();
        engine::Pointers& pointers = *engine::Engine::Get().pointers;
        // The count matters, because all_of also holds for an empty list while the options are
        // still to come.
        return options.size() >= ZelGameJLogic::GetOptions(node).size() &&
               std::ranges::all_of(options, [&](OviBranchOptionWidget* option) {
                   const engine::Vec2 middle = option->Transform().WorldRect().Center();
                   return !option->touchLock && pointers.TakesTap(pointers.ToPixels(middle));
               });
    };
    Within(kStandstill, [&] { return hasMovedOn() || isShown(); });
    if (node.type() == ZelType::Command) Within(kPopUpOpens, hasMovedOn);
}

void DrivenReader::CheckProgress() {
    if (engine::Engine::Get().QuitAsked()) throw std::runtime_error("the app has quit");
    std::string seen = fmt::format("{} {}", runner::turn, GameLogic::process);
    // exchange stores the new state and gives back the old one, so clock and notice start afresh
    // just when the turn or the process has changed.
    if (std::exchange(lastSeen, seen) != seen) {
        lastChange = AppTime();
        lastNotice.clear();
    }
    engine::SceneObject* const box = driver.IsShown("UIMessageBox") ? driver.Find("UIMessageBox") : nullptr;
    // Moves along while no box is shown, so it marks when the present one came. A box that is up
    // from second 10 ends the reading at 13, even if the story moved at 12.
    if (!box) boxSince = AppTime();
    // Kept here because the notice may be gone when the error is made.
    if (driver.IsShown("UINotice")) lastNotice = driver.Find("UINotice/txt_notice")->Get<engine::Label>()->PlainText();
    if (AppTime() < lastChange + kStandstill && AppTime() < boxSince + kStandstillAtBox) return;

    const ZelGameJLogic::Node& node = ZelGameJLogic::currentNode;
    std::string reason = node                               ? "the story stands still at node " + node->key
                         : GameLogic::GetInGameOrLoadGame() ? "the chapter does not begin"
                                                            : "no book is being read";
    if (box) {
        reason += "; a box says:";
        for (const engine::Label* label : box->GetAll<engine::Label>()) reason += " \"" + label->PlainText() + "\"";
    }
    if (!lastNotice.empty()) reason += fmt::format("; a notice said: \"{}\"", lastNotice);
    throw std::runtime_error(reason);
}

// --- Where to touch; nothing: not yet

std::optional<engine::Vec2> DrivenReader::Aim(ZelJDNode& node) const {
    if (driver.IsShown("UIWaitting")) return {};
    if (GameLogic::onlyTextRead) return FreeSpot();
    if (node.type() == ZelType::Branch && !ZelGameJLogic::GetOptions(node).empty()) return AimAtOption(node);
    if (node.type() == ZelType::Command)
        if (const auto pixels = AimAtPopUp()) return pixels;
    return FreeSpot();
}

std::optional<engine::Vec2> DrivenReader::AimAtOption(ZelJDNode& choice) const {
    std::vector<std::string> offered;
    for (const ZelGameJLogic::Node& option : ZelGameJLogic::GetOptions(choice)) offered.push_back(option->key);
    // The order of picks decides, not that of the options: with the picks 7, 5 and the options 5,
    // 7 it is 7. A key is not used up and counts again at a later choice.
    const auto pick = std::ranges::find_first_of(picks, offered);
    for (OviBranchOptionWidget* option : OptionsOnStage()) {
        if (option->touchLock || GameLogic::isWaitForNetBack) continue;
        // Looked at here and not before the loop, so that it throws once an option can be touched.
        if (pick == picks.end())
            throw std::runtime_error(
                fmt::format("node {} offers {}, and none of them is listed", choice.key, fmt::join(offered, ", ")));
        if (option->currentKey == *pick) return FirstButtonIn(option->Owner());
    }
    return {};
}

// A pop-up names the way on, where that is not its first button.
std::optional<engine::Vec2> DrivenReader::AimAtPopUp() const {
    std::vector<engine::SceneObject*> popUps{driver.Find("UITips"), driver.Find("UISelectModel")};
    for (const auto& [name, object] : ZelGameUILogic::stageDict)
        if (name != "StageMono") popUps.push_back(object.Get());
    for (engine::SceneObject* popUp : popUps) {
        if (!popUp || !popUp->Active()) continue;
        for (engine::RectTransform* part : popUp->GetAll<engine::RectTransform>()) {
            // Ends the search even when the button cannot be reached, so no other button of the
            // pop-up is pressed in its stead. A "go" out of reach lets the search continue.
            if (part->Name() == "btn_confirm" || part->Name() == "btn_buy") return Reachable(part->Owner());
            if (const auto pixels = part->Name() == "go" ? Reachable(part->Owner()) : std::nullopt) return pixels;
        }
        if (const auto pixels = FirstButtonIn(*popUp)) return pixels;
    }
    return {};
}

std::optional<engine::Vec2> DrivenReader::FirstButtonIn(engine::SceneObject& object) const {
    for (engine::Button* button : object.GetAll<engine::Button>())
        if (button->Interactable())
            if (const auto pixels = Reachable(button->Owner())) return pixels;
    return {};
}

std::optional<engine::Vec2> DrivenReader::Reachable(engine::SceneObject& object) const {
    try {
        const engine::Vec2 pixels = driver.Reach(object, object.name);
        return engine::Engine::Get().pointers->TakesTap(pixels) ? std::optional(pixels) : std::nullopt;
    } catch (const std::runtime_error&) {
        // An error from Reach means not yet: the caller tries another button or waits for a later
        // frame.
        return {};
    }
}
