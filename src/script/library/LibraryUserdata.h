#pragma once

namespace Quelba {

// Declares the loader that sets the global `userdata` of a script.
class Script;

struct LibraryUserdata {
    static void Load(Script& script);
};

}  // namespace Quelba
