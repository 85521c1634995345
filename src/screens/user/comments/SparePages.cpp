/*
 * Binds the back button of two empty pages to OnClickClose, which each page overrides to close its
 * own panel.
 */
#include "screens/user/comments/SparePages.h"

#include "ui/UIManager.h"

void UISparePage::OnCreate() {
    UIBase::OnCreate();
    // The call is virtual, so this one binding serves both pages.
    backBtn->onClick.Add(this, [this] { OnClickClose(); });
}

void UIUserCollect::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIUserCollect); }
void UIUserGiveLike::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIUserGiveLike); }

CLASS_MEMBERS(UISparePage, UIBase, Refresh)
CLASS_MEMBERS(UIUserCollect, UISparePage)
CLASS_MEMBERS(UIUserGiveLike, UISparePage)
CLASS_MEMBERS(CtrlUserCollect, UI::UICtrlBase, view)
CLASS_MEMBERS(CtrlUserGiveLike, UI::UICtrlBase, view)
