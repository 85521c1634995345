#pragma once

namespace Quelba {

// Declares `Load`, the single entry point, against a `Script` that is only forward-declared.
class Script;

struct LibraryIO {
    static void Load(Script& script);
};

}  // namespace Quelba
