// All stories of the reader that the server has not accepted as a whole, and the open one. They end with the reader:
// the next one has others, in a file of their own.

#include <algorithm>
#include <utility>

#include "app/Config.h"
#include "core/JsonFile.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "net/account/UserLogic.h"
#include "services/ReaderFile.h"
#include "story/player/session/Session.h"

namespace session {
namespace {

JournalRef FindJournal(const std::string& book) {
    const auto found = std::ranges::find(state.journals, book, &Journal::book);
    return found == state.journals.end() ? nullptr : *found;
}

JournalRef FindAsking(const NetProtocol& answer) {
    const auto asks = [&](const JournalRef& each) { return each->Asks(answer.question); };
    const auto found = std::ranges::find_if(state.journals, asks);
    return found == state.journals.end() ? nullptr : *found;
}

void Forget(const JournalRef& journal) { std::erase(state.journals, journal); }

// The server alone knows the place, but not whether its node was shown, nor its words, nor the chat above it.
bool IsDone(const JournalRef& journal) {
    const auto hasMore = [](const Entry& place) { return !place.isShown || !place.texts.IsNull(); };
    return !journal->isOpen && journal->IsAccepted() && journal->chat.IsNull() &&
           std::ranges::none_of(journal->entries, hasMore);
}

// --- The file

void Keep() {
    if (state.file.empty()) return;
    core::Json books = core::Json::Array();
    for (const JournalRef& each : state.journals)
        if (!IsDone(each)) books.Add(each->ToJson());
    if (books == state.kept) {
        state.isFull = false;
        return;
    }
    try {
        if (books.Count() == 0)
            core::JsonFile::Remove(state.file);
        else
            core::JsonFile::Write(state.file, books);
        state.kept = std::move(books);
        state.isFull = false;
    } catch (const std::exception& error) {
        // It is tried again until it holds, and said once.
        if (!std::exchange(state.isFull, true))
            core::Log::Warning("What was read last cannot be kept yet: {}", error.what());
    }
}

void Read() {
    state.kept = core::Json::Array();
    if (state.file.empty()) return;
    try {
        const std::optional<std::string> text = core::Files::Read(state.file);
        if (!text) return;
        core::Json books = core::JsonFile::Read(state.file, *text, core::Json::Array());
        for (const core::Json& each : books.Items())
            state.journals.push_back(std::make_shared<Journal>(Journal::FromJson(each)));
        state.kept = core::JsonFile::IsDamaged(state.file) ? core::Json() : std::move(books);
    } catch (const std::exception& error) {
        core::Log::Warning("What was read last cannot be read, and is put aside: {}", error.what());
        PutAside(state.file);
    }
}

void FollowReader() {
    const bool isAnybody = !LoginLogic::instance->onlyOnce;  // before, the device only knows who it was
    const std::string& reader = isAnybody ? UserLogic::instance->userData->userId() : "";
    if (reader == state.reader) return;
    if (openBook.journal->isOpen) GameLogic::ExitGame();
    Keep();
    state.reader = reader;
    state.file = reader.empty() ? "" : ReaderFile("reading/", ".json");
    state.journals.clear();
    Read();
}

// --- What the server says

void ReadOn(Journal& journal, const core::Json& gameInfo) {
    journal.ReadOn(gameInfo);
    Keep();  // what is told again from here on, the server has anew, and the app may end before it hears so
    if (!journal.isOpen) return;
    GameLogic::optionSending = journal.AwaitsChoice();
    GameLogic::sendTimer = 0;
}

// An end whose answer was lost has led to this chapter, and told again it would end that one, too: a book's end names
// no chapter, and a chapter may lead to itself.
bool EndsTwice(const Journal& journal, const core::Json& opened) {
    const auto end = std::ranges::find_if(journal.entries, &Entry::IsEnd);
    if (end == journal.entries.end() || opened.GetText("rowNo") != GameLogic::startKey) return false;
    const std::string ended = end->body.GetText("chapterId");
    return !journal.PlaceOf(opened)->IsAt(GameLogic::startKey) &&
           (ended.empty() || ended == opened.GetText("chapterId"));
}

void EndElsewhere(const JournalRef& journal, void (*leave)(const core::Json& place)) {
    Forget(journal);
    if (!journal->isOpen) return;
    CloseBox();
    leave(journal->LeftPlace());
}

}  // namespace

void HearWhereItStands(NetProtocol& gameInfo) {
    const JournalRef journal = FindAsking(gameInfo);
    if (!journal) return;
    // What was read of it stays here, for the day on which the book is back.
    if (gameInfo.code == NetProtocol::kTakenOut && journal->isOpen) return LeaveTakenOut(gameInfo);
    if (gameInfo.code != 0) return journal->AskWhichChapter();
    if (!journal->PlaceOf(gameInfo.data)) return EndElsewhere(journal, &OpenWhereItStands);
    const bool endsTwice = EndsTwice(*journal, gameInfo.data);
    ReadOn(*journal, gameInfo.data);
    if (!endsTwice) return;
    NetProtocol end;  // the reader has what follows
    end.data =
        core::Json::Object({{"nextChapter", true}, {"purchased", true}, {"chapterId", gameInfo.data["chapterId"]}});
    GameLogic::ReceiveChapterCompeted(end);
}

// The server does not open the chapter at which it has the reader: that may be the next one, which is not bought yet.
void HearWhichChapter(NetProtocol& detail) {
    const JournalRef journal = FindAsking(detail);
    if (!journal || detail.code != 0) return;
    const core::Json chapter = detail.data["readChapterId"];
    if (chapter.ToText() == journal->Place()->body.GetText("chapterId")) {
        if (journal->IsRefusedOften()) ReadOn(*journal, {});
        return;
    }
    const core::Json start = core::Json::Object(
        {{"chapterId", chapter}, {"mainChptNo", detail.data["readMainChptNo"]}, {"rowNo", GameLogic::startKey}});
    journal->PlaceOf(start) ? ReadOn(*journal, start) : EndElsewhere(journal, &LeaveForOtherDevice);
}

core::Json Open(const core::Json& gameInfo) {
    JournalRef journal = FindJournal(GameLogic::currentBookId);
    if (!journal || !journal->PlaceOf(gameInfo)) {
        Forget(journal);
        journal = NewJournal();
        journal->book = GameLogic::currentBookId;
        journal->Add(
            {.body = BookBody().Set("chapterId", gameInfo.GetText("chapterId")).Set("rowNo", gameInfo["rowNo"])});
        journal->entries.back().Settle(Telling::Accepted);
        if (HasReader()) state.journals.push_back(journal);
    }
    journal->ReadOn(gameInfo);
    journal->isOpen = true;
    Keep();
    // What was saved since the last chapter's end counts with this one.
    const JournalRef between = std::exchange(openBook.journal, journal);
    for (Entry& each : between->entries)
        if (each.IsValue() && each.body.GetText("bookId") == journal->book) journal->Add(std::move(each));
    GameLogic::optionSending = journal->AwaitsChoice();
    return journal->LaidOver(gameInfo);
}

Entry* FindEntry(const QuestionRef& question) {
    for (const JournalRef& each : state.journals)
        if (Entry* const found = each->Find(question)) return found;
    return nullptr;
}

void Close() {
    if (openBook.journal->isOpen) std::exchange(openBook.journal, NewJournal())->Leave();
}

// --- While the app runs

// The art preview would open a session, and overwrite what a reader has saved.
bool HasReader() { return !GameLogic::useLocalChapter && !Config::IS_PREVIEW_STATE; }

void Tell(Entry entry) {
    const bool isPlace = entry.IsPlace();
    openBook.journal->Add(std::move(entry));
    if (!HasReader()) return;
    if (!NetManager::NetIsOpen()) NetManager::WantConnection(openBook.journal->IsWaitedFor());
    if (isPlace) Keep();  // the server may accept it and refuse a value, and the app may end before it hears so
}

void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body) {
    Tell({.id = id, .body = body, .subject = subject});
}

void TellOn() {
    FollowReader();
    for (const JournalRef& each : state.journals) NetManager::NetIsOpen() ? each->TellOn() : each->LoseConnection();
    std::erase_if(state.journals, &IsDone);
    constexpr float kEvery = 0.5f;  // seconds
    if ((state.sinceKept += engine::Engine::Get().time.delta) < kEvery) return;
    state.sinceKept = 0;
    Keep();
}

}  // namespace session

bool GameLogic::IsPlaceKept() {
    return !session::state.isFull || std::ranges::all_of(session::state.journals, &session::Journal::IsAccepted);
}

void GameLogic::BeginAnew(const std::string& bookId) {
    if (const session::JournalRef journal = session::FindJournal(core::ToLower(bookId))) journal->GiveUp();
    session::Keep();
}

void GameLogic::HearBegunAnew(const std::string& bookId, int code) {
    const session::JournalRef journal = session::FindJournal(core::ToLower(bookId));
    if (!journal || !journal->IsGivenUp()) return;
    code == 0 ? session::Forget(journal) : journal->TakeUp(code != NetProtocol::kLost);
}

void GameLogic::NetReConnect(int, const EventArgs&) {
    for (const auto& each : session::state.journals) each->AskSoon();
}
