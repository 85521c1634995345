#pragma once

namespace Quelba {

// Declares the loader that offers the global `math` to a script.
class Script;

struct LibraryMath {
    static void Load(Script& script);
};

}  // namespace Quelba
