// How long loading and reading took, and what was finished: for the server's log and the statistics.

#include <fmt/chrono.h>

#include <cmath>

#include "app/helpers/Extensions.h"
#include "app/time/VexTimer.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "sdk/StatisticsSDK.h"
#include "story/player/session/Session.h"

namespace {

// The server knows a step by its place here, from 1.
constexpr std::string_view kLoadSteps[] = {"ReceiveServerInfo",
                                           "LoadInit",
                                           "LoadChapter",
                                           "DownloadBookChapterByWebCompleted",
                                           "LoadChapterCompleted",
                                           "DownloadBookCompareFileByWebCompleted",
                                           "DownloadBookCompareFileCompleted",
                                           "DownloadBookByWebCompleted",
                                           "LoadBookInfoCompleted",
                                           "LoadParseText",
                                           "LoadGameStartDownJson",
                                           "DownloadResCompleted",
                                           "LoadABFile",
                                           "AudioPreLoadABFileCompleted",
                                           "ResMangerPreLoadABFileCompleted",
                                           "UIAndEffectPreLoadABFileCompleted",
                                           "LoadABFileCompleted",
                                           "LoadUIMemRes",
                                           "PreLoadUIMemResCompleted",
                                           "PreLoadCharacterMemRes",
                                           "StartGame"};
// StartOrEndLoadGameSend starts and removes the watch of this name, and AddLoadGameTimeTick reads
// it.
constexpr const char* kLoadWatch = "loadGameSend";

// Rounds up, so 1200 milliseconds become "2" and exactly 2000 also give "2".
std::string WholeSeconds(double milliseconds) { return fmt::format("{:.0f}", std::ceil(milliseconds / 1000)); }

// Sends the event at every `count`th time.
void CountUpTo(int count, const std::string& counter, const std::string& event) {
    // With a count of 3, the first two calls end here. The third sends the event and clears the
    // counter, so the next round starts afresh.
    if (StatisticsSDK::AddAccumlative(counter, 1) < count) return;
    StatisticsSDK::Instance->SendEvent(event, session::BookBody());
    StatisticsSDK::ClearAccumlative(counter);
}

}  // namespace

// --- The server's log of a load

const std::map<std::string, std::string>& session::LoadStepNumbers() {
    static const auto numbers = [] {
        std::map<std::string, std::string> made;
        // The number grows before it is written, so LoadInit gets "2" and StartGame, the last,
        // "21". A step put in between would shift the numbers of those behind it.
        for (int number = 0; const std::string_view step : kLoadSteps) made.emplace(step, std::to_string(++number));
        return made;
    }();
    return numbers;
}

// Both the start and the end empty the collected text. After the end loadGameTime has no value,
// which makes AddLoadGameTimeTick ignore later steps. StartGame therefore ticks its own step
// before it calls this.
void GameLogic::StartOrEndLoadGameSend(bool isStart) {
    loadGameTime = isStart ? std::optional(engine::Engine::Get().clock.Now()) : std::nullopt;
    isStart ? VexTimer::Begin(kLoadWatch) : VexTimer::Remove(kLoadWatch);
    stackContent.clear();
}

void GameLogic::AddLoadGameTimeTick(const std::string& step) {
    const ChapterNum& chapter = m_CurrentChapter;
    if (currentBookId.empty() || chapter.chapterIndex == -1 || chapter.chapterSubIndex == -1 || !loadGameTime) return;
    // The step's text must match an entry of kLoadSteps to find its number, so a renamed step
    // needs the same change there.
    const std::string number = Extensions::GetValue(session::LoadStepNumbers(), step);
    // LoadInit at 1234 milliseconds is written as "2:1.234". With LoadChapter at 2000 the text
    // becomes "2:1.234,3:2.000".
    stackContent +=
        fmt::format("{}{}:{:.3f}", stackContent.empty() ? "" : ",", number, VexTimer::End(kLoadWatch) / 1000);
    core::Log::Info("StackContent: {}", stackContent);
    // Cut down to whole seconds, and written in UTC by gmtime, so the device's time zone plays no
    // part.
    const std::time_t entered = std::chrono::floor<std::chrono::seconds>(*loadGameTime).time_since_epoch().count();
    // Each step sends the whole text so far, not just its own piece. A load that breaks off still
    // leaves the steps it had reached.
    SendLoadGameLog(fmt::format("{:%Y-%m-%d %H:%M:%S}", fmt::gmtime(entered)), stackContent);
}

