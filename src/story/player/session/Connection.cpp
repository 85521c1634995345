// What the server has not heard yet, and where the story stands when a lost connection is back: meanwhile the reader
// may have gone on with another device, and nothing of that may be undone.

#include <algorithm>
#include <iterator>

#include "app/Config.h"
#include "app/texts/LanguageLogic.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"

namespace session {
namespace {

// A table of texts that was downloaded may lack them.
constexpr const char* kElsewhereText = "You have read on elsewhere";

// The art preview would open a session, and overwrite what a reader has saved.
bool HasReader() { return !GameLogic::useLocalChapter && !Config::IS_PREVIEW_STATE; }

bool IsUnanswered(const Told& value) { return value.HasAnswer() && !value.IsAnswered(); }
bool IsUnanswered(const Story& story) {
    if (story.places.empty() || story.reader != UserLogic::instance->userData->userId()) return false;
    const auto isUnanswered = [](const Told& each) { return IsUnanswered(each); };
    return IsUnanswered(story.places.back()) || std::ranges::any_of(story.told, isUnanswered);
}

bool HasToldTheEnd(const Story& story) {
    return std::ranges::any_of(story.places, [](const Told& each) {
        return each.question && each.question->isSent && each.body.GetText("rowNo") == GameLogic::endKey;
    });
}

// Whether the server's place is one that this device has told it.
bool IsFromHere(const core::Json& gameInfo, const Story& story) {
    const std::string row = gameInfo.GetText("rowNo"), chapter = gameInfo.GetText("chapterId");
    // The answer to the end of a chapter was lost, and the next one waits.
    if (row == GameLogic::startKey && HasToldTheEnd(story)) return true;
    return std::ranges::any_of(story.places, [&](const Told& each) {
        return each.question && each.question->isSent && each.body.GetText("rowNo") == row &&
               each.body.GetText("chapterId") == chapter;
    });
}

void TellAgain(Story& story) {
    std::erase_if(story.told, &Told::IsAnswered);
    for (Told& each : story.told) Tell(each);
}

void TellPlaceAgain(Story& story) {
    if (IsUnanswered(story.places.back())) Tell(story.places.back());
}

void SayReadElsewhere() {
    const std::string words = LanguageLogic::GetText("Notice_ReadElsewhere").value_or(kElsewhereText);
    UI::UIManager::instance->OpenPanel_Notice(words, UI::NoticeType::Fade);
}

// With what the server has of the story, or null.
void ReadOn(const core::Json& saved) {
    openBook.isUnsure = false;
    TellAgain(openBook.story);
    SendLostChoices(saved);
    // The place comes last: the end of a chapter closes it to choices.
    TellPlaceAgain(openBook.story);
    if (openBook.awaitedEnd == ENetProtocolId::ChapterCompleted) return GameLogic::SendCompletedChapter();
    if (openBook.awaitedEnd) GameLogic::SendBookReadEnd();
}

void LeaveForCover() {
    openBook.story = {};
    GameLogic::awardBookId = GameLogic::currentBookId;
    GameLogic::exitOpStyle = ExitOPStyle::LeftMenu;
    GameLogic::ExitGame();
    SayReadElsewhere();
}

void AskWhileUnsure(ENetProtocolId id, const core::Json& body, void (*hear)(const NetProtocol& reply)) {
    const auto whileOpen = [load = state.load, hear](NetProtocol& reply) {
        if (load != state.load || !openBook.isUnsure) return;
        if (reply.code != NetProtocol::kLost) return hear(reply);
        if (NetManager::NetIsOpen()) AskWhereItStands();
    };
    NetProtocolManager::AskOnce(id, body, whileOpen);
}

// The server does not open the chapter at which it has the reader: that may be the next one, which is not bought yet.
void HearWhichChapter(const NetProtocol& detail) {
    const bool isOther = detail.data.GetInt("readChapterId") != GameLogic::m_CurrentChapter.chapterId;
    detail.code == 0 && isOther && !HasToldTheEnd(openBook.story) ? LeaveForCover() : ReadOn({});
}

void HearWhereItStands(const NetProtocol& gameInfo) {
    if (gameInfo.code != 0) {
        const core::Json body = BookBody().Set("isFirst", false).Set("enter", false);
        return AskWhileUnsure(ENetProtocolId::BookInformation, body, &HearWhichChapter);
    }
    IsFromHere(gameInfo.data, openBook.story) ? ReadOn(gameInfo.data) : OpenWhereItStands();
}

void AskAboutLeft(const Story& story) {
    const auto settle = [](NetProtocol& gameInfo) {
        if (gameInfo.code == 0) SettleLeft(gameInfo);
    };
    NetProtocolManager::AskOnce(ENetProtocolId::LoadGame, core::Json::Object({{"bookId", story.book}}), settle);
}

}  // namespace

// --- Telling

void Tell(ENetProtocolId id, const core::Json& body) {
    if (HasReader()) NetProtocolManager::Send(id, body, false);
}

void Tell(Told& value) {
    if (!value.HasAnswer()) return Tell(value.id, value.body);
    if (HasReader()) value.question = NetProtocolManager::Tell(value.id, value.body);
}

void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body) {
    std::vector<Told>& told = openBook.story.told;
    std::erase_if(told, [&](const Told& each) { return each.id == id && each.subject == subject; });
    told.push_back({subject, id, body});
    if (!openBook.isUnsure) Tell(told.back());
}

