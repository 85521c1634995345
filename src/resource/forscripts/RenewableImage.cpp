/*
 * Shows a picture that is asked for by name and comes back as a Delivery. Take decodes its bytes
 * on a worker where needed, keeps the sprite in RenewablePool and shows it if its key is still the
 * current one.
 */
#include "resource/forscripts/RenewableImage.h"

#include "engine/io/Workers.h"
#include "resource/ResourceManager.h"
#include "resource/renewable/RenewablePool.h"

void RenewableImage::SetImage(const std::string& wanted, int order, Callback callBack) {
    Ask(wanted, {}, order, callBack);
}

void RenewableImage::SetImageImmediate(const std::string& wanted, int order, Callback callBack) {
    AskDevice(wanted, {}, wanted, order, callBack);
}

bool RenewableImage::Exist(const std::string& wanted, const std::string& resource) const {
    return OnDevice(wanted, {}, resource + "/" + wanted);
}

void RenewableImage::SetTexture(const engine::SpriteRef& texture) {
    m_texture = texture;
    compontent().SetTexture(texture);
}

// May run twice for one delivery: without a source it only starts the decoding, whose result comes
// back here with the source set and goes into the pool.
void RenewableImage::Take(const Delivery& handle, Callback shown) {
    const bool pooled = RenewablePool::Exist(cache, handle.key, handle.secret);
    if (!pooled && !handle.source) {
        const auto decode = [name = handle.key, bytes = handle.bytes] {
            return engine::Texture::Decode(bytes ? std::string_view(*bytes) : "", name);
        };
        auto take = [this, decoded = handle, shown](const engine::TextureRef& texture) mutable {
            decoded.source = Resource::ResourceManager::CreateSprite(texture);
            Take(decoded, shown);
        };
        return engine::Engine::Get().workers->Run<engine::TextureRef>(this, decode, take);
    }
    if (!pooled) RenewablePool::Push(cache, handle.key, handle.secret, handle.recent, handle.source);
    // A late picture stays in the pool for later use, but is not shown, and its callback does not
    // run.
    if (current != handle.key) return;
    Show(RenewablePool::Pop(cache, handle.key));
    shown();
}

CLASS_MEMBERS(RenewableImage, RenewablePicture, m_texture, SetImage, SetImageImmediate, Exist, SetTexture,
              PROPERTY(compontent))
