#pragma once

// The bundle of one background, which holds a picture or a template of the same name.

#include "resource/bundles/AssetBundleExt.h"

class ABSceneExt : public Resource::AssetBundleExt {
    CLASS_TYPE(ABSceneExt)

public:
    explicit ABSceneExt(const std::string& name = {});  // in the open book's folder
    ABSceneExt(std::string name, std::string path) : AssetBundleExt(std::move(name), std::move(path)) {}

    core::Any m_Cache;  // an engine::SpriteRef or a Resource::LayoutRef; empty until it is loaded
    const core::Any& cache() const { return m_Cache; }
    bool isPrefab() const;

    void LoadScene(const std::string& resName);  // at once
    bool SyncLoadABRes(const std::string& resName, AssetAction addAction, Action FailedAction) override;
    std::string GetKey(const std::string& resName) override;
    void RemoveRes(const std::string& resName) override;
    void ReleaseRes() override;
    void Compress() {}  // as Common::Util::CompressTexture2D

private:
    bool Keep(const core::Any& asset);  // false for what is neither
};
