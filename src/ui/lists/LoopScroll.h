#pragma once

// A carousel of the children of its content, which has a `Content`. It has no end, and one child rests in its middle.

#include "ui/lists/Carousel.h"

// The size of the children of a LoopScroll.
class Content : public engine::Component {
    CLASS_TYPE(Content)

public:
    CLASS_ENUM(Axis, Horiaontal = 0, Vertical = 1)
    CLASS_ENUM(Stretch, None = 0, Horiaontal = 1, Vertical = 2, Full = 3)

    Axis axis = Axis::Horiaontal;
    Stretch stretch = Stretch::None;            // which of `size` it takes from `anchor`
    engine::Ref<engine::RectTransform> anchor;  // its own rectangle when not set
    engine::Vec2 size{100, 100}, spacing;
    bool adapt = false;  // children get the width of a cell
    std::vector<engine::Ref<engine::RectTransform>> m_childs;

    float Horizontal() const { return size.x + spacing.x; }
    float Vertical() const { return size.y + spacing.y; }
    void Adapt(engine::RectTransform& child) const;
    void Place(engine::RectTransform& child, engine::Vec2 position) const;
    void RefreshUI();

protected:
    void OnCreate() override;
};

class LoopScroll : public Carousel {
    CLASS_TYPE(LoopScroll)

public:
    core::Delegate<void(int index)> callBack;  // another child comes to the middle
    engine::Ref<engine::RectTransform> content;
    engine::Ref<engine::ScrollView> multiScroll;  // the one around it when not set
    ScrollCtrl ctrl = ScrollCtrl::Single;
    float speed = 1;  // of the children, to the finger's
    float ratio = 1;  // of coming to rest
    bool Auto = false;
    float interval = 3;  // seconds between two steps of its own
    bool Drag = false, onlyOne = false;
    int index_pre = 0, index_target = 0;  // told last, and on its way to the middle
    std::vector<engine::Ref<engine::RectTransform>> m_childs;

    void FormatPosition();  // after the children have changed
    void Jump(int index);
    void Next();
    void Move(engine::Vec2 vector);
    bool Center(engine::Vec2 position) const;  // less than half a cell from the middle

    void OnBeginDrag(engine::Vec2 delta) override;
    void OnDrag(engine::Vec2 delta) override;
    void OnEndDrag() override;

protected:
    void OnStart() override;
    void OnFrame(float dt) override;

private:
    void RestOn(int index);

    bool center_state = false;
    float center_step = 0, auto_timer = 0, spring_value = 0;
};
