// Stand-ins for what is not written yet. Each gives way to the real function as soon as there is one.

#include <iostream>

#include "script/Script.h"
#include "script/library/LibraryBasis.h"
#include "script/library/LibraryIO.h"
#include "script/library/LibraryJson.h"
#include "script/library/LibraryMath.h"
#include "script/library/LibraryUserdata.h"

#define WEAK __attribute__((weak))

namespace Quelba {

struct Print : QuelbaHandle {
    ScriptValue Call(const ScriptValue&, const ScriptValue* args, int length) override {
        for (int i = 0; i < length; ++i) std::cout << (i ? "    " : "") << args[i].ToUtf8();
        std::cout << '\n';
        return {};
    }
};

WEAK void LibraryBasis::Load(Script& script) {
    script.SetGlobal("print", script.CreateFunction(std::make_unique<Print>()));
}
WEAK void LibraryIO::Load(Script&) {}
WEAK void LibraryJson::Load(Script&) {}
WEAK void LibraryMath::Load(Script&) {}
WEAK void LibraryUserdata::Load(Script&) {}

}  // namespace Quelba
