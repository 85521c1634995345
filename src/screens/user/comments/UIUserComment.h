#pragma once

// The comments that the reader wrote, and those that the reader liked.

#include "app/EventManager.h"
#include "screens/user/comments/CommentLists.h"
#include "ui/UICtrlBase.h"
#include "ui/touch/ToggleGroupHelper.h"

class UIUserComment : public UIBase {
    CLASS_TYPE(UIUserComment)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_close), (engine::Ref<ToggleGroupHelper>, toggle),
                 (UICommentContent::Lists, contents))

public:
    using UIBase::Init;
    void Init(int index);
    void Refresh() { UICommentContent::RefreshAll(contents); }
    void Refresh(int, const EventArgs&) { Refresh(); }
    void Default() { UICommentContent::ClearAll(contents); }
    void Hide() override;
    void OnRequest(CommentColumn column);
    void Switch(int index) { UICommentContent::ShowOnly(contents, index); }
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void OnComments(int, const EventArgs&) { Refresh(); }
};

class CtrlUserComment : public UI::UICtrlBase {
    CLASS_TYPE(CtrlUserComment)

public:
    engine::Ref<UIUserComment> view;
    int index = 0;  // of the tab that it opens on

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
