#pragma once

// Which classes bind themselves to a script when an object of them is made.

#include "core/Type.h"

namespace HotFix {

class HotFixManager : public core::Object {
    CLASS_TYPE(HotFixManager)

public:
    static inline HotFixManager* instance = nullptr;

    void Init() {}
};

}  // namespace HotFix
