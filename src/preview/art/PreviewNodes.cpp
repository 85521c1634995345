/*
 * Draws a character as a pile of image layers, and a background as one picture that moves
 * sideways. ChangeAny replaces the layers of one part and then sorts those of all parts, since the
 * order of siblings decides what covers what. SceneNode remembers where it was moved to, so that
 * it can return there after a resize.
 */
#include "preview/art/PreviewNodes.h"

#include <algorithm>

#include "ui/UIManager.h"

void CharacterPartNode::SetSprite(engine::SpriteRef oldSprite, engine::SpriteRef, engine::Vec2 pos, int _order, float) {
    engine::Image& image = Owner().GetOrAdd<engine::Image>();
    // Tested before the move below empties the reference. A layer without a sprite is switched
    // off.
    image.SetEnabled(oldSprite != nullptr);
    image.SetSprite(std::move(oldSprite));
    image.SetNativeSize();
    Transform().SetAnchoredPosition(pos);
    order = _order;
}

void CharacterNode::ChangeAny(const CharacterPartData& cpd, float duration) {
    // The list is a copy, so destroying layers does not disturb the loop. Data without sprites
    // leaves the part empty.
    for (const auto& old : GetCharacterPartNodeList(cpd.part)) old->Owner().Destroy();
    for (const auto& each : cpd.characterSpritePosition) {
        if (!each) continue;
        CharacterPartNode& layer = engine::SceneObject::Create(each->name, &Owner()).Add<CharacterPartNode>();
        layer.partName = cpd.part;
        layer.SetSprite(each->sprite, nullptr, each->postion, each->order, duration);
    }
    // New layers are created after the others; sorting puts them back below any that have a higher
    // order.
    PartOrder();
}

std::vector<engine::Ref<CharacterPartNode>> CharacterNode::GetCharacterPartNodeList(const std::string& name) const {
    std::vector<engine::Ref<CharacterPartNode>> layers;
    for (CharacterPartNode* each : Owner().GetAll<CharacterPartNode>())
        if (each->partName == name) layers.emplace_back(each);
    return layers;
}

void CharacterNode::PartOrder() {
    std::vector<CharacterPartNode*> layers = Owner().GetAll<CharacterPartNode>();
    // Stable, so layers of equal order keep their places. Moving each to the end in turn makes 30,
    // 10, 20 into 10, 20, 30, with the highest on top.
    std::ranges::stable_sort(layers, {}, &CharacterPartNode::order);
    for (CharacterPartNode* each : layers) each->Owner().SetAsLastSibling();
}

void CharacterNode::Modify(engine::Vec2 size, engine::Vec2 position, engine::Vec2 scale) {
    // With both anchors on one point and no offset from it, `position` is a share of the parent:
    // 0.5, 0.5 is its middle.
    Transform().SetAnchors(position, position);
    Transform().SetSizeDelta(size);
    Transform().SetAnchoredPosition({});
    Transform().SetLocalScale({scale.x, scale.y, 1});
}

void SceneNode::Show(engine::SpriteRef sprite) {
    if (!sprite) return;
    m_Image->SetSprite(std::move(sprite));
    FitScreen();
    Owner().SetActive(true);
}

// As high as the screen: in a window of any shape all of it can be seen.
void SceneNode::FitScreen() {
    const engine::SpriteRef sprite = m_Image->GetSprite();
    if (!sprite) return;
    const engine::Vec2 picture{static_cast<float>(sprite->texture->width), static_cast<float>(sprite->texture->height)};
    // Never below 2160. A texture of 1536 x 2048 becomes 1620 x 2160, as both sides grow by the
    // same factor.
    const float height = std::max(2160.f, Transform().Height());
    m_Image->Transform().SetSize(picture * (height / picture.y));
}

void SceneNode::OnResize() {
    FitScreen();
    // After the fitting, because the way it can move depends on the new width.
    MoveBg(shownPos);
}

void SceneNode::MoveBg(float pos) {
    // Kept even without a picture, so that a later resize uses it.
    shownPos = pos;
    const engine::SpriteRef sprite = m_Image->GetSprite();
    if (!sprite) return;
    const float edge = sprite->texture->width > 1536 ? 0.07f : 0.1f;
    engine::RectTransform& picture = m_Image->Transform();
    const float beyond = picture.Width() - UI::UIManager::instance->AutoFitSize().x;
    // Half of what is too wide lies on either side. With a picture of 1620 on a screen of 1000 and
    // an edge of 0.1, position 0 counts as 0.1 and moves it 0.4 * 620 = 248 to the right.
    picture.SetLocalPosition({(0.5f - std::clamp(pos, edge, 1 - edge)) * beyond, picture.LocalPosition().y, 0});
}

CLASS_MEMBERS(CharacterPartNode, engine::Component, partName, order, SetSprite, Show, Hide)
CLASS_MEMBERS(CharacterNode, engine::Component, ChangeAny, GetCharacterPartNodeList, PartOrder, PartReset, Modify, Show,
              Hide)
CLASS_MEMBERS(SceneNode, engine::Component, Show, MoveBg, Hide)
