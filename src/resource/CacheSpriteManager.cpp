#include "resource/CacheSpriteManager.h"

namespace Resource {

void CacheSpriteManager::AsyncLoadSprite(const std::string&, const std::string&, SpriteAction) {}
void CacheSpriteManager::AsyncSetImage(const std::string&, const std::string&, bool, SpriteAction) {}

CLASS_MEMBERS(CacheSpriteManager, core::Object)

}  // namespace Resource
