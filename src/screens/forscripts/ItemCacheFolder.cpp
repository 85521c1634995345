#include "screens/forscripts/ItemCacheFolder.h"

#include "app/helpers/FileUtils.h"
#include "resource/ResourceManager.h"

void ItemCacheFolder::OnCreate() { btn_delete->onClick.Add(this, &ItemCacheFolder::OnClickDelete); }

// The name comes from a layout, which may be a download: one that is empty or leads elsewhere is an error.
std::string ItemCacheFolder::Path() const {
    const std::string path = Resource::ResourceManager::PersistentPath(folder);
    if (path.empty()) throw std::runtime_error("there is no data folder");
    return path;
}

void ItemCacheFolder::Refresh() {
    txt_name->SetText(key);
    txt_size->SetText(FileUtils::SizeFormat(FileUtils::FolderSize(Path())));
}

void ItemCacheFolder::OnClickDelete() {
    FileUtils::DeleteFolder(Path(), true);
    Refresh();
}

CLASS_MEMBERS(ItemCacheFolder, engine::Component, key, folder, Refresh, OnClickDelete)
