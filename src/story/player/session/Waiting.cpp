// What a reader is told who waits for the server. There is one rule for it, wherever they wait:
//
// - Nobody looks at a still screen. After a second an overlay says what the app does, and within ten the reader is
//   asked whether to try again, which is the large button, or to leave. An answer that comes after all ends both.
// - Who can go on meanwhile sees no overlay: a choice is only asked about.
// - One speaks at a time. A box or a panel that is open over the story comes first. Then a choice goes before the end
//   of its chapter, which waits for it as well.
// - The connection speaks where no book is open (NetManager::TryConnect). In a book, the story says what it waits for,
//   and while it is opened, the loading screen (UILoadingBook).
// - Where the button that was tapped is still there to be tapped again, as that of a purchase or of a price, the
//   overlay ends with a notice in place of a question (Questions::patience).

#include <algorithm>
#include <string_view>
#include <utility>

#include "app/start/MainLogic.h"
#include "engine/Engine.h"
#include "net/NetManager.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"

namespace session {
namespace {

constexpr float kUntilOverlay = 1, kUntilQuestion = 10;  // seconds
const char* const kCommand = "EndOfChapter";             // nobody else closes its overlay
constexpr std::string_view kRefused = "Message_ChoiceRefused";

// By the text that asks about it; empty when the reader waits for nothing.
std::string_view WhatIsAwaited(const Journal& story) {
    const auto isRefused = [](const Entry& each) { return each.IsChoice() && each.Is(Telling::Refused); };
    if (std::ranges::any_of(story.entries, isRefused)) return kRefused;
    if (story.AwaitsChoice()) return "Message_SendOptionFalse";
    return story.AwaitsEnd() ? "Message_EndUnanswered" : "";
}

void ShowOverlay(std::string_view text) {
    if (std::exchange(openBook.overlay, text) == text) return;
    if (text.empty())
        UI::UIManager::instance->ClosePanel_Waitting(kCommand);
    else
        UI::UIManager::instance->OpenPanel_WaittingWithCommond(kCommand, std::string(text));
}

// A new connection asks by itself; on one that lives on, an answer can be lost.
void TryAgain() {
    openBook.journal->AskAgain();
    MainLogic::ForceCheckNet(true, true);
}

// Who returns chooses again, and pays once, unless the server has stored the choice after all.
void Leave() {
    openBook.journal->RefuseOpenPurchase();
    GameLogic::ExitGame();
}

void Ask(std::string_view about) {
    ShowOverlay("");
    GameLogic::optionSending = false;
    GameLogic::sendTimer = openBook.endTimer = 0;
    ShowBox(about.data(), about == kRefused ? &OpenAgain : &TryAgain, &Leave, {openBook.refusal});
    openBook.awaitedBox = openBook.box;
}

}  // namespace

void AwaitAnswers() {
    if (!HasReader()) return;
    const Journal& story = *openBook.journal;
    const std::string_view awaited = WhatIsAwaited(story);
    if (std::exchange(openBook.awaited, awaited) != awaited && std::exchange(openBook.awaitedBox, 0) == openBook.box)
        CloseBox();
    if (GameLogic::IsCovered()) return ShowOverlay("");

    const float seconds = engine::Engine::Get().time.delta;
    const bool isAtEnd = story.AwaitsEnd();
    if (GameLogic::optionSending) GameLogic::sendTimer += seconds;
    openBook.endTimer = isAtEnd ? openBook.endTimer + seconds : 0;
    const bool isLong = std::max(GameLogic::sendTimer, openBook.endTimer) > kUntilQuestion;
    if (awaited == kRefused || (isLong && !awaited.empty())) return Ask(awaited);
    const bool isSeen = openBook.endTimer > kUntilOverlay;
    ShowOverlay(!isSeen ? "" : NetManager::NetIsOpen() ? "Waitting_Loading" : "Waitting_NetWorkError");
}

void StopWaiting() { ShowOverlay(""); }

void HearEndRefused() { openBook.endTimer = kUntilQuestion; }

}  // namespace session