void TellPlace(const core::Json& body) {
    std::vector<Told>& places = openBook.story.places;
    const auto answered = std::ranges::find_if(places.rbegin(), places.rend(), &Told::IsAnswered);
    if (answered != places.rend()) places.erase(places.begin(), std::prev(answered.base()));
    places.push_back({"", ENetProtocolId::UpdateCurProcess, body});
    if (!openBook.isUnsure) Tell(places.back());
}

// --- A new connection

void OnConnection(int, const EventArgs&) { openBook.isUnsure = HasReader() && !openBook.story.places.empty(); }

void AskWhereItStands() { AskWhileUnsure(ENetProtocolId::LoadGame, BookBody(), &HearWhereItStands); }

void OpenWhereItStands() {
    const std::string book = GameLogic::currentBookId;
    openBook.story = {};
    GameLogic::ExitGame();
    GameLogic::SetCurrentBookID(book);
    GameLogic::LoadGame(ELoadGameFromWhere::Quick);
    SayReadElsewhere();
}

// --- Books that were left

void RememberLeftBook() {
    if (GameLogic::isReadOver || !HasReader() || !IsUnanswered(openBook.story)) return;
    state.left.push_back(std::move(openBook.story));
    if (openBook.isUnsure && NetManager::NetIsOpen()) AskAboutLeft(state.left.back());
}

bool SettleLeft(const NetProtocol& gameInfo) {
    std::erase_if(state.left, [](const Story& each) { return !IsUnanswered(each); });
    if (!gameInfo.question) return false;
    const Question& asked = *gameInfo.question;
    const auto left = std::ranges::find(state.left, asked.body.GetText("bookId"), &Story::book);
    if (left == state.left.end()) return false;
    const auto isOnItsWay = [](const Told& each) {
        return each.question && each.question->isOpen && each.question->isOut;
    };
    const auto isKnown = [&](const Told& each) {
        return !IsUnanswered(each) || (isOnItsWay(each) && each.question->time < asked.time);
    };
    const bool isDone = std::ranges::all_of(left->told, isKnown) && isKnown(left->places.back());
    if (isDone || !IsFromHere(gameInfo.data, *left)) {
        state.left.erase(left);
        return false;
    }
    if (!isOnItsWay(left->places.back())) {
        TellAgain(*left);
        TellPlaceAgain(*left);
    }
    return true;
}

}  // namespace session

void GameLogic::NetReConnect(int, const EventArgs&) {
    std::vector<session::Story>& left = session::state.left;
    std::erase_if(left, [](const session::Story& each) { return !session::IsUnanswered(each); });
    for (const session::Story& each : left) session::AskAboutLeft(each);
    std::ranges::move(std::exchange(openBook.unansweredChoices, {}), std::back_inserter(openBook.doubtfulChoices));
    if (openBook.isUnsure && !isReadOver) session::AskWhereItStands();
}
