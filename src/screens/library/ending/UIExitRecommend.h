#pragma once

// Another book, for a reader who is back on the home screen after a chapter.

#include "engine/ui/Controls.h"
#include "services/books/records/BookInformation.h"
#include "ui/UICtrlBase.h"

class ItemBook;

class UIExitRecommend : public UIBase {
    CLASS_TYPE(UIExitRecommend)
    CLASS_FIELDS((engine::Ref<ItemBook>, item), (engine::Ref<engine::Button>, btn_close))

public:
    static inline int s_ShowCount = 0;         // today, before this one
    engine::Ref<engine::Button> goingBookBtn;  // the item's own, which opens the book

    void Refresh(const BookRef& book);
    void OnClickGoingBook();
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlExitRecommend : public UI::UICtrlBase {
    CLASS_TYPE(CtrlExitRecommend)

public:
    engine::Ref<UIExitRecommend> view;
    BookRef book;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
