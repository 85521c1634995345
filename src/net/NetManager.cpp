/*
 * Keeps the app connected to its server through one WebSocket. ChoiceServerAddress may first ask
 * an address service over HTTP; ConnectServer then builds a new socket and opens it, and OnOpen,
 * OnClosed and OnError receive what becomes of it. After an error, TryConnect sets a timer whose
 * ReConnectCallBack connects again, until retryCount is used up and the reader may be asked. Two
 * flags keep these paths apart: isConnecting while a socket is being opened, isReConnect from the
 * setting of the timer until its attempt has ended.
 */
#include "net/NetManager.h"

#include <curl/curl.h>
#include <fmt/core.h>

#include <algorithm>

#include "app/Config.h"
#include "app/DL.h"
#include "app/EventManager.h"
#include "app/Platform.h"
#include "app/helpers/Singleton.h"
#include "app/time/CoroutineManager.h"
#include "app/time/TimeUtils.h"
#include "core/Digest.h"
#include "core/Gzip.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/platform/Driver.h"
#include "hotfix/ForScripts.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "net/transport/HttpClient.h"
#include "net/transport/WebSocket.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"

namespace {

constexpr int kAttempts = 5;
// From a fresh start, the five attempts wait 1, 3, 3, 3 and 3 seconds, 13 in all, plus the time
// that each attempt takes to fail.
constexpr float kFirstDelay = 1, kNextDelay = 3;  // seconds

UI::UIManager& Ui() { return *UI::UIManager::instance; }

// The publisher wants the socket's certificate checked. Then nobody on the way may say where else the socket is.
bool IsSecure() {
    // An index outside serverInfoList counts as not secure.
    const int entry = Config::connectServerIndex;
    return entry >= 0 && entry < std::ssize(Config::serverInfoList) &&
           Config::serverInfoList.begin()[entry].second.serverPath.starts_with("wss:");
}

// --- Frames. Both run on the I/O thread.

std::string Pack(std::string text) { return core::ToBase64(core::Gzip(text)); }

// Read does its work at once, as the capture is initialised; the returned task only has to hand
// the result to Take.
WebSocket::Setup::Task ReadPlain(std::string text) {
    return [reading = NetProtocolManager::Read(std::move(text))] { NetProtocolManager::Take(reading); };
}
// Undoes Pack in reverse order, Base64 first and then gzip, and allows no more than
// kLargestMessage for the unpacked text. Where FromBase64 yields nothing, the first problem text
// stands; an exception replaces it with its own.
WebSocket::Setup::Task ReadPacked(std::string frame) {
    std::string problem = "it is no Base64";
    try {
        if (const std::optional<std::string> packed = core::FromBase64(frame))
            return ReadPlain(core::Gunzip(*packed, WebSocket::kLargestMessage));
    } catch (const std::exception& error) {
        problem = error.what();
    }
    // The failure is a task like any other, so a frame that cannot be read costs a warning here
    // and nothing more.
    return [problem, size = frame.size()] {
        core::Log::Warning("A message of {} bytes from the server cannot be unpacked: {}", size, problem);
    };
}

}  // namespace

NetManager::NetManager() {
    // Static state such as isConnecting outlives an instance, so a new manager has to set it back.
    isConnecting = isReConnect = getSeverAddressFirst = retryWithoutTip = false;
    isForeceRetry = needRetryServerNet = true;
    netErrorAction.clear();
}
NetManager::~NetManager() = default;

void NetManager::Init() {
    retryCount = kAttempts;
    retryDelay = 2;
    curTryDelay = kFirstDelay;
    // This only prepares the socket; ConnectServer or Connect opens it. On the first call there is
    // no older socket, so nothing is reported to NetProtocolManager, whose Init comes after.
    UpdateCurrentConnectServer();
    NetProtocolManager::Init();
    AddSituations();
}

// For driven runs in which another program makes the trouble, and so has to keep pace with the app.
void NetManager::AddSituations() {
    engine::Driver::AddSituation("real-time", [] { instance->realTime.emplace(); });
    // The wait of 3 seconds before a retry becomes 0.03.
    engine::Driver::AddSituation("quick-retries", [] { instance->timeScale = 0.01f; });
}

