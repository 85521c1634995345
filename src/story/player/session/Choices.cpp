// What the reader has chosen and paid.

#include <fmt/core.h>

#include "app/Config.h"
#include "app/time/CoroutineManager.h"
#include "app/time/VexTimer.h"
#include "core/Numbers.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "story/player/OptionADLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"

namespace {

constexpr float kUntilPayOverlay = 1;  // seconds
constexpr int kNoMoreVideos = 213;

// Both the check and the choice itself name the line and the action through this, so the server
// sees the same `rowNo` and `keyName` in either.
core::Json ChoiceBody(const std::string& lineKey, const std::string& actionKey) {
    return session::ChapterBody().Set("rowNo", lineKey).Set("keyName", actionKey);
}

// Ends a check in either way, for a local chapter as well as for an answer of the server. The
// asker is taken out of `openBook` before it is called, so it may start another check from inside
// its handler without that one's asker being lost. Listeners of the event hear the result before
// the asker does.
void EndPayCheck(bool canPay) {
    UI::UIManager::instance->ClosePanel_Waitting();
    GameLogic::isWaitForNetBack = false;
    const EventId event = EEvent::CheckUserPayState;
    const GlobalEventHandler asker = std::exchange(openBook.payAsker, {});
    EventManager::SendEvent(event, {canPay});
    asker(event, {canPay});
}

}  // namespace

// --- Records

std::optional<std::string> GameLogic::EventOption::GetEventByName(const std::string& keyName) const {
    const auto found = eventDict.find(keyName);
    return found == eventDict.end() ? std::nullopt : std::optional(found->second);
}

// A record without `diamond` counts as free, while one without `keyName` or with an unreadable
// price is refused and changes nothing. A price of 30 for key "a" is stored as the text "30". If
// "a" comes again with 50, its text stays "30", since `try_emplace` keeps the first, but `diamond`
// becomes 50.
bool GameLogic::EventOption::ParseJson(const core::Json& record) {
    const auto paid = record.Find("diamond") ? core::TryParseInteger<int>(record.GetText("diamond")) : 0;
    if (record["keyName"].IsNull() || !paid) return false;
    diamond = *paid;
    eventDict.try_emplace(record.GetText("keyName"), std::to_string(diamond));
    return true;
}

void session::RestoreChoices(const core::Json& optionList) {
    auto& rows = ZelGameJLogic::eventOptioneDict;
    // The exchange stands first so that the book is noted in either case. Rows go when they belong
    // to another book or when a list has come to replace them; a null list for the same book
    // leaves them as they are.
    if (std::exchange(state.choicesOf, GameLogic::currentBookId) != GameLogic::currentBookId || !optionList.IsNull())
        rows.clear();
    for (const core::Json& record : optionList.Items()) {
        const std::string row = record.GetText("rowNo");
        // A line can have several records, one for each key, and these are gathered in one option.
        // A new option enters the table only once a record was parsed, so a bad record leaves no
        // empty row.
        auto option = GameLogic::GetEventOption(row);
        if (!option) option = std::make_shared<GameLogic::EventOption>();
        if (option->ParseJson(record)) rows[row] = option;
    }
}

// Looks up with `find`, since `[]` would leave an empty row behind for each line that is merely
// asked about.
std::shared_ptr<GameLogic::EventOption> GameLogic::GetEventOption(const std::string& lineKey) {
    const auto found = ZelGameJLogic::eventOptioneDict.find(lineKey);
    return found == ZelGameJLogic::eventOptioneDict.end() ? nullptr : found->second;
}

// The result is the price as text, so a free choice gives "0" and one that was not made gives
// nothing.
std::optional<std::string> GameLogic::GetBranchSelect(const std::string& lineKey, const std::string& keyName) {
    const auto option = GetEventOption(lineKey);
    return option ? option->GetEventByName(keyName) : std::nullopt;
}

std::optional<std::string> GameLogic::GetBranchSelectCurrentLine(const std::string& keyName) {
    return GetBranchSelect(currentKey, keyName);
}

// --- Choosing

