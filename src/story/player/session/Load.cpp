// The way from the tap on Play to the first node. Each step hands over to the next; the heavy ones do so after a short
// pause, which gives each a frame of its own.

#include "app/Config.h"
#include "app/DL.h"
#include "app/time/CoroutineManager.h"
#include "app/time/VexTimer.h"
#include "core/Files.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/render/SleepingPictures.h"
#include "net/NetManager.h"
#include "resource/renewable/RenewablePool.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameEffectLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/characters/OviCharacterEmotion.h"
#include "ui/UIManager.h"

namespace session {
namespace {

constexpr float kAfterServer = 0.08f, kAfterFile = 0.04f, kAfterBundles = 0.03f;  // seconds
constexpr float kUntilInGame = 0.5f, kUntilLookAhead = 1;

using Report = ELoadBookProcess;
void Begins(Report step) { NetManager::SendStaticLoadBook(step, true); }
void Ends(Report step) { NetManager::SendStaticLoadBook(step, false); }
void Tick(const char* step) { GameLogic::AddLoadGameTimeTick(step); }

// A step that is to run later. It does nothing when another load has begun by then.
GameLogic::Action Step(void (*step)()) {
    return [load = state.load, step] {
        if (load != state.load || LeftMeanwhile()) return;
        try {
            step();
        } catch (const std::exception& error) {
            GameLogic::AbandonChapter(error.what());
        }
    };
}
void After(float seconds, void (*step)()) { CoroutineManager::WaitForSecondsExec(seconds, Step(step)); }

void ShowLoadingScreen() {
    UI::UIManager& ui = *UI::UIManager::instance;
    ui.ClosePanel(UI::EUIPanel::UIBookCover);
    if (GameLogic::onlyTextRead) {
        ui.ClosePanel(UI::EUIPanel::UIMain);
        return ui.OpenPanel_WaittingWithCommond(textModeWait, "Waitting_Loading");
    }
    ui.OpenPanel(UI::EUIPanel::UILoadingBook, UI::PanelType::Widget);
    if (GameLogic::useLocalData && GameLogic::useLocalChapter) return;
    // The stage needs the memory.
    const BookDetailRef& book = BookLogic::Instance->bookDetail;
    CtrlRecommentContent::RemoveAllRecmmentContentTexture();
    RenewablePool::Release(RPKey::ImageCover, {book ? book->simple->cover + book->simple->ID : ""}, false);
    ui.CloseAllPanel();
}

// --- The chapter and the book's definition

bool ReadCachedChapter(const std::string& file) {
    try {
        std::optional<std::string> bytes = core::Files::Read(file);
        if (bytes) GameLogic::SetChapterString(std::move(*bytes));
        return bytes.has_value();
    } catch (const std::exception& error) {
        DL::LogWarning("The chapter file " + file + " is damaged and is fetched again: " + error.what());
        core::Files::Remove(file);
        return false;
    }
}

void LoadChapter() {
    GameLogic::state = GameState::DownLoadTxt;
    Tick("LoadChapter");
    Begins(Report::LoadChapter);
    if (GameLogic::useLocalData || GameLogic::useLocalChapter) return ZelResourceManager::LoadChapterResAndParse();
    if (ReadCachedChapter(GameLogic::CurrentChapterFile())) return GameLogic::LoadChapterCompleted();
    GameLogic::process = 0.03f;
    ZelGameDownLogic::DownLoadBookChapter(Step(GameLogic::LoadChapterCompleted));
}

// Workers decode its pictures while the chain goes its way, so that putting it up takes no long frame.
// Reading the layout and reading the pictures' files take a frame each.
void PrepareStage() {
    engine::Engine::Get().Post([] {
        const auto layout = engine::Assets::Get().GetLayout("StageMono");
        if (!layout) return;
        engine::Engine::Get().Post(
            [layout] { engine::Assets::Get().Prepare(layout->Pictures(), &OviCharacterEmotionLibrary::Prepare); });
    });
}

void LoadInit() {
    Tick("LoadInit");
    Begins(Report::LoadInit);
    if (!GameLogic::inGameNextChapter) {
        engine::SleepingPictures::PutToSleep();  // those of the library
        GameLogic::InitForBook();
        if (!GameLogic::onlyTextRead) PrepareStage();
        Ends(Report::LoadInit);
    }
    LoadChapter();
}

void LoadParseText() {
    Tick("LoadParseText");
    Begins(Report::LoadParseText);
    GameLogic::state = GameState::Parse;
    GameLogic::process = 0.15f;
    const std::string text = std::exchange(GameLogic::chapterString, {});
    if (text.empty()) return GameLogic::AbandonChapter("未加载到chapter的内容!!");
    if (!ZelDataManager::ParseJson(text)) return GameLogic::AbandonChapter("its file is faulty");
    if (ZelDataManager::data->jdataDict.empty()) return GameLogic::AbandonChapter("it has no nodes");

    GameLogic::state = GameState::DonwloadRes;
    VexTimer::Begin("downloadtime");
    Ends(Report::LoadParseText);
    // The loading screen tells the reader of files that do not come.
    ZelGameDownLogic::LoadGameStartDownJson(
        2, [next = Step([] { GameLogic::DownloadCompleted(true); })](bool) { next(); });
}

void UpdateAfterLoadText() {
    GameLogic::process = 0.13f;
    ZelGameCharacterLogic::UpdateCharacterShowName();
    ZelGameCharacterLogic::UpdateCharacterRelationShip();
    NetManager::CloseRetryServer();
    After(kAfterFile, LoadParseText);
}

// --- Into memory. A next chapter finds all this in place. (From the last step to the first.)

void Loaded() {
    if (GameLogic::state == GameState::Run) return;
    GameLogic::state = GameState::Loaded;
    GameLogic::StartGame();
}

void LoadCharacterMemRes() {
    GameLogic::process = 0.95f;
    if (GameLogic::inGameNextChapter) return Loaded();
    Begins(Report::PreLoadCharacterMemRes);
    Tick("PreLoadCharacterMemRes");
    After(kAfterBundles, [] {
        ZelGameCharacterLogic::PreLoadCharacterMemRes(Step([] {
            Ends(Report::PreLoadCharacterMemRes);
            Loaded();
        }));
    });
}

void LoadUIMemRes() {
    GameLogic::process = 0.94f;
    Tick("LoadUIMemRes");
    Begins(Report::LoadUIMemRes);
    if (GameLogic::inGameNextChapter) return LoadCharacterMemRes();
    After(kAfterBundles, [] {
        ZelGameUILogic::PreLoadUIMemRes(Step([] {
            Ends(Report::LoadUIMemRes);
            Tick("PreLoadUIMemResCompleted");
            LoadCharacterMemRes();
        }));
    });
}

void LoadSceneMemRes() {
    GameLogic::process = 0.935f;
    if (GameLogic::inGameNextChapter) return LoadUIMemRes();
    After(kAfterBundles, [] {
        Begins(Report::LoadSceneMemRes);
        ZelGameSceneLogic::LoadCurrentSceneRes(Step([] {
            Ends(Report::LoadSceneMemRes);
            LoadUIMemRes();
        }));
    });
}

// --- Opening the bundles. (From the last step to the first.)

void LoadABFileCompleted() {
    Tick("LoadABFileCompleted");
    Ends(Report::LoadCharacterAB);
    if (GameLogic::onlyTextRead) return Loaded();
    // The figures are decoded during the pauses too; not earlier, or their bundles would wait for a free worker.
    const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    if (node && !GameLogic::inGameNextChapter) ZelGameCharacterLogic::DecodeAhead(node->line);
    LoadSceneMemRes();
}

void OpenCharacterBundles() {
    GameLogic::process = 0.94f;
    Tick("UIAndEffectPreLoadABFileCompleted");
    Begins(Report::LoadCharacterAB);
    ZelGameCharacterLogic::PreLoadABFile(Step(LoadABFileCompleted));
}

void OpenUIBundles() {
    GameLogic::process = 0.93f;
    if (!GameLogic::inGameNextChapter) ZelGameUILogic::PreLoadABFile();
    After(kAfterBundles, OpenCharacterBundles);
}

void OpenEffectBundles() {
    ZelGameEffectLogic::PreLoadABFile();
    GameLogic::process = 0.925f;
    Ends(Report::UIAndEffectPreLoadABFileCompleted);
    After(kAfterBundles, OpenUIBundles);
}

void OpenBookBundles() {
    ZelResourceManager::PreLoadABFile();
    GameLogic::process = 0.92f;
    Ends(Report::ResMangerPreLoadABFileCompleted);
    Tick("ResMangerPreLoadABFileCompleted");
    Begins(Report::UIAndEffectPreLoadABFileCompleted);
    After(kAfterBundles, OpenEffectBundles);
}

void OpenAudioBundle() {
    if (!GameLogic::inGameNextChapter) ZelGameAudioLogic::PreLoadABFile();
    GameLogic::process = 0.91f;
    Ends(Report::AudioPreLoadABFileCompleted);
    Tick("AudioPreLoadABFileCompleted");
    Begins(Report::ResMangerPreLoadABFileCompleted);
    After(kAfterBundles, OpenBookBundles);
}

void LoadABFile() {
    GameLogic::state = GameState::LoadRes;
    GameLogic::process = 0.9f;
    Tick("LoadABFile");
    Begins(Report::AudioPreLoadABFileCompleted);
    if (GameLogic::onlyTextRead) {
        ZelResourceManager::PreLoadABFile();
        return LoadABFileCompleted();
    }
    // A worker decodes the place during the pauses, so that its own step does not have to wait.
    if (!GameLogic::inGameNextChapter) ZelGameSceneLogic::LoadCurrentSceneRes({});
    After(kAfterBundles, OpenAudioBundle);
}

void RevealStage() {
    GameLogic::inGame = true;
    NetManager::OpenRetryServer();
    if (GameLogic::userMatchHeight) EventManager::SendEvent(EEvent::Change_UIMatchToHeight);
    EventManager::SendEvent(EEvent::UI_Show, {"UIClick"});
    if (GameLogic::onlyTextRead) return UI::UIManager::instance->ClosePanel_Waitting(textModeWait);
    ZelGameUILogic::ShowFrontFrame();
    CoroutineManager::WaitForSecondsExec(kUntilLookAhead, GameLogic::WhileOpen(&ZelGameDownLogic::StartSyncDownload));
    EventManager::SendEvent(EEvent::UI_Hide, {"UILoadingBook"});
}

}  // namespace

bool LeftMeanwhile() {
    if (GameLogic::state != GameState::Exit) return false;
    ++state.load;
    // Once more, for what the step before has loaded since; but not when the reader is on the way into another book.
    if (GameLogic::currentBookId.empty()) GameLogic::ExecExit();
    return true;
}

}  // namespace session

