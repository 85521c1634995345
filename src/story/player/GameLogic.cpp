/*
 * Carries a reading session through its states and hands the work of each stage to the story
 * modules. Init binds events and server replies to static handlers, and Breathe drives the playing
 * and the session's own steps. Chapters_Continue stays in the book and goes through Reset to
 * LoadGame, while ExitGame takes the modules down, forgets the book and defers the way home. These
 * paths share the statics state, inGame and openBook, and the order in which they change matters:
 * callbacks wrapped by WhileOpen look at state to find out whether they have come too late.
 */
#include "story/player/GameLogic.h"

#include <utility>

#include "app/start/MainLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/render/SleepingPictures.h"
#include "hotfix/ForScripts.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameEffectLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameCommandLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "ui/InFront.h"
#include "ui/UIManager.h"

namespace {

// Popup is skipped only when a book was picked and the exit style is not FinishChpaterMenu. With a
// picked book, LeftMenu shows no popup, but FinishChpaterMenu still does.
void ShowHomeAgain() {
    EventManager::SendEvent(EEvent::UI_Remove, {"UILoadingBook"});
    UI::UIManager::instance->OpenPanel_Main(1);
    // Who has taken a recommended book sees its cover, and no gift in front of it.
    const bool goesOn = !GameLogic::awardBookId.empty() && GameLogic::exitOpStyle != ExitOPStyle::FinishChpaterMenu;
    BookLogic::Instance->ExitChapter();
    if (!goesOn) ActivityLogic::Instance->Popup();
    // The flag is cleared as it is read, so one confirmed chapter end leads to one check at most.
    if (std::exchange(GameLogic::isReadOver, false)) PlayerLogic::instance->CheckNeedShowEvaluate();
}

}  // namespace

// These values are static and would outlive the instance, so they are put back by hand.
GameLogic::~GameLogic() {
    openBook = {};
    session::state = {};
    state = GameState::Idel;
    inGame = onlyTextRead = isReadOver = false;
}

// The modules are set up before the handlers are registered, so an event or reply that arrives
// through them finds the modules initialised.
void GameLogic::Init() {
    state = GameState::Idel;
    forceErrorPause = inGameNextChapter = inGame = false;

    ZelDataManager::Init();
    ZelBookManager::Init();
    ZelGameJLogic::Init();
    ZelGameEffectLogic::Init();
    ZelGameScriptLogic::Init();
    ZelGameCharacterLogic::Init();
    ZelGameSceneLogic::Init();
    ZelGameAudioLogic::Init();
    ZelResourceManager::Init();
    ZelGameUILogic::Init();
    ZelGameDownLogic::Init();
    ZelGameCommandLogic::Init();
    ZelGameFontLogic::Init();

    EventManager::AddStaticHandlerOnce(&ReturnHome, {EEvent::CTRL_ReturnHome});
    EventManager::AddStaticHandlerOnce(&LoadBookInfoCompleted, {EEvent::Res_BookLoaded});
    EventManager::AddStaticHandlerOnce(&Chapters_Continue, {EEvent::Stage_Chapters_Continue});
    EventManager::AddStaticHandlerOnce(&NetReConnect, {EEvent::Net_ReConnect_Success});

    using enum ENetProtocolId;
    NetProtocolManager::Add(ENetProtocolId::LoadGame, &ReceiveServerGameInfo);
    NetProtocolManager::Add(GetChapterText, &ReceiveChapterText);
    NetProtocolManager::Add(UpdateCurProcess, &ReceiveCurrentProcess);
    NetProtocolManager::Add(InitBookVariable, &ReceiveInitBookVarious);
    NetProtocolManager::Add(UpdateVariout, &ReceiveUpdateVarious);
    NetProtocolManager::Add(ChapterCompleted, &ReceiveChapterCompeted);
    NetProtocolManager::Add(SaveBranchOption, &ReceiveSelectBranchOption);
    NetProtocolManager::Add(CheckSaveBranchOption, &ReceiveCheckSaveBranchOption);
    NetProtocolManager::Add(SaveEndTag, &ReceiveSaveEndTag);
    NetProtocolManager::Add(BookReadEnd, &ReceiveBookReadEnd);
}

void GameLogic::InitForBook() {
    ZelGameDownLogic::LoadInit();
    ZelResourceManager::LoadInit();
    ZelGameCharacterLogic::LoadInit();
    ZelGameSceneLogic::LoadInit();
    ZelGameAudioLogic::LoadInit();
    ZelGameEffectLogic::LoadInit();
    ZelGameUILogic::LoadInit();
}

