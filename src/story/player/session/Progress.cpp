// The reader's place, and the ends of chapters and books.

#include <algorithm>

#include "core/Log.h"
#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/library/ending/UIChapterReward.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "services/items/LostGift.h"
#include "services/items/RewardInformation.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "ui/UIManager.h"

namespace {

core::Settings& DeviceSettings() { return engine::Engine::Get().settings; }

int PercentageAt(const ZelJDNode& node) {
    const int maxLine = ZelDataManager::GetMaxLine();
    if (maxLine == 0) return 0;
    const float percentage = static_cast<float>(node.line) / static_cast<float>(maxLine) * 100;
    // A float beyond the range of int must not be cast to it, as the result would be undefined.
    // The limits lie within that range; they do not hold the result to 100.
    return static_cast<int>(std::clamp(percentage, -1e9f, 1e9f));
}

// The values that hold there are told first.
session::Entry PlaceAt(const std::string& key, int percentage, const core::Json& texts = {}) {
    ZelGameScriptLogic::TellChanged(key, texts);
    return {.body = session::ChapterBody().Set("rowNo", key).Set("percentage", percentage), .texts = texts};
}

// The place is saved as the end, so whoever opens the book again asks once more.
void KeepAwaitingEnd(const NetProtocol& reply) {
    if (reply.code == NetProtocol::kTakenOut) return openBook.journal->HearTakenOut(reply.question);
    // A question that the journal no longer finds counts as asked again, so its refusal is not
    // passed on. A reply without any question is passed on, unless its code is kLost.
    const bool wasAskedAgain = reply.question && !openBook.journal->Find(reply.question);
    if (!wasAskedAgain && reply.code != NetProtocol::kLost) session::HearEndRefused();
}

// Diamonds come first and coupons second. GiftOf subtracts two of these pairs member by member, so
// the order must stay.
auto Balances() {
    const auto& bank = *PlayerLogic::playerData->bank;
    return std::pair(bank.diamond(), bank.bookcoupons());
}

// The gift of an end. When the answer that named it was lost, the next one does not name it again, and the balances
// tell.
RewardRef GiftOf(const NetProtocol& end) {
    const core::Json& data = end.data;
    int diamonds = data.GetInt("rewardChapterFreeDiamond") + data.GetInt("rewardBookFreeDiamond");
    int tickets = data.GetInt("rewardChapterFreeTicket") + data.GetInt("rewardBookFreeTicket");
    const bool mayBeLost = !end.question || end.question->isRepeated;
    // The balances are compared only when the reply names no gift, when it has no question or a
    // repeated one, and when balances were noted as the end was sent.
    if (diamonds + tickets == 0 && mayBeLost && openBook.balances) {
        const auto now = Balances();
        // With 40 diamonds before and 45 now, the gift is 5. A balance that has fallen, say from
        // 40 to 30, gives 0 and not a negative gift.
        diamonds = static_cast<int>(std::max<std::int64_t>(now.first - openBook.balances->first, 0));
        tickets = static_cast<int>(std::max<std::int64_t>(now.second - openBook.balances->second, 0));
    }
    return std::make_shared<RewardInformation>(diamonds, tickets, std::vector<ItemRef>());
}

// What both ends have in common. False when the reader has left with it.
bool TakeEnd(const NetProtocol& end) {
    openBook.journal->TakeEnd();
    session::Close();
    session::AwaitAnswers();  // of which there are none now, so no question stays open
    GameLogic::isReadOver = true;
    // Here the reader is sent to the cover without a gift screen. The callers stop at false, so
    // neither their reports nor their end screens follow.
    if (GameLogic::onlyTextRead) {
        GameLogic::WhenInView(&session::LeaveForCover);
        return false;
    }
    const RewardRef gift = GiftOf(end);
    NoteSeenGift(*gift);
    // The lambda holds its own reference to the gift, because WhenInView may run it after this
    // function has returned.
    const auto showGift = [gift] {
        UI::UIManager::instance->Open<CtrlChapterReward>([&](CtrlChapterReward& screen) { screen.reward = gift; });
    };
    if (gift->diamond + gift->bookcoupons > 0) GameLogic::WhenInView(showGift);
    return true;
}

// The library gets its 100 percent before the screen opens. AddTicketBook runs while the arguments
// are made: it stores the day's ticket book and hands its ID to the screen, or an empty text when
// the reply has none.
void ShowBookEnd(const core::Json& data) {
    BookLogic& library = *BookLogic::Instance;
    library.UpdateReadingProgress(library.OrCurrentBook(), 100);
    ZelGameUILogic::ShowBookCompleted(data.GetBool("finishMaxChapter"), data.GetBool("hasAchievement"),
                                      GameLogic::AddTicketBook(data["dayTicketBook"]));
}

}  // namespace

