/*
 * Keeps one record per book name in a shared map, measures the book's folder and deletes its
 * files. ZelBookManager::Init has to come first, because a record builds its path from
 * bookPathFolder and its constructor throws while that is empty. Init makes records for the
 * folders it finds, and GetBook hands them out or adds new ones. Deleting goes through the record,
 * which outlives its files.
 */
#include "story/data/book/ZelBookManager.h"

#include "app/helpers/CommonFunc.h"
#include "app/helpers/Extensions.h"
#include "app/helpers/Singleton.h"
#include "core/Files.h"
#include "core/Log.h"
#include "resource/ResourceManager.h"
#include "resource/downloads/PartialFile.h"
#include "story/player/GameLogic.h"

using core::Files;

namespace {

template <class Deletion>
void TryToDelete(Deletion deletion) {
    try {
        deletion();
    } catch (const std::exception& error) {
        core::Log::Error("删除文件有失败情况!!{}", error.what());
    }
}

}  // namespace

ZelBook::ZelBook(std::string name) : name(std::move(name)) { Init(); }

void ZelBook::Init() {
    if (ZelBookManager::bookPathFolder.empty()) throw std::runtime_error("there is no folder for books");
    cachePath = Files::Join(ZelBookManager::bookPathFolder, name);
    Files::MakeFolders(cachePath);
    // A size measured earlier may no longer hold, so the next fileSize walks the folder again.
    measured.reset();
}

float ZelBook::fileSize() const {
    if (!measured) measured = static_cast<float>(Common::CommonFunc::GetDirectorySize(cachePath));
    return *measured;
}

void ZelBook::RemoveCacheFolder() {
    fileSize();  // the record keeps the size that the book had
    TryToDelete([this] {
        Files::Remove(cachePath);
        Resource::PartialFile::RemoveBelow(cachePath);
    });
}

void ZelBook::RemoveChapter() {
    // This has a guard of its own, apart from the one in RemoveCacheFolder: when the folder cannot
    // be deleted, the chapters are still tried. Within one guard the first failure ends the rest.
    TryToDelete([this] {
        const std::string folder = GameLogic::GetSaveTempFolder();
        for (const Files::Entry& each : Files::List(folder))
            if (each.name.find(name) != each.name.npos) Files::Remove(Files::Join(folder, each.name));
    });
}

// --- All of them

ZelBookManager* ZelBookManager::instance() {
    static ZelBookManager one;
    return &one;
}

void ZelBookManager::Init() {
    Singletons::OnEnd([] {
        bookInfoDict.clear();
        bookPathFolder = bookPreViewPathFolder = {};
    });
    bookPathFolder = Resource::ResourceManager::PersistentPath(bookDataPath);
    bookPreViewPathFolder = Resource::ResourceManager::PersistentPath("preview");
    if (bookPathFolder.empty()) return;
    try {
        Files::MakeFolders(bookPathFolder);
        Files::MakeFolders(bookPreViewPathFolder);
        for (const std::string& name : GetBookCacheList()) AddBook(name);
    } catch (const std::exception& error) {
        // The app is of use without them, and opening a book tries again.
        core::Log::Error("The folders of the books cannot be used: {}", error.what());
    }
}

std::vector<std::string> ZelBookManager::GetBookCacheList() {
    std::vector<std::string> names;
    for (const Files::Entry& each : Files::List(bookPathFolder))
        if (each.isFolder) names.push_back(each.name);
    return names;
}

ZelBookRef ZelBookManager::GetBook(const std::string& name, bool isAdd) {
    ZelBookRef book = Extensions::GetValue(bookInfoDict, name);
    // The right side runs first, so a constructor that throws leaves no empty entry in the map. A
    // known book is returned as it is, without another Init: after RemoveCacheFolder its folder is
    // not made again here.
    if (!book && isAdd) bookInfoDict[name] = book = std::make_shared<ZelBook>(name);
    return book;
}

bool ZelBookManager::RemoveCacheRes(const std::string& name) {
    if (const ZelBookRef book = GetBook(name, false)) {
        book->RemoveCacheFolder();
        book->RemoveChapter();
    }
    return true;
}

CLASS_MEMBERS(ZelBook, core::Object, CONSTRUCTOR(std::string), name, cachePath, Init, PROPERTY(fileSize),
              RemoveCacheFolder, RemoveChapter)
CLASS_MEMBERS(ZelBookManager, core::Object, PROPERTY(instance), Init, bookDataPath, bookPathFolder,
              bookPreViewPathFolder, bookInfoDict, GetBookCacheList, AddBook, GetBook, RemoveCacheRes, CalcFileSize)
