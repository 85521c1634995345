#pragma once

// A picture whose outline can be switched.

#include "engine/ui/Image.h"

class ItemMask : public engine::Component {
    CLASS_TYPE(ItemMask)
    CLASS_FIELDS((engine::Ref<engine::Image>, image))

public:
    std::vector<engine::SpriteRef> textures;
    std::shared_ptr<engine::Material> material;  // the image's own copy
    void SwitchMask(int index);
    void SwitchMask(const engine::SpriteRef& mask);
};
