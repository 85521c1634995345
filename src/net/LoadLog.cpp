// The event log of NetManager: how long the steps of a start and of opening a book take. Its addresses and records lie
// in the logs of servers, so they name the device by its digest.

#include <fmt/core.h>

#include <cmath>

#include "app/Config.h"
#include "app/Platform.h"
#include "app/SystemLogic.h"
#include "app/start/MainLogic.h"
#include "app/time/VexTimer.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/transport/HttpClient.h"
#include "story/player/GameLogic.h"

namespace {

// The stopwatch that runs across all steps of opening a book, next to the one that each step has
// of its own.
constexpr const char* kWholeBook = "StaticLoadBook";

// Memory and top clock rate, joined as in 3800_2400. The kernel states the rate in kilohertz, so
// 2400000 becomes 2400; where the file cannot be read, it is 0. The static keeps the rate after
// the first call.
std::string DeviceDescription() {
    static const int megahertz = [] {
        const auto text = core::Files::Read("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq");
        return text ? std::atoi(text->c_str()) / 1000 : 0;
    }();
    return fmt::format("{}_{}", engine::Device::MemoryMegabytes(), megahertz);
}

std::string PhoneModel() { return engine::Device::Model() + "_" + engine::Device::Name(); }

// Up to two decimals and no zero that says nothing: 1.5, .25, and nothing at all for 0.
std::string ShortNumber(double value) {
    // 1.5 is written as 1.50 and loses its last zero. 10 is written as 10.00, and the point stops
    // the trimming, so the zero of 10 survives. 0 goes from 0.00 to "0.", to "0" and then to
    // nothing.
    std::string text = fmt::format("{:.2f}", value);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    if (text.starts_with('0')) text.erase(0, 1);
    return text;
}

// Seconds since the stopwatch began, which ends here.
double Stop(const std::string& name) {
    // The stopwatch counts milliseconds. It has to be read before it is removed.
    const double seconds = VexTimer::End(name) / 1000;
    VexTimer::Remove(name);
    return seconds;
}

// The fields that every record for the socket begins with; the callers add their own.
// SystemLogic::instance must exist by then.
core::Json Record(const std::string& logId) {
    SystemLogic& device = *SystemLogic::instance;
    core::Json record = core::Json::Object({{"logId", logId}, {"deviceId", device.deviceDigest()}});
    return record.Set("platform", Platform::GetPlatFormPathIndex()).Set("appVer", device.appVersion());
}

// An empty text leaves the field out altogether.
void SetText(core::Json& record, const char* name, const std::string& text) {
    if (!text.empty()) record.Set(name, text);
}
// Empty text leaves the field out, but text that cannot be parsed as an integer is recorded as 0.
void SetNumber(core::Json& record, const char* name, const std::string& text) {
    if (!text.empty()) record.Set(name, core::TryParseInteger<std::int64_t>(text).value_or(0));
}

void SendRecord(const core::Json& record) { NetProtocolManager::Send(ENetProtocolId::SendStatisticsLog, record, true); }

// The first steps may end before there is a connection.
void SendOverHttp(const std::string& logId, const HttpRequest::Fields& more, const std::string& port = {}) {
    SystemLogic& device = *SystemLogic::instance;
    HttpRequest::Fields fields{{"appVer", device.appVersion()},
                               {"platform", std::to_string(Platform::GetPlatFormPathIndex())},
                               {"deviceId", device.deviceDigest()},
                               {"logId", logId}};
    fields.insert(fields.end(), more.begin(), more.end());
    std::string query;
    // The first pair follows a "?", the later ones an "&". Only the values are escaped, so the
    // names have to be plain text.
    for (const auto& [name, value] : fields)
        query += (query.empty() ? "?" : "&") + name + "=" + HttpClient::Escape(value);
    const std::string url = NetManager::AddressServiceUrl(port + "/log/eventlog" + query);
    core::Log::Info("get serverAddress：{}", NetProtocolManager::ForLog(url));
    // No callback is given, so nothing here learns whether the record arrived.
    HttpClient::Send(nullptr, {.url = url});
}

}  // namespace

