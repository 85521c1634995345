/*
 * Keeps one loaded background, a sprite or a layout, in front of the asset bundle it comes from.
 * LoadScene and SyncLoadABRes fill m_Cache through Keep, and once it is filled they load nothing
 * more, whatever resName they are given. RemoveRes and ReleaseRes empty it before the base class
 * does its part.
 */
#include "story/player/scene/ABSceneExt.h"

#include "app/Config.h"
#include "core/Files.h"
#include "core/Utf.h"
#include "resource/ResourceManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"

// The preview path takes the name in lower case, so "Park" becomes "park.ab".
ABSceneExt::ABSceneExt(const std::string& name)
    : AssetBundleExt(name, Config::IS_PREVIEW_STATE
                               ? core::Files::Join(ZelGameDownLogic::previewBackGroundPath, core::ToLower(name) + ".ab")
                               : ZelGameDownLogic::GetSavePath(DownLoadType::background, name)) {}

bool ABSceneExt::isPrefab() const { return m_Cache.As<Resource::LayoutRef>() != nullptr; }

// Any other type of asset leaves m_Cache as it was; the result tells whether it holds something.
bool ABSceneExt::Keep(const core::Any& asset) {
    if (asset.As<engine::SpriteRef>() || asset.As<Resource::LayoutRef>()) m_Cache = asset;
    return bool(m_Cache);
}

void ABSceneExt::LoadScene(const std::string& resName) {
    if (!m_Cache && !GameLogic::useLocalData) Keep(LoadAsset(resName));
}

bool ABSceneExt::SyncLoadABRes(const std::string& resName, AssetAction addAction, Action FailedAction) {
    if (m_Cache) {
        addAction(core::Any(m_Cache));
        return true;
    }
    // An asset that arrives but is neither sprite nor layout counts as a failure.
    const auto arrived = [this, addAction, FailedAction](const core::Any& asset) {
        Keep(asset) ? addAction(asset) : FailedAction();
    };
    return AssetBundleExt::SyncLoadABRes(resName, {this, arrived}, FailedAction);
}

std::string ABSceneExt::GetKey(const std::string& resName) {
    return GameLogic::currentBookId + "_background_" + resName;
}

void ABSceneExt::RemoveRes(const std::string& resName) {
    m_Cache.Clear();
    AssetBundleExt::RemoveRes(resName);
}

void ABSceneExt::ReleaseRes() {
    m_Cache.Clear();
    AssetBundleExt::ReleaseRes();
}

CLASS_MEMBERS(ABSceneExt, Resource::AssetBundleExt, CONSTRUCTOR(std::string), CONSTRUCTOR(std::string, std::string),
              m_Cache, PROPERTY(cache), PROPERTY(isPrefab), LoadScene, SyncLoadABRes, Compress)
