#include "story/player/ui/UIABExt.h"

void UIABExt::LoadUI(const std::string& resName) {}
void UIABExt::RemoveRes(const std::string& resName) {}
bool UIABExt::SyncLoadUIRes(const std::string& resName, LayoutAction addAction, Action failedAction) { return {}; }
bool UIABExt::SyncLoadPrefabRes(const std::string& resName, LayoutAction addAction, Action failedAction) { return {}; }
CLASS_MEMBERS(UIABExt, Resource::AssetBundleExt)
