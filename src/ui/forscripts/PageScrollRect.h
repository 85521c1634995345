#pragma once

#include <algorithm>

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"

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
