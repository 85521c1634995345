#pragma once

// The editor of comments and replies. It stays open until the server has taken the text, so that none is ever lost.

#include "engine/ui/InputField.h"
#include "services/comments/Comment.h"
#include "ui/UICtrlBase.h"

class UICommentSubmit : public UIBase {
    CLASS_TYPE(UICommentSubmit)
    CLASS_FIELDS((engine::Ref<engine::InputField>, input_comment), (engine::Ref<engine::Label>, txt_count),
                 (engine::Ref<engine::Button>, btn_submit, btn_close))

public:
    std::string content;  // what the field held when the typing ended
    SubmitterRef submitter;

    void Refresh();
    void OnEdit(const std::string& value);
    void OnSubmit(const std::string& value) { content = value; }
    void OnClickSubmit();
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void SetSending(const CommentRef& text);  // or null
    void OnSubmitted(const CommentRef& text, bool online);
    void Empty();
    void Finish();

    CommentRef sent;  // while nobody knows whether the server has it
};

class CtrlCommentSubmit : public UI::UICtrlBase {
    CLASS_TYPE(CtrlCommentSubmit)

public:
    engine::Ref<UICommentSubmit> view;
    SubmitterRef submitter;

    static void OpenWith(const SubmitterRef& submitter);
    static bool CheckLevel();  // false when the reader may not write, and was told so
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
