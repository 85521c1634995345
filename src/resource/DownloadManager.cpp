#include "resource/DownloadManager.h"

namespace Resource {

CLASS_MEMBERS(DownloadManager, core::Object, Breathe)

}  // namespace Resource
