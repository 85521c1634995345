/*
 * Pairs the comment page with its controller. CtrlComment keeps the book and hands it to
 * UIComment::Init in ShowAfterUpdate, so the book has to be set by then.
 */
#pragma once

// What readers say about a book: the most liked comments, and the latest.

#include "screens/user/comments/UICommentTabs.h"
#include "screens/user/comments/UICommentWidget.h"
#include "services/books/records/BookInformation.h"
#include "ui/UICtrlBase.h"

class UIComment : public UICommentTabs {
    CLASS_TYPE(UIComment)
    CLASS_FIELDS((engine::Ref<UICommentWidget>, widget), (engine::Ref<engine::SceneObject>, defaultBanner),
                 (engine::Ref<RenewableAsset>, img_cover), (engine::Ref<engine::Button>, btn_submit))

public:
    int commentID = 0;  // whose menu is open

    using UIBase::Init;
    // Would hide the inherited Init without the using line above.
    void Init(const BookRef& book);
    void SetActiveDefaultBanner(bool active);

    void OnEditor(const CommentRef& comment);
    // Called with the column whose comments are wanted.
    void OnRequest(CommentColumn column) override;
    void OnAdditional(const CommentRef& comment);
    void OnClickDelete();
    void OnClickReport();
    void OnClickSubmit();
    void Submit();
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    engine::SceneObject* DefaultBanner() const { return defaultBanner.Get(); }
};

class CtrlComment : public UI::UICtrlBase {
    CLASS_TYPE(CtrlComment)

public:
    engine::Ref<UIComment> view;
    // May be null; the page then keeps its default banner.
    BookRef book;

    // The parameter hides the member of the same name, hence this->view.
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
