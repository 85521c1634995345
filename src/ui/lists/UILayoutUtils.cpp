/*
 * Lays chips out in rows from left to right, and can end them with a tail. FlowChips places what
 * fits, hides the rest and reports where it stopped; PutTail uses that to set the tail behind the
 * last chip or in its place.
 */
#include "ui/lists/UILayoutUtils.h"

#include <algorithm>

namespace {

struct ChipFlow {
    // The row is always the one that holds the last placed chip, so lastX is valid in it.
    std::size_t placed = 0, row = 0;
    float x = 0, lastX = 0;  // behind the last chip, and of it
};

ChipFlow FlowChips(const UILayoutUtils::Rects& rows, std::size_t rowCount, const UILayoutUtils::Rects& chips,
                   float spacing) {
    ChipFlow flow;
    for (; rowCount > 0 && flow.placed < chips.size(); ++flow.placed) {
        engine::RectTransform& chip = *chips[flow.placed];
        // With a row of 100, a spacing of 10 and chips of 40, two chips lie at 0 and 50; the third
        // would end at 140 and starts the next row. There it is placed without another check, even
        // if it is wider than the row.
        if (rows[flow.row]->Width() < flow.x + chip.Width()) {
            if (flow.row + 1 == rowCount) break;
            ++flow.row;
            flow.x = 0;
        }
        UILayoutUtils::SetPosition(*rows[flow.row], chip, {flow.x, 0});
        flow.lastX = flow.x;
        flow.x += chip.Width() + spacing;
    }
    for (std::size_t i = flow.placed; i < chips.size(); ++i) UILayoutUtils::SetActive(*chips[i], false);
    return flow;
}

void PutTail(const UILayoutUtils::Rects& rows, const UILayoutUtils::Rects& chips, const ChipFlow& flow,
             engine::RectTransform& tail, bool overLastChip) {
    overLastChip &= flow.placed > 0;
    if (overLastChip) UILayoutUtils::SetActive(*chips[flow.placed - 1], false);
    UILayoutUtils::SetPosition(*rows[flow.row], tail, {overLastChip ? flow.lastX : flow.x, 0});
}

}  // namespace

void UILayoutUtils::Horizontal(const Rects& rows, const Rects& chips, float spacing) {
    FlowChips(rows, rows.size(), chips, spacing);
}

void UILayoutUtils::HorizontalToBreak(const Rects& rows, const Rects& chips, engine::RectTransform& tail, int lastRow,
                                      float spacing) {
    // lastRow counts from 0, and a negative one means the first row.
    const std::size_t rowCount = std::min(rows.size(), static_cast<std::size_t>(std::max(0, lastRow)) + 1);
    const ChipFlow flow = FlowChips(rows, rowCount, chips, spacing);
    if (rows.empty() || flow.placed == chips.size()) return SetActive(tail, false);
    PutTail(rows, chips, flow, tail, rows[flow.row]->Width() < flow.x + tail.Width());
}

void UILayoutUtils::HorizontalToEnd(const Rects& rows, const Rects& chips, engine::RectTransform& tail, float spacing) {
    ChipFlow flow = FlowChips(rows, rows.size(), chips, spacing);
    if (rows.empty()) return;
    const bool all = flow.placed == chips.size(), fits = rows[flow.row]->Width() >= flow.x + tail.Width();
    // The tail gets a row of its own only if every chip was placed; otherwise it takes the last
    // chip's place.
    if (all && !fits && flow.row + 1 < rows.size()) return SetPosition(*rows[flow.row + 1], tail, {});
    PutTail(rows, chips, flow, tail, !all || !fits);
}

void UILayoutUtils::SetPosition(engine::RectTransform& row, engine::RectTransform& chip, engine::Vec2 position) {
    // The parent comes first, since anchors and position refer to it.
    if (chip.Owner().Parent() != &row.Owner()) chip.Owner().SetParent(&row.Owner());
    chip.SetAnchors(Zero, Zero);
    chip.SetPivot(Zero);
    chip.SetAnchoredPosition(position);
    SetActive(chip, true);
}

CLASS_MEMBERS(UILayoutUtils, core::Object, PROPERTY(Zero), Horizontal, HorizontalToBreak, HorizontalToEnd, SetPosition,
              SetActive)
