/*
 * Lists Init, whose body is empty, as the type's one member.
 */
#include "resource/ImageDownload.h"

namespace Resource {

void ImageDownload::Init() {}

CLASS_MEMBERS(ImageDownload, core::Object, Init)

}  // namespace Resource
