/*
 * Keeps the chosen book of the preview and drives its loading through events. LoadBook drops what
 * the previous book left and enters LoadBookABInfo, which either starts a download of the
 * definition or loads it. The event of a finished download leads back into LoadBookABInfo, and
 * Res_BookLoaded then makes the character and the scene load their defaults.
 */
#include "preview/art/ViewGameLogic.h"

#include "core/Files.h"
#include "engine/Engine.h"
#include "preview/art/ViewCharacterLogic.h"
#include "preview/art/ViewDownloadLogic.h"
#include "preview/art/ViewSceneLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

namespace {
constexpr const char* kBookSetting = "DefaultBookId";
constexpr const char* kFirstBook = "lantern-quarter";
}  // namespace

// The handlers are in place before SetCurrentBook sends the first event. Until a downloaded list
// replaces it, bookList holds just kFirstBook.
void ViewGameLogic::Init() {
    EventManager::AddStaticHandler(&DownLoadBookListComplate, {EEvent::PreView_DownloadBookListComplate});
    EventManager::AddStaticHandler(&DownLoadBookInfoComplate, {EEvent::PreView_DownloadBookInfoComplate});
    EventManager::AddStaticHandler(&LoadBookInfoComplate, {EEvent::Res_BookLoaded});
    ViewDownloadLogic::Init();
    ViewCharacterLogic::Init();
    ViewSceneLogic::Init();
    bookList = {kFirstBook};
    m_DefaultBookId = engine::Engine::Get().settings.GetText(kBookSetting, kFirstBook);
    SetCurrentBook(m_DefaultBookId);
}

void ViewGameLogic::SetCurrentBook(const std::string& bookId) {
    GameLogic::SetCurrentBookID(bookId);
    engine::Engine::Get().settings.SetText(kBookSetting, bookId);
    EventManager::SendEvent(EEvent::PreView_SelectBook, {GameLogic::currentBookId});
}

void ViewGameLogic::DownLoadBookListComplate(int, const EventArgs&) {
    if (const auto text = core::Files::Read(ViewDownloadLogic::Local(ViewDownloadLogic::kBookList))) {
        const core::Json file = core::Json::Parse(*text);
        // The keys of "booklist" are the ids. A file without that entry leaves the list as it was.
        if (const core::Json* const books = file.Find("booklist")) {
            bookList.clear();
            for (const auto& [id, unused] : books->Members()) bookList.emplace_back(id);
        }
    }
    if (m_DefaultBookId.empty()) SetCurrentBook(m_DefaultBookId = kFirstBook);
}

void ViewGameLogic::LoadBook() {
    ZelGameCharacterLogic::Exit();  // the next book may have other art under the same names
    ZelResourceManager::Exit();
    // With no book chosen this stops after the clearing, so nothing stays loaded.
    if (GameLogic::currentBookId.empty()) return;
    GameLogic::InitForBook();
    LoadBookABInfo();
}

// This and LoadBook call each other: LoadBook runs InitForBook and comes back here. That second
// pass gets through only if bookAb then carries the chosen book's name, for example
// "lantern-quarter_book" for the id "lantern-quarter".
void ViewGameLogic::LoadBookABInfo() {
    const std::string file = ViewDownloadLogic::Local(ViewDownloadLogic::OfBook("book"));
    if (!core::Files::Exists(file)) {
        // Nothing more happens in this call; the download's event calls this function again, and
        // by then the file exists.
        ViewDownloadLogic::DownloadBookInfo();
        return;
    }
    // Fetched anew while no book was loaded, or another one.
    if (!ZelResourceManager::bookAb || ZelResourceManager::bookAb->name != GameLogic::currentBookId + "_book")
        return LoadBook();
    ZelResourceManager::LoadBookABFile();
    ZelResourceManager::LoadBookInfo();
}

void ViewGameLogic::LoadBookInfoComplate(int, const EventArgs&) {
    ViewCharacterLogic::LoadDefault();
    ViewSceneLogic::LoadDefault();
}

CLASS_MEMBERS(ViewGameLogic, core::Object, m_DefaultBookId, bookList, Init, SetCurrentBook, LoadBook, LoadBookABInfo,
              DownLoadBookListComplate, DownLoadBookInfoComplate, LoadBookInfoComplate)