// --- Finding the server

void NetManager::ChoiceServerAddress() {
    // ConnectServer sets getSeverAddressFirst, so from the first attempt on, the address is asked
    // for without a look at isReachable.
    if (getSeverAddressFirst || isReachable)
        GetAddressFromServer();
    else
        AskAgainLater("Message_NetErrorCheck");
}

namespace {

// The next question to the address service, and the box that tells of its silence. Of one run of the app.
struct NextQuestion : Singleton<NextQuestion> {
    TimerRef timer;
    std::string box;

    void AskSoon() { timer->ResetLength(1); }
    // The box is recognised by the action behind its button. A message box that belongs to other
    // code is thus neither taken for this one nor closed by End.
    bool IsTold() { return UI::CtrlMessageBox::Asks({this, &NextQuestion::AskSoon}); }
    void End() {
        if (timer) timer->Shutdown();
        if (IsTold()) Ui().ClosePanel(UI::EUIPanel::UIMessageBox);
    }
};

}  // namespace

// It goes on by itself, and sooner when the reader says so.
void NetManager::AskAgainLater(const char* box) {
    NextQuestion& next = *NextQuestion::Instance();
    if (!next.timer) next.timer = Timer::Create(TimerType::Real, {instance, &NetManager::CheckNetStateAgain});
    // There is one timer for all calls, so a repeated call sets its length anew instead of adding
    // a second question.
    next.timer->ResetLength(kNextDelay);
    // The same text is not opened again while it is showing; a different one is.
    if (next.IsTold() && next.box == box) return;
    next.box = box;
    Ui().OpenPanel_MessageBox(box, "", {&next, &NextQuestion::AskSoon}, nullptr, 0);
}

std::string NetManager::AddressServiceUrl(const std::string& path) {
    const std::string& host = Config::choiceServerAddress;
    const std::size_t scheme = host.find("://");
    if (IsSecure()) return "https://" + host.substr(scheme == host.npos ? 0 : scheme + 3) + path;
    return (scheme == host.npos ? "http://" : "") + host + path;
}

void NetManager::GetAddressFromServer() {
    // Only the last entry of serverInfoList has its address looked up: with three entries, index 2
    // asks the service, and 0 and 1 connect at once.
    if (Config::connectServerIndex != static_cast<int>(Config::serverInfoList.size()) - 1) return ConnectServer();
    const int platform = Platform::GetPlatFormPathIndex() == 2 ? 2 : 1;
    const std::string url = AddressServiceUrl(
        fmt::format("/srv/whichsrv?appver={}&platform={}", HttpClient::Escape(Config::appVersion), platform));
    core::Log::Info("get serverAddress：{}", url);
    HttpClient::Send(instance, {.url = url, .onlySecure = IsSecure()}, &NetManager::OnRequestFinishedCallBack);
}

void NetManager::OnRequestFinishedCallBack(HttpResponse& response) {
    // Status 0 means that no answer came. The question is repeated only as long as no connection
    // has been tried; after that, the silence of the service no longer matters.
    if (response.status == 0) {
        if (!getSeverAddressFirst) AskAgainLater("Message_NetErrorCheckPermission");
        return;
    }
    core::Log::Info(response.body);
    core::Json reply;
    try {
        reply = core::Json::Parse(response.body);
    } catch (const core::JsonError&) {
        // The addresses that the app knows will do.
    }
    const std::string socket = reply.GetText("serverWsUrl");
    std::string content = reply.GetText("cdnUrl");
    // The two addresses are taken together or not at all, so a single plain one is enough to
    // reject both.
    if (IsSecure() && !(socket.starts_with("wss:") && content.starts_with("https:"))) {
        core::Log::Warning("The address service names no secure addresses, so those in assets/config.json stay.");
    } else if (!socket.empty() && !content.empty()) {
        if (!content.ends_with('/')) content += '/';
        Config::ChangeServerAddress(socket, content);
        // curl_getdate returns -1 for a date that is absent or unreadable, and the server time is
        // then left alone. TakeServerTime gets milliseconds, hence the factor.
        const std::int64_t seconds = curl_getdate(std::string(response.Header("date")).c_str(), nullptr);
        if (seconds > 0) Utils::TimeUtils::TakeServerTime(seconds * 1000);
    }
    // A service that was slow was asked twice, and the first answer may have done.
    if (!NetIsOpen()) ConnectServer();
}

