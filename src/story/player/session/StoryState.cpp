// The story's state on its way to the server, and back into the modules when a book is entered.

#include <fmt/core.h>

#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "services/books/BookLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "ui/UIManager.h"

// --- Sending

namespace session {

// ReceiveServerGameInfo compares the body of the question with a new one from here to tell whose
// answer it is, so the body must come out the same for as long as a book is open.
core::Json BookBody() { return core::Json::Object({{"bookId", GameLogic::currentBookId}}); }

core::Json ChapterBody() { return BookBody().Set("chapterId", std::to_string(GameLogic::m_CurrentChapter.chapterId)); }

void Send(ENetProtocolId id, const core::Json& body) {
    if (!GameLogic::useLocalChapter) NetProtocolManager::Send(id, body, true);
}

}  // namespace session

// The subject joins type and name, as in "1 trust", so that two records of one name but of
// different types stay apart.
void GameLogic::SendUpdateVariousStr(const std::string& varName, int varType, const std::string& varValue) {
    session::TellValue(fmt::format("{} {}", varType, varName), ENetProtocolId::UpdateVariout,
                       session::BookBody().Set("varName", varName).Set("varType", varType).Set("varValue", varValue));
}

// RestoreRecord takes structured values from "jsonValue" and plain ones from "varValue", though
// both are sent as "varValue".
void GameLogic::SendUpdateVariousJson(const std::string& varName, int varType, const core::Json& varValue) {
    session::TellValue(fmt::format("{} {}", varType, varName), ENetProtocolId::UpdateVariout,
                       session::BookBody().Set("varType", varType).Set("varName", varName).Set("varValue", varValue));
}

void GameLogic::SetProtagonist(const std::string& name) {
    // Two things have this name: the character module holds the value, while the one passed below
    // is the record's name, by which RestoreDefault finds it again.
    ZelGameCharacterLogic::protagonist = name;
    SendUpdateVariousStr(protagonist, EVariourType::Default, name);
}

// --- Restoring

namespace {

std::string RestoredKey(const core::Json& data) {
    const std::string local = GameLogic::GetPrefCurBookProc();
    // Times of this form are in order as texts.
    const std::string serverTime = data.GetText("updateTime"), localTime = GameLogic::GetPrefCurBookUpdateTime();
    // Text order is time order only at equal length: "1000" sorts before "905". With "0905" from
    // the server and "0910" here, the local key is taken. At equal times, or when either time or
    // the local key is empty, the server's row is used.
    const bool comparable = !serverTime.empty() && serverTime.size() == localTime.size();
    return comparable && serverTime < localTime && !local.empty() ? local : data.GetText("rowNo");
}

void RestoreChapter(const core::Json& data) {
    const core::Json& free = data["limitFree"];
    ZelGameJLogic::isFreeByActivity = free.GetBool("limitFreeStatus");
    ZelGameJLogic::freeStartChapter = free.GetInt("limitFreeBeginMainChptNo");
    ZelGameJLogic::freeEndChapter = free.GetInt("limitFreeEndMainChptNo");

    ChapterNum& chapter = GameLogic::m_CurrentChapter;
    chapter.SetChapterIndex(data.GetInt("mainChptNo"), data.GetInt("subChptNo"));
    chapter.chapterId = data.GetInt("chapterId");
    chapter.version = data.GetText("chapterVer");
    chapter.time = data.GetText("contentUpdateTime");
    const auto line = ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::INITDOWNLINE);
    // A missing line, or one that is not an integer, gives 150.
    chapter.downloadLine = core::TryParseInteger<int>(line.value_or("")).value_or(150);
}

// The name that the reader gave to a character, as old records have it.
struct RoleName {
    // The two halves come in separate records and in any order, so RestoreDefault only collects
    // them and RestoreRecords applies them at the end.
    std::string character, name;
};

// Who reads on still has them, as the chapter before has left them.
void RestoreVariable(const std::string& name, const std::string& value) {
    if (GameLogic::inGameNextChapter) return;
    // The record of this one name goes to RestoreChanged as a whole; any other sets the single
    // variable that it is named after.
    name == GameLogic::scriptValues ? ZelGameScriptLogic::RestoreChanged(value)
                                    : ZelGameScriptLogic::SetVarious(name, value);
}

// Names with a meaning of their own are picked out first and the rest are variables. A record
// named majorRoleBody is dropped, since it would otherwise become a variable.
void RestoreDefault(const std::string& name, const std::string& value, RoleName& role) {
    if (name == GameLogic::roleName)
        role.name = value;
    else if (name == GameLogic::bindingName)
        role.character = value;
    else if (name == GameLogic::protagonist)
        ZelGameCharacterLogic::protagonist = value;
    else if (name != GameLogic::majorRoleBody)
        RestoreVariable(name, value);
}

