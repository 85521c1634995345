#pragma once

// A carousel that shows any number of records in a few cells: one that leaves at an end comes back at the other with
// the record that is due there.
//
//     <InfiniteLoopScroll name="scroll" direction="Horizontal" multi="true">
//         <InfiniteLoopContent name="content" size="860 430" spacing="20 0">
//             <ItemEngagement name="prefab" template="true">…</ItemEngagement>
//
//     scroll->Refresh(std::vector<core::Any>(books.begin(), books.end()));

#include "core/Any.h"
#include "engine/layout/Layout.h"
#include "ui/lists/Carousel.h"

class InfiniteLoopItem : public engine::Component {
    CLASS_TYPE(InfiniteLoopItem)

public:
    int Index = 0;
    core::Any Source;

    engine::Vec2 Position() const { return Transform().AnchoredPosition(); }
    void SetPosition(engine::Vec2 position) { Transform().SetAnchoredPosition(position); }
    void Refresh(int index, const core::Any& record);
    virtual void Refresh() {}  // shows its source
};

// Holds the cells, and says how large they are.
class InfiniteLoopContent : public engine::Component {
    CLASS_TYPE(InfiniteLoopContent)

public:
    CLASS_ENUM(Axis, Horizontal = 0, Vertical = 1)

    engine::Vec2 half{0.5f, 0.5f};  // their anchors and pivot
    Axis axis = Axis::Horizontal;
    engine::Vec2 size{100, 100}, spacing;
    std::vector<engine::Ref<engine::RectTransform>> childs;

    engine::Vec2 Cell() const { return size + spacing; }
    void Format();
    void Clear();
    void AdaptRectTransform(engine::RectTransform& rect, engine::Vec2 position, engine::Vec2 size) const;
};

class InfiniteLoopScroll : public Carousel {
    CLASS_TYPE(InfiniteLoopScroll)
    CLASS_FIELDS((engine::Ref<InfiniteLoopContent>, content), (engine::Template, prefab))

public:
    CLASS_ENUM(Action, None = 0, Front = 1, Back = 2)
    CLASS_ENUM(DragStatus, Idle = 0, Drag = 1, Align = 2, Break = 3)

    int count = 5, reserve = 2;              // cells, and how many of them lie before the middle
    float ratio = 1;                         // of the cells' speed to the finger's
    float alignRatio = 1;                    // of coming to rest
    engine::Ref<engine::ScrollView> scroll;  // the one around it when not set
    // The record that comes to the middle.
    core::Delegate<void(int index, const core::Any& record)> onValueChanged;

    std::vector<core::Any> source;
    std::vector<engine::Ref<InfiniteLoopItem>> items;
    int current = 0;
    Action action = Action::None;  // of the cell that went round last
    DragStatus status = DragStatus::Idle;

    // Begins at the first record. Without any, the cells stay as they are.
    void Refresh(std::vector<core::Any> list);
    void Initialize();
    void Front();  // to the record before
    void Back();   // to the next one
    void Shift(engine::Vec2 vector);
    int Round(int index) const;
    bool Between(engine::Vec2 position, engine::Vec2 target) const;  // at most half a cell apart
    void Finish();                                                   // a drag ends
    void Finish(engine::Vec2 target);                                // tells the record that lies there

    void OnBeginDrag(engine::Vec2 delta) override;
    void OnDrag(engine::Vec2 delta) override;
    void OnEndDrag() override { Finish(); }

protected:
    void OnStart() override;
    void OnFrame(float dt) override;

private:
    InfiniteLoopItem* CellAt(engine::Vec2 target) const;
    int PlaceCell(InfiniteLoopItem& item, engine::Vec2 position) const;
    void Step(float cells);

    engine::Vec2 delta;          // since the drag began
    engine::Vec2 alignPosition;  // of the cell that is on its way to the middle
    float alignStep = 0;
};

// Turns a carousel on by itself, except while a finger is down.
class InfiniteLoopScrollUtils : public engine::Component {
    CLASS_TYPE(InfiniteLoopScrollUtils)

public:
    engine::Ref<InfiniteLoopScroll> scroll;
    float interval = 5, timer = 0;
    bool play = false, status = true;

    void Next() { scroll->Back(); }

protected:
    void OnFrame(float dt) override;
};
