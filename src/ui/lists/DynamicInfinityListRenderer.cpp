/*
 * Shows a long list with few cells, which move on to other records as it scrolls. InitRendererList
 * has to come before UpdateRender does anything; SetDataProvider stores the records, sizes the
 * content and frees the cells. UpdateRender then works out which indices are in view, frees the
 * cells outside them and fills free ones for the rest. A cell is free while it has no rect. The
 * Locate methods only move the content, and the next UpdateRender fills in the cells.
 */
#include "ui/lists/DynamicInfinityListRenderer.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"

std::string DynamicRect::ToString() const {
    return fmt::format("index:{},x:{},y:{},w:{},h:{}", Index, mRect.x, mRect.y, mRect.width, mRect.height);
}

// --- Cells

void DynamicInfinityItem::SetRect(std::shared_ptr<DynamicRect> rect) {
    // No rect means both free and hidden, so FreeCell may hand this cell out again.
    _rect = std::move(rect);
    Owner().SetActive(_rect != nullptr);
}

void DynamicInfinityItem::SetData(int place, const core::Any& record) {
    // An empty record leaves the cell's earlier source and index in place.
    if (!record) return;
    source = record;
    index = place;
    OnUpdateDataHandler(*this);
    OnRenderer();
}

// --- The list

void DynamicInfinityListRenderer::InitRendererList(DynamicInfinityItem::Handler onSelect,
                                                   DynamicInfinityItem::Handler onUpdate) {
    // A second call changes nothing, so the handlers of the first one stay.
    if (mHasInited) return;
    selected = std::move(onSelect);
    updated = std::move(onUpdate);
    // Comes after the handlers are stored, since FreeCell gives them to the cell it makes. A
    // template without the right component fails here already.
    FreeCell();  // the others are made when they are first seen
    FitToView();
    mHasInited = true;
}

float DynamicInfinityListRenderer::ViewHeight() const {
    return Owner().Parent() ? Owner().Parent()->Transform().Height() : 0;
}

// Places are counted from the content's top left corner, with y as the cell's lower edge. With
// blocks of 110 by 60, cells of 100 by 50, three columns and no margins, index 7 is in row 2,
// column 1, at x 110 and y -170.
DynamicRect DynamicInfinityListRenderer::RectOf(int index) const {
    const auto row = static_cast<float>(index / Columns()), column = static_cast<float>(index % Columns());
    return {
        {margin.left + GetBlockSizeX() * column, -margin.top - RowHeight() * row - CellSize.y, CellSize.x, CellSize.y},
        index};
}

void DynamicInfinityListRenderer::FitToView() {
    fittedTo = ViewHeight();
    // One row more than fills the view, as rows can be cut at the top and the bottom. A view of
    // 500 with rows of 120 in three columns gives 6 rows, or 18 cells.
    mRendererCount = (static_cast<int>(std::ceil(fittedTo / RowHeight())) + 1) * Columns();
    // Rounded up: 10 records in three columns take 4 rows.
    const auto rows = static_cast<float>((std::ssize(mDataProviders) + Columns() - 1) / Columns());
    const float height = rows > 0 ? margin.top + rows * RowHeight() + margin.bottom : 0;
    engine::RectTransform& content = Transform();
    // With its pivot at the top, the content grows downwards.
    content.SetPivot({content.Pivot().x, 1});
    content.SetSize(engine::Axis::Vertical, height);
    // A list that has become shorter must not stay scrolled beyond its end.
    const engine::Vec2 at = content.AnchoredPosition();
    content.SetAnchoredPosition({at.x, std::clamp(at.y, 0.f, std::max(0.f, height - fittedTo))});
    // A list that fits into the view does not scroll.
    if (auto* const scroll = Owner().GetInParents<engine::ScrollView>()) scroll->vertical = fittedTo < height;
}

DynamicInfinityItem& DynamicInfinityListRenderer::FreeCell() {
    for (const auto& cell : mList_items)
        if (cell && !cell->Rect()) return *cell;
    engine::SceneObject* const object = RenderGO.Make(false);
    auto* const cell = object ? object->Get<DynamicInfinityItem>() : nullptr;
    if (!cell) {
        // The useless copy is removed before the error leaves, or it would stay in the scene.
        if (object) object->Destroy();
        throw std::runtime_error("Render must extend DynamicInfinityItem");
    }
    cell->OnSelectHandler = selected;
    cell->OnUpdateDataHandler = updated;
    // Anchored at the top left, which is where RectOf counts from.
    cell->Transform().SetAnchors({0, 1}, {0, 1});
    cell->Transform().SetSizeDelta(CellSize);
    return *mList_items.emplace_back(cell);
}

void DynamicInfinityListRenderer::SetDataProvider(Records records) {
    mDataProviders = std::move(records);
    // Tells an empty list, which is valid, from one that was never given.
    hasData = true;
    RefreshDataProvider();
}

void DynamicInfinityListRenderer::RefreshDataProvider() {
    if (!hasData) throw std::runtime_error("dataProviders 为空！请先使用SetDataProvider ");
    FitToView();
    // Cells in view are freed too; UpdateRender skips indices that already have a cell, so these
    // would go on showing the old records.
    ClearAllListRenderDr();
}

void DynamicInfinityListRenderer::ClearAllListRenderDr() {
    // Goes through a copy, because hiding a cell can run code that changes mList_items.
    for (const auto& cell : std::vector(mList_items))
        if (cell) cell->SetRect(nullptr);
}

