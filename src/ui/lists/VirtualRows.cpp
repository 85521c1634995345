/*
 * Keeps rows alive only near the viewport of a scrolling list and reuses the objects of those that
 * leave it. `heights` has a number for each entry, guessed or measured, while `first`, `firstTop`
 * and `shown` describe one unbroken run of rows from which the other positions are summed. Public
 * calls change that state and then go through Cover, which trims and extends the run and lets
 * Place write the positions. Cover calls `kindOf`, `make` and `fill` through Take, so these are
 * bound before entries are added.
 */
#include "ui/lists/VirtualRows.h"

#include <algorithm>
#include <numeric>

using engine::SceneObject;

namespace {
constexpr float kGuessedHeight = 140;
constexpr float kBeyondView = 60;  // rows so far outside exist too: their shadows may reach in
constexpr int kMostRows = 1'000'000;

// Keeps Count() within kMostRows: with 999,990 entries there, 50 more become 10, and a negative
// count becomes 0. The upper bound of the clamp cannot drop below 0, because `heights` grows only
// by what this allows.
std::size_t RoomFor(int count, int besides) {
    return static_cast<std::size_t>(std::clamp(count, 0, kMostRows - besides));
}
}  // namespace

void VirtualRows::OnCreate() {
    ScrollView::OnCreate();
    Ready();
}

// A list may be filled before it was ever shown.
bool VirtualRows::Ready() {
    if (!viewport) viewport = Transform();
    if (!content && !Owner().Children().empty()) content = Owner().Children().front()->Transform();
    if (!content) return false;
    // Hung from the top edge, so that the anchored y is the distance of the pivot above the top of
    // the view, as View reads it.
    content->SetAnchors({0, 1}, {1, 1});
    return true;
}

// --- The entries

void VirtualRows::Reload(int count) {
    BeginAt(0, 0);
    heights.assign(RoomFor(count, 0), kGuessedHeight);
    ShowFrom(0);
}

// The shown rows keep their indexes and `firstTop`, so nothing in view moves. Without content the
// entries are only counted, and a later call that finds it makes their rows.
void VirtualRows::Append(int count) {
    if (heights.empty()) return Reload(count);
    heights.insert(heights.end(), RoomFor(count, Count()), kGuessedHeight);
    if (Ready()) Cover();
}

void VirtualRows::Prepend(int count) {
    if (heights.empty()) return Reload(count);
    const std::size_t more = RoomFor(count, Count());
    heights.insert(heights.begin(), more, kGuessedHeight);
    // `first` grows with the insertion while `firstTop` stays: after 20 more, row 3 is row 23 at
    // the same place, and Extent reaches further up instead.
    first += static_cast<int>(more);
    if (Ready()) Cover();
}

// Puts the shown rows away and takes them again at the same place, which fills and measures them
// anew. Entries out of view keep their old height until they are next taken.
void VirtualRows::Refill() {
    if (!Ready()) return;
    BeginAt(first, firstTop);
    CoverWithinEnds();
}

// Refills the shown rows in place. When the list now ends at or before the first of them, no place
// is left to keep and it starts over.
void VirtualRows::Update(int count) {
    if (heights.empty() || count <= first) return Reload(count);
    for (; first + ShownCount() > count; shown.pop_back()) PutAway(shown.back());
    heights.resize(RoomFor(count, 0), kGuessedHeight);
    for (int index = first; const Row& row : shown) {
        // A row of another kind needs another object, so the whole run is taken again.
        if (!row.object || row.kind != kindOf(index)) return Refill();
        heights[static_cast<std::size_t>(index)] = std::max(1.f, fill(*row.object, index));
        ++index;
    }
    if (Ready()) CoverWithinEnds();
}

// --- The place

void VirtualRows::ShowFrom(int index) {
    if (!Ready()) return;
    StopMovement();
    // An index equal to Count() is allowed and leaves no row at `first`; CoverWithinEnds then
    // pulls the end of the list into view.
    BeginAt(std::clamp(index, 0, Count()), View().top + padding.top);
    CoverWithinEnds();
}

void VirtualRows::ShowEnd() {
    if (!Ready()) return;
    StopMovement();
    // Begins one past the last entry, and Cover fills upwards. With the view's bottom at 1000,
    // padding 48 and gap 32, `firstTop` is 984, so the last row ends at 952.
    BeginAt(Count(), View().bottom - padding.bottom + gap);
    CoverWithinEnds();
}

bool VirtualRows::ShowsEnd() const {
    constexpr float kNearly = 1;
    return !content || !viewport || Extent().bottom <= View().bottom + kNearly;
}

SceneObject* VirtualRows::RowOf(int index) const {
    if (index < first || index >= first + ShownCount()) return nullptr;
    return shown[static_cast<std::size_t>(index - first)].object.Get();
}

void VirtualRows::OnResize() {
    if (!Ready()) return;
    StopMovement();  // a new end may have set it moving, and the rows are put there at once
    // Heights depend on the width, so another width has the rows filled again; a change of height
    // alone keeps them.
    if (viewport->Width() - padding.left - padding.right != rowWidth) BeginAt(first, firstTop);
    CoverWithinEnds();
}

void VirtualRows::MoveContent(engine::Vec2 position) {
    // The base class moves the content first, because Cover reads the new position through View.
    ScrollView::MoveContent(position);
    Cover();
}

