/*
 * Builds the suffix that names the node a message is about, preferring a key set by ReadAhead.
 */
#include "story/player/ForWriters.h"

#include <fmt/core.h>

#include <utility>

#include "story/data/chapter/ZelJDNode.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameJLogic.h"

namespace {

const std::string* beingRead = nullptr;

const std::string& KeyForWriters() {
    if (beingRead) return *beingRead;
    // Without a current node, the reader's saved place stands in.
    return ZelGameJLogic::currentNode ? ZelGameJLogic::currentNode->key : GameLogic::currentKey;
}

}  // namespace

std::string ForWriters(std::string_view what) {
    return fmt::format(" (node {} of chapter {}: {})", KeyForWriters(), GameLogic::m_CurrentChapter.chapterIndex, what);
}

// Only the pointer is kept, so the key must outlive this object. Nested ones give back the outer
// key.
ReadAhead::ReadAhead(const std::string& key) : outer(std::exchange(beingRead, &key)) {}
ReadAhead::~ReadAhead() { beingRead = outer; }
