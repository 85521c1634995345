#include "screens/user/comments/UIUserComment.h"

#include "screens/library/book/BookScreens.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"

void UIUserComment::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add({this, &UIUserComment::OnClickClose});
    toggle->OnClick.Add(this, &UIUserComment::Switch);
    for (const auto& list : contents) list->onRequest = {this, &UIUserComment::OnRequest};
}

void UIUserComment::OnEnable() {
    UIBase::OnEnable();
    EventManager::AddStaticHandler({this, &UIUserComment::OnComments},
                                   {EEvent::Book_Refresh_Comment, EEvent::Book_Refresh_CommentAdditional});
}

void UIUserComment::OnDisable() {
    UIBase::OnDisable();
    for (const EEvent event : {EEvent::Book_Refresh_Comment, EEvent::Book_Refresh_CommentAdditional})
        EventManager::DelStaticHandler(event, {this, &UIUserComment::OnComments});
}

void UIUserComment::Init(int index) {
    toggle->DesignatedIndex(index);
    Refresh();
}

void UIUserComment::Hide() {
    Default();
    UIBase::Hide();
}

void UIUserComment::OnRequest(CommentColumn column) {
    if (column == CommentColumn::Like) BookLogic::Instance->RequestCommentDynamicLikeList();
    if (column == CommentColumn::Dynamic) BookLogic::Instance->RequestCommentDynamicList();
}

void UIUserComment::OnClickClose() {
    BookLogic::Instance->bookComment->Reset({CommentColumn::Dynamic, CommentColumn::Like});
    BookScreens::Close(UI::EUIPanel::UIUserComment);
}

void CtrlUserComment::ShowAfterUpdate() {
    if (view) view->Init(index);
}

CLASS_MEMBERS(UIUserComment, UIBase, OVERLOAD(Init, void(int)), OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(int, const EventArgs&)), Default, OnRequest, Switch)
CLASS_MEMBERS(CtrlUserComment, UI::UICtrlBase, view, index)
