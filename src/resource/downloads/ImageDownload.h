#pragma once

// Fetches pictures: by name into the folder of downloads, or by their address.

#include <functional>
#include <string>

#include "app/helpers/Singleton.h"
#include "core/Delegate.h"
#include "core/Type.h"
#include "engine/render/Sprite.h"

namespace Resource {

class DownloadManager;

// Nobody signs these pictures, so how much memory one takes is decided here. One that has a name comes from the
// publisher and may fill a screen; one that has only an address is a reader's, and stands in a small circle.
constexpr engine::Texture::Limits kNamedPicture{.kept = 2160}, kReadersPicture{.taken = 4096, .kept = 400};

class ImageDownload : public Singleton<ImageDownload> {
    CLASS_TYPE(ImageDownload)

public:
    using ImageAction = core::Delegate<void(const engine::TextureRef& image)>;
    using FailedAction = std::function<void(int status)>;

    static void Init();
    // Names are a server's and other readers', so these pictures lie below a folder of their own in that of downloads.
    static std::string SavePath(const std::string& name) { return "picture/named/" + name; }
    // By its first bytes.
    static bool IsPicture(const std::string& path);
    // The action runs with the name when the download has ended, whatever came of it.
    static void DownloadAddImage(const std::string& name, const std::string& url,
                                 std::function<void(const std::string& name)> action);
    // Of another reader. Nothing is decoded any more when the action's owner is gone.
    static void DownloadImage(const std::string& url, const ImageAction& imageAction, FailedAction failedAction = {});
    static void DownloadSaveImage(const std::string& url, const std::string& savePath, std::function<void()> action,
                                  FailedAction failedAction = {});

    static void DownloadCompleted();  // its queue rests until the next picture

private:
    friend class ResourceManager;
    static inline core::Ref<DownloadManager> m_DownloadManager;
};

}  // namespace Resource
