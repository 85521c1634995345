/*
 * A view whose file is one picture: a picture from the pool, the app or a delivery ends in Show,
 * which passes its sprite on to SetTexture.
 */
#pragma once

#include "resource/renewable/RenewableAsset.h"

// A plain picture file.
class RenewableImage : public RenewablePicture {
    CLASS_TYPE(RenewableImage)

public:
    engine::SpriteRef m_texture;

    void SetImage(const std::string& key, int order = 0, Callback callBack = {});
    void SetImageImmediate(const std::string& key, int order = 0, Callback callBack = {});
    bool Exist(const std::string& key, const std::string& resource) const;
    void SetTexture(const engine::SpriteRef& texture);
    // Added on first use, so the object needs none beforehand, and asking for it may change the
    // object although the method is const.
    RenewableImageCompontent& compontent() const { return Owner().GetOrAdd<RenewableImageCompontent>(); }

    DownloadFileType fileType() const override { return DownloadFileType::Image; }
    void Create(const Delivery& handle) override { Take(handle, {}); }

protected:
    void Take(const Delivery& handle, Callback shown) override;
    void Show(const core::Any& picture) override { SetTexture(picture.Get<engine::SpriteRef>()); }
};