void GameLogic::Breathe() {
    // Only the playing depends on inGame. The two session steps below also run while a book loads
    // and after it has been left.
    if (inGame) ZelGameJLogic::Breathe();
    session::TellOn();
    session::AwaitAnswers();
}

// The comparison relies on the order of GameState: LoadGame (1) to Run (8) count, while Idel, End
// and Exit do not. inGame alone can still make this true during Exit, until the deferred part of
// ExitGame clears it.
bool GameLogic::GetInGameOrLoadGame() { return inGame || (state >= GameState::LoadGame && state <= GameState::Run); }

// "Lantern-Quarter" is stored as "lantern-quarter", so an id compared with currentBookId must be
// in lower case too.
void GameLogic::SetCurrentBookID(const std::string& bookId) { currentBookId = core::ToLower(bookId); }

void GameLogic::Pause() { ZelGameJLogic::PauseEv(); }
void GameLogic::Resume() { ZelGameJLogic::ResumeEv(); }

bool GameLogic::IsCovered() {
    // Without a UIManager nothing counts as covering. The stage object differs between text-only
    // reading and the full stage.
    return UI::UIManager::instance &&
           UI::CoversStory(ZelGameUILogic::GetStageObject(onlyTextRead ? "TextRead" : "StageMono"));
}

// Also while its reader is elsewhere: a phone then stops the whole app, and nowhere may it choose for them.
bool GameLogic::Stands() { return ZelGameJLogic::runState == GameRunState::Pause || MainLogic::isAway || IsCovered(); }

// The load's number is copied now and compared when the action is called. An action wrapped during
// load 4 does nothing once load 5 is current.
GameLogic::Action GameLogic::WhileOpen(Action action) {
    return [load = session::state.load, action = std::move(action)] {
        // The test for Exit covers the time after leaving, when no other load may have changed the
        // number yet.
        if (load == session::state.load && state != GameState::Exit) action();
    };
}

void GameLogic::WhenInView(Action action) {
    // Outside Run the action is not held back, even under a panel. In Run it waits until the cover
    // is gone, and WhileOpen drops it if the chapter is left meanwhile.
    if (state != GameState::Run || !IsCovered()) return action();
    CoroutineManager::StartCoroutine([] { return !IsCovered(); }, WhileOpen(std::move(action)));
}

// --- The next chapter

void GameLogic::Chapters_Continue(int, const EventArgs&) {
    // state becomes End just below, so a repeated event is ignored until a chapter runs again.
    if (state != GameState::Run) return;
    inGameNextChapter = true;
    state = GameState::End;
    // Unlike ExitGame, this does not assign a fresh openBook, so the journal and the book's id are
    // not replaced here.
    Reset(true);
    LoadGame(ELoadGameFromWhere::QuickNextChapter);
}

// The parameter hides the static inGame, which this method neither reads nor changes.
// ZelGameScriptLogic has no call here, though ExitGame does call its Exit.
void GameLogic::Reset(bool inGame) {
    ZelGameJLogic::Reset(inGame);
    ZelGameCharacterLogic::Reset(inGame);
    ZelGameSceneLogic::Reset(inGame);
    ZelGameEffectLogic::Reset(inGame);
    ZelGameAudioLogic::Reset(inGame);
    ZelGameDownLogic::Reset(inGame);
    ZelResourceManager::Reset(inGame);
    ZelGameUILogic::Reset(inGame);
    ZelDataManager::Reset();
}

// --- Leaving

void GameLogic::ReturnHome(int, const EventArgs& args) {
    // The argument is tried as an ExitOPStyle first and as an integer when that fails, so
    // "LeftMenu" and "1" mean the same. Without an argument the style set earlier stays.
    if (!args.empty() && !core::TypeOf<ExitOPStyle>().FromText(&exitOpStyle, args[0].ToText()))
        core::TypeOf<int>().FromText(&exitOpStyle, args[0].ToText());
    ExitGame();
}

void GameLogic::AbandonChapter(const std::string& reason) {
    core::Log::Error("The chapter {} cannot be read: {}", session::ChapterTag(), reason);
    ZelGameJLogic::runState = GameRunState::Null;
    try {
        // Building the path can throw as well as removing the file, so both are inside the try.
        // Either way the reader still gets the message below.
        core::Files::Remove(CurrentChapterFile());
    } catch (const std::exception&) {
        // Then there is no such file.
    }
    session::LeaveSaying("Message_ChapterFaulty");
}