// --- The place

void GameLogic::AddStoryKey(ZelJDNode& node) {
    // The node may be another than the one the reader sees. Then its place is told without texts,
    // and the journal's chat is emptied.
    const bool isShown = node.key == currentKey;
    session::Entry place = PlaceAt(node.key, PercentageAt(node), isShown ? runner::TextsToKeep(node) : core::Json());
    place.isShown = isShown;
    const core::Json& chat = openBook.chapter.chat;
    // An empty value is written on purpose when there is nothing to keep. Otherwise the rows of an
    // earlier node would stay in the journal beside the new place.
    openBook.journal->chat =
        isShown && chat.Count() > 0 ? core::Json::Object({{"key", node.key}, {"rows", chat}}) : core::Json();
    session::Tell(std::move(place));
    // This stores currentKey, not the key of the node passed in, so the two differ for a node that
    // is not shown.
    SetPrefCurBookProc();
    SetPrefCurBookUpdateTime();
}

// For a place known only by its key and percentage. It carries no texts, drops the chat, and
// leaves the place in the device's settings as it was.
void GameLogic::SendCurrentProcess(const std::string& rowKey, int percentage) {
    openBook.journal->chat = {};
    session::Tell(PlaceAt(rowKey, percentage));
}

// The server's time is written into the entry that asked. ReceiveChapterCompeted later reads the
// time of the journal's place as endedAt. If the entry is gone, the time is dropped.
void GameLogic::ReceiveCurrentProcess(NetProtocol& reply) {
    if (reply.code != 0) return core::Log::Info("保存失败 原因: {}", reply.msg);
    if (session::Entry* const place = session::FindEntry(reply.question))
        place->time = reply.data.GetText("updateTime");
}

// The server's place counts, unless a script sets updateProcDataTime.
std::string GameLogic::GetPrefCurBookProc() { return DeviceSettings().GetText(currentBookId + "_proc"); }
void GameLogic::SetPrefCurBookProc() { DeviceSettings().SetTextLater(currentBookId + "_proc", currentKey); }
std::string GameLogic::GetPrefCurBookUpdateTime() { return DeviceSettings().GetText(currentBookId + "_updateTime"); }
void GameLogic::SetPrefCurBookUpdateTime() {
    DeviceSettings().SetTextLater(currentBookId + "_updateTime", updateProcDataTime);
}

// Removes the two settings that the setters above write for the current book. A further setting
// with a suffix of its own has to be removed here too.
void GameLogic::ClearPlayerData() {
    DeviceSettings().Delete(currentBookId + "_proc");
    DeviceSettings().Delete(currentBookId + "_updateTime");
}

// --- What the story has reached

void GameLogic::SendPreSelectChapter(int chapterIndex, int chapterSubIndex) {
    // The numbers come from the caller and may differ from the current chapter, hence the body of
    // the book and not that of the chapter.
    core::Json body = session::BookBody();
    body.Set("mainChptNo", std::to_string(chapterIndex)).Set("subChptNo", std::to_string(chapterSubIndex));
    session::TellValue("", ENetProtocolId::PreSelectChapter, body);
}

