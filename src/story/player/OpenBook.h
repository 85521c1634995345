#pragma once

// All that belongs to the book that is open, in one value: `openBook = {}` forgets it. What scripts reach of it are
// statics of GameLogic and ZelGameJLogic, which refer to it. Views, pictures and sounds are the modules' own: their
// Exit gives them back, in order.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "net/ENetProtocolId.h"
#include "net/Questions.h"
#include "story/player/ChapterNum.h"

class ZelJDNode;

namespace session {

// A message that sets a value.
struct Told {
    std::string subject;
    ENetProtocolId id;
    core::Json body;
    QuestionRef question = nullptr;  // null as long as it was not told

    bool HasAnswer() const { return id != ENetProtocolId::PreSelectChapter && id != ENetProtocolId::Achievement; }
    bool IsAnswered() const { return question && question->IsAnswered(); }
};

// What this device has told the server of one book.
struct Story {
    std::string book, reader;
    std::vector<Told> told;    // the last about each subject, the newest last
    std::vector<Told> places;  // to which the reader returns: the last that the server has answered, and those since
};

// The reader's place, and what has happened since the story came there.
struct Place {
    std::string key;
    bool shown = true;
    // By variable: its value at the place, then the later ones that the server may have by now.
    std::map<std::string, std::vector<std::string>> changes;
    core::Json texts;  // by key
};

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
    bool asked = false;         // a node will run at the end of this frame
    bool askedInPause = false;  // a command ended while the story stood
    bool fetching = false;      // a node waits for its files
    int nestedJumps = 0;
    Node lastShown, shownBefore;

    // --- How often each node has run since the reader last had something to read or to do
    struct Rounds {
        int all = 0, unchanged = 0;  // the second: since a variable changed
        unsigned changes = 0;
    };
    std::unordered_map<std::string, Rounds> rounds;

    // --- Texts
    std::unordered_map<std::string, std::string> texts;  // by key, as they were last shown
    std::string offeredBy;
    std::vector<Node> offered;
    bool returning = false;  // the first node was on the stage when the reader left
};

}  // namespace runner

struct OpenBook {
    // --- Which one, and where in it
    std::string currentBookId;
    ChapterNum m_CurrentChapter;
    std::string currentKey, chapterString;
    bool inGameNextChapter = false;
    core::Delegate<void()> gameInAction;
    runner::Chapter chapter;

    // --- What the server knows of it
    session::Story story;
    bool isUnsure = false;  // on a new connection, until the server has said where the story stands
    std::optional<ENetProtocolId> awaitedEnd;
    session::Place place;
    std::map<std::string, session::Place> keptFor;  // by choice that the server may refuse

    // --- Choices on their way
    bool optionSending = false, isWaitForNetBack = false;
    float sendTimer = 0;
    std::vector<core::Json> unansweredChoices;  // the oldest first
    std::vector<core::Json> doubtfulChoices;    // their connection was lost before their answer came
    QuestionRef payCheck;                       // whether the reader can pay
};
inline OpenBook openBook;
