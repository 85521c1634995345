#include "resource/ImageDownload.h"

namespace Resource {

CLASS_MEMBERS(ImageDownload, core::Object, Init)

}  // namespace Resource