void GameLogic::LoadGame(ELoadGameFromWhere from) {
    const bool isNextChapter = from == ELoadGameFromWhere::QuickNextChapter;
    if (!isNextChapter && state >= GameState::LoadGame && state <= GameState::Run) return;
    ++session::state.load;
    eLoadGameFromWhere = from;
    VexTimer::Begin("loadgame1");
    VexTimer::Begin("loadgame2");
    if (!isNextChapter) ++loadBookCount;
    StartOrEndLoadGameSend(true);

    state = GameState::LoadGame;
    process = 0;
    awardBookId = chapterString = "";
    isReadOver = false;
    session::state.story = {};
    RecommendBookLogic::RemoveRecommentBookById(BookLogic::Instance->OrCurrentBook());
    if (useLocalChapter) {
        currentKey = startKey;
        if (m_CurrentChapter.chapterIndex == -1) {
            SetChapter(1, 0);
            m_CurrentChapter.chapterId = 0;
        }
        session::LoadInit();
    } else {
        SendGetServerGameInfo();
        session::Send(ENetProtocolId::ADVideoForOption, {});
    }
    session::ShowLoadingScreen();
}

void GameLogic::LoadServerInfoCompleted() {
    process = 0.02f;
    session::After(session::kAfterServer, session::LoadInit);
}

