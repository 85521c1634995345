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

engine::RoutineId openingStep = 0;

void RunOpeningStep(engine::Routine step) {
    CoroutineManager::StopCoroutine(openingStep);
    openingStep = CoroutineManager::StartCoroutine(std::move(step));
}

engine::Routine DownloadBookChapterByWeb(BookTransfer::File file, ZelGameDownLogic::Action action) {
    GameLogic::process = kWhileChapter;
    file.isNeeded = true;
    file.onFailure = [url = file.url](const HttpResponse& answer) {
        core::Log::Warning("下载错误的路径为: {}", url);
        core::Log::Error("下载chapters的AB失败 检查服务器是否含有该资源 Error: {}", BookTransfer::ErrorOf(answer));
    };
    file.prepare = [](Resource::DownloadItem& item) {
        item.chunkedTransferType = Resource::EChuckTransferType::No;  // small, and not asked about before
        item.largest = ChapterFile::kMostBytes;
        item.DownloadTempFileCheckCorrect = [](const std::string& part) {
            ChapterFile::Unpack(core::Files::Read(part).value_or(""));  // or it says why not
            return true;
        };
    };
    co_await BookTransfer::Fetch(std::vector(1, file));
    GameLogic::SetChapterString(core::Files::Read(file.place).value_or(""));
    GameLogic::AddLoadGameTimeTick("DownloadBookChapterByWebCompleted");
    if (action) action();
}

engine::Routine DownloadBookCompareFileByWeb() {
    constexpr auto step = ELoadBookProcess::DownloadBookChapterByWebCompleted;  // the server's name for this one
    GameLogic::process = kWhileCompareFile;
    for (int failures = 0;; ++failures) {
        NetManager::SendStaticLoadBook(step, true);
        HttpResponse response;
        co_await BookTransfer::AskForList(response);
        NetManager::SendStaticLoadBook(step, false, BookTransfer::ErrorOf(response));
        if (response.Ok()) {
            GameLogic::AddLoadGameTimeTick("DownloadBookCompareFileByWebCompleted");
            if (ZelResourceManager::SetBookCompareFile(response.body)) co_return;
        }
        core::Log::Info("下载书对比信息失败，进行重试下载!");
        if (!response.Ok()) MainLogic::ForceCheckNet(true, true);
        co_await engine::Seconds{BookTransfer::PauseAfter(response, failures)};
    }
}

void OpenBookBundle() {
    ZelResourceManager::LoadBookABFile();
    ZelResourceManager::LoadBookInfo();
}

// The chapter and the list may be up, and this bundle not yet: the chapter would be read with the scripts of before. A
// cache may go on giving an older one for hours, so each version is waited for only once, and then asked for at each
// opening.
engine::Routine DownloadBookByWeb(BookTransfer::File bundle) {
    constexpr auto step = ELoadBookProcess::DownloadBookByWebCompleted;
    constexpr double kPatience = 20;  // seconds
    constexpr engine::Seconds kPauseWhileOlder{2};
    constexpr float kWhileOlder = 0.001f;  // the bar moves on: nothing is wrong
    GameLogic::process = kWhileBook;
    bundle.onFailure = [](const HttpResponse& answer) {
        NetManager::SendStaticLoadBook(step, false, BookTransfer::ErrorOf(answer));
        core::Log::Info(answer.Ok() ? "保存失败，进行重试下载!" : "下载书基础信息失败，进行重试下载!");
        if (!answer.Ok() && !UI::UIManager::instance->IsOpen(UI::EUIPanel::UIMessageBox))
            MainLogic::ForceCheckNet(false, true);
        NetManager::SendStaticLoadBook(step, true);
    };
    engine::Engine& engine = engine::Engine::Get();
    const std::string awaited = "awaited_" + bundle.key;
    bool isOlder = engine.settings.GetText(awaited) == bundle.hash;
    bundle.prepare = [&isOlder](Resource::DownloadItem& item) {
        item.chunkedTransferType = Resource::EChuckTransferType::No;
        if (isOlder) item.headers = {{"Cache-Control", "no-cache"}};
    };
    const double end = engine.time.app + (isOlder ? 0 : kPatience);
    for (;;) {
        NetManager::SendStaticLoadBook(step, true);
        // In place of a broken one, that of an earlier edition serves as well as an older one from a cache.
        bundle.isNeeded = !core::Files::Exists(bundle.place) || !ZelGameDownLogic::CheckABCorrect(bundle.place);
        co_await BookTransfer::Fetch(std::vector(1, bundle));
        NetManager::SendStaticLoadBook(step, false);
        GameLogic::AddLoadGameTimeTick("DownloadBookByWebCompleted");
        if (InstalledHash::Of(bundle.key) == bundle.hash) break;
        engine.settings.SetText(awaited, bundle.hash);
        if (ZelGameDownLogic::brokenFiles.contains(bundle.place) || engine.time.app >= end) break;
        isOlder = true;
        co_await kPauseWhileOlder;
        GameLogic::process += kWhileOlder;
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
    const std::string address = Config::abServerPath + "chapters/" + HttpClient::Escape(name);
    RunOpeningStep(DownloadBookChapterByWeb({GameLogic::CurrentChapterFile(), address, name}, std::move(action)));
}

void ZelGameDownLogic::DownloadBookCompareFile() {
    BeginSection();  // the first of a chapter, which may be the next one
    RunOpeningStep(DownloadBookCompareFileByWeb());
}

void ZelGameDownLogic::DownloadBookInfo() {
    if (cachePath.empty()) throw std::logic_error("no book is open");
    const BookTransfer::File bundle{bookPath, downBookUrl, BookTransfer::PathOf(ZelBookEnumConst::book),
                                    ZelResourceManager::GetHash128(ZelBookEnumConst::book)};
    // It is small, and a damaged one would keep the book shut until its next release.
    if (core::Files::Exists(bookPath) && InstalledHash::Of(bundle.key) == bundle.hash && CheckABCorrect(bookPath))
        return OpenBookBundle();
    InstalledHash::Forget(bundle.key);
    RunOpeningStep(DownloadBookByWeb(bundle));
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
