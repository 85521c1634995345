#pragma once

// What is asked of RenewableResource, and what it answers.

#include <memory>
#include <string>

#include "core/Any.h"
#include "core/Ref.h"

namespace engine {
class SceneObject;
}

// What the bytes are decoded to: nothing, an engine::SpriteRef, an engine::SoundRef, a Resource::BundleRef.
ENUM_TYPE(DownloadFileType, None = 0, Image = 1, Audio = 2, Bundle = 3)
ENUM_TYPE(StorageClass, None = 0, Write = 1)
// The parts of the pool.
ENUM_TYPE(RPKey, None = 0, ImageCover = 1, ImageComment = 2, ImagePoster = 3, ImageActivity = 4, AudioCover = 5,
          AssetBundleNormal = 6)

struct RenewableRequest {
    STRUCT_TYPE(RenewableRequest)

    std::string key{};
    std::string parameter{};  // comes back with the delivery
    int order = 0;            // lower ones are fetched first
    StorageClass store = StorageClass::None;
    DownloadFileType type = DownloadFileType::None;
    bool isBundle = false;  // the bytes are one of pictures; anything else, such as a web page, counts as a failure
    // Where it is to be seen. While that is on the screen, a failure is not the end of it.
    core::Ref<const engine::SceneObject> view{};

    std::string Url() const;
    // Empty when nothing is kept, or when the key would lead out of the data folder.
    std::string Path() const;
};

struct RenewableDownloadHandler {
    STRUCT_TYPE(RenewableDownloadHandler)

    std::string key{}, parameter{};
    std::string secret{};  // tells this delivery from all others
    bool recent = false;   // it is known to be the server's version
    std::shared_ptr<const std::string> bytes{};
    core::Any source{};

    std::string buffer() const { return bytes ? *bytes : std::string(); }
    template <class T>
    T Get() const {
        return source.Get<T>();
    }
};
