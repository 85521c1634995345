/*
 * Brings a picture to an image from the quickest source that has it, then replaces it if it was
 * out of date. Ask looks in the pool and then turns to Get; AskDevice also tries the kept file and
 * a picture shipped with the app in between. Whatever is found goes through Show to
 * RenewableImageCompontent, which picks the target by its type. Want comes before each of these
 * steps, because late results are compared with current or tied to the wish that Want renews.
 */
#include "resource/renewable/RenewableAsset.h"

#include "core/Log.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/BundleFile.h"
#include "resource/renewable/RenewablePool.h"
#include "resource/renewable/RenewableResource.h"
#include "resource/renewable/RenewableUtils.h"

// --- RenewableImageCompontent

engine::Image* RenewableImageCompontent::Found(engine::Ref<engine::Image>& target) {
    // A target that was set wins; otherwise the first image found is stored in the member, so the
    // search is not repeated while that one lives.
    if (target) return target.Get();
    const std::vector<engine::Image*> images = Owner().GetAll<engine::Image>(true);
    if (!images.empty()) target = images.front();
    return target.Get();
}

void RenewableImageCompontent::SetTexture(const core::Any& source) {
    const auto* const texture = source.As<engine::TextureRef>();  // as scripts have it
    if (!texture && !source.As<engine::SpriteRef>()) return core::Log::Warning("The Object is unknow Type!");
    // A bare texture is wrapped in a sprite that covers all of it, so the setters below deal with
    // sprites alone.
    const engine::SpriteRef sprite = texture ? engine::Sprite::Whole(*texture) : source.Get<engine::SpriteRef>();
    if (type == RenewableImageType::Image) SetImage(sprite);
    if (type == RenewableImageType::RawImage) SetRawImage(sprite);
    if (type == RenewableImageType::SpriteRenderer) SetSpriteRenderer(sprite);
}

void RenewableImageCompontent::SetImage(const engine::SpriteRef& sprite) {
    if (!Found(image)) return;
    image->SetSprite(sprite);
    if (nativeSize) image->SetNativeSize();
}

void RenewableImageCompontent::SetRawImage(const engine::SpriteRef& texture) {
    if (Found(rawImage)) rawImage->SetSprite(texture);
}

void RenewableImageCompontent::SetSpriteRenderer(const engine::SpriteRef& sprite) {
    if (Found(render)) render->SetSprite(sprite);
}

void RenewableImageCompontent::SetColor(engine::Color color) {
    // A reference, so that Found can store what it finds in the member itself.
    auto& target = type == RenewableImageType::Image ? image : type == RenewableImageType::RawImage ? rawImage : render;
    if (Found(target)) target->SetColor(color);
}

// --- RenewablePicture

void RenewablePicture::Ask(const std::string& wanted, const std::string& parameter, int order,
                           const Callback& callBack) {
    // An empty key leaves the view as it is: no Want, no callback.
    if (wanted.empty()) return;
    Want(wanted);
    // The pool's key is file name and picture name joined: "a/b" with "7" is kept as "a/b7".
    if (const core::Any pooled = RenewablePool::Pop(cache, wanted + parameter)) {
        // Read before Show and callBack, since a callback may ask for other things and so change
        // the pool.
        const bool recent = RenewablePool::Recent(cache, wanted + parameter);
        key = wanted;
        Show(pooled);
        callBack();
        // A current picture needs no fetch. The second test catches a callback that asked this
        // view for another key; going on would fetch the old one again.
        if (recent || current != wanted) return;
        // Get runs the callback and returns when key equals the wanted one, so without this the
        // outdated picture would not be replaced.
        key.clear();
    }
    Get(wanted, parameter, order, callBack);
}

void RenewablePicture::AskDevice(const std::string& wanted, const std::string& parameter, const std::string& shipped,
                                 int order, const Callback& callBack) {
    // What is pooled, and an empty key, are left to Ask, which handles both.
    if (wanted.empty() || RenewablePool::Exist(cache, wanted + parameter))
        return Ask(wanted, parameter, order, callBack);
    Want(wanted);
    const std::string path = RenewableRequest{.key = wanted}.Path();
    if (RenewableFile::Exists(path)) return ReadFile(path, parameter, order, callBack);
    if (engine::SpriteRef picture; TryLoad(shipped, picture)) {
        // A key that is not on the list of versions counts as current, so the shipped picture is
        // then final and no fetch follows.
        const bool recent = RenewableResourceUpdate::Validation(wanted, {});
        // Pooled with its verdict, so that a later Ask for an outdated one shows it and still
        // fetches.
        RenewablePool::Push(cache, wanted + parameter, {}, recent, picture);
        Show(picture);
        if (recent) {
            key = wanted;
            return;
        }
    }
    Get(wanted, parameter, order, callBack);
}

