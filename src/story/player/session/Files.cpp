// The chapter's file, and what is fetched while it plays.

#include <fmt/core.h>

#include "app/time/CoroutineManager.h"
#include "core/Disk.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "resource/ResourceManager.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"

// --- The chapter's file

std::string GameLogic::GetSaveTempFolder() { return Resource::ResourceManager::PersistentPath() + "/_temp_sercet2"; }

// Gives the bare file name, without the folder. Book "B7", chapter 3, part 1, version "1.0.2" and
// time "99" become "b7_3_1_102_99". With version and time in it, a changed chapter gets a file of
// its own.
std::string GameLogic::GetSaveTempPath(const std::string& bookId, int index, int subIndex, const std::string& version,
                                       const std::string& time) {
    std::string digits = version;
    std::erase(digits, '.');
    return core::ToLower(fmt::format("{}_{}_{}_{}_{}", bookId, index, subIndex, digits, time));
}

// Must use the same five parts as `ReceiveChapterText`, or a chapter that was saved is not found
// again.
std::string GameLogic::CurrentChapterFile() {
    const ChapterNum& chapter = m_CurrentChapter;
    return core::Files::Join(
        GetSaveTempFolder(),
        GetSaveTempPath(currentBookId, chapter.chapterIndex, chapter.chapterSubIndex, chapter.version, chapter.time));
}

// The way back from `SaveChapter`: takes the packed bytes of a file. Text that comes straight from
// the server is not packed and is assigned directly.
void GameLogic::SetChapterString(std::string bytes) { chapterString = ChapterFile::Unpack(std::move(bytes)); }

// A failed write is logged and reported as false, but not thrown, so a chapter can still be played
// from memory when the device cannot keep it.
bool GameLogic::SaveChapter(const std::string& name, const std::string& text) {
    try {
        core::Disk::WriteFetched(core::Files::Join(GetSaveTempFolder(), name), ChapterFile::Pack(text));
        return true;
    } catch (const std::exception& error) {
        core::Log::Warning("The chapter {} is not kept on the device: {}", name, error.what());
        return false;
    }
}

void GameLogic::SendGetChapterText() {
    core::Json body = session::BookBody();
    body.Set("mainChptNo", m_CurrentChapter.chapterIndex).Set("subChptNo", m_CurrentChapter.chapterSubIndex);
    session::Send(ENetProtocolId::GetChapterText, body.Set("chapterVer", m_CurrentChapter.version));
}

void GameLogic::ReceiveChapterText(NetProtocol& reply) {
    if (reply.code != 0) return core::Log::Error("The chapter's text did not come: {} {}", reply.code, reply.msg);
    const core::Json& data = reply.data;
    const std::string text = data.GetText("chapterContent");
    // Named after what the reply says it is, not after the current chapter, since the reader may
    // have gone elsewhere in the meantime.
    const std::string name =
        GetSaveTempPath(data.GetText("bookId"), data.GetInt("mainChptNo"), data.GetInt("subChptNo"),
                        data.GetText("chapterVer"), data.GetText("updateTime"));
    SaveChapter(name, text);
    // The file is kept by now in any case, but the story goes on only if it still waits for a text
    // of this book. The reply's id is put in lower case for this, so `currentBookId` has to be in
    // lower case already.
    if (state != GameState::DownLoadTxt || core::ToLower(data.GetText("bookId")) != currentBookId) return;
    chapterString = text;
    process = 0.5f;
    CoroutineManager::WaitForSecondsExec(0.02f, WhileOpen(&LoadChapterCompleted));
}

// --- Downloads in the middle of a chapter

namespace {

// Returns what the batch calls at its end.
ZelGameDownLogic::BatchAction BeginInGameDownload(GameLogic::Action action) {
    GameLogic::process = 0;
    // There is one place for the action, so a new download replaces what an earlier one was to
    // call.
    GameLogic::gameInAction = std::move(action);
    ZelGameDownLogic::CancelSyncDownload();
    // Remembers the load under which the batch began. If it began under load 4 and ends under load
    // 5, or after the exit, its result is dropped.
    return [load = session::state.load](bool success) {
        if (load == session::state.load && GameLogic::state != GameState::Exit)
            GameLogic::DownloadInGameCompleted(success);
    };
}

}  // namespace

void GameLogic::InGameStartDown(Action action) {
    // The argument is evaluated before the call, so older downloads are cancelled before the new
    // one starts. The other three rely on this as well.
    ZelGameDownLogic::StartDownInGame(1, BeginInGameDownload(std::move(action)));
}

void GameLogic::InGameStartDownJson(Action action) {
    ZelGameDownLogic::LoadGameStartDownJson(1, BeginInGameDownload(std::move(action)));
}

void GameLogic::InGameDownJsonByUnit(int type, const std::string& name, Action action) {
    // The number is cast without a check, so callers have to pass a value of `DownLoadType`.
    ZelGameDownLogic::StartDownLoadUnit(static_cast<DownLoadType>(type), name, BeginInGameDownload(std::move(action)));
}

void GameLogic::InGameDownByDownList(const std::vector<std::shared_ptr<DownloadData>>& list, Action action) {
    ZelGameDownLogic::DownLoadHanle(list, BeginInGameDownload(std::move(action)), true);
}

void GameLogic::DownloadInGameCompleted(bool success) {
    // The waiting action is not called after a failure, as the scene would lack its files.
    if (!success) return session::LeaveSinceNothingCame();
    // The last step of three, though written first: `PreLoadABFile` leads to
    // `PreLoadCharacterMemRes`, and that to this.
    const Action inMemory = WhileOpen([] {
        process = 0.98f;
        ZelGameCharacterLogic::ReleaseUnUseMemRes();
        // Emptied before the call, so an action that starts another download can store its own
        // follow-up here.
        CoroutineManager::WaitForSecondsExec(0.5f, WhileOpen([] { std::exchange(gameInAction, nullptr)(); }));
    });
    ZelGameCharacterLogic::PreLoadABFile(WhileOpen([=] { ZelGameCharacterLogic::PreLoadCharacterMemRes(inMemory); }));
    process = 0.9f;
}
