// What the server is told of the open book, and where the story stands when a lost connection is back: meanwhile the
// reader may have gone on with another device, and nothing of that may be undone.

#include <utility>

#include "app/Config.h"
#include "app/texts/LanguageLogic.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "services/books/BookLogic.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"

namespace session {
namespace {

// A table of texts that was downloaded may lack them.
constexpr const char* kElsewhereText = "You have read on elsewhere";

void SayReadElsewhere() {
    const std::string words = LanguageLogic::GetText("Notice_ReadElsewhere").value_or(kElsewhereText);
    UI::UIManager::instance->OpenPanel_Notice(words, UI::NoticeType::Fade);
}

int BoxesOpened() {
    const auto* const box = UI::UIManager::instance->GetController<UI::CtrlMessageBox>();
    return box ? box->Openings() : 0;
}

// With what the server has of the story, or null.
void ReadOn(const core::Json& gameInfo) {
    openBook.story.BeginAgain(gameInfo);
    GameLogic::optionSending = openBook.story.AwaitsChoice();
    GameLogic::sendTimer = 0;
    TellOn();
}

void LeaveForOtherDevice() {
    openBook.story = {};
    LeaveForCover();
    SayReadElsewhere();
}

void AskWhileUnsure(ENetProtocolId id, const core::Json& body, void (*hear)(const NetProtocol& reply)) {
    const auto whileOpen = [load = state.load, hear](NetProtocol& reply) {
        if (load != state.load || !openBook.story.isUnsure) return;
        if (reply.code != NetProtocol::kLost) return hear(reply);
        if (NetManager::NetIsOpen()) AskWhereItStands();
    };
    NetProtocolManager::AskOnce(id, body, whileOpen);
}

// The server does not open the chapter at which it has the reader: that may be the next one, which is not bought yet.
void HearWhichChapter(const NetProtocol& detail) {
    const bool isOther = detail.data.GetInt("readChapterId") != GameLogic::m_CurrentChapter.chapterId;
    detail.code == 0 && isOther && !openBook.story.AwaitsEnd() ? LeaveForOtherDevice() : ReadOn({});
}

void HearWhereItStands(const NetProtocol& gameInfo) {
    if (gameInfo.code != 0) {
        const core::Json body = BookBody().Set("isFirst", false).Set("enter", false);
        return AskWhileUnsure(ENetProtocolId::BookInformation, body, &HearWhichChapter);
    }
    openBook.story.PlaceOf(gameInfo.data) ? ReadOn(gameInfo.data) : OpenWhereItStands();
}

}  // namespace

// The art preview would open a session, and overwrite what a reader has saved.
bool HasReader() { return !GameLogic::useLocalChapter && !Config::IS_PREVIEW_STATE; }

void Tell(Told entry) {
    const bool isPlace = entry.IsPlace();
    openBook.story.Add(std::move(entry));
    TellOn();
    if (isPlace) Keep();  // the server may accept it and refuse a value, and the app may end before it hears so
}

void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body) {
    Tell({.id = id, .body = body, .subject = subject});
}

void TellOn() {
    if (!HasReader()) return;
    // A reader who can read on is not stopped by a box.
    const bool isStopped = openBook.story.AwaitsChoice() || openBook.story.AwaitsEnd();
    if (!isStopped) CloseQuestion();
    NetManager::NetIsOpen() ? openBook.story.TellOn() : NetManager::Send({}, isStopped);
}

void AskSinceNothingCame(const char* message, const GameLogic::Action& confirm, const GameLogic::Action& cancel) {
    const int before = BoxesOpened();
    UI::UIManager::instance->MessageBox(message, GameLogic::WhileOpen(confirm), GameLogic::WhileOpen(cancel), 1);
    if (BoxesOpened() != before) openBook.question = BoxesOpened();  // else it waits for another box to close
}

void CloseQuestion() {
    const int question = std::exchange(openBook.question, 0);
    if (question != 0 && question == BoxesOpened()) UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMessageBox);
}

void TellRefused() {
    if (!NetManager::NetIsOpen()) return;
    openBook.story.TakeRefusals() ? AskWhereItStands() : openBook.story.TellEnd();
    for (Story& each : state.left)
        if (each.TakeRefusals()) AskAbout(each.book);
}

void OnConnection(int, const EventArgs&) {
    openBook.story.isUnsure = HasReader() && openBook.story.Place();
    for (Story& each : state.left) each.isUnsure = true;
}

void AskWhereItStands() {
    openBook.story.isUnsure = true;
    AskWhileUnsure(ENetProtocolId::LoadGame, BookBody(), &HearWhereItStands);
}

void OpenWhereItStands() {
    const std::string book = GameLogic::currentBookId;
    openBook.story = {};
    GameLogic::ExitGame();
    GameLogic::SetCurrentBookID(book);
    GameLogic::LoadGame(ELoadGameFromWhere::Quick);
    SayReadElsewhere();
}

}  // namespace session

void GameLogic::NetReConnect(int, const EventArgs&) {
    session::AskAboutLeft();
    if (openBook.story.isUnsure && !isReadOver) session::AskWhereItStands();
}