// End comes first, so that neither the timer nor its box goes on asking.
// UpdateCurrentConnectServer clears isConnecting, without which Connect would do nothing if an
// earlier attempt were still pending.
void NetManager::ConnectServer() {
    getSeverAddressFirst = true;
    NextQuestion::Instance()->End();
    UpdateCurrentConnectServer();
    Connect();
}

void NetManager::UpdateCurrentConnectServer() {
    // One that is replaced says nothing of its end.
    if (NetIsOpen()) NetProtocolManager::instance->OnDisconnected();
    address = Config::serverPath;
    isConnecting = false;
    core::Log::Info("server URL={}", address);
    // Server index 0 exchanges plain text; every other index packs and unpacks its frames.
    const bool isPlain = Config::connectServerIndex == 0;
    auto socket = std::make_unique<WebSocket>(WebSocket::Setup{.url = address,
                                                               .protocol = Config::Value("socketProtocol").ToText(),
                                                               .read = isPlain ? &ReadPlain : &ReadPacked,
                                                               .pack = isPlain ? nullptr : &Pack});
    // The handlers are in place before the socket is stored, so Connect cannot open one whose end
    // would go unnoticed.
    socket->onOpen = {instance, &NetManager::OnOpen};
    socket->onClosed = {instance, &NetManager::OnClosed};
    socket->onError = {instance, &NetManager::OnError};
    instance->webSocket = std::move(socket);
}

void NetManager::Connect() {
    // The exchange sets the flag and tests its old value in one step, so a second call during an
    // attempt does nothing. Without a socket, the flag is not touched.
    if (!instance->webSocket || std::exchange(isConnecting, true)) return;
    instance->webSocket->Open();
}

// --- The connection

bool NetManager::NetIsOpen() { return instance->webSocket && instance->webSocket->IsOpen(); }

// Text is not queued here: without an open connection it is dropped, though the call may still
// start a retry.
void NetManager::Send(const std::string& text, bool isForceNet) {
    WantConnection(isForceNet);
    if (NetIsOpen()) instance->webSocket->Send(text);
}

// The latest call decides isForeceRetry, and with it whether StopsReader may hold the reader up.
// Without isForceNet, a missing connection changes only the two flags, and no attempt is started.
void NetManager::WantConnection(bool isForceNet) {
    needRetryServerNet = true;
    isForeceRetry = isForceNet;
    if (NetIsOpen() || !isForceNet) return;
    TryConnect();
    core::Log::Warning("网络连接websocket服务器 未连接，请检查网络!!");
}

// If isReConnect stayed true after a cancelled attempt, every later TryConnect would return at its
// first line. A retry that is still waiting for its timer keeps the flag.
void NetManager::Close() {
    // One that never opened leaves nobody who would end the attempt.
    if (std::exchange(isConnecting, false)) isReConnect = false;
    if (instance->webSocket) instance->webSocket->Close();
    core::Log::Info("网络操作连接关闭");
}

void NetManager::Abandon(const std::string& reason) {
    if (NetIsOpen()) instance->webSocket->Abandon(reason);
}

// Lowers both flags and restores the full count, so that the next loss can begin a new series of
// attempts.
void NetManager::OnOpen() {
    isConnecting = false;
    EventManager::SendEvent(EEvent::Net_Connect_Ret, {1});
    retryCount = kAttempts;
    isReConnect = false;
    Ui().ClosePanel_Waitting();
    core::Log::Info("网络连接成功");
}

// Unlike OnError, this does not call TryConnect itself.
void NetManager::OnClosed() {
    isConnecting = false;
    NetProtocolManager::instance->OnDisconnected();
    EventManager::SendEvent(EEvent::Net_Close_Ret, {0});
    core::Log::Warning("网络被断开: ");
    Ui().ClosePanel_Waitting();
}