void GameLogic::ExitGame(Action then) {
    // This comes first so that actions wrapped by WhileOpen do nothing if they fire while the
    // modules are being taken down.
    state = GameState::Exit;
    session::StopWaiting();
    engine::SleepingPictures::WakeSoon();  // the library's, while the stage is taken down
    ZelGameJLogic::Exit();
    ZelGameCharacterLogic::Exit();
    ZelGameSceneLogic::Exit();
    ZelGameEffectLogic::Exit();
    ZelGameAudioLogic::Exit();
    ZelGameDownLogic::Exit();
    ZelResourceManager::Exit();
    ZelGameUILogic::Exit();
    ZelGameScriptLogic::Exit();

    eLoadGameFromWhere = ELoadGameFromWhere::Exit;
    RecommendBookLogic::instance->SendGetRecommendBookData();
    // The history is not part of openBook, so resetting that would leave the old lines in the
    // list.
    BookPlotLookBackLogic::Instance->Exit();
    ZelGameJLogic::SetAutoPlayAction(false, 5);
    session::ReportReadingTime();
    session::Close();
    // This must follow the modules' Exit calls and the session's report and Close, since it
    // empties the book's id, chapter and place and puts a new journal in. It assigns in place, so
    // references such as currentBookId and currentKey stay bound.
    openBook = {};

    // inGame stays true until this runs. It is cleared before `then`, which may already open
    // another book; state is therefore looked at again at the end.
    CoroutineManager::NextFrameExec([then = std::move(then)] {
        inGame = false;
        then();
        NetManager::OpenRetryServer();
        ZelDataManager::Exit();
        UI::UIManager::instance->ClosePanel_Waitting();
        if (state == GameState::Exit) ShowHomeAgain();  // else another book is loading already
    });
}

CLASS_MEMBERS(GameLogic, HotFix::ScriptBase, PROPERTY(instance), Init, Breathe, state, eLoadGameFromWhere,
              ALIAS(currentBookId), PROPERTY(currentChapter), ACCESSOR(m_CurrentChapter, currentChapter),
              ALIAS(currentKey), process, inGame, ALIAS(inGameNextChapter), onlyTextRead, isReadOver, userMatchHeight,
              exitOpStyle, awardBookId, loadBookCount, useLocalData, useLocalChapter, forceErrorPause,
              GetInGameOrLoadGame, SetCurrentBookID, ClearCurrentBook, SetChapter, SetLoadGameFromWhere,
              SetOnlyTextRead, SetInGameNextChapter, SetExitOpStyle, LoadGame, ExitGame, ExecExit, Reset, Pause, Resume,
              ReturnHome, Chapters_Continue, Chapters_Back, NetReConnect, LoadServerInfoCompleted, LoadChapterCompleted,
              DownloadBookCompareFileCompleted, LoadBookInfoCompleted, DownloadCompleted, StartGame,
              ALIAS(chapterString), GetSaveTempFolder, GetSaveTempPath, SetChapterString, SaveChapter,
              ALIAS(gameInAction), InGameStartDown, InGameStartDownJson, InGameDownJsonByUnit, InGameDownByDownList,
              DownloadInGameCompleted, roleName, bindingName, majorRoleBody, protagonist,
              OVERLOAD(SendUpdateVariousStr, void(const std::string&, int, const std::string&)),
              OVERLOAD(SendUpdateVariousJson, void(const std::string&, int, const core::Json&)), SetProtagonist,
              SendGetServerGameInfo, ReceiveServerGameInfo, AddStoryKey, SendCurrentProcess, SendCompletedChapter,
              SendBookReadEnd, SendPreSelectChapter, SendSaveBookTag, SendAchievement, SendGetChapterText,
              AddTicketBook, ReceiveCurrentProcess, ReceiveChapterCompeted, ReceiveBookReadEnd, ReceiveSaveEndTag,
              ReceiveChapterText, ReceiveInitBookVarious, ReceiveUpdateVarious, updateProcDataTime, GetPrefCurBookProc,
              SetPrefCurBookProc, GetPrefCurBookUpdateTime, SetPrefCurBookUpdateTime, ClearPlayerData, GetEventOption,
              GetBranchSelect, GetBranchSelectCurrentLine, SendBranchSelect, CheckPayOpitionState, ShowWaittingPanel,
              ReceiveSelectBranchOption, ReceiveCheckSaveBranchOption, ALIAS(optionSending), ALIAS(isWaitForNetBack),
              ALIAS(sendTimer), loadGameTime, stackContent, STATIC_PROPERTY(s_PosNameDict, &session::LoadStepNumbers),
              StartOrEndLoadGameSend, AddLoadGameTimeTick, SendLoadGameLog)
