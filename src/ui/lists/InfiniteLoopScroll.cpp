/*
 * Shows a long list of records in a few cells that go round. Initialize makes the cells, lays them
 * out from the middle and sets the space in which they move; Shift then moves them, and a cell
 * that leaves at one end gets the record that is due at the other. Drags and the steps of Front
 * and Back both end in Step, which tells the new record and sets the status to Align, so that
 * OnFrame brings the cell to the middle over the next frames. A small timer component can call
 * Back at an interval.
 */
#include "ui/lists/InfiniteLoopScroll.h"

#include <algorithm>

#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"

void InfiniteLoopItem::Refresh(int index, const core::Any& record) {
    Index = index;
    Source = record;
    Refresh();
}

// --- InfiniteLoopContent

void InfiniteLoopContent::Format() {
    // The first active child lies at 0, 0 and later ones follow to the right or downwards. Hidden
    // children take no place.
    const engine::Vec2 step = axis == Axis::Vertical ? engine::Vec2{0, -Cell().y} : engine::Vec2{Cell().x, 0};
    childs.clear();
    for (const auto& child : Owner().Children()) {
        if (!child->ActiveSelf()) continue;
        AdaptRectTransform(child->Transform(), step * static_cast<float>(childs.size()), size);
        childs.push_back(child->Transform());
    }
}

void InfiniteLoopContent::Clear() {
    childs.clear();
    Owner().DestroyChildren();
}

void InfiniteLoopContent::AdaptRectTransform(engine::RectTransform& rect, engine::Vec2 position,
                                             engine::Vec2 to) const {
    rect.SetAnchors(half, half);
    rect.SetPivot(half);
    rect.SetAnchoredPosition(position);
    rect.SetSizeDelta(to);
}

// --- InfiniteLoopScroll

void InfiniteLoopScroll::OnStart() {
    if (multi && !scroll) scroll = Owner().GetInParents<engine::ScrollView>();
    // A Refresh before the start has already made the cells, and they are kept.
    if (items.empty()) Initialize();
}

void InfiniteLoopScroll::Refresh(std::vector<core::Any> list) {
    source = std::move(list);
    Initialize();
}

void InfiniteLoopScroll::Initialize() {
    constexpr int kMostCells = 64;
    if (source.empty()) status = DragStatus::Idle;  // the old cells stay where they are
    if (source.empty() || !content) return;
    content->Clear();
    items.clear();
    const int cells = std::clamp(count, 0, kMostCells);
    for (int i = 0; i < cells; ++i) items.push_back(prefab.Make<InfiniteLoopItem>());
    content->Format();
    current = 0;
    status = DragStatus::Idle;
    alignPosition = center;
    cell = content->Cell();
    const auto before = static_cast<float>(reserve);
    // The space is as long as all the cells together. With 5 cells of 880 and a reserve of 2 it
    // runs from -1760 to 2640. It has to be set before PlaceCell, which wraps by it.
    space = cells < 2 ? engine::Vec2{} : engine::Vec2{-before, static_cast<float>(cells) - before} * Along(cell);
    for (int i = 0; i < cells && i < std::ssize(items); ++i) {
        InfiniteLoopItem& item = *items[i];
        // Format laid the cells out in one row from the middle, so some lie past the end and go
        // round at once. In the example the cell with i = 4 lies at 3520 and goes to -880; its
        // index is 4 - 5 = -1, which Round turns into the last record.
        const int index = Round(i + PlaceCell(item, item.Position()) * cells);
        item.Refresh(index, source.at(index));
    }
}

int InfiniteLoopScroll::Round(int index) const {
    // The second remainder brings negative indexes into range: -1 of 12 records gives (-1 + 12) %
    // 12 = 11. Without records the index comes back as it is, as there is nothing to divide by.
    const int records = static_cast<int>(source.size());
    return records == 0 ? index : (index % records + records) % records;
}

// Returns how often it went round to the later records; below 0, to the earlier ones.
int InfiniteLoopScroll::PlaceCell(InfiniteLoopItem& item, engine::Vec2 position) const {
    const int rounds = Wrap(position);
    item.SetPosition(position);
    return direction == Direction::Vertical ? rounds : -rounds;
}

void InfiniteLoopScroll::Shift(engine::Vec2 vector) {
    // Goes through a copy, since a cell's Refresh is virtual and may change the items on the way.
    for (const auto& item : std::vector(items)) {
        const int rounds = item ? PlaceCell(*item, item->Position() + OnAxis(vector)) : 0;
        if (rounds == 0 || source.empty()) continue;
        action = rounds > 0 ? Action::Front : Action::Back;
        current = Round(Round(current) + rounds);
        // A cell that goes round skips the records that the other cells show. With 5 cells and 12
        // records, the one that showed 10 gets 15 % 12 = 3.
        const int index = Round(Round(item->Index) + rounds * static_cast<int>(items.size()));
        item->Refresh(index, source[index]);
    }
}