void GameLogic::SendSaveBookTag(const std::string& tag) {
    session::TellValue(tag, ENetProtocolId::SaveEndTag, session::BookBody().Set("endTag", tag));
}

void GameLogic::ReceiveSaveEndTag(NetProtocol& reply) {
    if (reply.code != 0) core::Log::Warning("保存结局出现错误: {}", reply.msg);
}

void GameLogic::SendAchievement(const std::string& achieveId) {
    session::TellValue(achieveId, ENetProtocolId::Achievement, session::BookBody().Set("achieveId", achieveId));
}

// --- Ends

void GameLogic::SendCompletedChapter() {
    // Noted before the end is told. Taken afterwards, the balances could already contain the gift,
    // and GiftOf would find no difference.
    openBook.balances = Balances();
    session::Tell({.id = ENetProtocolId::ChapterCompleted, .body = session::ChapterBody()});
}
void GameLogic::SendBookReadEnd() {
    // Changed values go out ahead of the end, so the server hears them while the book is still
    // being read.
    ZelGameScriptLogic::TellChanged();
    openBook.balances = Balances();
    session::Tell({.id = ENetProtocolId::BookReadEnd, .body = session::BookBody()});
}

void GameLogic::ReceiveChapterCompeted(NetProtocol& reply) {
    const core::Json& data = reply.data;
    // An answer counts only while the story runs and the journal still waits for an end. A late
    // one changes nothing, whatever its code.
    if (state != GameState::Run || !openBook.journal->AwaitsEnd()) return;
    if (reply.code != 0) return KeepAwaitingEnd(reply);
    // Read before TakeEnd, which passes the end to the journal and closes the session.
    openBook.endedAt = openBook.journal->Place()->time;
    if (!TakeEnd(reply)) return;
    // Either flag turns the chapter's end into the book's end. Then the chapter is not reported on
    // its own and no following chapter is noted.
    if (data.GetBool("isFinishBook") || data.GetBool("finishMaxChapter")) {
        StatisticsSDK::Instance->Trigger("finishBook", {currentBookId});
        session::ReportBookEnd();
        return ShowBookEnd(data);
    }
    session::ReportChapterEnd();
    openBook.following = data.GetInt("chapterId");
    ZelGameUILogic::ShowChapterCompleted(data.GetBool("hasAchievement"), data.GetBool("nextChapter"),
                                         data.GetInt("ticketCnt"), data.GetBool("purchased"),
                                         data.GetInt("dayTicketRemain"), data.GetInt("chapterId"));
}

void GameLogic::ReceiveBookReadEnd(NetProtocol& reply) {
    if (reply.code != 0) {
        core::Log::Error("快整结束书有错误: {}", reply.msg);
        if (state == GameState::Run && openBook.journal->AwaitsEnd()) KeepAwaitingEnd(reply);
        return;
    }
    // A reader who has left still gets the reward, but not in the middle of another book.
    const bool inAnotherBook = GetInGameOrLoadGame() && !openBook.journal->AwaitsEnd();
    // TakeEnd has to stay last in this chain: it acts on the journal and the session, and must not
    // run when one of the tests before it already holds.
    if (inAnotherBook || (onlyTextRead && state != GameState::Run) || !TakeEnd(reply)) return;
    if (reply.data.GetBool("isFinishBook")) session::ReportBookEnd();
    ShowBookEnd(reply.data);
}

// Anything but an object, such as a missing entry, gives an empty ID and stores nothing.
std::string GameLogic::AddTicketBook(const core::Json& json) {
    if (!json.IsObject()) return {};
    const auto book = std::make_shared<BookInformation>(json);
    BookLogic::Instance->UpdateVariety(book->ID, true);
    BookLogic::Instance->Store(book);
    if (!book->recommend.empty()) RenewableUtils::Preload(book->recommend, RPKey::None);
    return book->ID;
}
