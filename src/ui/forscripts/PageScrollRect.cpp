/*
 * Snaps a scroll view to whole pages and keeps the buttons and the page text in step. Buttons and
 * drags meet in ChangePage, which clamps the page, tells the listener and sets a target;
 * ScrollControl then springs there frame by frame and reports the arrival. Positions are shares of
 * the whole way. The limits and distances come from CalcPageCount, so it has to run after the
 * pages change.
 */
#include "ui/forscripts/PageScrollRect.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/Engine.h"

void PageScrollRect::OnStart() {
    if (!content) return;
    const auto& pages = content->Owner().Children();
    m_ItemSize = pages.empty() ? engine::Vec2{} : pages.front()->Transform().Size();
    CalcPageCount();
    ChangePage(0, false);
    RegistEvent();
}

void PageScrollRect::CalcPageCount() {
    // Only active children count as pages.
    pageCount =
        static_cast<int>(std::ranges::count(content->Owner().Children(), true, &engine::SceneObject::ActiveSelf));
    // Five pages have four gaps, so one page is 0.25 of the way. A single page has no way to go,
    // and the division by zero is avoided.
    m_pageAreaSize = pageCount > 1 ? 1 / static_cast<float>(pageCount - 1) : 0;
}

void PageScrollRect::AddItem(engine::SceneObject& item) {
    engine::SceneObject& pages = content->Owner();
    item.SetParent(&pages);
    // Without a layout the content is widened by hand, with the first item's width for all: three
    // items of 200 make 600.
    if (!pages.Has().layout) {
        if (pages.Children().size() == 1) m_ItemSize = item.Transform().Size();
        content->SetSize(engine::Axis::Horizontal, m_ItemSize.x * static_cast<float>(pages.Children().size()));
    }
    CalcPageCount();
}

void PageScrollRect::RegistEvent() {
    // OnStart calls this and scripts can too; the flag keeps a click from turning two pages.
    if (std::exchange(m_IsRegistEvent, true)) return;
    if (pageLastButton) pageLastButton->onClick.Add(this, [this] { Paging(-1); });
    if (pageNextButton) pageNextButton->onClick.Add(this, [this] { Paging(1); });
}

void PageScrollRect::Paging(int direction) {
    // The inner clamp turns the initial -1 into 0, so the first step forward leads to page 1.
    const int page = Clamped(Clamped(currentPage) + (direction < 0 ? -1 : 1));
    if (page != currentPage) ChangePage(page, true);
}

void PageScrollRect::ChangePage(int page, bool smooth) {
    currentPage = page = Clamped(page);
    // Heard before the view moves, and also when a drag falls back to the same page.
    OnPageChanged(page);
    m_ScrollNeedMove = smooth;
    m_ScrollMoveSpeed = 0;
    m_ScrollTargetValue = m_pageAreaSize * static_cast<float>(page);
    // A jump leaves the move flag down, so OnPageChangedScrollEnd is not called for it.
    if (!smooth) MoveTo(m_ScrollTargetValue);
    ChangePageText(page);
}

void PageScrollRect::ChangePageText(int page) {
    currentPage = Clamped(page);
    if (pageNumText) pageNumText->SetText(std::to_string(currentPage + 1) + "/" + std::to_string(pageCount));
    const bool pages = pageCount > 1;
    // With one page or none there is nothing to scroll. This method has to run again to switch the
    // view back on once pages are added.
    SetEnabled(pages);
    // Without the flag both buttons stay usable at the ends, where Paging finds the same page and
    // does nothing.
    EnableButtons(pages && !(m_ButtonPageEnable && currentPage == 0),
                  pages && !(m_ButtonPageEnable && currentPage == pageCount - 1));
}

void PageScrollRect::SetButtonStatus(bool on) {
    m_ButtonPageEnable = on;
    if (!on) EnableButtons(false, false);
}

void PageScrollRect::EnableButtons(bool last, bool next) {
    if (pageLastButton) pageLastButton->SetInteractable(last);
    if (pageNextButton) pageNextButton->SetInteractable(next);
}

void PageScrollRect::BeginDrag(engine::Pointer& pointer) {
    m_ScrollTargetValue = 0;
    // Otherwise the spring would pull against the finger.
    m_ScrollNeedMove = false;
    ScrollView::BeginDrag(pointer);
}

void PageScrollRect::EndDrag(engine::Pointer& pointer) {
    ScrollView::EndDrag(pointer);
    const float moved = Normalized().x - m_pageAreaSize * static_cast<float>(currentPage);
    // With five pages and dragNum 2 the limit is 0.05: a drag of 0.06 turns the page and one of
    // 0.04 springs back. However long the drag, it turns one page at most.
    const bool turned = std::abs(moved) >= m_pageAreaSize / 10 * static_cast<float>(dragNum);
    ChangePage(currentPage + (!turned ? 0 : moved < 0 ? -1 : 1), true);
}

void PageScrollRect::ScrollControl() {
    if (!m_ScrollNeedMove) return;
    float rest = m_ScrollTargetValue - Normalized().x;
    // Close enough is set to the exact target, which ends the spring's ever smaller steps.
    if (std::abs(rest) < 0.01f) {
        MoveTo(m_ScrollTargetValue);
        // Cleared before the callback, so that a page change started there keeps its own move.
        m_ScrollNeedMove = false;
        return OnPageChangedScrollEnd(currentPage);
    }
    // The spring works on the way that is left, and m_ScrollMoveSpeed carries its speed into the
    // next frame.
    Spring(rest, m_ScrollMoveSpeed, SCROLL_SMOOTH_TIME, engine::Engine::Get().time.delta);
    MoveTo(m_ScrollTargetValue - rest);
}

CLASS_MEMBERS(PageScrollRect, engine::ScrollView, pageLastButton, pageNextButton, pageNumText, currentPage, pageCount,
              SCROLL_SMOOTH_TIME, dragNum, m_ButtonPageEnable, OnPageChanged, OnPageChangedScrollEnd, CalcPageCount,
              AddItem, RegistEvent, Paging, ChangePage, ChangePageText, ScrollControl,
              ACCESSOR(SetButtonStatus, ButtonStatus, SetButtonStatus))
