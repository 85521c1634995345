#pragma once

// Presents the books for which the reader was given a day ticket, one after another.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "resource/renewable/RenewableAsset.h"
#include "services/books/records/BookInformation.h"
#include "ui/UICtrlBase.h"

class UIDayTicketFree : public UIBase {
    CLASS_TYPE(UIDayTicketFree)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_name), (engine::Ref<RenewableAsset>, img_book),
                 (engine::Ref<engine::Button>, btn_claim, btn_close))

public:
    BookList books;  // that are still to come
    BookRef m_book;

    using UIBase::Init;
    void Init(const BookList& books);
    void Refresh(const BookRef& book);
    void OnClickClaim();
    void OnClickClose() override;  // shows the next book, while there is one

protected:
    void OnCreate() override;
};

class CtrlDayTicketFree : public UI::UICtrlBase {
    CLASS_TYPE(CtrlDayTicketFree)

public:
    BookList books;
    engine::Ref<UIDayTicketFree> view;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
