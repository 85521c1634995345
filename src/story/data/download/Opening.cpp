// The three files with which a book opens, one after the other.

#include "app/Config.h"
#include "app/start/MainLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "net/HttpManager.h"
#include "net/NetManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

namespace {

constexpr float kWhileChapter = 0.04f, kWhileCompareFile = 0.07f, kWhileBook = 0.09f;  // of the progress bar
constexpr const char* kNotSaved = "it cannot be saved";

engine::RoutineId openingStep = 0;

// A network that is back is noticed at once.
engine::Seconds PauseAfter(const HttpResponse& response) {
    return response.status == 0 ? engine::Seconds{0.5} : BookTransfer::kPause;
}

void RunOpeningStep(engine::Routine step) {
    CoroutineManager::StopCoroutine(openingStep);
    openingStep = CoroutineManager::StartCoroutine(std::move(step));
}

// Why these bytes were not taken; empty when they were. Only what unpacks is kept.
std::string TakeChapter(const std::string& bytes, const std::string& file) {
    try {
        GameLogic::SetChapterString(bytes);
    } catch (const std::exception& error) {
        return error.what();
    }
    return Resource::ResourceManager::SaveAssetsFile(file, bytes) ? "" : kNotSaved;
}

engine::Routine DownloadBookChapterByWeb(HttpRequest request, std::string file, ZelGameDownLogic::Action action) {
    GameLogic::process = kWhileChapter;
    for (std::int64_t size = 0;;) {
        co_await BookTransfer::Room(file, size);
        HttpResponse response;
        co_await BookTransfer::Request(request, response);
        size = std::ssize(response.body);
        const std::string error = response.Ok() ? TakeChapter(response.body, file) : BookTransfer::ErrorOf(response);
        if (error.empty()) break;
        core::Log::Warning("下载错误的路径为: {}", request.url);
        core::Log::Error("下载chapters的AB失败 检查服务器是否含有该资源 Error: {}", error);
        if (error == kNotSaved) co_await BookTransfer::Room(file, size, true);
        co_await PauseAfter(response);
    }
    GameLogic::AddLoadGameTimeTick("DownloadBookChapterByWebCompleted");
    if (action) action();
}

engine::Routine DownloadBookCompareFileByWeb(HttpRequest request) {
    constexpr auto step = ELoadBookProcess::DownloadBookChapterByWebCompleted;  // the server's name for this one
    GameLogic::process = kWhileCompareFile;
    for (;;) {
        NetManager::SendStaticLoadBook(step, true);
        HttpResponse response;
        co_await BookTransfer::Request(request, response);
        NetManager::SendStaticLoadBook(step, false, BookTransfer::ErrorOf(response));
        if (response.Ok()) {
            GameLogic::AddLoadGameTimeTick("DownloadBookCompareFileByWebCompleted");
            if (ZelResourceManager::SetBookCompareFile(response.body)) co_return;
        }
        core::Log::Info("下载书对比信息失败，进行重试下载!");
        if (!response.Ok()) MainLogic::ForceCheckNet(true, true);
        co_await PauseAfter(response);
    }
}

void OpenBookBundle() {
    ZelResourceManager::LoadBookABFile();
    ZelResourceManager::LoadBookInfo();
}

// The chapter and the list may be up, and this bundle not yet: the chapter would be read with the scripts of before. A
// cache may go on giving an older one for hours, so each version is waited for only once, and then asked for at each
// opening.
engine::Routine DownloadBookByWeb(HttpRequest request, BookTransfer::Bundle bundle) {
    constexpr auto step = ELoadBookProcess::DownloadBookByWebCompleted;
    constexpr double kPatience = 20;  // seconds
    constexpr engine::Seconds kPauseWhileOlder{2};
    constexpr float kWhileOlder = 0.001f;  // the bar moves on: nothing is wrong
    const HttpRequest::Fields pastCaches{{"Cache-Control", "no-cache"}};
    GameLogic::process = kWhileBook;
    engine::Engine& engine = engine::Engine::Get();
    const std::string awaited = "awaited_" + bundle.key;
    double end = engine.time.app;
    if (engine.settings.GetText(awaited) == bundle.hash)
        request.headers = pastCaches;
    else
        end += kPatience;
    std::int64_t size = 0;
    for (bool canOpen = false;;) {
        if (!canOpen) co_await BookTransfer::Room(bundle.file, size);
        NetManager::SendStaticLoadBook(step, true);
        HttpResponse response;
        co_await BookTransfer::Request(request, response);
        NetManager::SendStaticLoadBook(step, false, BookTransfer::ErrorOf(response));
        size = std::ssize(response.body);
        if (response.Ok()) {
            GameLogic::AddLoadGameTimeTick("DownloadBookByWebCompleted");
            if (Resource::ResourceManager::SaveAssetsFile(bundle.Part().Path(), response.body))
                co_await BookTransfer::Install(bundle, canOpen);
            else if (!canOpen)
                co_await BookTransfer::Room(bundle.file, size, true);
            if (!canOpen) core::Log::Info("保存失败，进行重试下载!");
        } else {
            core::Log::Info("下载书基础信息失败，进行重试下载!");
            if (!UI::UIManager::instance->IsOpen(UI::EUIPanel::UIMessageBox)) MainLogic::ForceCheckNet(false, true);
        }
        // In place of a broken one, that of an earlier edition serves as well as an older one from a cache.
        if (!canOpen && response.status != 0 && core::Files::Exists(bundle.file) &&
            ZelGameDownLogic::CheckABCorrect(bundle.file))
            co_await BookTransfer::AskForList(canOpen);
        const bool isListed = InstalledHash::Of(bundle.key) == bundle.hash;
        if (canOpen && !isListed) engine.settings.SetText(awaited, bundle.hash);
        if (canOpen && (isListed || engine.time.app >= end)) break;
        request.headers = pastCaches;
        co_await (canOpen ? kPauseWhileOlder : PauseAfter(response));
        if (canOpen) GameLogic::process += kWhileOlder;
    }
    OpenBookBundle();
}

}  // namespace

