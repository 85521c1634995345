#pragma once

// The one script runtime of the app, and the scripts that run in it.

#include "core/Type.h"

namespace Quelba {

class ScriptManager : public core::Object {
    CLASS_TYPE(ScriptManager)

public:
    static inline ScriptManager* instance = nullptr;

    void Init() {}
    // Once everything that the start downloads is in place.
    void LoadMainScript() {}
};

}  // namespace Quelba
