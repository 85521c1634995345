#pragma once

// Views that show a picture of the content server on the Image beside them. Until it is there, that shows what it did.
//
//     <Image name="asset_cover" with="RenewableAsset" cache="ImageCover" sprite="pictures/cover-default" fit="Cover"/>
//     asset_cover->CreateAsset(book.cover, book.ID);

#include "engine/ui/Image.h"
#include "resource/renewable/RenewableBase.h"

ENUM_TYPE(RenewableCompontentType, None = 0, Image = 1)
ENUM_TYPE(RenewableImageType, Image = 0, RawImage = 1, SpriteRenderer = 2)

// Where a view's picture goes. A view adds one by itself.
class RenewableImageCompontent : public engine::Component {
    CLASS_TYPE(RenewableImageCompontent)

public:
    RenewableImageType type = RenewableImageType::Image;
    engine::Ref<engine::Image> image, rawImage, render;  // by `type`; the first image at or below it when not set
    bool nativeSize = false;

    void SetTexture(const core::Any& source);
    void SetImage(const engine::SpriteRef& sprite);
    void SetRawImage(const engine::SpriteRef& texture);
    void SetSpriteRenderer(const engine::SpriteRef& sprite);
    void SetColor(engine::Color color);

private:
    engine::Image* Found(engine::Ref<engine::Image>& target);
};

// What both views of pictures do.
class RenewablePicture : public RenewableBase {
    CLASS_TYPE(RenewablePicture)

protected:
    void Ask(const std::string& key, const std::string& parameter, int order, const Callback& callBack);
    // `shipped`: the name of a picture of the app's own that stands in for the file.
    void AskDevice(const std::string& key, const std::string& parameter, const std::string& shipped, int order,
                   const Callback& callBack);
    bool OnDevice(const std::string& key, const std::string& parameter, const std::string& shipped) const;
    virtual void Show(const core::Any& picture) = 0;

private:
    void ReadFile(const std::string& path, const std::string& parameter, int order, const Callback& callBack);
};

// The picture named `parameter` of the bundle named `key`.
class RenewableAsset : public RenewablePicture {
    CLASS_TYPE(RenewableAsset)

public:
    RenewableCompontentType type = RenewableCompontentType::Image;
    std::string parameter;
    core::Any asset;  // what it took from the pool last

    // A pooled picture is shown within the call. `callBack` runs when it is shown, and again when a newer one follows.
    void CreateAsset(const std::string& key, const std::string& parameter, int order = 0, Callback callBack = {});
    // The same, but what is on the device waits for no download and, unless it is pooled or out of date, runs no
    // callback. `local` + `parameter` names a picture that may have shipped with the app.
    void CreateAssetImmediate(const std::string& key, const std::string& parameter, const std::string& local = {},
                              int order = 0, Callback callBack = {});
    bool Exist(const std::string& key, const std::string& resource, const std::string& local = {}) const;
    void Refresh(const core::Any& asset);
    // Whenever a picture was put on the screen, by whichever way.
    core::Signal<> onShown{"RenewableAsset.onShown"};

    DownloadFileType fileType() const override { return DownloadFileType::None; }
    void Create(const Delivery& handle) override { Take(handle, {}); }

protected:
    void Take(const Delivery& handle, Callback shown) override;
    void Show(const core::Any& picture) override;
};
