// The way from the tap on Play to the first node, from top to bottom. Between its parts the server, a download or the
// book's file hands back, by a name that scripts know: whoever calls it goes on from there.

#include "app/Config.h"
#include "app/time/CoroutineManager.h"
#include "app/time/VexTimer.h"
#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Enum.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/render/SleepingPictures.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "resource/renewable/RenewablePool.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "story/player/OpenBook.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameEffectLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/characters/OviCharacterEmotion.h"
#include "ui/UIManager.h"

namespace {

constexpr float kAfterServer = 0.08f, kAfterFile = 0.04f, kAfterBundles = 0.03f;  // seconds
constexpr float kUntilInGame = 0.5f, kUntilLookAhead = 1;

using Report = ELoadBookProcess;
void Begins(Report step) { NetManager::SendStaticLoadBook(step, true); }
void Ends(Report step) { NetManager::SendStaticLoadBook(step, false); }
void Tick(const std::string& step) { GameLogic::AddLoadGameTimeTick(step); }
void Enters(Report step) {
    Tick(std::string(core::EnumName(step)));
    Begins(step);
}

bool HasLeft() { return GameLogic::state == GameState::Exit; }

void EndLoad() {
    ++session::state.load;
    // Once more, for what the step before has loaded since; but not when the reader is on the way into another book.
    if (GameLogic::currentBookId.empty()) GameLogic::ExecExit();
}

struct LoadIsOver {};  // ends a part: the reader has left, or another load has begun

// Runs a step that calls back, and waits for that.
engine::Routine Finish(auto step) {
    const int load = session::state.load;
    const auto isDone = std::make_shared<bool>(false);
    step([isDone] { *isDone = true; });
    const engine::Condition isOver = [=] { return *isDone || load != session::state.load; };
    if (!isOver()) co_await engine::Until{isOver};
    if (load == session::state.load && !HasLeft()) co_return;
    if (load == session::state.load) EndLoad();
    throw LoadIsOver();
}

// Gives the heavy step behind it a frame of its own.
engine::Routine Pause(float seconds) {
    return Finish([=](GameLogic::Action done) { CoroutineManager::WaitForSecondsExec(seconds, done); });
}

engine::Routine Guarded(engine::Routine part) {
    try {
        co_await std::move(part);
    } catch (const LoadIsOver&) {
    } catch (const core::Disk::Full& error) {
        core::Log::Warning("The book cannot be opened: {}", error.what());
        session::ShowBox("Message_NoRoom", &session::OpenAgain, [] { GameLogic::ExitGame(); });
    } catch (const std::exception& error) {
        GameLogic::AbandonChapter(error.what());
    }
}
void RunPart(engine::Routine part) { CoroutineManager::StartCoroutine(Guarded(std::move(part))); }

void ShowLoadingScreen() {
    UI::UIManager& ui = *UI::UIManager::instance;
    ui.ClosePanel(UI::EUIPanel::UIBookCover);
    ui.OpenPanel(UI::EUIPanel::UILoadingBook, UI::PanelType::Widget);
    if (GameLogic::useLocalData && GameLogic::useLocalChapter) return;
    // The stage needs the memory.
    const BookDetailRef& book = BookLogic::Instance->bookDetail;
    CtrlRecommentContent::RemoveAllRecmmentContentTexture();
    RenewablePool::Release(RPKey::ImageCover, {book ? book->simple->cover + book->simple->ID : ""}, false);
    ui.CloseAllPanel();
}

}  // namespace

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
    session::Close();
    RecommendBookLogic::RemoveRecommentBookById(BookLogic::Instance->OrCurrentBook());
    if (useLocalChapter) {
        currentKey = startKey;
        if (m_CurrentChapter.chapterIndex == -1) {
            SetChapter(1, 0);
            m_CurrentChapter.chapterId = 0;
        }
        LoadServerInfoCompleted();
    } else {
        SendGetServerGameInfo();
        session::Send(ENetProtocolId::ADVideoForOption, {});
    }
    ShowLoadingScreen();
}

// --- The chapter's file

// Workers decode its pictures while the opening goes its way, so that putting it up takes no long frame.
// Reading the layout and reading the pictures' files take a frame each.
static void PrepareStage() {
    engine::Engine::Get().Post([] {
        const auto layout = engine::Assets::Get().GetLayout("StageMono");
        if (!layout) return;
        engine::Engine::Get().Post(
            [layout] { engine::Assets::Get().Prepare(layout->Pictures(), &OviCharacterEmotionLibrary::Prepare); });
    });
}

static bool ReadCachedChapter(const std::string& file) {
    try {
        std::optional<std::string> bytes = core::Files::Read(file);
        if (bytes) GameLogic::SetChapterString(std::move(*bytes));
        return bytes.has_value();
    } catch (const std::exception& error) {
        core::Log::Warning("The chapter file {} is damaged and is fetched again: {}", file, error.what());
        core::Files::Remove(file);
        return false;
    }
}

