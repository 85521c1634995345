// Books that were left before the server had accepted everything, by the reader or by an app that has ended. The server
// first says where the story stands: a place from another device wins.

#include <algorithm>
#include <utility>

#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "services/ReaderFile.h"
#include "story/player/session/Session.h"

namespace session {
namespace {

auto FindLeft(const std::string& book) { return std::ranges::find(state.left, book, &Story::book); }

// The server alone knows the place, but not whether its node was shown, nor its words.
bool HasMore(const Told& place) { return !place.isShown || !place.texts.IsNull(); }

bool IsWorthKeeping(Story& story) {
    return !story.told.empty() && (!story.IsAccepted() || std::ranges::any_of(story.told, HasMore));
}

// No stories give an empty text, not an empty JSON array, and for that Keep removes the file.
std::string TextOf(const std::vector<Story>& stories) {
    core::Json books = core::Json::Array();
    for (const Story& each : stories) books.Add(each.ToJson());
    return books.Count() == 0 ? "" : books.ToJson();
}

void Read(const std::string& file) {
    state.file = file;
    state.left.clear();
    try {
        state.kept = file.empty() ? "" : core::Files::Read(file).value_or("");
        if (state.kept.empty()) return;
        const core::Json books = core::Json::Parse(state.kept);
        for (const core::Json& each : books.Items()) {
            state.left.push_back(Story::FromJson(each));
            state.left.back().CutBehindPlace();
            state.left.back().isUnsure = true;
        }
    } catch (const std::exception& error) {
        core::Log::Warning("What was read last is not in {}: {}", file, error.what());
    }
}

}  // namespace

void AskAbout(const std::string& book) {
    const auto settle = [](NetProtocol& gameInfo) {
        if (gameInfo.code == 0) SettleLeft(gameInfo);
    };
    NetProtocolManager::AskOnce(ENetProtocolId::LoadGame, core::Json::Object({{"bookId", book}}), settle);
}

// The story is cut before it is judged, so only what remains decides whether it is kept. An older
// story of the same book goes first, which leaves one per book. After the move the new one is read
// from state.left, no longer from openBook.
void RememberLeftBook() {
    Story& story = openBook.story;
    story.CutBehindPlace();
    if (!HasReader() || !IsWorthKeeping(story)) return;
    ForgetLeft(story.book);
    state.left.push_back(std::move(story));
    if (state.left.back().isUnsure && NetManager::NetIsOpen()) AskAbout(state.left.back().book);
}

// The id must not refer to the book of a story in state.left, because erase_if moves stories about
// while it still compares with it.
void ForgetLeft(const std::string& book) {
    std::erase_if(state.left, [&](const Story& each) { return each.book == book; });
}

void AskAboutLeft() {
    for (Story& each : state.left)
        if (!each.IsAccepted()) AskAbout(each.book);
}

void TellOnLeft() {
    for (Story& each : state.left) each.TellOn();
}

// The question names the book, not the answer. True means that the server still has something to
// accept after the story was told on. False covers an answer that fits no left story, a story
// dropped because the server's place is not in it, and one that is accepted as a whole.
bool SettleLeft(const NetProtocol& gameInfo) {
    const auto left = gameInfo.question ? FindLeft(gameInfo.question->body.GetText("bookId")) : state.left.end();
    if (left == state.left.end()) return false;
    if (!left->PlaceOf(gameInfo.data)) {
        state.left.erase(left);
        return false;
    }
    if (left->IsAccepted()) return false;
    left->BeginAgain(gameInfo.data);
    // The cut comes before TellOn, so what it takes away is not told again.
    left->CutAtRefusedChoice();
    left->TellOn();
    return !left->IsAccepted();
}

Story OpenedStory(const NetProtocol& gameInfo) {
    Told place{.body = ChapterBody().Set("rowNo", gameInfo.data.GetText("rowNo"))};
    place.Accept();
    place.time = gameInfo.data.GetText("updateTime");
    const auto left = FindLeft(GameLogic::currentBookId);
    if (const Told* const known = left == state.left.end() ? nullptr : left->PlaceOf(gameInfo.data)) {
        place.isShown = known->isShown;
        place.texts = known->texts;
    }
    // The left story may go only now, because known pointed into it while isShown and texts were
    // copied.
    ForgetLeft(GameLogic::currentBookId);
    return {GameLogic::currentBookId, {place}};
}

// --- The file

void Keep() {
    // When the stories are gone but the file still had text, this goes on, so that the file is
    // removed.
    if (state.file.empty() || (state.left.empty() && openBook.story.told.empty() && state.kept.empty())) return;
    std::vector<Story> stories = state.left;
    if (HasReader()) stories.push_back(openBook.story);
    std::erase_if(stories, [](Story& each) { return !IsWorthKeeping(each); });
    const std::string text = TextOf(stories);
    if (text == std::exchange(state.kept, text)) return;
    try {
        text.empty() ? void(core::Files::Remove(state.file))
                     : core::Files::Write(state.file, text, core::Files::Access::Private, core::Files::Flush::Later);
    } catch (const std::exception& error) {
        core::Log::Warning("What was read last cannot be kept: {}", error.what());
    }
}

void KeepLeft() {
    constexpr float kEvery = 0.5f;  // seconds
    // With frames of 0.2 seconds the sum is 0.2, 0.4, 0.6, so the third call keeps, and the 0.1
    // left over is dropped.
    if ((state.sinceKept += engine::Engine::Get().time.delta) < kEvery) return;
    state.sinceKept = 0;
    Keep();
}

// For the same path nothing is read, since that would replace newer stories with those of the
// file. For another one Keep must come before Read, which changes state.file and clears
// state.left.
void OnLogin(int, const EventArgs&) {
    const std::string file = ReaderFile("reading/", ".json");
    if (file == state.file) return;
    Keep();  // the other reader's
    Read(file);
    AskAboutLeft();
}

}  // namespace session

// Ids are compared exactly, so one given as AB1 is looked for as ab1.
void GameLogic::ForgetLeft(const std::string& bookId) { session::ForgetLeft(core::ToLower(bookId)); }