bool InfiniteLoopScroll::Between(engine::Vec2 position, engine::Vec2 target) const {
    return std::abs(Along(position - target)) <= Along(cell) / 2;
}

InfiniteLoopItem* InfiniteLoopScroll::CellAt(engine::Vec2 target) const {
    const auto found =
        std::ranges::find_if(items, [&](const auto& item) { return item && Between(item->Position(), target); });
    return found == items.end() ? nullptr : found->Get();
}

void InfiniteLoopScroll::OnBeginDrag(engine::Vec2 way) {
    // A drag that is given away or refused never sets the status to Drag, so OnDrag and Finish
    // ignore it.
    if ((multi && !RunsAlong(way) && ScrollUtils::HandOver(scroll)) || Lock || source.empty()) return;
    delta = {};
    status = DragStatus::Drag;
}

void InfiniteLoopScroll::OnDrag(engine::Vec2 way) {
    if (status != DragStatus::Drag) return;
    delta = delta + way * ratio;
    Shift(way * ratio);
}

void InfiniteLoopScroll::Finish() {
    if (status != DragStatus::Drag) return;
    const float moved = std::abs(Along(delta));
    // Only a short drag counts as a swipe. After half a cell or more another cell is the nearest
    // to the middle, and a further step would go one too far.
    const bool swipe = direction != Direction::None && !Lock && moved > spring && moved < Along(cell) / 2;
    const bool onwards = direction == Direction::Vertical ? delta.y > 0 : delta.x <= 0;
    if (const InfiniteLoopItem* const item = CellAt(center)) alignPosition = item->Position();
    Step(!swipe ? 0.f : onwards ? 1.f : -1.f);
}

void InfiniteLoopScroll::Front() { Step(-1); }
void InfiniteLoopScroll::Back() { Step(1); }

void InfiniteLoopScroll::Step(float cells) {
    constexpr float kJustBegun = 0.1f;
    if (source.empty()) return;
    // Step(0) gets past this even under Lock, so that a drag that was locked on its way still
    // comes to rest.
    if (cells != 0 && (Lock || (status == DragStatus::Align && alignStep < kJustBegun))) return;
    const engine::Vec2 step = OnAxis({cell.x, -cell.y}) * cells;
    // The cell that is due may lie exactly on the other end of the space: this makes it go round.
    const engine::Vec2 nudge = step * -0.001f;
    Shift(nudge);
    alignPosition = alignPosition + step + nudge;
    alignStep = 0;
    status = DragStatus::Align;
    if (!items.empty()) Finish(alignPosition);
}

void InfiniteLoopScroll::Finish(engine::Vec2 target) {
    const InfiniteLoopItem* const item = CellAt(target);
    if (!item) return core::Log::Error("The Item is Null!");
    // Told when the move begins, not when the cell arrives. The record is a copy because the
    // handler may refresh this cell.
    onValueChanged(item->Index, core::Any(item->Source));
}

void InfiniteLoopScroll::OnFrame(float dt) {
    if (status != DragStatus::Align) return;
    alignStep += dt * alignRatio;
    if (alignStep > 1) status = DragStatus::Idle;
    // The share of the way that is left grows with alignStep and reaches all of it at 1, so the
    // last move ends exactly in the middle.
    const engine::Vec2 way = (center - alignPosition) * std::clamp(alignStep, 0.f, 1.f);
    alignPosition = alignPosition + way;
    Shift(way);
}

// --- InfiniteLoopScrollUtils

void InfiniteLoopScrollUtils::OnFrame(float dt) {
    status = !engine::Engine::Get().pointers->First().down;
    // The interval starts afresh when the finger is lifted.
    if (!status) timer = 0;
    if (!play || !status || !scroll) return;
    timer += dt;
    if (timer < interval) return;
    timer = 0;
    Next();
}

CLASS_MEMBERS(InfiniteLoopItem, engine::Component, Index, Source, ACCESSOR(Position, Position, SetPosition),
              OVERLOAD(Refresh, void()), OVERLOAD(Refresh, void(int, const core::Any&)))
CLASS_MEMBERS(InfiniteLoopContent, engine::Component, half, axis, size, spacing, childs, PROPERTY(Cell), Format, Clear,
              AdaptRectTransform)
CLASS_MEMBERS(InfiniteLoopScroll, Carousel, NAMED(template, &InfiniteLoopScroll::prefab), count, reserve, ratio,
              alignRatio, scroll, onValueChanged, source, items, current, action, status, ADAPTED(Refresh), Initialize,
              Front, Back, Shift, Round, Between, OVERLOAD(Finish, void()), OVERLOAD(Finish, void(engine::Vec2)))
CLASS_MEMBERS(InfiniteLoopScrollUtils, engine::Component, scroll, interval, timer, play, status, Next)
