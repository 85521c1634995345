/*
 * Shows one place as a picture brought to the common height of 2160 units. The view's own node has
 * its sprite and colour exchanged through SetSprite and SetColorSprite, whereas a template's node
 * keeps its picture and is just scaled by Resize. isCustomNode decides between the two; Init
 * clears it, so the owner has to set it afterwards.
 */
#include "story/stage/background/BGNodeMono.h"

#include "engine/scene/MathText.h"
#include "story/data/ZelConfig.h"

namespace {

constexpr float kPlainPlaceWidth = 2880;

engine::Color PlaceColor(const std::string& name) {
    constexpr engine::Color kByNumber[] = {{1, 0, 0},          {0, 1, 0},          {0, 0, 1}, {1, 1, 1},
                                           {0, 0, 0},          {1, 0.92f, 0.016f}, {0, 1, 1}, {1, 0, 1},
                                           {0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, 0.5f}};
    // The enum's value is the index, so the table must keep the order of EBackGroundColor.
    if (const auto named = core::EnumFromName<EBackGroundColor>(name)) return kByNumber[static_cast<int>(*named)];
    engine::Color color{0, 0, 0};
    if (name.starts_with('#')) core::TextForm<engine::Color>::From(name, color);
    return color;
}

}  // namespace

void BGNodeMono::Init() {
    isCustomNode = false;
    engine::SceneObject* const picture = Owner().FindDeep("Image");
    background = (picture ? *picture : engine::SceneObject::Create("Image", &Owner())).GetOrAdd<engine::Image>();
    background->SetMaterial(nullptr);
}

float BGNodeMono::Width() const {
    const engine::Vec2 size = background->NativeSize();
    // A picture of 1920 by 1080 gives 1920 * 2160 / 1080 = 3840; without a height the plain width
    // is used, which also avoids dividing by zero.
    return size.y > 0 ? size.x * kHeight / size.y : kPlainPlaceWidth;
}

void BGNodeMono::Resize() {
    const float height = background->NativeSize().y;
    if (height > 0) background->Transform().SetLocalScale({kHeight / height, kHeight / height, 1});
}

bool BGNodeMono::SetSprite(const engine::SpriteRef& sprite) {
    if (!isCustomNode) return false;
    backgroundName = sprite ? sprite->name : "";
    background->SetSprite(sprite);
    background->SetColor({});
    background->Transform().SetLocalScale({1, 1, 1});
    background->Transform().SetSize({Width(), kHeight});
    return true;
}

bool BGNodeMono::SetColorSprite(const std::string& color) {
    // Comes first because it overwrites both the name and the colour that are set below.
    if (!SetSprite(nullptr)) return false;
    backgroundName = color;
    background->SetColor(PlaceColor(color));
    return true;
}

CLASS_MEMBERS(BGNodeMono, engine::Component, background, backgroundName, isCustomNode, PROPERTY(rectTr), Init, Show,
              Hide, Resize, SetSprite, SetColorSprite, ClearSprite)
