#pragma once

// What the files of the runner share, and nobody else needs.

#include <string>
#include <unordered_map>
#include <vector>

#include "story/player/ZelGameJLogic.h"

namespace runner {

// Of one chapter.
struct State {
    // --- Going on
    bool asked = false;         // a node will run at the end of this frame
    bool askedInPause = false;  // a command ended while the story stood
    bool fetching = false;      // a node waits for its files
    int nestedJumps = 0;
    ZelGameJLogic::Node lastShown, shownBefore;

    // --- How often each node has run since the reader last had something to read or to do
    struct Rounds {
        int all = 0, unchanged = 0;  // the second: since a variable changed
        unsigned changes = 0;
    };
    std::unordered_map<std::string, Rounds> rounds;

    // --- Texts
    std::unordered_map<std::string, std::string> texts;  // by key, as they were last shown
    std::string offeredBy;
    std::vector<ZelGameJLogic::Node> offered;
    bool returning = false;  // the first node was on the stage when the reader left
};
inline State state;
// Counts the nodes that ran, so that what was meant for an earlier one can tell.
inline unsigned turn = 0;

void RunAtFrameEnd(const std::string& key, bool isJump);
// Runs the statements in the texts of a node that is about to be shown.
void ComposeTexts(ZelJDNode& node);
// Whoever returns to the node, which is the saved place now, reads the same.
void KeepTexts(const ZelGameJLogic::Node& node);
// True when the node waits for files, and runs once they are there.
bool FetchFor(const ZelGameJLogic::Node& node);
void DownloadSection(ZelJDNode& node);
void LoadCallers(const ZelStage& stage);
void RefillPhone(ZelJDNode& node);  // with what came before this node

}  // namespace runner
