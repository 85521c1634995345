/*
 * Declares the view of an outlined book and its controller. The controller calls Refresh after its
 * update, the preview event calls it through OnPreview, and both paths read the data from
 * BookLogic, so the event's arguments are not needed.
 */
#pragma once

// The card of a book that is only an outline so far: readers vote for it, and talk about it.

#include "app/EventManager.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/books/records/BookInformation.h"
#include "ui/UICtrlBase.h"

class KelCard;
class RenewableAsset;

class UIBookPreview : public UIBase {
    CLASS_TYPE(UIBookPreview)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_frontTitle, txt_backTitle, txt_introduce, txt_description,
                  txt_loveNumber),
                 (engine::Ref<RenewableAsset>, img_book), (engine::Ref<KelCard>, card),
                 (engine::Ref<engine::Button>, btn_love, btn_comment, btn_front, btn_back, btn_close),
                 (engine::Ref<engine::SceneObject>, obj_voted, obj_waiting))

public:
    // Kept between refreshes to tell whether the book has changed; null when the library has no
    // current detail.
    BookRef m_book;
    // Null until the preview has arrived, which Refresh shows as waiting.
    std::shared_ptr<BookPreviewInformation> m_bookpreview;

    void Refresh();
    void OnClickRetry();
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void OnPreview(int, const EventArgs&) { Refresh(); }
};

class CtrlBookPreview : public UI::UICtrlBase {
    CLASS_TYPE(CtrlBookPreview)

public:
    engine::Ref<UIBookPreview> view;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
