#pragma once

// The bundles of the app itself, and their list.

#include "Publishing.h"

namespace pack {

void PublishApp(const fs::path& assets, const fs::path& content, const fs::path& keys);

// Gives `content` the list of `base`, which may be its own, with the map as it lies there now.
void ListMaze(const fs::path& base, const fs::path& content, const std::string& key);

}  // namespace pack
