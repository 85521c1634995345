/*
 * Moves a fixed set of children round in a circle and lets one of them rest in the middle.
 * FormatPosition reads the cell's size from Content, places the active children and sets the space
 * that Move wraps them in, so it has to run again when the children change. Jump, Next and the end
 * of a drag all lead to RestOn, which names the target and calls back; OnFrame then carries that
 * child to the middle.
 */
#include "ui/lists/LoopScroll.h"

#include <algorithm>

#include "core/Log.h"

// --- Content

void Content::OnCreate() {
    // The size is taken once, on creation; a later change of the rectangle is not followed.
    const engine::Vec2 room = (anchor ? *anchor : Transform()).Size();
    if (stretch == Stretch::Horiaontal || stretch == Stretch::Full) size.x = room.x;
    if (stretch == Stretch::Vertical || stretch == Stretch::Full) size.y = room.y;
}

void Content::Adapt(engine::RectTransform& child) const {
    if (adapt) child.SetSize(engine::Axis::Horizontal, Horizontal());
}

void Content::Place(engine::RectTransform& child, engine::Vec2 position) const {
    child.SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
    child.SetPivot({0.5f, 0.5f});
    child.SetAnchoredPosition(position);
    Adapt(child);
}

void Content::RefreshUI() {
    const engine::Vec2 step = axis == Axis::Vertical ? engine::Vec2{0, -Vertical()} : engine::Vec2{Horizontal(), 0};
    for (std::size_t i = 0; i < m_childs.size(); ++i) Place(*m_childs[i], step * static_cast<float>(i));
}

// --- LoopScroll

void LoopScroll::OnStart() {
    if (!multiScroll) multiScroll = Owner().GetInParents<engine::ScrollView>();
    if (m_childs.empty()) FormatPosition();
}

void LoopScroll::FormatPosition() {
    m_childs.clear();
    // Reset before the check below, so that OnFrame moves nothing if that fails.
    center_state = false;
    index_pre = index_target = 0;
    const Content* const sizes = content ? content->Get<Content>() : nullptr;
    if (!sizes) return core::Log::Error("Please AddCompontent<Content> on 'Content'");
    cell = {sizes->Horizontal(), sizes->Vertical()};
    const engine::Vec2 step = direction == Direction::Vertical ? engine::Vec2{0, -cell.y} : OnAxis(cell);
    for (const auto& child : content->Owner().Children()) {
        if (!child->ActiveSelf()) continue;
        sizes->Place(child->Transform(), center + step * static_cast<float>(m_childs.size()));
        m_childs.push_back(child->Transform());
    }
    const auto count = static_cast<float>(m_childs.size());
    onlyOne = count == 1;
    // With three or more children two cells of the space lie before the middle, with two only one.
    // Five children of 100 around 0 get -200 to 300.
    const float before = count > 2 ? 2 : 1;  // cells
    const float first = Along(center - step * before), last = Along(center + step * (count - before));
    // In a vertical carousel the steps go down, so the first end is the larger one and the two
    // have to be put in order.
    space = count < 2 ? engine::Vec2{} : engine::Vec2{std::min(first, last), std::max(first, last)};
}

void LoopScroll::Move(engine::Vec2 vector) {
    for (const auto& child : m_childs) {
        if (!child) continue;
        engine::Vec2 position = child->AnchoredPosition() + OnAxis(vector);
        Wrap(position);
        child->SetAnchoredPosition(position);
    }
}

// Less than half, not equal: a child exactly between two places counts for neither, which
// OnEndDrag relies on.
bool LoopScroll::Center(engine::Vec2 position) const { return std::abs(Along(position - center)) < Along(cell) / 2; }

void LoopScroll::RestOn(int index) {
    // All is set before the callback, so a handler may itself call Jump and its target stays.
    index_pre = index_target = index;
    center_step = 0;
    center_state = true;
    callBack(index);
}

void LoopScroll::Jump(int index) {
    if (index < 0 || index >= std::ssize(m_childs)) return;
    Move({-1, -1});  // what lies exactly on an end of the space goes round
    RestOn(index);
}

void LoopScroll::Next() {
    // Goes from the last child to the first. The sum is made in 64 bits, so it can't overflow.
    if (!m_childs.empty()) Jump(static_cast<int>((index_target + std::int64_t{1}) % std::ssize(m_childs)));
}

void LoopScroll::OnBeginDrag(engine::Vec2 delta) {
    if (direction != Direction::None) ctrl = RunsAlong(delta) ? ScrollCtrl::Single : ScrollCtrl::Multi;
    // Comes before the check of Lock, so a locked carousel still lets the view around it scroll.
    if (multi && ctrl == ScrollCtrl::Multi && ScrollUtils::HandOver(multiScroll)) return;
    if (Lock || onlyOne) return;
    spring_value = 0;
    Drag = true;
}

void LoopScroll::OnDrag(engine::Vec2 delta) {
    if (!Drag) return;
    spring_value += Along(delta);
    Move(delta * speed);
}

void LoopScroll::OnEndDrag() {
    if (!std::exchange(Drag, false)) return;
    const auto found = std::ranges::find_if(
        m_childs, [this](const auto& child) { return child && Center(child->AnchoredPosition()); });
    if (found == m_childs.end()) return Jump(index_pre);  // exactly between two
    const int count = static_cast<int>(m_childs.size());
    int index = static_cast<int>(found - m_childs.begin());
    // The child that rested before is still the nearest, so a drag longer than spring moves on by
    // one. Adding count keeps the index from going below 0: from 0 of 5 backwards gives (0 + 5 -
    // 1) % 5 = 4.
    if (index == index_pre && std::abs(spring_value) > spring)
        index = (index + count + (spring_value > 0 ? -1 : 1)) % count;
    RestOn(index);
}

void LoopScroll::OnFrame(float dt) {
    if (!Drag && center_state && index_target >= 0 && index_target < std::ssize(m_childs)) {
        center_step += dt * ratio;
        // Turns false in the frame that goes past 1, but that frame still moves the child all the
        // way that is left.
        center_state = center_step <= 1;
        if (const auto& child = m_childs[index_target])
            Move((center - child->AnchoredPosition()) * std::clamp(center_step, 0.f, 1.f));
    }
    if (!Auto) return;
    // A drag holds the timer at 0, so a full interval passes after it.
    auto_timer = Drag ? 0 : auto_timer + dt;
    if (auto_timer < interval) return;
    auto_timer = 0;
    Next();
}

CLASS_MEMBERS(Content, engine::Component, axis, stretch, anchor, size, spacing, adapt, m_childs, PROPERTY(Horizontal),
              PROPERTY(Vertical), Adapt, RefreshUI)
CLASS_MEMBERS(LoopScroll, Carousel, callBack, content, multiScroll, ctrl, speed, ratio, Auto,
              NAMED(auto, &LoopScroll::Auto), interval, Drag, onlyOne, index_pre, index_target, m_childs,
              FormatPosition, Jump, Next, Move, Center)
