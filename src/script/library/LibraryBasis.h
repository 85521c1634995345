/*
 * Declares the loader that gives a script its basic global functions.
 */
#pragma once

namespace Quelba {

class Script;

struct LibraryBasis {
    static void Load(Script& script);
};

}  // namespace Quelba