void DynamicInfinityListRenderer::UpdateRender() {
    if (!mHasInited) return;
    // The view may have changed its height since the last fit.
    if (fittedTo != ViewHeight()) FitToView();
    const float top = Transform().AnchoredPosition().y - margin.top;
    const auto records = static_cast<float>(mDataProviders.size());
    const auto indexOfRow = [&](float row) {
        // Limited while still a float, so that the cast gets a number from 0 to the count of
        // records, however far the content is dragged.
        return static_cast<int>(std::fmin(std::fmax(row * static_cast<float>(Columns()), 0.f), records));
    };
    // The first row whose lower edge is below the top of the view. With cells 50 high, rows of 60
    // and top at 130 this is row 2, which reaches from 120 to 170.
    const int begin = indexOfRow(std::floor((top - CellSize.y) / RowHeight()) + 1);
    // The first row wholly below the view: with top at 130 and a view of 200 it is row 6, so row
    // 5, which begins at 300, is still shown.
    const int end = indexOfRow(std::ceil((top + fittedTo) / RowHeight()));
    if (begin >= end) return ClearAllListRenderDr();

    std::vector<bool> shown(end - begin);
    // Cells out of view are freed before others are filled, so that FreeCell finds them instead of
    // making more.
    for (const auto& cell : mList_items) {
        if (!cell || !cell->Rect()) continue;
        const int index = cell->Rect()->Index;
        if (index >= begin && index < end)
            shown[index - begin] = true;
        else
            cell->SetRect(nullptr);
    }
    // The count is tested again on each pass, since SetData calls handlers that could shorten the
    // list.
    for (int index = begin; index < end && index < std::ssize(mDataProviders); ++index) {
        if (shown[index - begin]) continue;
        DynamicInfinityItem& cell = FreeCell();
        const DynamicRect rect = RectOf(index);
        // Has to come before the next FreeCell, which would otherwise return this same cell.
        cell.SetRect(std::make_shared<DynamicRect>(rect));
        // The rect gives the lower left corner, but the position is that of the pivot: in a cell
        // of 100 by 50 with a centred pivot it lies 50 and 25 further.
        cell.Transform().SetAnchoredPosition(engine::Vec2{rect.mRect.x, rect.mRect.y} +
                                             cell.Transform().Pivot() * CellSize);
        cell.SetData(index, mDataProviders[index]);
    }
}

void DynamicInfinityListRenderer::LocateRenderItemAtTarget(const core::Any& record, float delay) {
    // Objects match by identity, other values by type and content. An empty record matches nothing
    // and ends in the out_of_range error below.
    const auto found = std::ranges::find_if(mDataProviders, [&](const core::Any& each) {
        if (record.Object()) return each.Object() == record.Object();
        return record && each.GetType() == record.GetType() && record.GetType()->Equals(each.Data(), record.Data());
    });
    LocateRenderItemAtIndex(found == mDataProviders.end() ? -1 : static_cast<int>(found - mDataProviders.begin()),
                            delay);
}

void DynamicInfinityListRenderer::LocateRenderItemAtIndex(int index, float delay) {
    const int count = static_cast<int>(mDataProviders.size());
    if (index < 0 || index >= count) throw std::out_of_range("Locate Index Error " + std::to_string(index));
    // Keeps the target from running far past the last rows: with 20 records and mRendererCount 8,
    // index 19 becomes 14. A list shorter than the view goes to 0.
    const int target = std::max(0, std::min(index, count + 2 - mRendererCount));
    const engine::Vec2 from = Transform().AnchoredPosition();
    // Two moves at once would both set the position.
    Stop(m_Routine);
    m_Routine = Run(TweenMoveToPos(from, {from.x, RowHeight() * static_cast<float>(target / Columns())}, delay));
}

// delay is how long the move lasts, not a wait before it. At 0 or less the loop and its division
// are skipped and the content jumps. The places are passed by value, as the routine outlives the
// call.
engine::Routine DynamicInfinityListRenderer::TweenMoveToPos(engine::Vec2 from, engine::Vec2 to, float delay) {
    for (float elapsed = 0; elapsed < delay; elapsed += engine::Engine::Get().time.delta) {
        Transform().SetAnchoredPosition(engine::Lerp(from, to, elapsed / delay));
        co_await engine::NextFrame{};
    }
    // The loop ends before it has set the full distance, so the exact goal is set here.
    Transform().SetAnchoredPosition(to);
}

CLASS_MEMBERS(DynamicRect, void, mRect, Index, OVERLOAD(Overlaps, bool(const DynamicRect&) const),
              OVERLOAD(Overlaps, bool(const engine::Rect&) const), ToString)
CLASS_MEMBERS(DynamicInfinityItem, engine::Component, OnSelectHandler, OnUpdateDataHandler, source, index,
              ACCESSOR(Rect, Rect, SetRect), SetData, GetData, OnRenderer)
CLASS_MEMBERS(DynamicInfinityListRenderer, engine::Component, CellSize, SpacingSize, ColumnCount, margin,
              mRendererCount, mList_items, mDataProviders, mHasInited, InitRendererList, ADAPTED(SetDataProvider),
              RefreshDataProvider, GetDataProvider, ClearAllListRenderDr, UpdateRender, LocateRenderItemAtTarget,
              LocateRenderItemAtIndex, GetBlockSizeX, GetBlockSizeY)