void GameLogic::LoadChapterCompleted() {
    process = 0.06f;
    session::Ends(ELoadBookProcess::LoadChapter);
    AddLoadGameTimeTick("LoadChapterCompleted");
    if (!useLocalData) return ZelGameDownLogic::DownloadBookCompareFile();
    process = 0.15f;
    ZelResourceManager::LoadBookInfo();
}

void GameLogic::DownloadBookCompareFileCompleted() {
    process = 0.08f;
    AddLoadGameTimeTick("DownloadBookCompareFileCompleted");
    session::Ends(ELoadBookProcess::DownloadBookCompareFileCompleted);
    session::After(session::kAfterFile, ZelGameDownLogic::DownloadBookInfo);
}

void GameLogic::LoadBookInfoCompleted(int, const EventArgs&) {
    if (Config::IS_PREVIEW_STATE || session::LeftMeanwhile() || state != GameState::DownLoadTxt) return;
    process = 0.11f;
    AddLoadGameTimeTick("LoadBookInfoCompleted");
    if (ZelResourceManager::bookInfoObject) session::After(session::kAfterFile, session::UpdateAfterLoadText);
}

void GameLogic::DownloadCompleted(bool) {
    if (session::LeftMeanwhile()) return;
    session::Ends(ELoadBookProcess::LoadGameStartDownJson);
    AddLoadGameTimeTick("DownloadResCompleted");
    VexTimer::AddNowTick("downloadtime", "downloadcompleted");
    session::LoadABFile();
}

void GameLogic::StartGame() {
    if (session::LeftMeanwhile()) return;
    if (state != GameState::Loaded) return DL::Log("StartGame: the chapter is not loaded");
    AddLoadGameTimeTick("StartGame");
    session::Begins(ELoadBookProcess::StartGame);
    StartOrEndLoadGameSend(false);
    NetManager::SendStatisticsData("bookread", currentBookId, std::to_string(m_CurrentChapter.chapterIndex));

    state = GameState::Run;
    BookPlotLookBackLogic::Instance->Enter();
    ZelGameJLogic::Run();
    session::Ends(ELoadBookProcess::StartGame);
    VexTimer::Begin("readingBook");
    if (!onlyTextRead) session::ReportLoadTimes();
    CoroutineManager::WaitForSecondsExec(session::kUntilInGame, WhileOpen(&session::RevealStage));
}
