#pragma once

// The language's older interface, for scripts that ask for it with `_SCRIPT.LoadLibraryV1()`: old names of the basic
// functions, and modules whose functions take their collection or text first, `array.add(list, 1)`.

namespace Quelba {
class Script;
}

namespace Quelba::LibraryV1 {

struct LibraryBasis {
    static void Load(Script& script);
};
struct LibraryArray {
    static void Load(Script& script);
};
struct LibraryString {
    static void Load(Script& script);
};
struct LibraryTable {
    static void Load(Script& script);
};

}  // namespace Quelba::LibraryV1