void RenewablePicture::ReadFile(const std::string& path, const std::string& parameter, int order,
                                const Callback& callBack) {
    using Update = RenewableResourceUpdate;
    using File = std::pair<std::string, std::string>;  // its bytes, and their digest
    // Whether a digest is needed is settled here, before the job starts, so the job does not touch
    // the list of versions. Hashing is spared for keys that are not listed.
    const auto read = [path, isBundle = !parameter.empty(), compare = Update::Listed(current)] {
        File file(RenewableFile::Read(path).value_or(""), "");
        // Parsed as a check alone; the result is dropped and Take gets the bytes.
        if (isBundle) Resource::BundleFile::FromBytes(file.first);
        if (compare) file.second = Update::ComputeMD5(file.first);
        return file;
    };
    const auto show = [self = engine::Ref(this), wanted = current, parameter, order, callBack](File file) {
        if (!self) return;
        // The test for emptiness comes first: an unlisted key passes with any digest, so a file
        // that could not be read would count as current, and a passed check also strikes the key
        // off the list.
        const bool recent = !file.first.empty() && Update::ValidationOfDigest(wanted, file.second);
        const auto shown = [self, wanted, recent] {
            if (recent) self->key = wanted;
        };
        auto bytes = std::make_shared<const std::string>(std::move(file.first));
        // An outdated file is shown too, while its successor is on the way. In that case shown
        // leaves key empty, so the Get below does not stop early.
        self->Take({.key = wanted, .parameter = parameter, .recent = recent, .bytes = std::move(bytes)},
                   {self.Get(), shown});
        if (!recent) self->Get(wanted, parameter, order, callBack);
    };
    // What is damaged is found to be so once more, and fetched anew.
    const auto ask = [self = engine::Ref(this), wanted = current, parameter, order, callBack](const std::string&) {
        if (self) self->Get(wanted, parameter, order, callBack);
    };
    // Tied to the wish, so the result is dropped when another key is wanted meanwhile.
    engine::Engine::Get().workers->Run<File>(Wish(), read, show, ask);
}

bool RenewablePicture::OnDevice(const std::string& wanted, const std::string& parameter,
                                const std::string& shipped) const {
    // Tells that there is something to show, not that it is up to date.
    return RenewablePool::Exist(cache, wanted + parameter) ||
           RenewableFile::Exists(RenewableRequest{.key = wanted}.Path()) || engine::Assets::Get().HasSprite(shipped);
}

// --- RenewableAsset

void RenewableAsset::CreateAsset(const std::string& wanted, const std::string& name, int order, Callback callBack) {
    // Set before Ask, since the show step in Take compares against it. With an empty key Ask does
    // nothing, so the old name has to stay as well.
    if (!wanted.empty()) parameter = name;
    Ask(wanted, name, order, callBack);
}

void RenewableAsset::CreateAssetImmediate(const std::string& wanted, const std::string& name, const std::string& local,
                                          int order, Callback callBack) {
    if (!wanted.empty()) parameter = name;
    // An empty local stays empty, so that the bare name is not looked up among the app's pictures.
    // With "covers/" and "7" the lookup is for "covers/7".
    AskDevice(wanted, name, local.empty() ? local : local + name, order, callBack);
}

bool RenewableAsset::Exist(const std::string& wanted, const std::string& resource, const std::string& local) const {
    return OnDevice(wanted, resource, local.empty() ? local : local + resource);
}

void RenewableAsset::Take(const Delivery& handle, Callback shown) {
    const auto show = [this, from = handle.key, name = handle.parameter, shown](const core::Any& picture) {
        // Unpacking may end after the view has moved on. Both are compared because one bundle
        // holds several pictures, and the key alone would let the wrong one through.
        if (current != from || parameter != name) return;
        Show(picture);
        shown();
    };
    RenewableUtils::Unpack(handle, cache, {this, show});
}

void RenewableAsset::Show(const core::Any& picture) {
    asset = picture;
    Refresh(picture);
}

void RenewableAsset::Refresh(const core::Any& picture) {
    // With another type the picture is still kept in asset, but nothing is drawn and onShown stays
    // silent.
    if (!picture || type != RenewableCompontentType::Image) return;
    Owner().GetOrAdd<RenewableImageCompontent>().SetTexture(picture);
    onShown();
}

CLASS_MEMBERS(RenewableImageCompontent, engine::Component, type, image, rawImage, render, nativeSize, SetTexture,
              SetImage, SetRawImage, SetSpriteRenderer, SetColor)
CLASS_MEMBERS(RenewablePicture, RenewableBase)
CLASS_MEMBERS(RenewableAsset, RenewablePicture, type, parameter, asset, onShown, CreateAsset, CreateAssetImmediate,
              Exist, Refresh)
