#pragma once

// A bundle in which a book may bring a panel or a pop-up of its own.

#include <memory>

#include "resource/bundles/AssetBundleExt.h"

namespace engine {
class LayoutFile;
}

class UIABExt : public Resource::AssetBundleExt {
    CLASS_TYPE(UIABExt)

public:
    using Layout = std::shared_ptr<const engine::LayoutFile>;
    using LayoutAction = core::Delegate<void(const Layout& layout)>;

    explicit UIABExt(std::string name = {}) : AssetBundleExt(std::move(name)) {}

    bool isBookUI = false;  // the book has it, and it is open
    Layout cache() const { return m_Cache; }

    void LoadUI(const std::string& resName);
    void RemoveRes(const std::string& resName) override;
    // True when the layout is there or will come from this bundle.
    bool SyncLoadUIRes(const std::string& resName, LayoutAction addAction, Action failedAction);
    bool SyncLoadPrefabRes(const std::string& resName, LayoutAction addAction, Action failedAction);

private:
    Layout m_Cache;
};
