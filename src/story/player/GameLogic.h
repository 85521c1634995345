#pragma once

// One reading session: opens a book at the reader's place, has its chapters played, keeps the server up to date, and
// leaves.
//
//     GameLogic::SetCurrentBookID("lantern-quarter");
//     GameLogic::LoadGame(ELoadGameFromWhere::Quick);
//
// The server tells the place and the story's state, a chain of steps brings the chapter and its resources, and
// ZelGameJLogic plays it. The reader may leave at any moment of that, and open another book at once: what is still
// under way for the first one never reaches the second (see WhileOpen). session/ has a file for each group below.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/EventManager.h"
#include "core/Clock.h"
#include "core/Json.h"
#include "hotfix/ScriptBase.h"
#include "story/player/OpenBook.h"

class DownloadData;
class NetProtocol;
class ZelJDNode;

// Scripts know the names of all three, odd ones too.
ENUM_TYPE(GameState, Idel = 0, LoadGame = 1, GetServerInfo = 2, DownLoadTxt = 3, Parse = 4, DonwloadRes = 5,
          LoadRes = 6, Loaded = 7, Run = 8, End = 9, Exit = 10)
ENUM_TYPE(ELoadGameFromWhere, Null = 0, Local = 1, Common = 2, First = 3, Quick = 4, OldVersion = 5, NewVersion = 6,
          QuickNextChapter = 7, Exit = 8)
ENUM_TYPE(ExitOPStyle, Null = 0, LeftMenu = 1, FinishChpaterMenu = 2, FinishBookMenu = 3)

class GameLogic : public HotFix::ScriptBase {
    CLASS_TYPE(GameLogic)

public:
    using Action = core::Delegate<void()>;
    static inline GameLogic* instance = nullptr;

    ~GameLogic() override;
    static void Init();
    static void Breathe();

    // --- Where the session stands
    static inline GameState state = GameState::Idel;
    static inline ELoadGameFromWhere eLoadGameFromWhere = ELoadGameFromWhere::Null;
    static inline std::string& currentBookId = openBook.currentBookId;  // in lower case; empty outside a book
    static inline ChapterNum& m_CurrentChapter = openBook.m_CurrentChapter;
    static ChapterNum& currentChapter() { return m_CurrentChapter; }
    static constexpr const char *startKey = "0", *endKey = "end";
    // The reader's place: one of those two, or the key of a node.
    static inline std::string& currentKey = openBook.currentKey;
    static inline float process = 0;    // of loading, 0 to 1
    static inline bool inGame = false;  // from half a second after the first node until the book is left
    // The chapter followed another one without leaving the book.
    static inline bool& inGameNextChapter = openBook.inGameNextChapter;
    static inline bool onlyTextRead = false;
    static inline bool isReadOver = false;  // the server has confirmed the end of a chapter
    static inline bool userMatchHeight = true;
    static inline ExitOPStyle exitOpStyle = ExitOPStyle::Null;
    static inline std::string awardBookId;  // the book that the reader picked on the way out
    static inline int loadBookCount = 0;    // in this run
    // Developers play a story from their own files; with the second, nothing is sent to the server.
    static inline bool useLocalData = false, useLocalChapter = false;
    static inline bool forceErrorPause = false;

    static bool GetInGameOrLoadGame();
    static void SetCurrentBookID(const std::string& bookId);
    static void ClearCurrentBook() { currentBookId.clear(); }
    static void SetChapter(int index, int subIndex) { m_CurrentChapter.SetChapterIndex(index, subIndex); }
    static void SetLoadGameFromWhere(ELoadGameFromWhere from) { eLoadGameFromWhere = from; }
    static void SetOnlyTextRead(bool only) { onlyTextRead = only; }
    static void SetInGameNextChapter(bool next) { inGameNextChapter = next; }
    static void SetExitOpStyle(ExitOPStyle style) { exitOpStyle = style; }

