/*
 * Shows what was reached in a book, one tab at a time. Opening chooses the start tab and
 * refreshes; later refreshes follow the achievement event while the view is shown. Until the data
 * is known a waiting object covers for it, and the first refresh with known data may move the
 * reader to a tab where an award waits.
 */
#include "screens/user/achievements/UIAchievement.h"

#include "app/helpers/Extensions.h"
#include "screens/library/book/BookScreens.h"
#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"
#include "ui/WaitAnew.h"

void UIAchievement::OnCreate() {
    UIBase::OnCreate();
    toggle->OnClick.Add(this, &UIAchievement::Switch);
    btn_close->onClick.Add(this, &UIAchievement::OnClickClose);
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_Achievement, [this] { Refresh(); });
}

bool UIAchievement::Init() {
    for (const auto& tab : view) tab->Init();
    UIBase::Init();
    return true;
}

void UIAchievement::OnEnable() {
    UIBase::OnEnable();
    // Reset before the Refresh below, which would otherwise not lead anywhere on a second opening.
    led = false;
    toggle->DesignatedIndex(startIndex);
    Switch(startIndex);
    Refresh();
}

void UIAchievement::Refresh() {
    const bool known = BookLogic::Instance->bookAchievement->known;
    obj_waiting->SetActive(!known);
    RefreshMenu();
    for (const auto& tab : view) tab->Refresh();
    // The exchange happens only when the data is known, so waiting does not use up the one lead.
    // Later refreshes leave the reader on the tab they chose.
    if (known && !std::exchange(led, true)) LeadToWhatWaits();
}

void UIAchievement::OnClickRetry() {
    BookLogic::Instance->RequestAchievement();
    UI::WaitAnew(*obj_waiting);
}

void UIAchievement::RefreshMenu() {
    const BookAchievement& reached = *BookLogic::Instance->bookAchievement;
    if (!toggles.empty()) toggles[0]->SetInteractable(!reached.poster.empty());
    if (toggles.size() > 1) toggles[1]->SetInteractable(!reached.chapter.empty());
}

// A reader who was told of a new poster does not have to look for it.
void UIAchievement::LeadToWhatWaits() {
    const BookAchievement& reached = *BookLogic::Instance->bookAchievement;
    const auto waits = [](const auto& entry) { return entry && entry->status == TaskStatus::Available; };
    // Posters go first: with awards waiting in both tabs, tab 0 is chosen.
    if (std::ranges::any_of(reached.poster, waits))
        toggle->DesignatedIndex(0);
    else if (std::ranges::any_of(reached.chapter, waits))
        toggle->DesignatedIndex(1);
}

void UIAchievement::Switch(int index) {
    ServiceViews::ShowOnly(view, index);
    // An index without a tab hides them all and refreshes nothing.
    if (const auto tab = Extensions::GetValueByIndex(view, index)) tab->Refresh();
}

void UIAchievement::OnClickClose() { BookScreens::Close(UI::EUIPanel::UIAchievement); }

CLASS_MEMBERS(UIAchievement, UIBase, startIndex, Refresh, RefreshMenu, Switch, OnClickRetry)