void ZelGameDownLogic::StopOpening() { CoroutineManager::StopCoroutine(std::exchange(openingStep, 0)); }

void ZelGameDownLogic::DownLoadBookChapter(Action action) {
    const ChapterNum& chapter = GameLogic::m_CurrentChapter;
    std::string version = chapter.version;
    std::erase(version, '.');
    const std::string name = fmt::format("{}_{}_{}_{}_{}", GameLogic::currentBookId, chapter.chapterIndex,
                                         chapter.chapterSubIndex, version, chapter.time);
    RunOpeningStep(DownloadBookChapterByWeb(
        {.url = Config::abServerPath + "chapters/" + HttpClient::Escape(name), .limit = ChapterFile::kMostBytes},
        GameLogic::CurrentChapterFile(), std::move(action)));
}

void ZelGameDownLogic::DownloadBookCompareFile() {
    BeginSection();  // the first of a chapter, which may be the next one
    RunOpeningStep(DownloadBookCompareFileByWeb({.url = downBookCompareFileUrl, .limit = BookTransfer::kLargestList}));
}

void ZelGameDownLogic::DownloadBookInfo() {
    if (cachePath.empty()) throw std::logic_error("no book is open");
    const BookTransfer::Bundle bundle{bookPath, BookTransfer::PathOf(ZelBookEnumConst::book),
                                      ZelResourceManager::GetHash128(ZelBookEnumConst::book)};
    // It is small, and a damaged one would keep the book shut until its next release.
    if (core::Files::Exists(bookPath) && InstalledHash::Of(bundle.key) == bundle.hash && CheckABCorrect(bookPath))
        return OpenBookBundle();
    InstalledHash::Forget(bundle.key);
    RunOpeningStep(DownloadBookByWeb({.url = downBookUrl}, bundle));
}

void ZelGameDownLogic::GetChapterContent(const std::string& content,
                                         core::Delegate<void(const std::string&)> callback) {
    constexpr int timeout = 50;
    const auto answered = [callback](const std::shared_ptr<HttpRetJson>& answer) {
        if (answer->isSuccessed) return callback(answer->data);
        UI::UIManager::instance->MessageBox("ParseJson Error", nullptr, nullptr, 0);
    };
    HttpManager::PostJson(Config::Value("chapterTextService").ToText(),
                          core::Json::Object({{"chapterContent", content}}), answered, timeout);
}