    // --- Entering and leaving
    static void LoadGame(ELoadGameFromWhere from);
    static void ExitGame(Action then = {});  // `then` runs at the end of the frame
    static void ExecExit(Action then = {}) { ExitGame(std::move(then)); }
    static void InitForBook();       // the modules, before anything of the book is read
    static void Reset(bool inGame);  // before the next chapter
    static void Pause();
    static void Resume();
    // A panel that the reader has opened, or a box that waits for an answer, lies over the story.
    static bool IsCovered();
    // Covered or paused: until it goes on, none of its clocks run, and nothing moves it.
    static bool Stands();
    // Whether the reader's place in each story is with the server or on this device. Whoever says that something is
    // saved asks here; message boxes do so by themselves.
    static bool IsPlaceKept();
    // For a chapter that cannot be read: forgets its file and shows the reader the way out. It never counts as read.
    static void AbandonChapter(const std::string& reason);
    // The action, for a timer or a download: it does nothing once this chapter has been left.
    static Action WhileOpen(Action action);
    // Runs it at once, or as soon as the open story is covered no longer.
    static void WhenInView(Action action);

    static void ReturnHome(int event, const EventArgs& args);
    static void Chapters_Continue(int event, const EventArgs& args);
    static void Chapters_Back(int event, const EventArgs& args) {}
    static void NetReConnect(int event, const EventArgs& args);

    // --- The steps of a load at which others hand back
    static void LoadServerInfoCompleted();
    static void LoadChapterCompleted();
    static void DownloadBookCompareFileCompleted();
    static void LoadBookInfoCompleted(int event, const EventArgs& args);
    static void DownloadCompleted(bool success);
    static void StartGame();

    // --- The chapter's file: gzip, with the first and the last byte exchanged
    static inline std::string& chapterString = openBook.chapterString;  // from unpacking until it is parsed
    static std::string GetSaveTempFolder();
    static std::string GetSaveTempPath(const std::string& bookId, int index, int subIndex, const std::string& version,
                                       const std::string& time);  // only the name
    // The whole path of the open chapter's. Throws when the server's texts would lead out of the folder.
    static std::string CurrentChapterFile();
    // Throws when the bytes are no such file.
    static void SetChapterString(std::string bytes);
    // Keeps the text in that folder, under that name. False, and no file, when it cannot.
    static bool SaveChapter(const std::string& name, const std::string& text);

    // --- Downloads in the middle of a chapter. `action` runs when all is there and loaded.
    static inline Action& gameInAction = openBook.gameInAction;
    static void InGameStartDown(Action action);
    static void InGameStartDownJson(Action action);
    static void InGameDownJsonByUnit(int type, const std::string& name, Action action);
    static void InGameDownByDownList(const std::vector<std::shared_ptr<DownloadData>>& list, Action action);
    static void DownloadInGameCompleted(bool success);

    // --- The story's state. Each change goes into its journal, which tells the server all in order
    // (session/Journal.h).
    CLASS_ENUM(EVariourType, Common = 0, Default = 1, Character = 2, Wardrobe = 3, Scene = 4, Effect = 5, BGM = 6,
               Stage = 7, CharacterBinding = 8, UIEffect = 9)
    // Records of the kind Default that are no variables.
    static inline const std::string roleName = "roleName", bindingName = "bindingName", majorRoleBody = "majorRoleBody",
                                    protagonist = "protagonist", scriptValues = "tab.*";
    static void SendUpdateVariousStr(const std::string& varName, int varType, const std::string& varValue);
    static void SendUpdateVariousJson(const std::string& varName, int varType, const core::Json& varValue);
    static void SendUpdateVariousStr(const std::string& varName, EVariourType varType, const std::string& varValue) {
        SendUpdateVariousStr(varName, static_cast<int>(varType), varValue);
    }
    static void SendUpdateVariousJson(const std::string& varName, EVariourType varType, const core::Json& varValue) {
        SendUpdateVariousJson(varName, static_cast<int>(varType), varValue);
    }
    static void SetProtagonist(const std::string& name);
    static void SendGetServerGameInfo();
    static void ReceiveServerGameInfo(NetProtocol& reply);

