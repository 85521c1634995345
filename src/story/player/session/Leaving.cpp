// What ends a reading without the reader: they are told why, and asked where they can do something about it.

#include <utility>

#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/Refusal.h"
#include "services/books/BookLogic.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"

namespace session {
namespace {

// The reader has read on with another device, or the publisher has taken the chapter away.
void SayWhy(const core::Json& place) {
    const auto say = [](NetProtocol& reply) {
        if (reply.isNews) return;
        // Only kTakenOut chooses the first notice; with any other code, 0 included, the reader
        // gets Notice_ReadElsewhere.
        const char* const why =
            reply.code == NetProtocol::kTakenOut ? "Notice_ChapterTakenOut" : "Notice_ReadElsewhere";
        UI::UIManager::instance->OpenPanel_Notice(why, UI::NoticeType::Fade);
    };
    const core::Json chapter = core::Json::Object({{"bookId", place["bookId"]}, {"chapterId", place["chapterId"]}});
    NetProtocolManager::AskOnce(ENetProtocolId::CheckEnterGame, chapter, say);
}

// It gives 0 while there is no controller for message boxes, so 0 in openBook.box stands for no
// box.
int BoxesOpened() {
    const auto* const box = UI::UIManager::instance->GetController<UI::CtrlMessageBox>();
    return box ? box->Openings() : 0;
}

}  // namespace

// The count of openings tells one box from the next. When it goes from 4 to 5 during the call, 5
// is remembered, and CloseBox closes the panel only while the count is still 5. At 6 another box
// has taken the panel, and that one stays.
void ShowBox(const char* message, const GameLogic::Action& confirm, const GameLogic::Action& cancel,
             const std::vector<core::Any>& args) {
    const int before = BoxesOpened();
    UI::UIManager::instance->MessageBox(message, GameLogic::WhileOpen(confirm),
                                        cancel ? GameLogic::WhileOpen(cancel) : nullptr, cancel ? 1 : 0, args);
    if (BoxesOpened() != before) openBook.box = BoxesOpened();  // else it waits for another box to close
}

// The number is taken out before anything is closed, so a second call finds 0 and does nothing.
void CloseBox() {
    const int box = std::exchange(openBook.box, 0);
    if (box != 0 && box == BoxesOpened()) UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMessageBox);
}

void LeaveSaying(const char* message) {
    ShowBox(message, [] { GameLogic::ExitGame(); });
}

void LeaveSinceNothingCame() { LeaveSaying("Message_DownloadErrorReturnHall"); }

void LeaveForCover() {
    GameLogic::awardBookId = BookLogic::Instance->OrCurrentBook();
    GameLogic::exitOpStyle = ExitOPStyle::LeftMenu;
    GameLogic::ExitGame();
}

// The place is read after ExitGame, so it must not refer to anything that the exit clears.
void LeaveForOtherDevice(const core::Json& place) {
    LeaveForCover();
    SayWhy(place);
}

void LeaveTakenOut(const NetProtocol& refusal) {
    CloseBox();
    GameLogic::ExitGame();
    TellRefusal(refusal);
}

// The id is copied first, so SetCurrentBookID gets the same book whatever ExitGame does to
// currentBookId.
void OpenAgain() {
    const std::string book = GameLogic::currentBookId;
    GameLogic::ExitGame();
    GameLogic::SetCurrentBookID(book);
    GameLogic::LoadGame(ELoadGameFromWhere::Quick);
}

void OpenWhereItStands(const core::Json& place) {
    OpenAgain();
    SayWhy(place);
}

}  // namespace session
