#pragma once

// The comments that the reader wrote, and those that the reader liked.

#include "screens/user/comments/UICommentTabs.h"
#include "ui/UICtrlBase.h"

class UIUserComment : public UICommentTabs {
    CLASS_TYPE(UIUserComment)

public:
    using UIBase::Init;
    void Init(int index);
    void OnRequest(CommentColumn column) override;
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlUserComment : public UI::UICtrlBase {
    CLASS_TYPE(CtrlUserComment)

public:
    engine::Ref<UIUserComment> view;
    int index = 0;  // of the tab that it opens on

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