void RestoreRecord(const core::Json& record, RoleName& role) {
    const std::string name = record.GetText("varName");
    const core::Json& json = record["jsonValue"];
    using enum GameLogic::EVariourType;
    // The type decides which module gets the record, and whether it is read as text or as JSON.
    // What a module throws ends in RestoreRecords, which then goes on with the next record.
    switch (static_cast<GameLogic::EVariourType>(core::ParseInteger<int>(record.GetText("varType")))) {
        case Common:
            return RestoreVariable(name, record.GetText("varValue"));
        case Default:
            return RestoreDefault(name, record.GetText("varValue"), role);
        case Character:
            ZelGameCharacterLogic::ParseServerCharacter(name, json);
            return;
        case Wardrobe:
            ZelGameCharacterLogic::ParseServerCharacterWardrobe(name, json);
            return;
        case Scene:
            ZelGameSceneLogic::ParseServerScene(name, json);
            return;
        case BGM:
            ZelGameAudioLogic::ParseServerToAudio(name, json);
            return;
        case Stage:
            return ZelGameJLogic::ParseServerToStage(name, json);
        case CharacterBinding:
            ZelGameCharacterLogic::ParseServerCharacterBinding(name, json);
            return;
        case UIEffect:
            return ZelGameUILogic::ParseServerToUI(name, json);
        case Effect:
            return;
    }
}

void RestoreRecords(const core::Json& records) {
    // Cleared first, so that a book without these records does not show the names of the one
    // opened before.
    ZelGameCharacterLogic::protagonist = ZelGameCharacterLogic::displayName = "";
    RoleName role;
    for (const core::Json& record : records.Items()) {
        try {
            if (record.Find("varType")) RestoreRecord(record, role);
        } catch (const std::exception& error) {
            // One odd record must not lock the reader out of the book.
            core::Log::Error("The saved record \"{}\" is left out: {}", record.GetText("varName"), error.what());
        }
    }
    // Without a character there is nobody to give the name to, so a lone name is ignored.
    if (role.character.empty()) return;
    ZelGameCharacterLogic::displayName = role.name;
    ZelGameCharacterLogic::DataOf(role.character).displayName = role.name;
}

}  // namespace

void GameLogic::SendGetServerGameInfo() {
    // The state is set before the question goes out, because ReceiveServerGameInfo drops an answer
    // that arrives in any other state.
    state = GameState::GetServerInfo;
    NetProtocolManager::Ask(ENetProtocolId::LoadGame, session::BookBody());
    NetManager::SendStaticLoadBook(ELoadBookProcess::ReceiveServerInfo, true);
}

void GameLogic::ReceiveServerGameInfo(NetProtocol& reply) {
    // A reader who leaves during a load and opens another book gets two answers.
    const bool isOfOther = reply.question && reply.question->body != session::BookBody();
    // News and answers about another book are dropped before anything is touched. A reply without
    // a question cannot be compared and passes as one for this book.
    if (state != GameState::GetServerInfo || reply.isNews || isOfOther) return;
    UI::UIManager& ui = *UI::UIManager::instance;
    ui.ClosePanel_Waitting();
    EventManager::SendEvent(EEvent::GetBookInfoCompleted);
    AddLoadGameTimeTick("ReceiveServerInfo");
    BookLogic::Instance->UpdateReadingRecord();
    NetManager::SendStaticLoadBook(ELoadBookProcess::ReceiveServerInfo, false, fmt::format("code:{}", reply.code));
    if (reply.code != 0) {
        core::Log::Error("The server does not open the book {}: {} {}", currentBookId, reply.code, reply.msg);
        // Both boxes below leave by this: first out of the game, then the loading screen is
        // hidden.
        const auto leave = [] { ExitGame([] { EventManager::SendEvent(EEvent::UI_Hide, {"UILoadingBook"}); }); };
        // For a book that was taken out the server's own text is shown; if that is empty, the
        // general message with the code is used.
        if (reply.code == NetProtocol::kTakenOut && !reply.msg.empty())
            return ui.OpenPanel_MessageBox("Tips", reply.msg, WhileOpen(leave), nullptr, 0);
        return ui.MessageBox("Message_LoadGameServerError", WhileOpen(leave), nullptr, 0, {reply.code});
    }

    // From here on `story` counts and not the reply, since it includes what the server has not
    // accepted yet.
    const core::Json story = session::Open(reply.data);
    currentKey = RestoredKey(story);
    // The stage is as the chapter before has left it, which fits the beginning alone.
    if (inGameNextChapter && currentKey != startKey) {
        // What was the next chapter has been taken out, and there is no other: this opens the book's end.
        const bool isLast = currentKey == endKey && story.GetInt("chapterId") == m_CurrentChapter.chapterId;
        // This compares with the chapter just read, so it must run before RestoreChapter
        // overwrites m_CurrentChapter.
        return isLast ? session::OpenAgain() : session::OpenWhereItStands(story);
    }
    // Another one than was told, or from another end: the reader has read with another device, and what is here is
    // older.
    const std::string& endedAt = openBook.endedAt;
    // An empty time means that no end was noted, and then only the chapter number is checked.
    const bool isOtherEnd = !endedAt.empty() && story.GetText("updateTime") != endedAt;
    if (inGameNextChapter && (isOtherEnd || story.GetInt("chapterId") != openBook.following))
        return session::OpenAgain();
    // The checks that send the reader elsewhere are done, so the modules can now be filled: the
    // chapter, its records, then the choices. LoadServerInfoCompleted comes last, when all of them
    // are in place.
    RestoreChapter(story);
    RestoreRecords(story["varList"]);
    session::RestoreChoices(story["optionList"]);
    LoadServerInfoCompleted();
}