// A step is reported twice: its start begins a stopwatch under the step's name, and its end
// reports the seconds since. The order of ELoadMainProcess decides the way: steps up to UserLogin
// go over HTTP, later ones over the socket. A new step's place in that enumeration therefore
// matters.
void NetManager::SendStaticLoadMain(ELoadMainProcess step, bool isStart, const std::string& errorMsg) {
    if (!Config::IS_OPEN_SEND_STATICS_LOG) return;
    const std::string name(core::EnumName(step));
    double duration = 0;
    if (isStart) {
        VexTimer::Begin(name);
    } else {
        using enum ELoadMainProcess;
        const bool needsStart = step == GetInformation || step == GetBookInfo || step == GetRedDot ||
                                step == GetRecommendBook || step == GetBookShelf;
        // The end of one of these five steps is dropped unless its start was reported. The other
        // steps send their end in any case.
        if (needsStart && !VexTimer::IsHas(name)) return;
        duration = Stop(name);
    }
    const char* const edge = isStart ? "start" : "end";
    // The cast comes before the multiplication, so the result is a multiple of 1000: a time of 10
    // gives 7.5, then 7, then 7000.
    const int num2 = static_cast<int>(0.75 * engine::Engine::Get().time.real) * 1000;

    if (step <= ELoadMainProcess::UserLogin) {
        HttpRequest::Fields fields{{"phoneModel", PhoneModel()},
                                   {"num1", std::to_string(MainLogic::appLaunchCount)},
                                   {"txt1", edge},
                                   {"num2", std::to_string(num2)}};
        if (!errorMsg.empty()) fields.emplace_back("txt2", errorMsg);
        fields.emplace_back("txt3", DeviceDescription());
        // A start has the duration 0, which becomes an empty value here, whereas the record for
        // the socket carries the number 0.
        fields.emplace_back("segDuration", ShortNumber(duration));
        return SendOverHttp(name, fields);
    }
    core::Json record = Record(name);
    record.Set("num1", MainLogic::appLaunchCount).Set("segDuration", duration);
    record.Set("phoneModel", PhoneModel()).Set("num2", num2).Set("txt1", edge);
    SetText(record, "txt2", errorMsg);
    record.Set("txt3", DeviceDescription());
    SendRecord(record);
}

// The step's number is part of the log's name: step 3 is logged as LoadBook_3. Renumbering
// ELoadBookProcess would thus rename the entries.
void NetManager::SendStaticLoadBook(ELoadBookProcess step, bool isStart, const std::string& errorMsg) {
    if (!Config::IS_OPEN_SEND_LOADGMAE_LOG) return;
    const std::string name = fmt::format("LoadBook_{}", static_cast<int>(step));
    double duration = 0;
    int num2 = 0;
    if (isStart) {
        VexTimer::Begin(name);
        if (step == ELoadBookProcess::ReceiveServerInfo) VexTimer::Begin(kWholeBook);
    } else {
        // For an end, num2 is the milliseconds since ReceiveServerInfo began, while segDuration is
        // the seconds of this step alone. The shared stopwatch has to survive the steps between,
        // so only the end of StartGame removes it, after this reading.
        num2 = static_cast<int>(VexTimer::End(kWholeBook));
        if (step == ELoadBookProcess::StartGame) VexTimer::Remove(kWholeBook);
        duration = Stop(name);
    }
    core::Json record = Record(name);
    record.Set("bookId", GameLogic::currentBookId)
        .Set("mainChptNo", std::to_string(GameLogic::m_CurrentChapter.chapterIndex))
        .Set("num1", MainLogic::appLaunchCount)
        .Set("segDuration", duration)
        .Set("phoneModel", PhoneModel())
        .Set("num2", num2)
        .Set("num3", GameLogic::loadBookCount)
        .Set("txt1", isStart ? "start" : "end");
    SetText(record, "txt2", errorMsg);
    record.Set("txt3", DeviceDescription());
    SendRecord(record);
}

// Takes all values as text. Those that are empty do not appear in the record, and the three
// numbers are converted on the way.
void NetManager::SendStatisticsData(const std::string& logId, const std::string& bookId, const std::string& mainChptNo,
                                    const std::string& num1, const std::string& txt1, const std::string& num2,
                                    const std::string& txt2, const std::string& num3, const std::string& txt3) {
    if (!Config::IS_OPEN_SEND_STATICS_LOG) return;
    core::Json record = Record(logId);
    record.Set("phoneModel", PhoneModel());
    SetText(record, "bookId", bookId);
    SetText(record, "mainChptNo", mainChptNo);
    SetNumber(record, "num1", num1);
    SetText(record, "txt1", txt1);
    SetNumber(record, "num2", num2);
    SetText(record, "txt2", txt2);
    SetNumber(record, "num3", num3);
    SetText(record, "txt3", txt3);
    SendRecord(record);
}

void NetManager::SendHttpStaticsLog(const std::string& logId) {
    if (!Config::IS_OPEN_SEND_STATICS_LOG) return;
    // An address without a colon gets the port: "host" leads to host:8081/log/eventlog, while
    // "host:90" stays as it is.
    const bool hasPort = Config::choiceServerAddress.find(':') != std::string::npos;
    SendOverHttp(logId, {}, hasPort ? "" : ":8081");
}