void NetManager::OnError(const std::string& reason, int status) {
    const std::string answer =
        status ? fmt::format("Status Code from Server: {} and Message: {}", status, reason) : reason;
    core::Log::Warning("网络出现错误: {}", answer);
    // Both flags must fall before TryConnect below, which returns at once while isReConnect is
    // true.
    isConnecting = isReConnect = false;
    Ui().ClosePanel_Waitting();
    NetProtocolManager::instance->OnDisconnected();
    TryConnect();
    EventManager::SendEvent(EEvent::Net_Connect_Ret, {0});
    BookLogic::Instance->NetworkConnectionFailure();
}

// --- Its return

void NetManager::OpenRetryServer() {
    needRetryServerNet = true;
    if (!NetIsOpen()) TryConnect();
}

// Removes the first match only, so an action that was added twice stays in the list once.
void NetManager::RemoveNetErrorCallBack(const NetErrorAction& callback) {
    const auto found = std::ranges::find(netErrorAction, callback);
    if (found != netErrorAction.end()) netErrorAction.erase(found);
}

// Nothing may replace or cover the box about another device: only its answer leads to a login again.
static bool TellsReader() { return LoginLogic::instance->isResourcesReady && !LoginLogic::instance->isPause; }

// A book goes on without a connection, and says itself when it cannot (session/Waiting.cpp).
static bool StopsReader() { return TellsReader() && NetManager::isForeceRetry && !GameLogic::GetInGameOrLoadGame(); }

// As with NextQuestion, the action behind the button identifies the box.
static bool IsAsked() { return UI::CtrlMessageBox::Asks(&NetManager::TryAgain); }

static void ShowReconnecting() {
    if (StopsReader() && !IsAsked()) Ui().OpenPanel_Waitting("Waitting_NetWorkError");
}

void NetManager::AskToTryAgain() {
    // Behind a vital box, one more would wait for each time that the attempts have failed.
    const auto* const box = Ui().GetController<UI::CtrlMessageBox>();
    if (IsAsked() || (box && box->IsVital())) return;
    Ui().OpenPanel_MessageBox("Message_NetError", "", &TryAgain, nullptr, 0);
    // The first function is what the coroutine waits for: the box is gone, or the connection is
    // back. In the second case the box is still up and is closed without the reader's answer.
    CoroutineManager::StartCoroutine([] { return !IsAsked() || (isReachable && NetIsOpen()); },
                                     [] {
                                         if (IsAsked()) Ui().ClosePanel(UI::EUIPanel::UIMessageBox);
                                     });
}

// An attempt that was begun behind the box may hang.
void NetManager::TryAgain() {
    // The box has to go first, because ShowReconnecting does nothing while the question is
    // showing.
    Ui().ClosePanel(UI::EUIPanel::UIMessageBox);
    curTryDelay = kFirstDelay;
    // Four attempts are left before the question returns. As 4 is below kAttempts, TryConnect also
    // keeps the overlay up from the first of them.
    retryCount = kAttempts - 1;
    ShowReconnecting();
    // The attempt of a retry holds isReConnect, at which TryConnect gives up, so a running attempt
    // is abandoned instead.
    isConnecting ? instance->webSocket->Abandon("the reader tries again") : TryConnect();
}

