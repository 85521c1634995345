#include "story/stage/fitting/OverflowView.h"

#include "app/EventManager.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/TouchArea.h"

void OverflowView::OnCreate() {
    ScrollView::OnCreate();
    ShowOverflow();
}

void OverflowView::Fit(float contentHeight, float room) {
    if (!content) content = Owner().Children().at(0)->Transform();  // it is fitted before it is first shown
    overflows = contentHeight > room + 0.5f;
    const auto* const text = content->Get<engine::Label>();
    line = text ? std::max(1.f, text->LineHeight()) : 1;
    if (overflows && text) room = std::max(1.f, std::floor(room / line + 0.01f)) * line;
    Transform().Grow({Transform().Width(), std::min(contentHeight, room)});
    content->SetSize(engine::Axis::Vertical, contentHeight);
    ShowOverflow();
    page = 0;
    followed = 0;
    // A finger that still holds the text before lets go. A list is the same one with another row.
    if (Dragging() && (text || !overflows)) engine::Engine::Get().pointers->Cancel();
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
    return overflows && Owner().Active() &&
           content->AnchoredPosition().y + Transform().Height() < content->Height() - 1;
}

void OverflowView::PageOn() {
    if (!HidesEnd()) return;
    const float at = content->AnchoredPosition().y, view = Transform().Height();
    // A tap while the page is still being turned only ends that. The last line is seen again.
    if (at > page - 1) {
        const float top = std::floor(at / line + 0.01f) * line;
        page = std::min(top + std::max(line, view - line), content->Height() - view);
    }
    GlideBy({0, page - at});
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
    const engine::TextLayout& lines = typed.Lines();
    const float belowCaret = (typed.LineHeight() + lines.CaretHeight()) / 2;
    Reach(lines.CaretAt(static_cast<std::uint32_t>(end)).y + belowCaret);
}

void OverflowView::MoveContent(engine::Vec2 position) {
    ScrollView::MoveContent(position);
    engine::SceneObject* const bar = Owner().Child("bar");
    if (!bar || !overflows) return;
    const float view = Transform().Height(), whole = content->Height();
    const float top = std::clamp(position.y / whole, 0.f, 1 - view / whole);
    bar->Transform().SetAnchors({1, 1 - top - view / whole}, {1, 1 - top});
}

// Whoever has scrolled wants to read what has come into view. A finger that slips, or pulls at the end, still taps.
void OverflowView::PointerClick(engine::Pointer& pointer) {
    constexpr float kSlip = 40;
    const float scrolled = pointer.dragging ? content->AnchoredPosition().y + Overshoot().y - dragFrom : 0;
    if (passesTaps && std::abs(scrolled) < kSlip) EventManager::SendEvent(EEvent::Stage_OnClick);
}

// The next page is counted from where the finger leaves it.
void OverflowView::BeginDrag(engine::Pointer& pointer) {
    page = 0;
    dragFrom = content->AnchoredPosition().y;
    ScrollView::BeginDrag(pointer);
}

CLASS_MEMBERS(OverflowView, engine::ScrollView, passesTaps)
