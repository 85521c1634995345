#pragma once

#include "core/Type.h"

namespace Quelba {

// Types of the language itself that scripts can use like those of the app.
struct RuntimeTypes {
    static const core::Type& Runtime();          // Script
    static const core::Type& LanguageVersion();  // Version
};

}  // namespace Quelba
