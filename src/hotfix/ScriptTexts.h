#pragma once

// Where script texts come from. A downloaded one replaces what shipped with the app, assets/scripts/BUNDLE/NAME.script,
// and is given out only from a bundle of that name that the publisher signed: code that anybody else could have written
// never runs.

#include <string>

namespace HotFix {

class ScriptTexts {
public:
    // Empty when there is none.
    static std::string Load(const std::string& bundle, const std::string& name);

    // By path below assets/scripts.
    static std::string Shipped(const std::string& path);
};

}  // namespace HotFix
