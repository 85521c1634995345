#pragma once

// Who has begun a chapter may finish its text after it has been rewritten, and with the scripts that it was written
// for. So a book's bundle has these beside today's, for as long as they differ: the two that each text loads.

#include <map>
#include <string>
#include <vector>

#include "resource/bundles/BundleFile.h"

namespace pack {

using Assets = std::vector<Resource::BundleWriter::Asset>;

// `last` is the bundle of the last edition. `olderTexts` are those that keep their scripts, by version, with the one
// that each loads beside common.
Assets EarlierScripts(const Resource::BundleFile& last, const std::map<std::string, std::string>& olderTexts,
                      const Assets& today);

}  // namespace pack
