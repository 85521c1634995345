#include "EarlierScripts.h"

#include <algorithm>

#include "story/data/StoryWords.h"

namespace pack {

using Resource::AssetType;

Assets EarlierScripts(const Resource::BundleFile& last, const std::set<std::string>& olderTexts, const Assets& today) {
    std::set<std::string> names;
    for (const Resource::BundleFile::Entry& each : last.Entries())
        if (each.type == AssetType::Text) names.insert(each.name.substr(0, each.name.find(kOfText)));
    Assets earlier;
    for (const std::string& name : names) {
        const auto now = std::ranges::find(today, name, &Resource::BundleWriter::Asset::name);
        for (const std::string& version : olderTexts) {
            const std::string kept = name + kOfText + version;
            const auto* script = last.Find(kept, AssetType::Text);
            if (!script) script = last.Find(name, AssetType::Text);  // until now it was today's
            if (!script) continue;
            const std::string text = last.Read(*script);
            if (now == today.end() || now->bytes != text) earlier.push_back({kept, AssetType::Text, text});
        }
    }
    return earlier;
}

}  // namespace pack
