/*
 * Looks for a layout in a fixed order: with local data only in m_Cache, otherwise through the
 * resource manager when no bundle is loaded, then among objects already known there, and last in
 * the bundle itself.
 */
#include "story/player/ui/UIABExt.h"

#include "engine/layout/Layout.h"
#include "resource/ResourceManager.h"
#include "story/player/GameLogic.h"

void UIABExt::LoadUI(const std::string& resName) {
    // The first layout stays, whatever name a later call gives, until RemoveRes empties the cache.
    if (!m_Cache && !GameLogic::useLocalData) m_Cache = LoadAsset<Layout>(resName);
}

void UIABExt::RemoveRes(const std::string&) {
    isBookUI = false;
    m_Cache = nullptr;
}

bool UIABExt::SyncLoadUIRes(const std::string& resName, LayoutAction addAction, Action failedAction) {
    using Resource::ResourceManager;
    if (GameLogic::useLocalData) {
        m_Cache ? addAction(m_Cache) : failedAction();
        return m_Cache != nullptr;
    }
    if (!ab) {
        // The false means only that this bundle is not the source; failedAction is not passed on
        // here.
        ResourceManager::LoadPrefabRes(name, resName, true, addAction);
        return false;
    }
    if (const auto known = ResourceManager::GetObjectExtByName("ui_" + resName, true).Get<Layout>()) {
        addAction(known);
        return true;
    }
    return SyncLoadABResT<Layout>(resName, addAction, std::move(failedAction));
}

bool UIABExt::SyncLoadPrefabRes(const std::string& resName, LayoutAction addAction, Action failedAction) {
    return SyncLoadUIRes(resName, std::move(addAction), std::move(failedAction));
}

CLASS_MEMBERS(UIABExt, Resource::AssetBundleExt, CONSTRUCTOR(std::string), isBookUI, PROPERTY(cache), LoadUI,
              SyncLoadUIRes, SyncLoadPrefabRes)