static engine::Routine FetchChapter() {
    if (!GameLogic::useLocalChapter) {
        GameLogic::process = 0.02f;
        co_await Pause(kAfterServer);
    }
    Enters(Report::LoadInit);
    if (!GameLogic::inGameNextChapter) {
        engine::SleepingPictures::PutToSleep();  // those of the library
        GameLogic::InitForBook();
        if (!GameLogic::onlyTextRead) PrepareStage();
        Ends(Report::LoadInit);
    }

    GameLogic::state = GameState::DownLoadTxt;
    Enters(Report::LoadChapter);
    if (GameLogic::useLocalData || GameLogic::useLocalChapter) co_return ZelResourceManager::LoadChapterResAndParse();
    if (ReadCachedChapter(GameLogic::CurrentChapterFile())) co_return GameLogic::LoadChapterCompleted();
    GameLogic::process = 0.03f;
    ZelGameDownLogic::DownLoadBookChapter(&GameLogic::LoadChapterCompleted);
}

void GameLogic::LoadServerInfoCompleted() { RunPart(FetchChapter()); }

// --- The book's definition

void GameLogic::LoadChapterCompleted() {
    process = 0.06f;
    Ends(Report::LoadChapter);
    Tick("LoadChapterCompleted");
    if (!useLocalData) return ZelGameDownLogic::DownloadBookCompareFile();
    process = 0.15f;
    ZelResourceManager::LoadBookInfo();
}

static engine::Routine FetchBook() {
    GameLogic::process = 0.08f;
    Tick("DownloadBookCompareFileCompleted");
    Ends(Report::DownloadBookCompareFileCompleted);
    co_await Pause(kAfterFile);
    ZelGameDownLogic::DownloadBookInfo();
}

void GameLogic::DownloadBookCompareFileCompleted() { RunPart(FetchBook()); }

// --- The chapter's text, and what its first lines show

// A text that waits for its mend goes on with the scripts of then.
static bool HasOtherCommon() {
    const auto common = ZelResourceManager::GetScriptFile(ChapterInfo::loadScriptCommon);
    return common && openBook.commonNow != 0 && openBook.commonNow != core::Crc32(common->text);
}

static engine::Routine ReadChapter() {
    GameLogic::process = 0.11f;
    Tick("LoadBookInfoCompleted");
    if (!ZelResourceManager::bookInfoObject) co_return;
    // The publisher has replaced something of the book since it was opened. What belongs together is opened together:
    // all of it anew, as for a reader who comes back.
    if (GameLogic::inGameNextChapter && (ZelResourceManager::IsOfOldEdition() || HasOtherCommon()))
        co_return session::OpenAgain();
    co_await Pause(kAfterFile);

    GameLogic::process = 0.13f;
    ZelGameCharacterLogic::UpdateCharacterShowName();
    ZelGameCharacterLogic::UpdateCharacterRelationShip();
    NetManager::CloseRetryServer();
    co_await Pause(kAfterFile);

    Enters(Report::LoadParseText);
    GameLogic::state = GameState::Parse;
    GameLogic::process = 0.15f;
    const std::string text = std::exchange(GameLogic::chapterString, {});
    if (text.empty()) throw std::runtime_error("未加载到chapter的内容!!");
    ZelDataManager::ParseJson(text);
    if (ZelDataManager::data->jdataDict.empty()) throw std::runtime_error("it has no nodes");

    GameLogic::state = GameState::DonwloadRes;
    VexTimer::Begin("downloadtime");
    Ends(Report::LoadParseText);
    // The loading screen tells the reader of files that do not come.
    ZelGameDownLogic::LoadGameStartDownJson(2, &GameLogic::DownloadCompleted);
}

void GameLogic::LoadBookInfoCompleted(int, const EventArgs&) {
    if (Config::IS_PREVIEW_STATE) return;
    if (HasLeft()) return EndLoad();
    if (state == GameState::DownLoadTxt) RunPart(ReadChapter());
}

// --- The stage. A next chapter finds most of it in place.