    // --- Progress and ends
    static void AddStoryKey(ZelJDNode& node);  // the reader returns to this node
    static void SendCurrentProcess(const std::string& rowKey, int percentage);
    static void SendCompletedChapter();
    static void SendBookReadEnd();
    static void SendPreSelectChapter(int chapterIndex, int chapterSubIndex);
    static void SendSaveBookTag(const std::string& tag);
    static void SendAchievement(const std::string& achieveId);
    static void SendGetChapterText();
    static std::string AddTicketBook(const core::Json& book);  // returns its id

    static void ReceiveCurrentProcess(NetProtocol& reply);
    static void ReceiveChapterCompeted(NetProtocol& reply);
    static void ReceiveBookReadEnd(NetProtocol& reply);
    static void ReceiveSaveEndTag(NetProtocol& reply);
    static void ReceiveChapterText(NetProtocol& reply);
    static void ReceiveInitBookVarious(NetProtocol& reply) {}
    static void ReceiveUpdateVarious(NetProtocol& reply) {}

    // The place as this device noted it. It counts only with a later time than the server's, and since it is kept by
    // book, not by chapter, the app itself gives it none.
    static inline std::string updateProcDataTime;
    static std::string GetPrefCurBookProc();
    static void SetPrefCurBookProc();
    static std::string GetPrefCurBookUpdateTime();
    static void SetPrefCurBookUpdateTime();
    static void ClearPlayerData();
    // From the reader's wish on, nothing is told of how far they were. It is over when the server agrees.
    static void BeginAnew(const std::string& bookId);
    static void HearBegunAnew(const std::string& bookId, int code);

    // --- Choices. An option is found by its node's key and "p", a look by the chooser's key and the look's name.
    class EventOption : public core::Object {
        CLASS_TYPE(EventOption)

    public:
        std::map<std::string, std::string> eventDict;  // what was taken in this row, and the diamonds paid for it
        int diamond = 0;

        std::optional<std::string> GetEventByName(const std::string& keyName) const;
        void AddEvent(const std::string& keyName, const std::string& value) { eventDict[keyName] = value; }
        bool ParseJson(const core::Json& record);
    };
    static std::shared_ptr<EventOption> GetEventOption(const std::string& lineKey);
    // Nothing when it was never taken.
    static std::optional<std::string> GetBranchSelect(const std::string& lineKey, const std::string& keyName);
    static std::optional<std::string> GetBranchSelectCurrentLine(const std::string& keyName);
    // The server takes the diamonds, so a choice is sent only once.
    static void SendBranchSelect(const std::string& lineKey, const std::string& actionKey, const core::Json& content,
                                 int diamond, bool viewAdv, const std::string& optionMd5);
    // The event CheckUserPayState tells whether the reader can pay; false also when no answer came. `asker` is called
    // with it in any case: it may have ended with a listener before them.
    static void CheckPayOpitionState(const std::string& lineKey, const std::string& actionKey, int diamond,
                                     const GlobalEventHandler& asker = {});
    static void ShowWaittingPanel();
    static void ReceiveSelectBranchOption(NetProtocol& reply);
    static void ReceiveCheckSaveBranchOption(NetProtocol& reply);
    static inline bool &optionSending = openBook.optionSending, &isWaitForNetBack = openBook.isWaitForNetBack;
    static inline float& sendTimer = openBook.sendTimer;

    // --- What each step of a load took, for the server
    static inline std::optional<core::Time> loadGameTime;  // nothing outside a load
    static inline std::string stackContent;
    static void StartOrEndLoadGameSend(bool isStart);
    static void AddLoadGameTimeTick(const std::string& step);
    static void SendLoadGameLog(const std::string& enterTime, const std::string& info);
};