void GameLogic::SendBranchSelect(const std::string& lineKey, const std::string& actionKey, const core::Json& content,
                                 int diamond, bool viewAdv, const std::string& optionMd5) {
    // A choice that is already recorded is not told again. The test for empty text works for free
    // ones too, because their price is stored as "0".
    if (useLocalChapter || !GetBranchSelect(lineKey, actionKey).value_or("").empty()) return;
    auto& option = ZelGameJLogic::eventOptioneDict[lineKey];
    if (!option) option = std::make_shared<EventOption>();
    option->AddEvent(actionKey, std::to_string(diamond));

    core::Json body = ChoiceBody(lineKey, actionKey).Set("info", content.IsNull() ? core::Json::Object() : content);
    // A free choice carries no price. `ParseJson` reads a missing one as 0, and the journal finds
    // an open purchase by a price above 0.
    if (diamond > 0) body.Set("diamond", diamond);
    body.Set("viewAdv", viewAdv ? 1 : 0);
    if (!optionMd5.empty()) body.Set("txtDigest", optionMd5);
    optionSending = true;
    sendTimer = 0;
    // Goes through the journal, which keeps it while there is no connection and holds back what
    // follows until the choice is accepted.
    session::Tell({.id = ENetProtocolId::SaveBranchOption, .body = body});
}

void GameLogic::ReceiveSelectBranchOption(NetProtocol& reply) {
    if (reply.question && !openBook.journal->Find(reply.question)) return;  // of a book that was left
    // Leaves before `optionSending` is cleared: this is no refusal of the choice, and the journal
    // first has to find out where the story stands.
    if (reply.code == NetProtocol::kTakenOut) return openBook.journal->HearTakenOut(reply.question);
    optionSending = false;
    sendTimer = 0;
    if (reply.code == 0) {
        if (reply.data.GetInt("viewAdv") == 1) OptionADLogic::instance->PlayOver();
        return;
    }
    // Shuts the videos and then goes on like any other refusal, whose text is only stored here and
    // not shown.
    if (reply.code == kNoMoreVideos) OptionADLogic::instance->open = false;
    openBook.refusal = fmt::format("\n\nError Code:{},Error Msg:{}", reply.code, reply.msg);
}

// --- Whether the reader can pay

void GameLogic::CheckPayOpitionState(const std::string& lineKey, const std::string& actionKey, int diamond,
                                     const GlobalEventHandler& asker) {
    openBook.payAsker = asker;
    // Without a server the answer is yes. It comes a frame later, so that the asker is not called
    // from inside its own call.
    if (useLocalChapter) return CoroutineManager::NextFrameExec(WhileOpen([] { EndPayCheck(true); }));
    core::Json body = ChoiceBody(lineKey, actionKey);
    if (diamond > 0) body.Set("diamond", diamond);
    // Has to be set before the question goes out, as `ReceiveCheckSaveBranchOption` drops what
    // comes while nobody waits.
    isWaitForNetBack = true;
    if (Config::printLog) VexTimer::Begin("SaveGameOption");
    const QuestionRef check = NetProtocolManager::AskOnce(ENetProtocolId::CheckSaveBranchOption, body);
    openBook.payCheck = check;
    // An answer within the first second shows no panel at all. The comparison keeps the timer of
    // an earlier check from opening the panel for a later one.
    CoroutineManager::WaitForSecondsExec(kUntilPayOverlay, [check] {
        if (check == openBook.payCheck) WhenInView(&ShowWaittingPanel);
    });
}

void GameLogic::ShowWaittingPanel() {
    if (isWaitForNetBack) UI::UIManager::instance->OpenPanel_Waitting("CheckSaveBranchOption", false, 30);
}

void GameLogic::ReceiveCheckSaveBranchOption(NetProtocol& reply) {
    // A reply that belongs to no question is let through; one to an earlier check is not.
    const bool isOfOther = reply.question && reply.question != openBook.payCheck;
    if (!isWaitForNetBack || reply.isNews || isOfOther) return;
    if (Config::printLog) {
        const auto milliseconds = static_cast<long long>(VexTimer::End("SaveGameOption"));
        NetManager::SendStatisticsData("SaveOptionTime", "", "", std::to_string(milliseconds));
    }
    const bool canPay = reply.code == 0 && reply.data.GetBool("checkResult");
    UI::UIManager& ui = *UI::UIManager::instance;
    if (reply.code == NetProtocol::kTakenOut)
        openBook.journal->HearTakenOut(reply.question);
    else if (reply.code != 0)
        ui.OpenPanel_Notice(reply.msg, UI::NoticeType::Fade);
    else if (!canPay)
        ui.MessageBox("Message_UserDiamondError", nullptr, nullptr, 0);
    // Reached with each outcome, also after an error, so that the panel closes and the asker is
    // not left waiting.
    EndPayCheck(canPay);
}

CLASS_MEMBERS(GameLogic::EventOption, core::Object, eventDict, diamond, GetEventByName, AddEvent, ParseJson)
