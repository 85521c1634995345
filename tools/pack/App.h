#pragma once

// The bundles of the app itself, and their list.

#include "Publishing.h"

namespace pack {

// The one bundle of the app that is made from the books. The list takes it as it lies.
constexpr const char* kMazeBundle = "atlas/maze";

void PublishApp(const fs::path& assets, const fs::path& content, const fs::path& keys);

// The list of `base`, with the map's places that lie in `content`.
void ListWithOwnMaze(const fs::path& base, const fs::path& content, const std::string& key);

}  // namespace pack
