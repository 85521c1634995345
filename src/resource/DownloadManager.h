#pragma once

// Queues of downloads.

#include "core/Type.h"

namespace Resource {

class DownloadManager : public core::Object {
    CLASS_TYPE(DownloadManager)

public:
    // Moves every queue on.
    static void Breathe() {}
};

}  // namespace Resource
