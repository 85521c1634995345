/*
 * Puts a sprite into the mask texture of the image's material; an index is looked up in textures
 * first. The first switch gives the image a material of its own.
 */
#include "ui/items/ItemMask.h"

#include "engine/ui/Material.h"
#include "hotfix/ForScripts.h"

// An index outside textures leaves the mask as it is.
void ItemMask::SwitchMask(int index) {
    if (index >= 0 && index < std::ssize(textures)) SwitchMask(textures[static_cast<std::size_t>(index)]);
}

void ItemMask::SwitchMask(const engine::SpriteRef& mask) {
    if (!image) return;
    if (!material) {
        const auto given = image->GetMaterial();
        // A copy keeps the given material's other values, and the mask set below stays off the
        // material it was copied from.
        material = given && given->program == "mask" ? given->Copy() : std::make_shared<engine::Material>("mask");
        image->SetMaterial(material);
    }
    material->Set("_MaskTex", mask);
}

CLASS_MEMBERS(ItemMask, engine::Component, textures, OVERLOAD(SwitchMask, void(int)),
              OVERLOAD(SwitchMask, void(const engine::SpriteRef&)), READ_ONLY(material))
