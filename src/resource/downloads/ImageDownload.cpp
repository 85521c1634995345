/*
 * Gets pictures in two ways. Those with a name go through a download queue of their own into a
 * file, and the queue is set back to Null whenever it runs empty. Those with only an address are
 * fetched into memory by Fetch, decoded on a worker and then handed over as a texture or saved as
 * a file.
 */
#include "resource/downloads/ImageDownload.h"

#include <fstream>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "hotfix/ForScripts.h"
#include "net/transport/HttpClient.h"
#include "resource/ResourceManager.h"
#include "resource/downloads/DownloadManager.h"

namespace Resource {

namespace {

constexpr int kParallel = 8;
constexpr std::int64_t kLargestPicture = 8 << 20;

// Both forms are kept, because DownloadImage needs the texture and DownloadSaveImage writes the
// bytes unchanged.
struct Picture {
    engine::TextureRef texture;
    std::string bytes;  // as they arrived
};

using engine::Workers;

void Fetch(core::Ref<core::Handled> owner, Workers::From from, const std::string& url, engine::Texture::Limits limits,
           std::function<void(Picture picture)> done, ImageDownload::FailedAction failedAction) {
    const HttpRequest request{.url = url, .limit = kLargestPicture};
    HttpClient::Send(owner, request, [=](HttpResponse& response) {
        // Serves both a failed request and a failed decoding. The status is copied from the
        // answer, so after a decoding that failed the action gets the status of a good answer.
        const auto failed = [url, failedAction, status = response.status](const std::string& reason) {
            core::Log::Error("图片url错误加载出错{}: {}", url, reason);
            if (failedAction) failedAction(status);
        };
        if (!response.Ok()) return failed(response.error.empty() ? std::to_string(response.status) : response.error);
        core::Log::Info("图片url正确");
        engine::Engine::Get().workers->Run<Picture>(
            owner,
            [url, limits, bytes = std::move(response.body)] {
                return Picture{engine::Texture::Decode(bytes, url, engine::Texture::Use::Picture, limits), bytes};
            },
            done, failed, from);
    });
}

}  // namespace

void ImageDownload::Init() {
    m_DownloadManager = DownloadManager::AddDownLoadManager();
    m_DownloadManager->maxLoading = kParallel;
    m_DownloadManager->downloadCompletedAction = DownloadCompleted;
}

// With Null the queue's Update returns at once; otherwise this would be called again in each
// frame. DownloadAddImage wakes it through StartDownLoad.
void ImageDownload::DownloadCompleted() { m_DownloadManager->state = DownloadManager::EState::Null; }

bool ImageDownload::IsPicture(const std::string& path) {
    // Filled with zeros first, so a file that is shorter or cannot be opened is still judged on 12
    // bytes.
    std::string head(12, '\0');
    std::ifstream(path, std::ios::binary).read(head.data(), static_cast<std::streamsize>(head.size()));
    return engine::PictureFile::IsBegunBy(head);
}

void ImageDownload::DownloadAddImage(const std::string& name, const std::string& url,
                                     std::function<void(const std::string&)> action) {
    if (!m_DownloadManager) Init();  // a script may have ended the queue
    const DownloadItemRef item = m_DownloadManager->AddDownloadItemByUrl(name, url, SavePath(name));
    // LoadCompletedEvent fires only once, so an action added now would not run. It is called at
    // the end of the frame instead, after this function has returned.
    if (item->complate) {  // in this very frame
        if (action) engine::Engine::Get().AtFrameEnd([action = std::move(action), name] { action(name); });
        return;
    }
    item->largest = kLargestPicture;
    // What a network's log-in page answers in its place must not be kept under the picture's name.
    item->DownloadTempFileCheckCorrect = IsPicture;
    // Several callers may wait for the same name and share one item. Each new action is put behind
    // the earlier ones: after two calls the first action runs, then the second.
    item->LoadCompletedEvent = [action = std::move(action), before = item->LoadCompletedEvent](DownloadItem& ended) {
        if (before) before(ended);
        if (action) action(ended.name);
    };
    m_DownloadManager->StartDownLoad();
}

void ImageDownload::DownloadImage(const std::string& url, const ImageAction& imageAction, FailedAction failedAction) {
    Fetch(
        imageAction.Owner(), Workers::From::Readers, url, kReadersPicture,
        [imageAction](Picture picture) { imageAction(picture.texture); }, std::move(failedAction));
}

void ImageDownload::DownloadSaveImage(const std::string& url, const std::string& savePath, std::function<void()> action,
                                      FailedAction failedAction) {
    const auto save = [savePath, action, failedAction](Picture picture) {
        // Reached only when the bytes could be decoded, so what is no picture is not saved. A
        // failed save is reported with status 0.
        const bool saved = ResourceManager::SaveAssetsFile(savePath, picture.bytes);
        if (saved && action) action();
        if (!saved && failedAction) failedAction(0);
    };
    Fetch(ResourceManager::instance, Workers::From::App, url, kNamedPicture, save, std::move(failedAction));
}

CLASS_MEMBERS(ImageDownload, core::Object, Init, ADAPTED(DownloadAddImage), ADAPTED(DownloadImage),
              ADAPTED(DownloadSaveImage), DownloadCompleted, READ_ONLY(m_DownloadManager), PROPERTY(Instance))

}  // namespace Resource
