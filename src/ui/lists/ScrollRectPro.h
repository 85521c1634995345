#pragma once

// What the app adds to the engine's scroll views.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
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

// Tells when a list is pulled over one of its ends and held there.
class ScrollHelper : public engine::Component {
    CLASS_TYPE(ScrollHelper)

public:
    CLASS_ENUM(ScrollStatus, Idle = 0, Top = 1, Bottom = 2, Left = 3, Right = 4)

    engine::Ref<engine::ScrollView> scroll;  // the one beside it when not set
    float space = 0, duration = 0;           // how far, and for how many seconds
    core::Signal<> onTop{"ScrollHelper.onTop"}, onBottom{"ScrollHelper.onBottom"};
    engine::Vec2 resolution;
    float timer = 0;
    ScrollStatus status = ScrollStatus::Idle;

    void OnValueChanged(engine::Vec2 position);
    bool OverTop() const { return Moved().y < -space; }
    bool OverBottom() const { return Moved().y > scroll->content->Height() - resolution.y + space; }
    bool OverLeft() const { return Moved().x < -space; }
    bool OverRight() const { return Moved().x > scroll->content->Width() - resolution.x + space; }

protected:
    void OnStart() override;
    void OnFrame(float dt) override;

private:
    engine::Vec2 Moved() const { return scroll->content->AnchoredPosition(); }
};

// Scrolls sideways by whole pages: the children of its content.
class PageScrollRect : public engine::ScrollView {
    CLASS_TYPE(PageScrollRect)

public:
    PageScrollRect() { horizontal = true; }

    engine::Ref<engine::Button> pageLastButton, pageNextButton;
    engine::Ref<engine::Label> pageNumText;
    int currentPage = -1, pageCount = 0;
    float SCROLL_SMOOTH_TIME = 0.2f;
    int dragNum = 2;                  // tenths of a page that turn it
    bool m_ButtonPageEnable = false;  // the buttons go grey at the ends
    core::Delegate<void(int page)> OnPageChanged, OnPageChangedScrollEnd;

    void CalcPageCount();
    void AddItem(engine::SceneObject& item);
    void RegistEvent();
    void Paging(int direction);
    void ChangePage(int page, bool smooth);
    void ChangePageText(int page);
    void ScrollControl();
    bool ButtonStatus() const { return m_ButtonPageEnable; }
    void SetButtonStatus(bool on);

    void BeginDrag(engine::Pointer& pointer) override;
    void EndDrag(engine::Pointer& pointer) override;

protected:
    void OnStart() override;
    void OnFrame(float) override { ScrollControl(); }

private:
    int Clamped(int page) const { return std::max(0, std::min(page, pageCount - 1)); }
    void MoveTo(float x) { SetNormalized({x, Normalized().y}); }
    void EnableButtons(bool last, bool next);

    bool m_IsRegistEvent = false, m_ScrollNeedMove = false;
    float m_pageAreaSize = 0, m_ScrollMoveSpeed = 0, m_ScrollTargetValue = 0;  // in shares of the whole way
    engine::Vec2 m_ItemSize;
};
