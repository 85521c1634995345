#pragma once

// Where script texts come from. A downloaded one replaces what shipped with the app, and is given out only when the
// publisher signed it: code that anybody else could have written never runs.
//
// A downloaded bundle lies in DATA/scripts/BUNDLE. Its file `contents` begins with the bundle's name and has a line
// "SHA-256 name" for each text NAME.script beside it; `contents.sig` is the publisher's signature of that file in
// base64. The key stands in the app's settings (publisherKey, base64). Shipped texts are
// assets/scripts/BUNDLE/*.script.

#include <string>

namespace HotFix {

class ScriptTexts {
public:
    // Empty when there is none.
    static std::string Load(const std::string& bundle, const std::string& name);

    // By path below assets/scripts.
    static std::string Shipped(const std::string& path);

    // What `contents` says for these texts, for whoever writes a bundle.
    static std::string ContentsLine(const std::string& name, const std::string& text);
};

}  // namespace HotFix
