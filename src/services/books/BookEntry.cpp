// Into a book, and out of it.

#include <algorithm>

#include "app/audio/AudioManager.h"
#include "app/helpers/Extensions.h"
#include "app/time/TimeUtils.h"
#include "core/Utf.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "sdk/StatisticsSDK.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

namespace {

// Takes the reader from a detail into the story and tidies up after a chapter. The quick way goes
// through EnterOrShowCover and QuickEnterBook and relies on the detail just received. The long way
// asks the server twice, first whether the book may be entered and then whether its chapter has
// changed, and each reply starts the next step. Both set the reading mode before anything is
// loaded and end in GameLogic::LoadGame, unless a message or the question about the version comes
// up instead. ExitChapter marks the detail as doubtful and asks for what reading may have changed.
UI::UIManager& Ui() { return *UI::UIManager::instance; }

void ReturnHome() {
    Ui().ClosePanel_Waitting();
    Ui().ClosePanel(EUIPanel::UILoadingBook);
    Ui().OpenPanel_Main(1);
}

void TellNotAllowed() { Ui().MessageBox("Notice_NoGamesAllowed", &ReturnHome, nullptr, 0); }

void AskAboutVersion() { EventManager::SendEvent(EEvent::UI_Show, {UI::NameOf(EUIPanel::UIConfirmChapterVersion)}); }

// The two are set together: a next-chapter flag left from an earlier story would make
// OnReceive_Buy send the event to continue instead of starting the book.
void SetReadingMode(bool textOnly) {
    GameLogic::SetOnlyTextRead(textOnly);
    GameLogic::SetInGameNextChapter(false);
}

}  // namespace

// An empty white list allows every book; otherwise the ID must be in it exactly as written.
bool BookLogic::PlayDetection(const BookInformation& book) const {
    return whiteList.empty() || std::ranges::count(whiteList, book.ID) > 0;
}

// Unlike the overload above, this tells whether a usable detail of the book is at hand, as
// UpdateDetection last noted.
bool BookLogic::PlayDetection(const std::string& ID) const { return Extensions::GetValue(detection, ID); }

void BookLogic::UpdateDetection(const std::string& key, bool value) {
    detection[key] = value;
    EventManager::SendEvent(EEvent::Button_Play);
}

// Records that the book is being read and clears the way, but loads nothing; the callers go on to
// QuickEnterBook or CheckVersion.
void BookLogic::Play(const BookRef& book, ETypeRead type) {
    if (!book) return;
    Ui().ClosePanel(EUIPanel::UIBookMore);
    Ui().ClosePanel(EUIPanel::UIBookAll);
    AudioManager::StopBackGroundMusic();
    if (!book->ID.empty()) StatisticsSDK::Instance->OpenBook(book->ID);
    // Reading as text alone neither collects the book nor puts it among those being read. The
    // local record below is kept in both cases.
    if (type != ETypeRead::TextRead) {
        hearts.Ask(book->ID, ENetProtocolId::BookCollect, About(book->ID).Set("favourite", 1));
        bookFinalReading->Insert(book->ID, book);
    }
    local->AddOrReplace(book, Utils::TimeUtils::Ticks());
}

void BookLogic::QuickEnterBook(bool flag, const core::Delegate<void()>& callback) {
    if (!bookDetail) return;
    if (!bookDetail->enterAble) return TellNotAllowed();
    SetReadingMode(flag);
    // The mode is already set when this question opens, and nothing is loaded until it has been
    // answered.
    if (bookDetail->verChanged) return AskAboutVersion();
    // Reading changes progress and state, so the cover must ask again afterwards.
    UpdateVariety(bookDetail->simple->ID, true);
    // A callback takes the place of the loading, so its owner decides when the story starts.
    callback ? callback() : GameLogic::LoadGame(ELoadGameFromWhere::Quick);
}

// True when the book is played.
bool BookLogic::EnterOrShowCover() {
    // Holds its own reference, so the record stays alive even if bookDetail is replaced during the
    // calls below.
    const BookDetailRef detail = bookDetail;
    if (detail->end || detail->completed || !detail->IsOpen()) {
        Ui().OpenPanel(EUIPanel::UIBookCover);
        return false;
    }
    if (!PlayDetection(*detail->simple)) {
        DisplayNotice("Notice_NoGamesAllowed");
        return false;
    }
    // Play gets the common type even for a text book, so a book entered this way is collected and
    // listed too. The text mode is passed on separately in the next line.
    Play(detail->simple, ETypeRead::Common);
    QuickEnterBook(detail->readType == ETypeRead::TextRead);
    return true;
}

void BookLogic::FirstRecommendEnterGame() {
    SetReadingMode(false);
    GameLogic::LoadGame(ELoadGameFromWhere::First);
}

// --- The long way

void BookLogic::CheckEnterGame(bool flag) {
    // Set before the branch, since the replies that end the long way carry no reading mode.
    SetReadingMode(flag);
    GameLogic::useLocalChapter ? GameLogic::LoadGame(ELoadGameFromWhere::Local) : SendCheckEnterGame();
}

