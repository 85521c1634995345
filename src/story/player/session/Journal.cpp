#include "story/player/session/Journal.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "story/player/session/Session.h"

namespace session {
namespace {

constexpr int kMostDoublings = 5;  // of the pause between two questions
// Seconds for which a place waits for values that are refused. At the end of a chapter the reader sees nothing go on.
constexpr double kPatience = 60, kPatienceAtEnd = 6;

double Now() { return engine::Engine::Get().time.app; }

bool IsOpenChoice(const Entry& entry) { return entry.IsChoice() && !entry.IsAccepted(); }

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

void Entry::End(bool isRefused) {
    const auto ended = std::make_shared<Question>();
    ended->isOpen = false;
    ended->isSent = isSent = true;
    ended->isRefused = isRefused;
    question = ended;
}

void Entry::Send() {
    if (id == ENetProtocolId::PreSelectChapter || id == ENetProtocolId::Achievement) {
        NetProtocolManager::Send(id, body, false);
        return Accept();  // the server never answers these
    }
    isSent = true;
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
    if (choice != entries.end()) choice->Refuse();
}

void Journal::Leave() {
    isOpen = false;
    CutBehindPlace();
}

void Journal::TakeEnd() {
    CutBehindPlace();
    if (!entries.empty()) entries.back().Accept();
    ForgetAccepted();
}

void Journal::CutBehindPlace() {
    const auto place = std::find_if(entries.rbegin(), entries.rend(), [](const Entry& each) { return each.IsPlace(); });
    entries.erase(place.base(), entries.end());
}

void Journal::CutAtRefusedChoice() {
    const auto isIt = [](const Entry& each) { return each.IsChoice() && each.IsRefused(); };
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
    if (isGivenUp) return;
    isUnsure |= Now() >= nextQuestion && Misses();
    if (isUnsure) return AskWhereItStands();
    ForgetAccepted();
    if (IsAccepted()) {
        questions = 0;
        AskSoon();
    }
    bool isIncomplete = false;
    for (Entry& each : entries) {
        if (!each.question && each.IsEnd() && !MayEnd()) return;
        // A value that is refused for so long may never be taken, and the place counts for more.
        const bool hasPatience = questions == 0 || Now() - firstQuestion < (AwaitsEnd() ? kPatienceAtEnd : kPatience);
        if (!each.question && each.IsPlace() && isIncomplete && hasPatience) return;
        if (!each.question) each.Send();
        if (IsOpenChoice(each)) return;
        isIncomplete |= each.IsValue() && !each.IsAccepted();
    }
}

// Something was refused, or its answer is lost. For a choice and for the end of a chapter the reader waits, and is
// told.
bool Journal::Misses() const {
    const auto isAsked = [this](const Entry& each) {
        return each.question && (each.IsEnd() || (isOpen && IsOpenChoice(each) && !each.IsRefused()));
    };
    if (std::ranges::any_of(entries, isAsked)) return false;
    return std::ranges::any_of(entries, [this](const Entry& each) {
        return each.question && !each.IsAccepted() && !each.IsAwaited() && !(isOpen && each.IsChoice());
    });
}

// What is refused in front of the end has to be told again before it.
bool Journal::MayEnd() const {
    return std::ranges::none_of(
        entries, [](const Entry& each) { return IsOpenChoice(each) || (each.IsValue() && each.IsAwaited()); });
}

void Journal::AskAgain() {
    isUnsure = true;
    AskSoon();
}

void Journal::AskWhereItStands() {
    if (!isOpen && IsAccepted()) return;  // whoever opens it will ask
    if (Now() < nextQuestion) return;
    constexpr double kFirstPause = 2;  // seconds
    nextQuestion = Now() + kFirstPause * (1 << (IsWaitedFor() ? 0 : std::min(questions, kMostDoublings)));
    if (questions++ == 0) firstQuestion = Now();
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
    const auto isAcceptedPlace = [](const Entry& each) { return each.IsPlace() && each.IsAccepted(); };
    const auto place = std::find_if(entries.rbegin(), entries.rend(), isAcceptedPlace);
    if (place == entries.rend()) return;
    std::vector<Entry> missing;
    Newer newer;
    for (auto each = std::next(place); each != entries.rend(); ++each)
        if (each->IsValue() && IsNewest(*each, newer) && !each->IsAccepted()) missing.push_back(std::move(*each));
    entries.erase(entries.begin(), std::prev(place.base()));
    entries.insert(entries.begin(), std::move_iterator(missing.rbegin()), std::move_iterator(missing.rend()));
}

// --- Where it stands

const Entry* Journal::Place() const {
    const auto place = std::find_if(entries.rbegin(), entries.rend(), [](const Entry& each) { return each.IsPlace(); });
    return place == entries.rend() ? nullptr : &*place;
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
    return std::ranges::any_of(entries, [](const Entry& each) { return IsOpenChoice(each) && !each.IsRefused(); });
}

bool Journal::AwaitsEnd() const { return std::ranges::any_of(entries, &Entry::IsEnd); }

bool Journal::IsAccepted() const { return std::ranges::all_of(entries, &Entry::IsAccepted); }

// --- Where the server has it

// The story names the next chapter, which may even be the same one, or it is a later one.
bool Journal::IsFollowing(const core::Json& gameInfo) const {
    const int there = gameInfo.GetInt("mainChptNo");
    if (nextChapter != 0) return there == nextChapter;
    return there >= chapter && gameInfo.GetText("chapterId") != Place()->body.GetText("chapterId");
}

const Entry* Journal::PlaceOf(const core::Json& gameInfo) const {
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
    // The answer to the end of a chapter was lost, and the next one waits.
    const auto isOver = [&](const Entry& each) {
        return mayBe(each) && each.IsAt(GameLogic::endKey) && row == GameLogic::startKey && IsFollowing(gameInfo);
    };
    auto place = std::find_if(entries.rbegin(), entries.rend(), isIt);
    if (place == entries.rend()) place = std::find_if(entries.rbegin(), entries.rend(), isOver);
    return place == entries.rend() ? nullptr : &*place;
}

void Journal::ReadOn(const core::Json& gameInfo) {
    isUnsure = isGivenUp = false;
    refusals = 0;
    question = nullptr;
    if (const Entry* const found = gameInfo.IsNull() ? nullptr : PlaceOf(gameInfo)) {
        Entry& place = entries[static_cast<std::size_t>(found - entries.data())];
        // The server may have it from before, so whether the values in front of it count is known by its answer alone.
        if (!place.IsAccepted())
            for (Entry* each = entries.data(); each != &place; ++each)
                if (each->IsValue()) each->question = nullptr;
        if (!place.IsAt(gameInfo.GetText("rowNo"))) {
            place = {.body = place.body};
            nextChapter = 0;
        }
        place.body.Set("rowNo", gameInfo["rowNo"]).Set("chapterId", gameInfo.GetText("chapterId"));
        place.time = gameInfo.GetText("updateTime");
        place.Accept();
        chapter = gameInfo.GetInt("mainChptNo");
        version = gameInfo.GetText("chapterVer");
        mayBeAnew = false;
    }
    ForgetAccepted();
    const bool misses = !entries.empty() && entries.front().IsValue();  // which only count with a place behind them
    for (Entry& each : entries) {
        if (each.IsChoice() && HasChoice(gameInfo, each.body)) each.Accept();
        // A choice may cost something, so it is never repeated on a guess.
        const bool mayBeTold = each.IsChoice() ? !gameInfo.IsNull() && !each.IsRefused() : true;
        const bool isThere = each.IsAccepted() && (each.IsChoice() || (each.IsPlace() && !misses));
        if (mayBeTold && !isThere) each.question = nullptr;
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
        if (each.isSent) entry.Set("sent", true);
        if (each.IsAccepted()) entry.Set("accepted", true);
        if (each.IsChoice() && each.IsRefused()) entry.Set("refused", true);
        if (!each.isShown) entry.Set("shown", false);
        if (!each.texts.IsNull()) entry.Set("texts", each.texts);
        if (!each.time.empty()) entry.Set("time", each.time);
        told.Add(entry);
    }
    return core::Json::Object({{"book", book},
                               {"chapter", chapter},
                               {"next", nextChapter},
                               {"version", version},
                               {"anew", mayBeAnew},
                               {"told", told}});
}

Journal Journal::FromJson(const core::Json& json) {
    Journal journal;
    journal.book = json.GetText("book");
    journal.chapter = json.GetInt("chapter");
    journal.nextChapter = json.GetInt("next");
    journal.version = json.GetText("version");
    journal.mayBeAnew = json.GetBool("anew");
    journal.isUnsure = true;
    for (const core::Json& each : json["told"].Items()) {
        Entry& entry = journal.entries.emplace_back();
        entry.id = static_cast<ENetProtocolId>(each.GetInt("id"));
        entry.body = each["body"];
        entry.subject = each.GetText("subject");
        entry.isSent = each.GetBool("sent");
        if (each.GetBool("accepted")) entry.Accept();
        if (each.GetBool("refused")) entry.Refuse();
        entry.isShown = each.GetBool("shown", true);
        entry.texts = each["texts"];
        entry.time = each.GetText("time");
    }
    journal.CutBehindPlace();
    return journal;
}

}  // namespace session
