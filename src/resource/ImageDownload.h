#pragma once

// The queue in which pictures are downloaded.

#include "core/Type.h"

namespace Resource {

class ImageDownload : public core::Object {
    CLASS_TYPE(ImageDownload)

public:
    static void Init() {}
};

}  // namespace Resource