static engine::Routine OpenBundles() {
    const bool isFirst = !GameLogic::inGameNextChapter;
    // A worker decodes the place during the pauses, so that its own step does not have to wait.
    if (isFirst) ZelGameSceneLogic::LoadCurrentSceneRes({});
    co_await Pause(kAfterBundles);

    if (isFirst) ZelGameAudioLogic::PreLoadABFile();
    GameLogic::process = 0.91f;
    Ends(Report::AudioPreLoadABFileCompleted);
    Tick("AudioPreLoadABFileCompleted");
    Begins(Report::ResMangerPreLoadABFileCompleted);
    co_await Pause(kAfterBundles);

    ZelResourceManager::PreLoadABFile();
    GameLogic::process = 0.92f;
    Ends(Report::ResMangerPreLoadABFileCompleted);
    Tick("ResMangerPreLoadABFileCompleted");
    Begins(Report::UIAndEffectPreLoadABFileCompleted);
    co_await Pause(kAfterBundles);

    ZelGameEffectLogic::PreLoadABFile();
    GameLogic::process = 0.925f;
    Ends(Report::UIAndEffectPreLoadABFileCompleted);
    co_await Pause(kAfterBundles);

    if (isFirst) ZelGameUILogic::PreLoadABFile();
    GameLogic::process = 0.93f;
    co_await Pause(kAfterBundles);

    GameLogic::process = 0.94f;
    Tick("UIAndEffectPreLoadABFileCompleted");
    Begins(Report::LoadCharacterAB);
    co_await Finish(&ZelGameCharacterLogic::PreLoadABFile);
}

static engine::Routine LoadIntoMemory() {
    // The figures are decoded during the pauses too; not earlier, or their bundles would wait for a free worker.
    const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    if (node) ZelGameCharacterLogic::DecodeAhead(node->line);
    GameLogic::process = 0.935f;
    co_await Pause(kAfterBundles);
    Begins(Report::LoadSceneMemRes);
    co_await Finish(&ZelGameSceneLogic::LoadCurrentSceneRes);
    Ends(Report::LoadSceneMemRes);

    GameLogic::process = 0.94f;
    Enters(Report::LoadUIMemRes);
    co_await Pause(kAfterBundles);
    co_await Finish(&ZelGameUILogic::PreLoadUIMemRes);
    Ends(Report::LoadUIMemRes);
    Tick("PreLoadUIMemResCompleted");

    GameLogic::process = 0.95f;
    Begins(Report::PreLoadCharacterMemRes);
    Tick("PreLoadCharacterMemRes");
    co_await Pause(kAfterBundles);
    co_await Finish(&ZelGameCharacterLogic::PreLoadCharacterMemRes);
    Ends(Report::PreLoadCharacterMemRes);
}

static engine::Routine LoadStage() {
    Ends(Report::LoadGameStartDownJson);
    Tick("DownloadResCompleted");
    VexTimer::AddNowTick("downloadtime", "downloadcompleted");

    GameLogic::state = GameState::LoadRes;
    GameLogic::process = 0.9f;
    Tick("LoadABFile");
    Begins(Report::AudioPreLoadABFileCompleted);
    if (GameLogic::onlyTextRead)
        ZelResourceManager::PreLoadABFile();
    else
        co_await OpenBundles();
    Tick("LoadABFileCompleted");
    Ends(Report::LoadCharacterAB);
    if (GameLogic::inGameNextChapter && !GameLogic::onlyTextRead) {
        GameLogic::process = 0.95f;
        Enters(Report::LoadUIMemRes);
    } else if (!GameLogic::onlyTextRead) {
        co_await LoadIntoMemory();
    }

    if (GameLogic::state == GameState::Run) co_return;
    GameLogic::state = GameState::Loaded;
    GameLogic::StartGame();
}

void GameLogic::DownloadCompleted(bool) { HasLeft() ? EndLoad() : RunPart(LoadStage()); }

// --- The first node

static void RevealStage() {
    GameLogic::inGame = true;
    NetManager::OpenRetryServer();
    if (GameLogic::userMatchHeight) EventManager::SendEvent(EEvent::Change_UIMatchToHeight);
    EventManager::SendEvent(EEvent::UI_Show, {"UIClick"});
    if (!GameLogic::onlyTextRead) {
        ZelGameUILogic::ShowFrontFrame();
        ZelGameDownLogic::BeginSection();
        const auto lookAhead = GameLogic::WhileOpen(&ZelGameDownLogic::StartSyncDownload);
        CoroutineManager::WaitForSecondsExec(kUntilLookAhead, lookAhead);
    }
    EventManager::SendEvent(EEvent::UI_Hide, {"UILoadingBook"});
}

void GameLogic::StartGame() {
    if (HasLeft()) return EndLoad();
    if (state != GameState::Loaded) return core::Log::Info("StartGame: the chapter is not loaded");
    Enters(Report::StartGame);
    StartOrEndLoadGameSend(false);
    NetManager::SendStatisticsData("bookread", currentBookId, std::to_string(m_CurrentChapter.chapterIndex));

    state = GameState::Run;
    BookPlotLookBackLogic::Instance->Enter();
    ZelGameJLogic::Run();
    Ends(Report::StartGame);
    if (!VexTimer::IsHas("readingBook")) VexTimer::Begin("readingBook");  // at the book's first chapter
    if (!onlyTextRead) session::ReportLoadTimes();
    CoroutineManager::WaitForSecondsExec(kUntilInGame, WhileOpen(&RevealStage));
}
