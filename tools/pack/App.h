#pragma once

// The bundles of the app itself, and their list.

#include "Publishing.h"

namespace pack {

void PublishApp(const fs::path& assets, const fs::path& content, const fs::path& keys);

// The list of `base`, with the map's places that lie in `content`.
void ListWithOwnMaze(const fs::path& base, const fs::path& content, const std::string& key);

}  // namespace pack
