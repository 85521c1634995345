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
// Whoever returns to the node, which is the saved place now, reads the same.
void KeepTexts(const ZelGameJLogic::Node& node);
// True when the node waits for files, and runs once they are there.
bool FetchFor(const ZelGameJLogic::Node& node);
void DownloadSection(ZelJDNode& node);
void LoadCallers(const ZelStage& stage);
void RefillPhone(ZelJDNode& node);  // with what came before this node

}  // namespace runner
