#include "story/player/session/Journal.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "net/NetProtocolManager.h"
#include "story/player/GameLogic.h"

namespace session {
namespace {

bool IsOpenChoice(const Told& entry) { return entry.IsChoice() && !entry.IsAccepted(); }

// The answer to the end of a chapter was lost, and the next one waits. The server would refuse what it was told before.
bool IsOver(const Told& place, const core::Json& gameInfo) {
    return place.IsPlace() && place.body.GetText("rowNo") == GameLogic::endKey &&
           gameInfo.GetText("rowNo") == GameLogic::startKey &&
           gameInfo.GetText("chapterId") != place.body.GetText("chapterId");
}

bool HasChoice(const core::Json& gameInfo, const core::Json& choice) {
    const auto isIt = [&choice](const core::Json& each) {
        return each.GetText("rowNo") == choice.GetText("rowNo") && each.GetText("keyName") == choice.GetText("keyName");
    };
    return gameInfo.GetText("chapterId") == choice.GetText("chapterId") &&
           std::ranges::any_of(gameInfo["optionList"].Items(), isIt);
}

}  // namespace

// --- One entry

void Told::End(bool isRefused) {
    const auto ended = std::make_shared<Question>();
    ended->isOpen = false;
    ended->isSent = isSent = true;
    ended->isRefused = isRefused;
    question = ended;
}

void Told::Send() {
    if (id == ENetProtocolId::PreSelectChapter || id == ENetProtocolId::Achievement) {
        NetProtocolManager::Send(id, body, false);
        return Accept();  // the server never answers these
    }
    isSent = true;
    time.clear();
    question = IsEnd() ? NetProtocolManager::AskOnce(id, body) : NetProtocolManager::Tell(id, body);
}

// --- The list

void Story::Add(Told entry) {
    if (entry.IsValue()) {
        const auto since =
            std::find_if_not(told.rbegin(), told.rend(), [](const Told& each) { return each.IsValue(); });
        const auto isOlder = [&entry](const Told& each) {
            return each.id == entry.id && each.subject == entry.subject;
        };
        told.erase(std::remove_if(since.base(), told.end(), isOlder), told.end());
    }
    told.push_back(std::move(entry));
}

void Story::TellOn() {
    if (isUnsure) return;
    ForgetAccepted();
    bool isBehindMissing = false;
    for (Told& each : told) {
        if (IsOpenChoice(each)) {
            if (!each.question) each.Send();
            return;
        }
        if (each.IsEnd() && !each.question) return TellEnd();
        isBehindMissing |= !each.IsAccepted() && !each.IsOnItsWay();
        if (isBehindMissing && !each.IsChoice()) each.Send();
    }
}

void Story::TellEnd() {
    const auto end = std::ranges::find_if(told, &Told::IsEnd);
    if (isUnsure || end == told.end() || end->question) return;
    const auto mayBeRefused = [](const Told& each) {
        return IsOpenChoice(each) || (each.IsValue() && each.IsOnItsWay() && !each.question->IsLate());
    };
    if (std::none_of(told.begin(), end, mayBeRefused)) end->Send();
}

// In front of an accepted place remains what the server has refused or never got.
void Story::ForgetAccepted() {
    const auto isAcceptedPlace = [](const Told& each) { return each.IsPlace() && each.IsAccepted(); };
    const auto place = std::find_if(told.rbegin(), told.rend(), isAcceptedPlace);
    if (place == told.rend()) return;
    std::vector<Told> missing;
    std::set<std::pair<ENetProtocolId, std::string>> newer;
    for (auto each = std::next(place); each != told.rend(); ++each) {
        if (!each->IsValue() || !newer.emplace(each->id, each->subject).second || each->IsAccepted()) continue;
        each->question = nullptr;
        missing.push_back(std::move(*each));
    }
    told.erase(told.begin(), std::prev(place.base()));
    told.insert(told.begin(), missing.rbegin(), missing.rend());
}

const Told* Story::Place() const {
    const auto place = std::find_if(told.rbegin(), told.rend(), [](const Told& each) { return each.IsPlace(); });
    return place == told.rend() ? nullptr : &*place;
}

Told* Story::Find(const QuestionRef& question) {
    const auto entry = std::ranges::find(told, question, &Told::question);
    return !question || entry == told.end() ? nullptr : &*entry;
}

bool Story::HasShown(const std::string& key) const {
    const Told* const place = Place();
    return place && place->isShown && key != GameLogic::startKey && place->body.GetText("rowNo") == key;
}

bool Story::AwaitsChoice() const {
    return std::ranges::any_of(told, [](const Told& each) { return IsOpenChoice(each) && !each.IsRefused(); });
}

bool Story::AwaitsEnd() const { return std::ranges::any_of(told, &Told::IsEnd); }

bool Story::IsAccepted() {
    ForgetAccepted();
    return std::ranges::all_of(told, &Told::IsAccepted);
}

bool Story::TakeRefusals() {
    constexpr int kMost = 3;  // of one entry: a server may never take it
    const bool isOver = std::ranges::any_of(told, [](const Told& each) { return each.IsEnd() && each.question; });
    if (isUnsure || isOver || AwaitsChoice()) return false;
    for (Told& each : told) {
        if (!each.IsRefused() || each.IsChoice() || each.refusals == kMost) continue;
        ++each.refusals;
        isUnsure = true;
    }
    return isUnsure;
}

// --- After a lost connection

const Told* Story::PlaceOf(const core::Json& gameInfo) const {
    const std::string row = gameInfo.GetText("rowNo"), chapter = gameInfo.GetText("chapterId");
    const std::string time = gameInfo.GetText("updateTime");
    const auto isIt = [&](const Told& each) {
        if (!each.isSent || (!each.time.empty() && each.time != time)) return false;
        const bool isThere =
            each.IsPlace() && each.body.GetText("rowNo") == row && each.body.GetText("chapterId") == chapter;
        return isThere || IsOver(each, gameInfo);
    };
    const auto place = std::find_if(told.rbegin(), told.rend(), isIt);
    return place == told.rend() ? nullptr : &*place;
}

void Story::BeginAgain(const core::Json& gameInfo) {
    isUnsure = false;
    const auto isOver = [&](const Told& each) { return IsOver(each, gameInfo); };
    if (const auto end = std::find_if(told.rbegin(), told.rend(), isOver); end != told.rend()) {
        end->Accept();
        told.erase(told.begin(), std::prev(end.base()));
    }
    ForgetAccepted();
    for (Told& each : told) {
        if (each.IsAccepted() && !each.IsValue()) continue;
        if (each.IsChoice() && HasChoice(gameInfo, each.body)) {
            each.Accept();
            continue;
        }
        // A choice may cost something, so it is never repeated on a guess.
        if (!each.IsChoice() || (!gameInfo.IsNull() && !each.IsRefused())) each.question = nullptr;
    }
}

void Story::CutBehindPlace() {
    const auto place = std::find_if(told.rbegin(), told.rend(), [](const Told& each) { return each.IsPlace(); });
    told.erase(place.base(), told.end());
}

void Story::CutAtRefusedChoice() {
    const auto isIt = [](const Told& each) { return each.IsChoice() && each.IsRefused(); };
    told.erase(std::ranges::find_if(told, isIt), told.end());
    CutBehindPlace();
}

void Story::RefuseOpenChoice() {
    const auto choice = std::ranges::find_if(told, IsOpenChoice);
    if (choice != told.end()) choice->Refuse();
}

// --- In a file

core::Json Story::ToJson() const {
    core::Json entries = core::Json::Array();
    for (const Told& each : told) {
        core::Json entry = core::Json::Object({{"id", static_cast<int>(each.id)}, {"body", each.body}});
        if (each.IsValue()) entry.Set("subject", each.subject);
        if (each.isSent) entry.Set("sent", true);
        if (each.IsAccepted()) entry.Set("accepted", true);
        if (each.IsChoice() && each.IsRefused()) entry.Set("refused", true);
        if (!each.isShown) entry.Set("shown", false);
        if (!each.texts.IsNull()) entry.Set("texts", each.texts);
        if (!each.time.empty()) entry.Set("time", each.time);
        entries.Add(entry);
    }
    return core::Json::Object({{"book", book}, {"told", entries}});
}

Story Story::FromJson(const core::Json& json) {
    Story story{json.GetText("book"), {}};
    for (const core::Json& entry : json["told"].Items()) {
        Told& told = story.told.emplace_back();
        told.id = static_cast<ENetProtocolId>(entry.GetInt("id"));
        told.body = entry["body"];
        told.subject = entry.GetText("subject");
        told.isSent = entry.GetBool("sent");
        if (entry.GetBool("accepted")) told.Accept();
        if (entry.GetBool("refused")) told.Refuse();
        told.isShown = entry.GetBool("shown", true);
        told.texts = entry["texts"];
        told.time = entry.GetText("time");
    }
    return story;
}

}  // namespace session
