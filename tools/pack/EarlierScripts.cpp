/*
 * Gathers the scripts that older texts still load, each under its name with kOfText and the
 * version added. Those that today's assets hold with the same name and bytes are left out.
 */
#include "EarlierScripts.h"

#include <algorithm>

#include "story/data/StoryWords.h"

namespace pack {

using Resource::AssetType;

Assets EarlierScripts(const Resource::BundleFile& last, const std::map<std::string, std::string>& olderTexts,
                      const Assets& today) {
    Assets earlier;
    for (const auto& [version, ownScript] : olderTexts) {
        for (const std::string& name : {std::string(kCommonScript), ownScript}) {
            const std::string kept = name + kOfText + version;
            const auto* script = last.Find(kept, AssetType::Text);
            // Without a copy kept for this version, the last bundle's plain script is the one that
            // the text ran with.
            if (!script) script = last.Find(name, AssetType::Text);  // until now it was today's
            if (!script) continue;
            const std::string text = last.Read(*script);
            const auto isSame = [&](const auto& each) { return each.name == name && each.bytes == text; };
            if (std::ranges::none_of(today, isSame)) earlier.push_back({kept, AssetType::Text, text});
        }
    }
    return earlier;
}

}  // namespace pack
