#include "resource/DownloadManager.h"

namespace Resource {

void DownloadManager::Breathe() {}

CLASS_MEMBERS(DownloadManager, core::Object, Breathe)

}  // namespace Resource
