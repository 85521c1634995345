#pragma once

// What readers say about a book: the most liked comments, and the latest.

#include "app/EventManager.h"
#include "screens/user/comments/CommentLists.h"
#include "screens/user/comments/UICommentWidget.h"
#include "services/books/BookInformation.h"
#include "ui/UICtrlBase.h"
#include "ui/touch/ToggleGroupHelper.h"

class UIComment : public UIBase {
    CLASS_TYPE(UIComment)
    CLASS_FIELDS((engine::Ref<ToggleGroupHelper>, toggle), (UICommentContent::Lists, contents),
                 (engine::Ref<UICommentWidget>, widget), (engine::Ref<engine::SceneObject>, defaultBanner),
                 (engine::Ref<RenewableAsset>, img_cover), (engine::Ref<engine::Button>, btn_submit, btn_close))

public:
    int commentID = 0;  // whose menu is open

    using UIBase::Init;
    void Init(const BookRef& book);
    void Refresh() { UICommentContent::RefreshAll(contents); }
    void Refresh(int, const EventArgs&) { Refresh(); }
    void Default() { UICommentContent::ClearAll(contents); }
    void Hide() override;
    void SetActiveDefaultBanner(bool active);
    void Switch(int index) { UICommentContent::ShowOnly(contents, index); }

    void OnEditor(const CommentRef& comment);
    void OnRequest(CommentColumn column);
    void OnAdditional(const CommentRef& comment);
    void OnClickDelete();
    void OnClickReport();
    void OnClickSubmit();
    void Submit();
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void OnComments(int, const EventArgs&) { Refresh(); }
    engine::SceneObject* DefaultBanner() const { return defaultBanner.Get(); }
};

class CtrlComment : public UI::UICtrlBase {
    CLASS_TYPE(CtrlComment)

public:
    engine::Ref<UIComment> view;
    BookRef book;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
