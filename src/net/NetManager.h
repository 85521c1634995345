#pragma once

// The connection to the game server, and the timing of what a start and the opening of a book take.

#include <string>

#include "hotfix/ScriptBase.h"

ENUM_TYPE(ELoadMainProcess, ShowDownloadUI = 0, CheckVersion = 1, LoadCompareXmlInfo = 2, DownloadServerRes = 3,
          LoadQuelbaScript = 4, LoadHeadIconAtlas = 5, LoadAwardIconAtlas = 6, UserLogin = 7, GetInformation = 8,
          LoadMessageText = 9, LoadBlackText = 10, InitAdSdk = 13, GetBookInfo = 14, GetSignInActivity = 15,
          GetRedDot = 17, GetRecommendBook = 19, GetBookShelf = 20, GetBookCategories = 21, GetFirstRecommend = 22)

class NetManager : public HotFix::ScriptBase {
    CLASS_TYPE(NetManager)

public:
    static inline NetManager* instance = nullptr;

    // Whether trying again shows its waiting panel and, in the end, its box.
    static inline bool isForeceRetry = true;
    static inline bool retryWithoutTip = false;

    static void Init() {}
    static bool NetIsOpen() { return false; }
    static void TryConnect() {}

    // A step of the start begins or ends.
    static void SendStaticLoadMain(ELoadMainProcess step, bool isStart, const std::string& errorMsg = {}) {}
};
