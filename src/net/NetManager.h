#pragma once

// The one connection to the game server, how it comes back when it is lost, and the timing of what a start and the
// opening of a book take.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/time/TimerManager.h"
#include "core/Delegate.h"
#include "engine/Engine.h"
#include "hotfix/ScriptBase.h"

struct HttpResponse;
class WebSocket;

ENUM_TYPE(ELoadMainProcess, ShowDownloadUI = 0, CheckVersion = 1, LoadCompareXmlInfo = 2, DownloadServerRes = 3,
          LoadQuelbaScript = 4, LoadHeadIconAtlas = 5, LoadAwardIconAtlas = 6, UserLogin = 7, GetInformation = 8,
          LoadMessageText = 9, LoadBlackText = 10, InitAdSdk = 13, GetBookInfo = 14, GetSignInActivity = 15,
          GetRedDot = 17, GetRecommendBook = 19, GetBookShelf = 20, GetBookCategories = 21, GetFirstRecommend = 22)

ENUM_TYPE(ELoadBookProcess, ReceiveServerInfo = 1, LoadInit = 2, LoadChapter = 3, DownloadBookChapterByWebCompleted = 4,
          DownloadBookCompareFileCompleted = 5, DownloadBookByWebCompleted = 6, LoadBookInfoCompleted = 7,
          LoadParseText = 8, LoadGameStartDownJson = 9, AudioPreLoadABFileCompleted = 10,
          ResMangerPreLoadABFileCompleted = 11, UIAndEffectPreLoadABFileCompleted = 12, LoadCharacterAB = 13,
          LoadSceneMemRes = 14, LoadUIMemRes = 15, PreLoadCharacterMemRes = 16, StartGame = 17)

class NetManager : public HotFix::ScriptBase {
    CLASS_TYPE(NetManager)

public:
    static inline NetManager* instance = nullptr;
    using NetErrorAction = core::Delegate<void()>;

    NetManager();
    ~NetManager() override;
    static void Init();

    // --- Finding the server. The last entry of the list asks the address service; the others connect directly.
    static void ChoiceServerAddress();
    static void GetAddressFromServer();
    static void ConnectServer();
    static void Connect();
    static std::string AddressServiceUrl(const std::string& path);
    // What the device says of its network; a phone's start-up keeps it current.
    static inline bool isReachable = true;

    // --- The connection
    static bool NetIsOpen();
    // Only for NetProtocolManager::Send.
    static void Send(const std::string& text, bool isForceNet);
    // Lets a lost connection come back. With isForceNet, a reader waits for it: it is tried now.
    static void WantConnection(bool isForceNet);
    static void Close();
    // Ends it as an error, so that a new one is tried.
    static void Abandon(const std::string& reason);

    // --- Its return. Five attempts; then the reader is asked, or told, and it begins anew.
    static void TryConnect();
    // By a box that goes when the connection is back. TryAgain is its answer.
    static void AskToTryAgain();
    static void TryAgain();
    // Between these two, only a send brings a lost connection back.
    static void CloseRetryServer() { needRetryServerNet = false; }
    static void OpenRetryServer();
    static void AddNetErrorCallBack(const NetErrorAction& callback) { netErrorAction.push_back(callback); }
    static void RemoveNetErrorCallBack(const NetErrorAction& callback);

    static inline std::string address;  // of the current connection
    static inline bool isConnecting = false, isReConnect = false;
    static inline int retryCount = 5;
    static inline float curTryDelay = 1;
    // Whether trying again shows its waiting panel and, in the end, its box.
    static inline bool isForeceRetry = true;
    static inline bool needRetryServerNet = true;
    static inline bool getSeverAddressFirst = false;
    // Only scripts read these.
    static inline float retryDelay = 2;
    static inline bool retryWithoutTip = false;

    // --- The event log: a step begins or ends.
    static void SendStaticLoadMain(ELoadMainProcess step, bool isStart, const std::string& errorMsg = {});
    static void SendStaticLoadBook(ELoadBookProcess step, bool isStart, const std::string& errorMsg = {});
    // Empty values are left out.
    static void SendStatisticsData(const std::string& logId, const std::string& bookId = {},
                                   const std::string& mainChptNo = {}, const std::string& num1 = {},
                                   const std::string& txt1 = {}, const std::string& num2 = {},
                                   const std::string& txt2 = {}, const std::string& num3 = {},
                                   const std::string& txt3 = {});
    static void SendHttpStaticsLog(const std::string& logId);

private:
    static void UpdateCurrentConnectServer();
    static void OnRequestFinishedCallBack(HttpResponse& response);
    static void AskAgainLater(const char* box);
    void CheckNetStateAgain(Timer&, const TimerArgs&) { ChoiceServerAddress(); }
    void ChoiceServerAddressAgain(Timer&, const TimerArgs&) { GetAddressFromServer(); }
    void ReConnectCallBack(Timer& timer, const TimerArgs& args);
    void OnOpen();
    void OnClosed();
    void OnError(const std::string& reason, int status);

    static void AddSituations();

    static inline std::vector<NetErrorAction> netErrorAction;
    float timeScale = 1;  // of the pauses between attempts
    std::optional<engine::Outstanding> realTime;
    std::unique_ptr<WebSocket> webSocket;
};
