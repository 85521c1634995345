#pragma once

namespace Quelba {

// Declares the loader that offers the global `json` to a script.
class Script;

struct LibraryJson {
    static void Load(Script& script);
};

}  // namespace Quelba