VirtualRows::Span VirtualRows::View() const {
    const float top = content->AnchoredPosition().y;
    return {top, top + viewport->Height()};
}

VirtualRows::Span VirtualRows::Extent() const {
    const auto from = heights.begin() + first;
    const double before = std::accumulate(heights.begin(), from, 0.0) + first * double{gap};
    // With `first` at Count() this is minus one gap, which takes back the gap counted behind the
    // last row.
    const double behind = std::accumulate(from, heights.end(), 0.0) + (Count() - first - 1) * double{gap};
    const float top = static_cast<float>(firstTop - before) - padding.top;
    return {top, std::max(static_cast<float>(firstTop + behind) + padding.bottom, top + viewport->Height())};
}

// --- Rows

VirtualRows::Row VirtualRows::Take(int index) {
    Row row{nullptr, kindOf(index)};
    // A spare object may have been destroyed meanwhile, so empty references are dropped until a
    // live one turns up. The one taken is popped too, as the step of the loop runs before its
    // condition.
    for (auto& unused = spare[row.kind]; !row.object && !unused.empty(); unused.pop_back()) row.object = unused.back();
    if (!row.object) row.object = make(row.kind);
    if (!row.object) return row;
    if (row.object->Parent() != &content->Owner()) row.object->SetParent(&content->Owner());
    // The width is set before `fill`, which has to measure the text as it will wrap.
    row.object->Transform().Place(padding.left, 0, rowWidth, row.object->Transform().Height());
    row.object->SetActive(true);
    // At least 1, because with no gap a height of 0 would not advance Cover, which would then take
    // row after row.
    heights[static_cast<std::size_t>(index)] = std::max(1.f, fill(*row.object, index));
    return row;
}

void VirtualRows::PutAway(const Row& row) {
    if (!row.object) return;
    row.object->SetActive(false);
    spare[row.kind].push_back(row.object);
}

void VirtualRows::BeginAt(int index, float top) {
    for (const Row& row : shown) PutAway(row);
    shown.clear();
    first = index;
    firstTop = top;
}

// Makes the rows that are in view the shown ones.
void VirtualRows::Cover() {
    rowWidth = viewport->Width() - padding.left - padding.right;
    const float top = View().top - kBeyondView, bottom = View().bottom + kBeyondView;
    // `end` is where a row after the last shown one would begin, gap included.
    float end = firstTop;
    for (int i = 0; i < ShownCount(); ++i) end += Step(first + i);

    // Rows are put away before others are taken, so that the same pass can use them again.
    for (; !shown.empty() && firstTop + Step(first) < top; shown.pop_front()) {
        PutAway(shown.front());
        firstTop += Step(first++);
    }
    for (; !shown.empty() && end - Step(first + ShownCount() - 1) > bottom; shown.pop_back()) {
        PutAway(shown.back());
        end -= Step(first + ShownCount() - 1);
    }
    if (shown.empty()) {  // a leap: what lies between is not measured
        while (first < Count() && firstTop + Step(first) < top) firstTop += Step(first++);
        while (first > 0 && firstTop - Step(first - 1) > bottom) firstTop -= Step(--first);
        end = firstTop;
    }
    // Take comes before Step, which then reads the measured height, and the row grows upwards.
    // With `firstTop` 500, gap 32 and a row measured at 200 instead of the guessed 140, it begins
    // at 268 and the row at 500 stays put.
    while (first > 0 && firstTop > top) {
        shown.push_front(Take(first - 1));
        firstTop -= Step(--first);
    }
    while (first + ShownCount() < Count() && end < bottom) {
        shown.push_back(Take(first + ShownCount()));
        end += Step(first + ShownCount() - 1);
    }
    Place();
}

// The content grows and shrinks around its pivot.
void VirtualRows::Place() {
    const Span extent = Extent();
    const float height = std::max(1.f, extent.bottom - extent.top);
    // The pivot's share from the bottom: for an extent from -300 to 900 it is 1 - 300 / 1200 =
    // 0.75. Changing it instead of the content's position leaves a drag undisturbed.
    content->SetPivot({0.5f, 1 + extent.top / height});
    content->SetSizeDelta({0, height});
    float top = firstTop;
    for (int index = first; index < first + ShownCount(); top += Step(index++))
        if (SceneObject* const row = RowOf(index))
            row->Transform().Place(padding.left, top - extent.top, rowWidth, Step(index) - gap);
}

void VirtualRows::CoverWithinEnds() {
    // Rows that come into view by a correction are measured, which may call for another.
    constexpr int kCorrections = 8;
    // Shifts the rows, not the content, until no empty space shows past an end. If the view ends
    // at 1000 and the list at 900, `firstTop` grows by 100. During a drag the content may be
    // pulled past its ends, so nothing is corrected.
    Cover();
    for (int i = 0; i < kCorrections && !Dragging(); ++i) {
        const Span extent = Extent(), view = View();
        const float way = extent.top > view.top ? view.top - extent.top : std::max(0.f, view.bottom - extent.bottom);
        if (std::abs(way) < 0.1f) return;
        firstTop += way;
        Cover();
    }
}

CLASS_MEMBERS(VirtualRows, engine::ScrollView, padding, gap, Count, Reload, Append, Prepend, Refill, Update, ShowFrom,
              ShowEnd, FirstShown, ShownCount, RowOf)
