/*
 * Declares the panel and the controller that hands it the current list. The panel keeps the books
 * as given and the rows made for them apart, because fewer rows than books may be shown.
 */
#pragma once

// The books in which choices cost nothing for a while. One whose time ends drops out of the list.

#include "engine/ui/Controls.h"
#include "engine/ui/LayoutGroup.h"
#include "services/books/records/BookInformation.h"
#include "ui/UICtrlBase.h"
#include "ui/lists/PrefabAndParent.h"

class ItemBookTimeLimit;

class UITimeLimitFreeDiamond : public UIBase {
    CLASS_TYPE(UITimeLimitFreeDiamond)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::RectTransform>, content),
                 (engine::Ref<engine::LayoutItem>, room), (engine::Ref<engine::SceneObject>, empty),
                 (engine::Ref<engine::Button>, btn_close))

public:
    BookList books;
    std::vector<engine::Ref<ItemBookTimeLimit>> items;

    using UIBase::Init;
    // Also moves the content back to its start, which a mere Refresh does not.
    void Init(const BookList& books);
    void Refresh();
    // Destroys the rows but keeps books, so a later Refresh can fill the list again.
    void Release();
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlTimeLimitFreeDiamond : public UI::UICtrlBase {
    CLASS_TYPE(CtrlTimeLimitFreeDiamond)

public:
    engine::Ref<UITimeLimitFreeDiamond> view;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