void BookLogic::SendCheckEnterGame() {
    if (!bookDetail) return;
    NetProtocolManager::AskOnce(ENetProtocolId::CheckEnterGame, Json::Object({{"bookId", bookDetail->simple->ID},
                                                                              {"chapterId", bookDetail->chapterID}}));
    Ui().OpenPanel_Waitting("Waiting...");
}

void BookLogic::OnReceive_CheckEnterGame(NetProtocol& protocol) {
    if (protocol.isNews) return;
    Ui().ClosePanel_Waitting();
    if (TellIfRefused(protocol)) return AskForDetailAgain();
    protocol.data.GetBool("enterable") ? CheckVersion() : TellNotAllowed();
}

// A local chapter needs no word from the server, so it is loaded without the question about its
// version.
void BookLogic::CheckVersion() {
    GameLogic::useLocalChapter ? GameLogic::LoadGame(ELoadGameFromWhere::Common) : SendGetVersionInfo();
}

void BookLogic::SendGetVersionInfo() {
    // An empty chapter replaces the one of an earlier question, so its data cannot be taken for
    // this book's.
    chapter = std::make_shared<Chapter>();
    NetProtocolManager::AskOnce(ENetProtocolId::CheckChapterVersion, About(GameLogic::currentBookId));
    Ui().OpenPanel_Waitting("Waitting_Loading");
}

void BookLogic::OnReceive_CheckChapterVersion(NetProtocol& protocol) {
    if (protocol.isNews) return;
    Ui().ClosePanel_Waitting();
    // An answer that comes when a story is already open or loading must not load a second one over
    // it.
    if (GameLogic::GetInGameOrLoadGame()) return;
    if (TellIfRefused(protocol)) {
        Ui().ClosePanel(EUIPanel::UILoadingBook);
        return AskForDetailAgain();
    }
    // The reader may have chosen another book since asking. The IDs are compared in lower case, as
    // in OnReceive_Buy.
    if (core::ToLower(GetBookID(protocol.data)) != GameLogic::currentBookId) return;
    if (!protocol.data.GetBool("verChanged")) return GameLogic::LoadGame(ELoadGameFromWhere::Common);
    // Stored before the question is opened, so its panel finds the data of the changed chapter.
    chapter = std::make_shared<Chapter>(protocol.data);
    AskAboutVersion();
}

// --- Reading, and leaving

void BookLogic::UpdateReadingRecord() {
    if (!bookDetail) return;
    bookRecord->Insert(bookDetail->simple->ID, bookDetail->simple);
    EventManager::SendEvent(EEvent::Book_Refresh_History);
}

void BookLogic::ExitChapter() {
    _search.clear();
    RequestDayTicketFree();
    RequestDayTicketRemaining();
    if (bookDetail) {
        UpdateVariety(bookDetail->simple->ID, true);
        RequestBookPregress(bookDetail->simple->ID);
    }
    EventManager::SendEvent(EEvent::Book_Refresh_FinalReading);

    // Taken and emptied in one step, so the next exit does not lead to the same book again.
    const std::string next = std::exchange(GameLogic::awardBookId, {});
    if (GameLogic::exitOpStyle == ExitOPStyle::LeftMenu || GameLogic::exitOpStyle == ExitOPStyle::FinishBookMenu) {
        // Without a next book the ID is empty, and RequestBookDetail returns at once.
        RequestBookDetail(next, false);
    } else if (const BookRef book = Get(next); book && GameLogic::exitOpStyle == ExitOPStyle::FinishChpaterMenu) {
        Screens::offerNextBook(book);
    }
}

void BookLogic::RequestBookPregress(const std::string& bookID) {
    NetProtocolManager::Ask(ENetProtocolId::BookProgress, About(bookID));
}

void BookLogic::UpdateReadingProgress(const std::string& bookID, float progress) {
    bookFinalReading->UpdateProgress(bookID, progress);
}

void BookLogic::EndReading(const std::string& bookID) {
    // The event is sent only when the book was in the list, so a second call for the same book
    // does nothing.
    if (!bookFinalReading->Exist(bookID)) return;
    bookFinalReading->Remove(bookID);
    EventManager::SendEvent(EEvent::Book_Refresh_FinalReading);
}

void BookLogic::OnReceive_BookProgress(NetProtocol& protocol) {
    // The book leaves the list here, and the test below then ends the handler, as there is no
    // progress to read.
    if (protocol.code == NetProtocol::kTakenOut && protocol.question) EndReading(GetBookID(protocol.question->body));
    if (protocol.code != 0) return;
    // The percentage goes on as it is: 45 becomes 45.0 and not 0.45.
    UpdateReadingProgress(GetBookID(protocol.data), static_cast<float>(protocol.data.GetInt("percentage")));
    EventManager::SendEvent(EEvent::Book_Refresh_FinalReading);
}
