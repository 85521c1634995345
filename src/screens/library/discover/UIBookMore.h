/*
 * Declares the panel and the controller that feeds it. The controller keeps its own list, so the
 * panel can be filled again whenever ShowAfterUpdate runs.
 */
#pragma once
// All books of a row.

#include "screens/library/discover/BookLists.h"
#include "ui/UICtrlBase.h"

class UIBookMore : public UIBase {
    CLASS_TYPE(UIBookMore)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, scrollView),
                 (engine::Ref<DynamicInfinityListRenderer>, scroll), (engine::Ref<engine::RectTransform>, content),
                 (UI::PrefabAndParent, pap_book), (engine::Ref<engine::SceneObject>, empty),
                 (engine::Ref<engine::Button>, btn_close))

public:
    // The plain rows, which outlast a Refresh and go with Release.
    std::vector<engine::Ref<ItemBook>> items;

    using UIBase::Init;
    void Init(const std::string& label, const BookList& books) { Refresh(books); }
    void Refresh(const BookList& books);
    void Release() { Lists().DestroyRows(); }
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    // Made anew for each call: it refers to this panel's fields and must not outlive them.
    BookLists Lists() { return {scrollView, pap_book, items, *scroll}; }
};

class CtrlBookMore : public UI::UICtrlBase {
    CLASS_TYPE(CtrlBookMore)

public:
    engine::Ref<UIBookMore> view;
    std::string label;  // the name of the row
    BookList books;

    // Takes the list by value, so a caller can move its own in or keep it.
    static void OpenWith(const std::string& label, BookList books);

    void OnCreated(core::Object* made) override { KeepView(view, made); }
    void ShowAfterUpdate() override;
};
