#pragma once

// A grid of any length that has only the cells that are seen, and a row more. It is the content of a scroll view:
//
//     <ScrollView with="ClipMask">
//         <DynamicInfinityListRenderer name="scroll" CellSize="280 510" SpacingSize="30 36" ColumnCount="3" top="0">
//             <ItemBookDynamicInfinity name="RenderGO" template="true">…</ItemBookDynamicInfinity>
//
//     scroll->InitRendererList();
//     scroll->SetDataProvider(Records(books.begin(), books.end()));

#include <optional>

#include "core/Any.h"
#include "engine/layout/Layout.h"
#include "engine/ui/ScrollView.h"

// Where the record with an index lies; the content's top left corner is 0, 0.
struct DynamicRect {
    STRUCT_TYPE(DynamicRect)

    engine::Rect mRect;
    int Index = 0;

    bool Overlaps(const DynamicRect& other) const { return mRect.Overlaps(other.mRect); }
    bool Overlaps(const engine::Rect& other) const { return mRect.Overlaps(other); }
    std::string ToString() const;
};

// A cell, which shows one record after another.
class DynamicInfinityItem : public engine::Component {
    CLASS_TYPE(DynamicInfinityItem)

public:
    using Handler = core::Delegate<void(DynamicInfinityItem& item)>;
    Handler OnSelectHandler, OnUpdateDataHandler;
    core::Any source;
    int index = 0;

    // Null while it is not in use, and hidden.
    std::shared_ptr<DynamicRect> Rect() const { return _rect; }
    void SetRect(std::shared_ptr<DynamicRect> rect);
    void SetData(int index, const core::Any& record);
    core::Any GetData() const { return source; }
    virtual void OnRenderer() {}

private:
    std::shared_ptr<DynamicRect> _rect;
};

class DynamicInfinityListRenderer : public engine::Component {
    CLASS_TYPE(DynamicInfinityListRenderer)
    CLASS_FIELDS((engine::Template, RenderGO))

public:
    using Records = std::vector<core::Any>;

    engine::Vec2 CellSize{100, 100}, SpacingSize;
    int ColumnCount = 1;
    engine::Edges margin;  // around the grid
    int mRendererCount = 0;
    std::vector<engine::Ref<DynamicInfinityItem>> mList_items;
    Records mDataProviders;
    bool mHasInited = false;

    virtual void InitRendererList(DynamicInfinityItem::Handler onSelect = {},
                                  DynamicInfinityItem::Handler onUpdate = {});
    // The cells are filled before the next picture.
    void SetDataProvider(Records records);
    void RefreshDataProvider();  // mDataProviders was changed
    const Records& GetDataProvider() const { return mDataProviders; }
    void ClearAllListRenderDr();
    void UpdateRender();

    // Scroll for `delay` seconds until its row is the first.
    virtual void LocateRenderItemAtTarget(const core::Any& record, float delay);
    virtual void LocateRenderItemAtIndex(int index, float delay);

    float GetBlockSizeX() const { return CellSize.x + SpacingSize.x; }
    float GetBlockSizeY() const { return CellSize.y + SpacingSize.y; }

protected:
    void OnLateFrame(float) override { UpdateRender(); }

private:
    int Columns() const { return std::max(1, ColumnCount); }
    float RowHeight() const { return std::max(1.f, GetBlockSizeY()); }
    float ViewHeight() const;
    DynamicRect RectOf(int index) const;
    void FitToView();
    DynamicInfinityItem& FreeCell();
    engine::Routine TweenMoveToPos(engine::Vec2 from, engine::Vec2 to, float delay);

    DynamicInfinityItem::Handler selected, updated;
    bool hasData = false;
    float fittedTo = -1;  // the view's height
    engine::RoutineId m_Routine = 0;
};
