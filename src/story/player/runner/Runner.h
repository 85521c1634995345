#pragma once

// What the files of the runner share, and nobody else needs.

#include <string>

#include "story/player/ZelGameJLogic.h"

namespace runner {

// Counts the nodes that ran, so that what was meant for an earlier one can tell.
inline unsigned turn = 0;

void RunAtFrameEnd(const std::string& key, bool isJump);
// Runs the statements in the texts of a node that is about to be shown.
void ComposeTexts(ZelJDNode& node);
// By key, what whoever returns to the node that is shown must read again. Null when it comes out the same by itself.
core::Json TextsToKeep(ZelJDNode& node);
// True when the node waits for files, and runs once they are there.
bool FetchFor(const ZelGameJLogic::Node& node);
void DownloadSection(ZelJDNode& node);
void LoadCallers(const ZelStage& stage);
core::Json ChatNow();               // its rows; null in a call and on the stage
void RefillPhone(ZelJDNode& node);  // with what came before this node
void RunScripts();                  // the book's, for the open chapter
// Functions are called for conditions and texts that lie behind the reader. None of that happens once more.
void AskWithoutTrace(const GameLogic::Action& ask);

}  // namespace runner
