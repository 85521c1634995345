/*
 * Pairs a path below preview/ with a file on the device and an address on the server, and copies
 * one to the other in a coroutine. Both downloads send their event from the stored callback, so it
 * goes out only once the file has been written. Neither looks whether the file is already there:
 * each call fetches it again and returns true.
 */
#include "preview/art/ViewDownloadLogic.h"

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "resource/ResourceManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/BookTransfer.h"
#include "story/player/GameLogic.h"

using Resource::ResourceManager;

std::string ViewDownloadLogic::Local(const std::string& path) {
    return core::Files::JoinPath(ResourceManager::PersistentPath("preview"), path);
}

std::string ViewDownloadLogic::Address(const std::string& path) {
    return Config::abServerPath + "preview/" + BookTransfer::Escaped(path);
}

std::string ViewDownloadLogic::OfBook(const std::string& path) {
    return core::Files::JoinPath(core::Files::Join({}, GameLogic::currentBookId), path);
}

void ViewDownloadLogic::Fetch(const std::string& path, const std::string& file, std::function<void()> stored) {
    // A failed write ends as quietly as a failed download: stored is not called, so no event
    // follows.
    const auto keep = [file, stored = std::move(stored)](const std::string& bytes) {
        if (ResourceManager::SaveAssetsFile(file, bytes)) stored();
    };
    CoroutineManager::StartCoroutine(ResourceManager::SyncLoadLocalRes(Address(path), keep, [] {}));
}

bool ViewDownloadLogic::CheckDownloadAllBookInfo() {
    Fetch(kBookList, Local(kBookList), [] { EventManager::SendEvent(EEvent::PreView_DownloadBookListComplate); });
    return true;
}

bool ViewDownloadLogic::DownloadBookInfo() {
    const std::string file = Local(OfBook("book"));
    Fetch(OfBook("book"), file, [file] {
        // Comes before the event, because that event's handler in ViewGameLogic goes on to load
        // the book through ZelResourceManager.
        ZelResourceManager::FileReplaced(file);
        EventManager::SendEvent(EEvent::PreView_DownloadBookInfoComplate);
    });
    return true;
}

CLASS_MEMBERS(ViewDownloadLogic, core::Object, Init, CheckDownloadAllBookInfo, DownloadBookInfo)