void GameLogic::SendLoadGameLog(const std::string& enterTime, const std::string& info) {
    // A quick next chapter is "0", a first load "2", and every other way in "1".
    const char* const mode = eLoadGameFromWhere == ELoadGameFromWhere::QuickNextChapter ? "0"
                             : eLoadGameFromWhere == ELoadGameFromWhere::First          ? "2"
                                                                                        : "1";
    core::Json body = session::BookBody();
    body.Set("mainChptNo", std::to_string(m_CurrentChapter.chapterIndex));
    body.Set("subChptNo", std::to_string(m_CurrentChapter.chapterSubIndex));
    body.Set("enterMode", mode).Set("enterTime", enterTime).Set("info", info);
    // Without a reader the log is put together but not sent.
    if (session::HasReader()) NetProtocolManager::Send(ENetProtocolId::SendLoadGameLog, body, false);
}

// --- Statistics. The services know the events by these names, with and without "_".

namespace session {

std::string ChapterTag() { return GameLogic::currentBookId + "_" + GameLogic::m_CurrentChapter.GetChapterCombineId(); }

// Reads the watches that LoadGame and ReadChapter have started, so it belongs after both.
// StartGame calls it once the story runs, and not for text-only reading.
void ReportLoadTimes() {
    StatisticsSDK& statistics = *StatisticsSDK::Instance;
    statistics.Trigger("loadgame1" + ChapterTag(), {WholeSeconds(VexTimer::End("loadgame1"))});
    if (const double load = VexTimer::End("loadgame2"); load > 0)
        statistics.Trigger("loadgame2_" + ChapterTag(), {WholeSeconds(load)});

    const double download = VexTimer::End("downloadtime");
    const std::int64_t completed = VexTimer::GetTickTicks("downloadtime", "downloadcompleted");
    // Without a running time or a noted completion there is no pair to send.
    if (download <= 0 || completed == 0) return;
    // From the watch's start to the tick that LoadStage sets on entry. The value before it in the
    // event runs on until now, so it also covers the loading of the stage.
    const std::int64_t ticks = completed - VexTimer::GetBeginTicks("downloadtime");
    statistics.Trigger("downloadtime_" + ChapterTag(), {fmt::format("{}_{}", download, ticks / 1000)});
}

void ReportReadingTime() {
    const double milliseconds = VexTimer::End("readingBook");
    if (milliseconds > 0) StatisticsSDK::Instance->ReadBookTime(GameLogic::currentBookId, milliseconds / 1000);
    // StartGame begins this watch only when there is none. If it stayed, the next book would go on
    // counting from this one's start.
    VexTimer::Remove("readingBook");
}

void ReportChapterEnd() {
    const std::string& book = GameLogic::currentBookId;
    // The counters carry the book, so chapters of different books do not add up, while the event
    // names are the same for all. Each counter clears itself: six chapters send the first event
    // twice and the second once.
    CountUpTo(3, "finishChapterCount3_" + book, "finishChapterCount3_");
    CountUpTo(5, "finishChapterCount5_" + book, "finishChapterCount5");
    StatisticsSDK::Instance->SendChapterEnd(book, GameLogic::m_CurrentChapter.GetChapterCombineId());
}

void ReportBookEnd() {
    StatisticsSDK::Instance->SendBookEnd(GameLogic::currentBookId, GameLogic::m_CurrentChapter.GetChapterCombineId());
    // These counters do not name a book, so they count ends across all books.
    CountUpTo(2, "finishBookCount2", "finishBookCount2");
    CountUpTo(3, "finishBookCount3", "finishBookCount3");
}

}  // namespace session
