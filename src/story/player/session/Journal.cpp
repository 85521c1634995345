#include "story/player/session/Journal.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "story/player/session/Session.h"

namespace session {
namespace {

constexpr int kMostDoublings = 5;  // of the pause between two questions
// Seconds for which a place waits for values that are refused. At the end of a chapter the reader sees nothing go on.
constexpr double kPatience = 60, kPatienceAtEnd = 6;

double Now() { return engine::Engine::Get().time.app; }

bool IsOpenChoice(const Entry& entry) { return entry.IsChoice() && !entry.Is(Telling::Accepted); }

bool HasChoice(const core::Json& gameInfo, const core::Json& choice) {
    const auto isIt = [&choice](const core::Json& each) {
        return each.GetText("rowNo") == choice.GetText("rowNo") && each.GetText("keyName") == choice.GetText("keyName");
    };
    return gameInfo.GetText("chapterId") == choice.GetText("chapterId") &&
           std::ranges::any_of(gameInfo["optionList"].Items(), isIt);
}

// As the server lists them.
core::Json RecordOf(const core::Json& value) {
    const core::Json& now = value["varValue"];
    return core::Json::Object(
        {{"varType", value["varType"]}, {"varName", value["varName"]}, {now.IsText() ? "varValue" : "jsonValue", now}});
}

// What was taken from a list of values, from the newest to the oldest.
using Newer = std::set<std::pair<ENetProtocolId, std::string>>;
bool IsNewest(const Entry& entry, Newer& newer) { return newer.emplace(entry.id, entry.subject).second; }

}  // namespace

JournalRef NewJournal() { return std::make_shared<Journal>(); }

// --- One entry

Telling Entry::GetTelling() const {
    using enum Question::Outcome;
    if (!question) return telling;
    if (question->outcome == Accepted) return Telling::Accepted;
    if (question->outcome == Refused) return Telling::Refused;
    return question->IsOpen() && !question->isPassed ? telling : Telling::Missing;
}

void Entry::Settle(Telling known) {
    telling = known;
    question = nullptr;
    isSent |= known != Telling::Untold;
}

void Entry::Send() {
    if (id == ENetProtocolId::PreSelectChapter || id == ENetProtocolId::Achievement) {
        NetProtocolManager::Send(id, body, false);
        return Settle(Telling::Accepted);  // the server never answers these
    }
    isSent = true;
    telling = Telling::Awaited;
    time.clear();
    question = IsEnd() ? NetProtocolManager::AskOnce(id, body) : NetProtocolManager::Tell(id, body);
}

// --- What the story does

void Journal::Add(Entry entry) {
    if (entry.IsValue()) {
        const auto since =
            std::find_if_not(entries.rbegin(), entries.rend(), [](const Entry& each) { return each.IsValue(); });
        const auto isOlder = [&entry](const Entry& each) {
            return each.id == entry.id && each.subject == entry.subject;
        };
        entries.erase(std::remove_if(since.base(), entries.end(), isOlder), entries.end());
    }
    if (entry.id == ENetProtocolId::PreSelectChapter) nextChapter = entry.body.GetInt("mainChptNo");
    if (entry.IsChoice() || entry.IsEnd()) AskSoon();  // the reader waits for it
    entries.push_back(std::move(entry));
}

void Journal::RefuseOpenPurchase() {
    const auto choice = std::ranges::find_if(
        entries, [](const Entry& each) { return IsOpenChoice(each) && each.body.GetInt("diamond") > 0; });
    if (choice != entries.end()) choice->Settle(Telling::Refused);
}

void Journal::Leave() {
    isOpen = false;
    CutBehindPlace();
}

void Journal::TakeEnd() {
    CutBehindPlace();
    if (!entries.empty()) entries.back().Settle(Telling::Accepted);
    ForgetAccepted();
}

void Journal::CutBehindPlace() {
    const auto place = std::find_if(entries.rbegin(), entries.rend(), [](const Entry& each) { return each.IsPlace(); });
    entries.erase(place.base(), entries.end());
}

void Journal::CutAtRefusedChoice() {
    const auto isIt = [](const Entry& each) { return each.IsChoice() && each.Is(Telling::Refused); };
    entries.erase(std::ranges::find_if(entries, isIt), entries.end());
    CutBehindPlace();
}

void Journal::TakeUp(bool isRefused) {
    isGivenUp = false;
    mayBeAnew = !isRefused;
    AskAgain();
}

// --- In each frame

void Journal::TellOn() {
    using enum Telling;
    if (isGivenUp) return;
    GiveUpAnswers();
    ForgetAccepted();
    isUnsure |= Now() >= nextQuestion && Misses();
    if (isUnsure) return AskWhereItStands();
    if (IsAccepted()) {
        questions = 0;
        firstQuestion = 0;
        AskSoon();
    }
    // A value that is refused for so long may never be taken, and the place counts for more.
    const double patience = AwaitsEnd() ? kPatienceAtEnd : kPatience;
    const bool hasPatience = firstQuestion == 0 || Now() - firstQuestion < patience;
    bool isIncomplete = false;
    for (Entry& each : entries) {
        if (each.Is(Untold)) {
            if (each.IsEnd() && !MayEnd()) return;
            if (each.IsPlace() && isIncomplete && hasPatience) return;
            each.Send();
        }
        if (IsOpenChoice(each)) return;
        if (each.IsValue()) isIncomplete |= isSilentOnValues ? each.Is(Refused) : !each.Is(Accepted);
    }
}

// A slow line brings one answer after the other, so each has the whole patience.
void Journal::GiveUpAnswers() {
    using enum Telling;
    const auto isAnsweredValue = [](const Entry& each) {
        return each.IsValue() && each.question && each.question->IsAnswered();
    };
    if (std::ranges::any_of(entries, isAnsweredValue)) isSilentOnValues = false;
    const auto now = std::ranges::count(entries, Awaited, &Entry::GetTelling) + IsAsked();
    if (std::exchange(awaited, now) != now) lastChange = Now();
    const double patience = AwaitsEnd() ? kPatienceAtEnd : Questions::patience.count();
    if (awaited == 0 || Now() - lastChange < patience) return;
    if (IsAsked()) question = nullptr;
    for (Entry& each : entries) {
        if (!each.Is(Awaited)) continue;
        each.telling = Missing;
        isSilentOnValues |= each.IsValue();
    }
}

// Something was refused, or its answer is lost. For a choice and for the end of a chapter the reader waits, and is
// told.
bool Journal::Misses() const {
    using enum Telling;
    bool misses = false;
    for (const Entry& each : entries) {
        const bool isReaders = isOpen && each.IsChoice();
        if (each.IsEnd() && !each.Is(Untold)) return false;
        if (isReaders && (each.Is(Awaited) || each.Is(Missing))) return false;
        misses |= !isReaders && (each.Is(Missing) || each.Is(Refused));
    }
    return misses;
}

// What is refused in front of the end has to be told again before it.
bool Journal::MayEnd() const {
    return std::ranges::none_of(
        entries, [](const Entry& each) { return IsOpenChoice(each) || (each.IsValue() && each.Is(Telling::Awaited)); });
}

void Journal::LoseConnection() {
    isUnsure = true;
    questions = 0;
    awaited = 0;
}

void Journal::AskAgain() {
    isUnsure = true;
    AskSoon();
}

void Journal::HearTakenOut(const QuestionRef& answered) {
    if (!Place()) return;  // a hot-fix has asked, and no book is open
    isUnsure = true;
    Entry* const refused = Find(answered);
    takenOut = (refused && refused->body.Find("chapterId") ? refused : Place())->body.GetText("chapterId");
    if (refused) refused->Settle(Telling::Missing);  // the chapter may be back by then
}

void Journal::AskWhereItStands() {
    if (!isOpen && IsAccepted()) return;  // whoever opens it will ask
    if (IsAsked() || Now() < nextQuestion) return;
    constexpr double kFirstPause = 2;  // seconds
    nextQuestion = Now() + kFirstPause * (1 << (IsWaitedFor() ? 0 : std::min(questions, kMostDoublings)));
    ++questions;
    if (firstQuestion == 0) firstQuestion = Now();
    question =
        NetProtocolManager::Ask(ENetProtocolId::LoadGame, core::Json::Object({{"bookId", book}}), &HearWhereItStands);
}

void Journal::AskWhichChapter() {
    ++refusals;
    const core::Json body = core::Json::Object({{"bookId", book}, {"isFirst", false}, {"enter", false}});
    question = NetProtocolManager::Ask(ENetProtocolId::BookInformation, body, &HearWhichChapter);
}

// In front of an accepted place remains what the server has refused or never got.
void Journal::ForgetAccepted() {
    using enum Telling;
    const auto isAcceptedPlace = [](const Entry& each) { return each.IsPlace() && each.Is(Accepted); };
    const auto isThere = [this](const Entry& each) {
        return each.Is(Accepted) || (isSilentOnValues && each.Is(Missing));
    };
    const auto place = std::find_if(entries.rbegin(), entries.rend(), isAcceptedPlace);
    if (place == entries.rend()) return;
    std::vector<Entry> missing;
    Newer newer;
    for (auto each = std::next(place); each != entries.rend(); ++each)
        if (each->IsValue() && IsNewest(*each, newer) && !isThere(*each)) missing.push_back(std::move(*each));
    entries.erase(entries.begin(), std::prev(place.base()));
    entries.insert(entries.begin(), std::move_iterator(missing.rbegin()), std::move_iterator(missing.rend()));
}

// --- Where it stands

const Entry* Journal::Place() const {
    const auto place = std::find_if(entries.rbegin(), entries.rend(), [](const Entry& each) { return each.IsPlace(); });
    return place == entries.rend() ? nullptr : &*place;
}

core::Json Journal::LeftPlace() const {
    core::Json place = Place()->body;
    if (!takenOut.empty()) place.Set("chapterId", takenOut);
    return place;
}

Entry* Journal::Find(const QuestionRef& asked) {
    const auto entry = std::ranges::find(entries, asked, &Entry::question);
    return !asked || entry == entries.end() ? nullptr : &*entry;
}

bool Journal::HasShown(const std::string& key) const {
    const Entry* const place = Place();
    return place && place->isShown && key != GameLogic::startKey && place->IsAt(key);
}

bool Journal::AwaitsChoice() const {
    return std::ranges::any_of(entries,
                               [](const Entry& each) { return IsOpenChoice(each) && !each.Is(Telling::Refused); });
}

bool Journal::AwaitsEnd() const { return std::ranges::any_of(entries, &Entry::IsEnd); }

bool Journal::IsAccepted() const {
    return std::ranges::all_of(entries, [](const Entry& each) { return each.Is(Telling::Accepted); });
}

// --- Where the server has it

// Another chapter waits there, or the same one, if the story has named what follows. In the first one stands who has
// begun anew, unless the story has named it: by its id, or in texts of earlier packers by its file's number.
bool Journal::IsFollowing(const core::Json& gameInfo) const {
    if (gameInfo.GetInt("mainChptNo") == 1) return nextChapter == 1 || nextChapter == gameInfo.GetInt("chapterId");
    return nextChapter != 0 || gameInfo.GetText("chapterId") != Place()->body.GetText("chapterId");
}

const Entry* Journal::PlaceOf(const core::Json& gameInfo) const {
    if (!takenOut.empty() && takenOut != gameInfo.GetText("chapterId")) return nullptr;
    const std::string row = gameInfo.GetText("rowNo"), time = gameInfo.GetText("updateTime");
    const auto mayBe = [&](const Entry& each) {
        return each.IsPlace() && each.isSent && (each.time.empty() || time.empty() || each.time == time);
    };
    const std::string text = gameInfo.GetText("chapterVer");
    const bool isRewritten = !text.empty() && !version.empty() && text != version;
    const auto isIt = [&](const Entry& each) {
        return !isRewritten && mayBe(each) && each.IsAt(row) && !(mayBeAnew && row == GameLogic::startKey) &&
               each.body.GetText("chapterId") == gameInfo.GetText("chapterId");
    };
    // The answer to an end was lost. That of a chapter has a place of its own, and a book's follows its last line.
    const auto isEnd = [&](const Entry& each) {
        return each.IsAt(GameLogic::endKey) || (AwaitsEnd() && &each == Place());
    };
    const auto isOver = [&](const Entry& each) {
        return mayBe(each) && isEnd(each) &&
               ((row == GameLogic::endKey && AwaitsEnd()) || (row == GameLogic::startKey && IsFollowing(gameInfo)));
    };
    auto place = std::find_if(entries.rbegin(), entries.rend(), isIt);
    // Who comes back to the end may be about to tell it once more, and that is over, too.
    if (place == entries.rend() && std::ranges::any_of(entries, isOver))
        place = std::find_if(entries.rbegin(), entries.rend(), isEnd);
    return place == entries.rend() ? nullptr : &*place;
}

void Journal::ReadOn(const core::Json& gameInfo) {
    using enum Telling;
    isUnsure = isGivenUp = false;
    takenOut.clear();
    refusals = 0;
    question = nullptr;
    if (const Entry* const found = gameInfo.IsNull() ? nullptr : PlaceOf(gameInfo)) {
        Entry& place = entries[static_cast<std::size_t>(found - entries.data())];
        // The server may have it from before, so whether the values in front of it count is known by its answer alone.
        if (!place.Is(Accepted))
            for (Entry* each = entries.data(); each != &place; ++each)
                if (each->IsValue()) each->Settle(Untold);
        if (!place.IsAt(gameInfo.GetText("rowNo"))) {
            place = {.body = place.body.Set("percentage", 0)};
            nextChapter = 0;
        }
        place.body.Set("rowNo", gameInfo["rowNo"]).Set("chapterId", gameInfo.GetText("chapterId"));
        place.time = gameInfo.GetText("updateTime");
        place.Settle(Accepted);
        version = gameInfo.GetText("chapterVer");
        mayBeAnew = false;
    }
    ForgetAccepted();
    const bool misses = !entries.empty() && entries.front().IsValue();  // which only count with a place behind them
    for (Entry& each : entries) {
        if (each.IsChoice() && HasChoice(gameInfo, each.body)) each.Settle(Accepted);
        // A choice may cost something, so it is never repeated on a guess.
        const bool mayBeTold = !each.IsChoice() || (!gameInfo.IsNull() && !each.Is(Refused));
        const bool isThere = each.Is(Accepted) && (each.IsChoice() || (each.IsPlace() && !misses));
        if (!mayBeTold || isThere) continue;
        each.Settle(Untold);
        each.time.clear();  // the server will have it from another moment
    }
    if (!gameInfo.IsNull()) Shorten();
    if (!isOpen) CutAtRefusedChoice();
}

// Of the places that are told again only the last before a choice counts, and of the values in front of it the newest.
void Journal::Shorten() {
    std::vector<Entry> kept;
    Newer newer;
    bool hasPlace = false;
    const auto servers = std::ranges::find_if(entries, &Entry::IsPlace);
    for (auto each = entries.rbegin(); each != entries.rend(); ++each) {
        const bool isOld =
            each->IsValue() ? !IsNewest(*each, newer) : each->IsPlace() && hasPlace && &*each != &*servers;
        if (isOld) continue;
        if (!each->IsValue()) newer.clear();
        if (!each->IsValue()) hasPlace = each->IsPlace();
        kept.push_back(std::move(*each));
    }
    entries.assign(std::move_iterator(kept.rbegin()), std::move_iterator(kept.rend()));
}

core::Json Journal::LaidOver(core::Json gameInfo) const {
    std::vector<core::Json> records(gameInfo["varList"].Items().begin(), gameInfo["varList"].Items().end());
    for (const Entry& each : entries) {
        if (each.IsChoice()) gameInfo.At("optionList").Add(each.body);
        if (each.id != ENetProtocolId::UpdateVariout) continue;
        const core::Json record = RecordOf(each.body);
        std::erase_if(records, [&](const core::Json& older) {
            return older.GetText("varName") == record.GetText("varName") &&
                   older.GetText("varType") == record.GetText("varType");
        });
        records.push_back(record);
    }
    return gameInfo.Set("varList", core::Json::Array(std::move(records))).Set("rowNo", Place()->body["rowNo"]);
}

// --- In a file

core::Json Journal::ToJson() const {
    core::Json told = core::Json::Array();
    for (const Entry& each : entries) {
        core::Json entry = core::Json::Object({{"id", static_cast<int>(each.id)}, {"body", each.body}});
        if (each.IsValue()) entry.Set("subject", each.subject);
        // On a connection it may go out at any moment, and the app may end before this is written again.
        if (each.isSent || NetManager::NetIsOpen()) entry.Set("sent", true);
        if (each.Is(Telling::Accepted)) entry.Set("accepted", true);
        if (each.IsChoice() && each.Is(Telling::Refused)) entry.Set("refused", true);
        if (!each.isShown) entry.Set("shown", false);
        if (!each.texts.IsNull()) entry.Set("texts", each.texts);
        if (!each.time.empty()) entry.Set("time", each.time);
        told.Add(entry);
    }
    return core::Json::Object({{"book", book},
                               {"next", nextChapter},
                               {"version", version},
                               {"anew", mayBeAnew},
                               {"chat", chat},
                               {"told", told}});
}

Journal Journal::FromJson(const core::Json& json) {
    Journal journal;
    journal.book = json.GetText("book");
    journal.nextChapter = json.GetInt("next");
    journal.version = json.GetText("version");
    journal.mayBeAnew = json.GetBool("anew");
    journal.chat = json["chat"];
    journal.isUnsure = true;
    for (const core::Json& each : json["told"].Items()) {
        Entry& entry = journal.entries.emplace_back();
        entry.id = static_cast<ENetProtocolId>(each.GetInt("id"));
        entry.body = each["body"];
        entry.subject = each.GetText("subject");
        entry.isSent = each.GetBool("sent");
        if (each.GetBool("accepted")) entry.Settle(Telling::Accepted);
        if (each.GetBool("refused")) entry.Settle(Telling::Refused);
        entry.isShown = each.GetBool("shown", true);
        entry.texts = each["texts"];
        entry.time = each.GetText("time");
    }
    journal.CutBehindPlace();
    return journal;
}

}  // namespace session
