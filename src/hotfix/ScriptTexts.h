#pragma once

// Where script texts come from. A downloaded bundle stands in the place of all that shipped with the app for it,
// assets/scripts/BUNDLE/NAME.script, so that the publisher can also take a text away. It counts only if the publisher
// signed it for that name: code that anybody else could have written never runs.

#include <string>

namespace HotFix {

class ScriptTexts {
public:
    // Empty when there is none; a text without a word comes as an empty line.
    static std::string Load(const std::string& bundle, const std::string& name);

    // By path below assets/scripts.
    static std::string Shipped(const std::string& path);
};

}  // namespace HotFix
