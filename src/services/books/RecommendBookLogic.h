#pragma once

// Books to suggest, and when: one to a reader who leaves a story, and one to a reader who idles on the home screen.
// Both only a few times a day, also across starts of the app.

#include <memory>
#include <string>
#include <vector>

#include "hotfix/ScriptBase.h"
#include "story/player/GameLogic.h"

class NetProtocol;

class RecommendData : public core::Object {
    CLASS_TYPE(RecommendData)

public:
    std::string bookId;
    int countLeftMenu = 0, countFinishMenu = 0;  // offers today: by the pause menu, after a chapter
    // One of the two has offered it since the list came, so the other does not.
    bool isUseLeftMenuSign = false, isUseFinishMenuSign = false;
    bool isRemoveSign = false;  // no more today
};

class BookAdData : public core::Object {
    CLASS_TYPE(BookAdData)

public:
    std::string bookId;
    std::vector<std::string> bookAdTextsList, bookAdImagesList;
};

class RecommendBookLogic : public HotFix::ScriptBase {
    CLASS_TYPE(RecommendBookLogic)

public:
    static inline RecommendBookLogic* instance = nullptr;

    RecommendBookLogic();
    void Init();

    // --- When a story is left (RecommendBookLogic.cpp)
    static inline int m_BookPopTimes = 0, m_LobbyPopTimes = 0;    // offers a day: by the pause menu, after a chapter
    static inline int m_ContinueTimes = 0;                        // of one book by one of them
    static inline int m_CurPopCount = 0, m_CurLobbyPopCount = 0;  // made today
    static inline std::vector<std::shared_ptr<RecommendData>> exitRecommedList;
    static inline std::string testBookId;  // a developer's, which is always offered

    void SendGetRecommendBookData();
    void OnReceive_GetRecommendBookData(NetProtocol& protocol);
    // The book to offer now, which counts as an offer; empty when there is none.
    static std::string ExitGameStyle(ExitOPStyle style);
    static void RemoveRecommentBookById(const std::string& bookId);  // the reader has opened it
    static void OnClickRecommendBookButton(ExitOPStyle style, const std::string& bookId);
    static void SaveLocalData();
    // Counts it. Tells the statistics, and returns, how often it has happened today before.
    static int CountToday(const std::string& event);

    // --- The advert of the home screen (BookAdvert.cpp). Times are seconds.
    static inline const std::string bookAdspritesKey = "bookAdSprites";  // the group of its pictures in the cache
    std::vector<std::shared_ptr<BookAdData>> bookAdDatasList;
    std::shared_ptr<BookAdData> bookAdCurrentBookAdData;
    std::string bookAdCurrentText, bookAdCurrentImage;
    float bookAdTipTotalTimer = 30, bookAdShowTotalTimer = 180, bookAdShakeTotalTime = 15;  // it comes, stays, shakes
    float bookAdTimer = 0, bookAdShowTimer = 0, bookAdShakeTimer = 0;
    bool bookAdGetDatas = false;    // the server has answered
    bool bookAdCouldShow = false;   // one is ready, and today's allowance is not used up
    bool bookAdIsDownTime = false;  // the reader idles
    bool bookAdIsShow = false;
    int bookAdShowCount = 0, bookAdAllShowCount = 5;  // today, and at most
    int loginDays = 0;                                // since the account was made
    std::string currentDate;                          // of the last list, UTC

    void GetBookAdData();
    void OnReceiveBookAdData(NetProtocol& protocol);
    void Breathe();
    // The reader looks at nothing but the home screen, or at something else.
    void StartDownBookAdTime();
    void StopDownBookAdTime();
    void ShowBookAd();
    void ShakeBookAd();
    void HideBookAd();

    void InitData();    // before the next one
    void RandomData();  // draws an advert, a picture of it and a text
    void GetLocalShowCount();

private:
    static void RestoreToday();
    static core::Any OfferOrNull(ExitOPStyle style);  // for scripts
    void OnPanelOpening(const std::string& panel);
    void OnPanelClosed();
    void SaveShowCount() const;
    int Allowance(const std::vector<int>& byAge) const;

    static inline std::vector<std::shared_ptr<RecommendData>> tempLocalExitRecommedList;  // until the list comes
};
