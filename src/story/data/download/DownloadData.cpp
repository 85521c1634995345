/*
 * Describes one bundle of a book, decides whether it must be downloaded, and keeps lists without
 * repeated keys. Key and address both come from the type and `BundleName()`, so changing `ext`
 * changes them together. The decision compares the book's list with what `InstalledHash` knows of
 * the device, and it also tidies up: it can delete a file or forget a hash.
 */
#include "story/data/download/DownloadData.h"

#include <filesystem>

#include "core/Log.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/data/download/ZelGameDownLogic.h"

DownloadData::DownloadData(DownLoadType type, const std::string& name) : type(type), name(name) {
    if (type == DownLoadType::character) ext = name;
}

bool DownloadData::ParseJson(const core::Json& item) {
    const std::optional<DownLoadType> kind = core::EnumFromName<DownLoadType>(item["t"].TextView());
    if (!kind || !item.Find("n")) return false;
    type = *kind;
    name = item.GetText("n");
    if (type != DownLoadType::character) return true;
    // From here on the name is the path of the art, as the constructor expects it.
    ext = name = ZelResourceManager::GetArtPath(name);
    return !name.empty();
}

std::string DownloadData::GetKey() const { return ZelBookEnumConst::GetKeyByTypeName(type, BundleName()); }
std::string DownloadData::downloadUrl() const { return ZelBookEnumConst::GetDownloadUrl(type, BundleName()); }

bool DownloadDataExt::IsNeedDown(const DownloadData& item) {
    if (item.type == DownLoadType::background && ZelConfig::IsColor(item.name)) return false;
    const std::string file = ZelGameDownLogic::GetSavePath(item.type, item.BundleName());
    if (file.empty()) return false;
    const std::string key = item.GetKey(), expected = ZelResourceManager::GetHash128(key);
    const bool listed = expected != InstalledHash::kNone;

    if (item.type == DownLoadType::ui && !listed) {
        std::error_code error;
        // `remove` returns false without an error if there was no file, so the hash is forgotten
        // only after a real deletion.
        if (std::filesystem::remove(file, error)) InstalledHash::Forget(key);
        if (error) core::Log::Error("{} cannot be deleted: {}", file, error.message());
        return false;
    }
    // Given up already; asking again would hold up the story for the same file.
    if (ZelGameDownLogic::brokenFiles.contains(file)) return false;
    if (!listed && ZelGameDownLogic::brokenBefore.contains(file)) return false;
    if (InstalledHash::HasUsableFile(file)) return !InstalledHash::IsOf(expected, key, file);
    // Without a usable file, a hash left in the settings would vouch for something that is not
    // there.
    InstalledHash::Forget(key);
    return true;
}

void DownloadDataList::AddDownloadData(const DownloadDataRef& item) {
    if (!item) return;
    const std::vector<DownloadDataRef>& list = downloadDataList;
    const std::string key = item->GetKey();
    const auto known = places.find(key);
    // `downloadDataList` is public, so a remembered place counts only if the same key still stands
    // there.
    if (known != places.end() && known->second < list.size() && list[known->second]->GetKey() == key) return;
    if (known != places.end() || places.size() != list.size()) {  // a script has changed the list
        places.clear();
        for (std::size_t place = 0; place < list.size(); ++place) places.emplace(list[place]->GetKey(), place);
    }
    // The next free place is the list's present size: with two entries, a new key gets place 2. A
    // key already known after the rebuild is not added.
    if (places.emplace(key, list.size()).second) downloadDataList.push_back(item);
}

DownloadDataRef DownloadDataList::IsNeedDown() const {
    for (const DownloadDataRef& each : downloadDataList)
        if (each && DownloadDataExt::IsNeedDown(*each)) return each;
    return nullptr;
}

CLASS_MEMBERS(DownloadData, core::Object, CONSTRUCTOR(), CONSTRUCTOR(DownLoadType, const std::string&), ParseJson, Init,
              type, name, ext, SetExt, GetKey, PROPERTY(downloadUrl), state, action, order)
CLASS_MEMBERS(DownloadDataExt, core::Object, IsNeedDown)
CLASS_MEMBERS(DownloadDataList, core::Object, CONSTRUCTOR(), downloadDataList, AddDownloadData, IsNeedDown)
