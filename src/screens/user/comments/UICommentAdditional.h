#pragma once

// A thread: one comment, and its replies page by page.

#include "app/EventManager.h"
#include "screens/user/comments/CommentLists.h"
#include "screens/user/comments/UICommentWidget.h"
#include "ui/UICtrlBase.h"

class UICommentAdditional : public UIBase {
    CLASS_TYPE(UICommentAdditional)
    // `head`, with the comment and the count in it, is the first row of the list; `card` lies behind all others.
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::Label>, txt_number),
                 (engine::Ref<ItemCommentSelf>, self), (engine::Ref<UICommentWidget>, widget),
                 (engine::Ref<VirtualRows>, scroll), (engine::Ref<engine::SceneObject>, head, card, obj_waiting),
                 (engine::Ref<engine::Button>, btn_submit, btn_back))

public:
    std::string bookID;  // empty: the current book
    int commentID = 0;
    bool request = false;  // a page is asked for
    ThreadRef current;
    ReplyRef additional;  // whose menu is open
    std::vector<engine::Ref<ItemCommentBase>> items;

    using UIBase::Init;
    void Init(const std::string& bookID, int commentID);
    void Refresh();
    void Refresh(int, const EventArgs&) { Refresh(); }
    void Refresh(const ThreadRef& comment);
    void RefreshWidget(bool isSelf);
    void Clear();

    void OnScrollEnd();
    void OnClickRetry();
    void OnClickComment(const ReplyRef& reply);
    void OnClickReport();
    void OnClickDelete();
    void OnClickReply();
    void OnClickSubmit();
    void Submit(bool master);  // answers the comment, or else the reply whose menu was open
    void OnClickBack();
    void OnClickClose() override { OnClickBack(); }

protected:
    void OnCreate() override;
    void OnLateFrame(float) override { PlaceCard(); }

private:
    engine::SceneObject* MakeRow(int kind);
    float FillRow(engine::SceneObject& row, int index);
    void PlaceCard();

    std::vector<ReplyRef> replies;  // that the list has
    NextPage next;
};

class CtrlCommentAdditional : public UI::UICtrlBase {
    CLASS_TYPE(CtrlCommentAdditional)

public:
    engine::Ref<UICommentAdditional> view;
    std::string bookID;
    int commentID = 0;

    static void OpenWith(const std::string& bookID, int commentID);
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
