#pragma once

// All that belongs to the book that is open, in one value: `openBook = {}` forgets it. What scripts reach of it are
// statics of the modules, which refer to it. What the modules show (views, pictures and sounds, and how they stand) is
// their own: their Exit gives it back, in order.

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "net/Questions.h"
#include "script/values/Value.h"
#include "story/player/ChapterNum.h"

class FontData;
class ZelJDNode;
namespace Quelba {
class Guest;
}

namespace session {
class Journal;
using JournalRef = std::shared_ptr<Journal>;
JournalRef NewJournal();
}  // namespace session

namespace runner {

// The chapter that is being played.
struct Chapter {
    using Node = std::shared_ptr<ZelJDNode>;

    Node currentNode, debugTargetNode;
    bool completed = true, animationPlaying = false;
    float delayTime = 0;
    bool isNextByVideo = false;

    // --- Going on
    bool asked = false;                  // a node will run at the end of this frame
    bool askedInPause = false;           // a command ended while the story stood, or at once
    const ZelJDNode* running = nullptr;  // a command
    bool fetching = false;               // a node waits for its files
    int nestedJumps = 0;
    Node lastShown, shownBefore;

    // The way on from the current node is asked once, whoever wants to know it: a condition may take coins, or throw
    // dice.
    struct Way {
        Node next;              // null at the chapter's end
        bool isCircle = false;  // of preconditions that all fail
    };
    std::optional<Way> way;
    // The last message of a chat has come by itself, and the reader has not tapped since.
    bool isUnread = false;
    core::Json chat;  // its rows before the current node

    // --- How often each node has run since the reader last had something to read or to do
    struct Rounds {
        int all = 0, unchanged = 0;  // the second: since a variable changed
        unsigned changes = 0;
    };
    std::unordered_map<std::string, Rounds> rounds;
    std::size_t passed = 0;  // nodes since then whose preconditions failed

    // --- Texts
    std::unordered_map<std::string, std::string> texts;  // by key, as they were last shown
    std::string offeredBy;
    std::vector<Node> offered;
    bool returning = false;  // the first node was on the stage when the reader left
};

}  // namespace runner

namespace scripts {

// Of variables, by their names. Both are JSON (ScriptData.h).
using Contents = std::map<std::string, std::string>;

// `now` and `began` are [NAME, CONTENT, MADE, …]: beside a map or an object stands what "common" had made in its place.
struct Changes {
    std::string now = "[]";  // beside what statements have assigned
    std::string began;  // all that differed from the first values when the chapter began; its own script finds that
    std::uint32_t common = 0;           // the checksum of that script then
    std::string told;                   // to the server
    std::string place;                  // where it was told
    core::Json texts;                   // and what was said there
    std::optional<unsigned> countedAt;  // the number of changes with which `now` was found
    std::set<std::string> tooLarge;     // which the writer has been told
};

}  // namespace scripts

struct OpenBook {
    // --- Which one, and where in it
    std::string currentBookId;
    ChapterNum m_CurrentChapter;
    std::string currentKey, chapterString;
    bool inGameNextChapter = false;
    core::Delegate<void()> gameInAction;
    runner::Chapter chapter;

    // --- The reader in it
    std::string protagonist, displayName;
    bool isFreeByActivity = false;
    int freeStartChapter = 0, freeEndChapter = 0;
    std::shared_ptr<FontData> node_FontData;
    bool isNodeFont = false;

    // --- What the server knows of it
    session::JournalRef journal = session::NewJournal();

    // --- Its scripts, and what they have changed of its variables (ScriptChanges.h)
    std::shared_ptr<Quelba::Guest> guest;
    bool hasToldEnd = false;  // that they have taken too long, which every line would say again
    Quelba::ScriptValue serverSV;
    std::optional<scripts::Contents> firstValues;  // as "common" has made them; none before it has run
    scripts::Contents made;                        // the same, and what only its earlier texts have made
    std::uint32_t commonNow = 0;                   // the checksum of its text
    scripts::Changes kept;

    // --- Message boxes, by their number
    int box = 0;         // the last one about this book
    int awaitedBox = 0;  // the same, when it asks about what is awaited

    // --- What the reader waits for (session/Waiting.cpp)
    std::string_view awaited, overlay;  // by the keys of their texts
    float endTimer = 0;                 // seconds since the chapter has ended, or they were asked

    // --- What the reader had when the chapter ended
    std::optional<std::pair<std::int64_t, std::int64_t>> balances;  // diamonds and tickets
    int following = 0;    // the id of the next chapter, as the server has named it then
    std::string endedAt;  // in the server's words; empty when they were lost

    // --- Choices on their way
    bool optionSending = false, isWaitForNetBack = false;
    float sendTimer = 0;
    std::string refusal;   // of the last one, in the server's words
    QuestionRef payCheck;  // whether the reader can pay
    core::Delegate<void(int event, const std::vector<core::Any>& args)> payAsker;
};
inline OpenBook openBook;
