/*
 * Ties all lists of a tabbed screen to one virtual OnRequest, which gets the column, so a subclass
 * can decide what to fetch. Refreshing and emptying reach every list, while switching only changes
 * which one is shown.
 */
#include "screens/user/comments/UICommentTabs.h"

#include "screens/user/ServiceViews.h"

void UICommentTabs::OnCreate() {
    UIBase::OnCreate();
    toggle->OnClick.Add(this, &UICommentTabs::Switch);
    btn_close->onClick.Add(this, [this] { OnClickClose(); });
    for (const auto& list : contents) list->onRequest = {this, &UICommentTabs::OnRequest};
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_Comment, [this] { Refresh(); });
}

void UICommentTabs::Refresh() {
    for (const auto& list : contents)
        if (list) list->Refresh();
}

void UICommentTabs::Default() {
    for (const auto& list : contents)
        if (list) list->Clear();
}

void UICommentTabs::Hide() {
    // Emptied before the base class hides the screen, so no old rows await the next showing.
    Default();
    UIBase::Hide();
}

void UICommentTabs::Switch(int index) { ServiceViews::ShowOnly(contents, index); }

CLASS_MEMBERS(UICommentTabs, UIBase, OVERLOAD(Refresh, void()), OVERLOAD(Refresh, void(int, const EventArgs&)), Default,
              Switch, OnRequest)
