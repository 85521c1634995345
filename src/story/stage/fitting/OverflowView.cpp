#include "story/stage/fitting/OverflowView.h"

#include "app/EventManager.h"
#include "core/Utf.h"
#include "engine/anim/Motion.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/TouchArea.h"

void OverflowView::OnCreate() {
    ScrollView::OnCreate();
    ShowOverflow();
}

void OverflowView::Fit(float contentHeight, float room) {
    if (!content) content = Owner().Children().at(0)->Transform();  // it is fitted before it is first shown
    overflows = contentHeight > room + 0.5f;
    Transform().Grow({Transform().Width(), std::min(contentHeight, room)});
    content->SetSize(engine::Axis::Vertical, contentHeight);
    ShowOverflow();
    followed = 0;
    StopMovement();
    MoveContent({content->AnchoredPosition().x, 0});
}

void OverflowView::ShowOverflow() {
    Owner().GetOrAdd<engine::ClipMask>().SetEnabled(overflows);
    Owner().GetOrAdd<engine::TouchArea>().touch = overflows;
    vertical = overflows;
    if (engine::SceneObject* bar = Owner().Child("bar")) bar->SetActive(overflows);
}

bool OverflowView::HidesEnd() const {
    return overflows && content->AnchoredPosition().y + Transform().Height() < content->Height() - 1;
}

void OverflowView::PageOn() {
    constexpr float kSeenAgain = 62;  // about a line
    const float at = content->AnchoredPosition().y, view = Transform().Height();
    const engine::Vec2 way{0, std::min(view - kSeenAgain, content->Height() - view - at)};
    if (engine::Glides()) return GlideBy(way);
    StopMovement();
    MoveContent(content->AnchoredPosition() + way);
}

void OverflowView::Reach(float depth) {
    const float offset = std::min(depth, content->Height()) - Transform().Height();
    const engine::Vec2 now = content->AnchoredPosition();
    if (overflows && !Dragging() && offset > now.y) MoveContent({now.x, offset});
}

void OverflowView::Follow(const engine::Label& typed) {
    if (!overflows || typed.VisibleCharacters() <= followed) return;
    followed = typed.VisibleCharacters();
    const std::string& plain = typed.PlainText();
    std::size_t end = 0;
    for (int i = 0; i < followed && end < plain.size(); ++i) core::NextCharacter(plain, end);
    Reach(typed.Lines().CaretAt(static_cast<std::uint32_t>(end)).y + typed.LineHeight());
}

void OverflowView::MoveContent(engine::Vec2 position) {
    ScrollView::MoveContent(position);
    engine::SceneObject* const bar = Owner().Child("bar");
    if (!bar || !overflows) return;
    const float view = Transform().Height(), whole = content->Height();
    const float top = std::clamp(position.y / whole, 0.f, 1 - view / whole);
    bar->Transform().SetAnchors({1, 1 - top - view / whole}, {1, 1 - top});
}

void OverflowView::PointerClick(engine::Pointer&) {
    if (passesTaps) EventManager::SendEvent(EEvent::Stage_OnClick);
}

CLASS_MEMBERS(OverflowView, engine::ScrollView, passesTaps)
