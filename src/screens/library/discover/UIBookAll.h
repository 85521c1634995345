#pragma once
// The search: its suggestions while nothing is typed, and then the books that are found.

#include "screens/library/discover/BookLists.h"
#include "screens/library/discover/UISearch.h"
#include "ui/UICtrlBase.h"

class UIBookAll : public UIBase {
    CLASS_TYPE(UIBookAll)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, scrollView),
                 (engine::Ref<DynamicInfinityListRenderer>, scroll), (engine::Ref<UISearch>, search),
                 (engine::Ref<engine::SceneObject>, empty), (engine::Ref<engine::RectTransform>, content),
                 (UI::PrefabAndParent, pap_book), (engine::Ref<engine::Button>, btn_cancel))

public:
    bool label = false;  // a book is also found by one of its tags
    std::string param;   // what is searched for, in lower case
    int emptyIndex = 0;  // 0: nothing is searched for, 1: nothing was found, -1: something was
    BookList source_books, search_books;
    std::vector<engine::Ref<ItemBook>> items;

    using UIBase::Init;
    void Init(const BookList& books);
    void Refresh(const BookList& books);
    void Search(const std::string& text);
    void Release() { Lists().DestroyRows(); }
    void OnClickClose() override;

    // By their words (SearchWords). `weak`: a part of the source is enough.
    bool Compare(const std::string& source, const std::string& value, bool weak) const;
    bool Exist(const std::vector<std::string>& list, const std::string& value) const;

protected:
    void OnCreate() override;

private:
    BookLists Lists() { return {scrollView, pap_book, items, *scroll}; }
    BookList Found() const;
};

class CtrlBookAll : public UI::UICtrlBase {
    CLASS_TYPE(CtrlBookAll)

public:
    engine::Ref<UIBookAll> view;
    BookList books;  // among which it searches

    using UICtrlBase::Init;
    void Init(const BookList& all) { books = all; }
    void OnCreated(core::Object* made) override { KeepView(view, made); }
    void ShowAfterUpdate() override;
};
