#pragma once

// What the app adds to the engine's scroll views.

#include "engine/ui/ScrollView.h"

// Who has a drag: the component itself, or the scroll view around it.
ENUM_TYPE(ScrollCtrl, Single = 0, Multi = 1)

// Which way a drag goes. One that is exactly diagonal goes neither.
class ScrollUtils : public core::Object {
    CLASS_TYPE(ScrollUtils)

public:
    static inline float Min = 45, Max = 135;  // degrees from straight up
    static inline float angle = 0;            // of the last drag

    static bool Horizontal(engine::Vec2 delta);
    static bool Vertical(engine::Vec2 delta);
    // Gives the running drag to that scroll view; false when there is none.
    static bool HandOver(const engine::Ref<engine::ScrollView>& outer);

private:
    static float Measure(engine::Vec2 delta);
};

// Leaves a drag across its own axis to `multiScroll`.
class ScrollRectPro : public engine::ScrollView {
    CLASS_TYPE(ScrollRectPro)

public:
    ScrollRectPro() { horizontal = true; }

    engine::Ref<engine::ScrollView> multiScroll;  // the one around it when not set
    ScrollCtrl ctrl = ScrollCtrl::Single;

    engine::ScrollView* GetMultiScroll() const;
    void BeginDrag(engine::Pointer& pointer) override;

protected:
    void OnStart() override;
};