void NetManager::TryConnect() {
    // Calls come from several places, sending and errors among them; this keeps them to one retry
    // at a time.
    if (isReConnect) return;
    core::Log::Info("retry connect{}", retryCount);
    // One that fails must not keep the connection from coming back.
    for (const NetErrorAction& action : std::vector(netErrorAction)) {
        // The loop walks a copy of the list, so an action may remove itself with
        // RemoveNetErrorCallBack.
        try {
            action();
        } catch (const std::exception& error) {
            DL::LogException(error);
        }
    }
    // The actions above have been told even if no retry is wanted.
    if (!needRetryServerNet) return;

    // After the last attempt, the count starts again and the call repeats itself, so retries go on
    // behind the box or notice. The repeat finds 5 in retryCount and does not come here again, but
    // it does run the error actions a second time.
    if (retryCount < 1) {
        Ui().ClosePanel_Waitting();
        if (StopsReader())
            AskToTryAgain();
        else if (TellsReader())
            Ui().OpenPanel_Notice("Notice_ConnectionTimedOut", UI::NoticeType::Fade);
        curTryDelay = kFirstDelay;
        retryCount = kAttempts;
        return TryConnect();
    }
    // The first attempt of a series is made silently; the overlay comes with the second.
    if (retryCount < kAttempts) ShowReconnecting();
    isReConnect = true;
    // A driven run waits for it in real time.
    const auto again = [waiting = engine::Outstanding()](Timer& timer, const TimerArgs& args) {
        instance->ReConnectCallBack(timer, args);
    };
    TimerManager::AddRealTimer(curTryDelay * instance->timeScale, {instance, again});
    curTryDelay = kNextDelay;
    --retryCount;
}

// On a dead line, one attempt takes longer than five that are refused. The reader is told and asked as soon.
static void WatchAttempt(const std::function<void()>& giveUp) {
    constexpr float kUntilOverlay = 1, kUntilQuestion = 8;  // seconds; one has passed before the attempt
    static int attempts = 0;
    // Each call takes a new number, and its timers act only while that number is the newest. Once
    // attempt 4 has begun, what is left of attempt 3 does nothing. The static attempts is not
    // captured, so look reads its current value.
    const auto after = [attempt = ++attempts](float seconds, const std::function<void()>& act) {
        const auto look = [=](Timer&, const TimerArgs&) {
            if (attempt == attempts && NetManager::isConnecting && StopsReader()) act();
        };
        TimerManager::AddRealTimer(seconds, {NetManager::instance, look});
    };
    after(kUntilOverlay, &ShowReconnecting);
    after(kUntilQuestion, giveUp);
}

void NetManager::ReConnectCallBack(Timer&, const TimerArgs&) {
    core::Log::Warning("try connect");
    try {
        // The connection may have come back while the timer ran. Then only the flag and the
        // overlay are left to clear.
        if (!NetIsOpen()) {
            ConnectServer();
            return WatchAttempt([] {
                // With 0, the next TryConnect takes the branch for used-up attempts, so one
                // attempt without an answer leads to the question as five refused ones do.
                retryCount = 0;
                instance->webSocket->Abandon("the server does not answer");
            });
        }
        isReConnect = false;
        Ui().ClosePanel_Waitting();
    } catch (const std::exception& error) {
        DL::LogException(error);
        // If the flag stayed up, TryConnect would return at once and the retries would end here.
        isReConnect = false;
        TryConnect();
    }
}

// Scripts know a step by its number, too.
static void MainStep(int step, bool isStart, const std::string& errorMsg) {
    NetManager::SendStaticLoadMain(static_cast<ELoadMainProcess>(step), isStart, errorMsg);
}
static void BookStep(int step, bool isStart, const std::string& errorMsg) {
    NetManager::SendStaticLoadBook(static_cast<ELoadBookProcess>(step), isStart, errorMsg);
}

// The two step methods appear twice, as they are and through the wrappers above that take an int.
CLASS_MEMBERS(NetManager, HotFix::ScriptBase, PROPERTY(instance), Init, ChoiceServerAddress, GetAddressFromServer,
              ConnectServer, Connect, NetIsOpen, Send, Close, TryConnect, CloseRetryServer, OpenRetryServer,
              AddNetErrorCallBack, RemoveNetErrorCallBack, address, isConnecting, isReConnect, retryCount, retryDelay,
              curTryDelay, isForeceRetry, retryWithoutTip, needRetryServerNet, getSeverAddressFirst, SendStaticLoadMain,
              SendStaticLoadBook, SendStatisticsData, SendHttpStaticsLog, CheckNetStateAgain, ChoiceServerAddressAgain,
              ReConnectCallBack, NAMED(SendStaticLoadMain, &MainStep), NAMED(SendStaticLoadBook, &BookStep),
              READ_ONLY(netErrorAction))
