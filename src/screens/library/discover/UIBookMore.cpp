/*
 * Shows a given list of books on a panel of its own. OpenWith puts the label and the books into
 * the controller, and ShowAfterUpdate passes them to the panel, where BookLists draws them.
 */
#include "screens/library/discover/UIBookMore.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "ui/UIManager.h"

void UIBookMore::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add(this, &UIBookMore::OnClickClose);
}

void UIBookMore::Refresh(const BookList& books) {
    Lists().Show(books);
    empty->SetActive(books.empty());
}

void UIBookMore::OnClickClose() {
    Release();
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIBookMore);
}

void CtrlBookMore::OpenWith(const std::string& label, BookList books) {
    // The lambda holds label and books by reference, so it must run before OpenWith returns.
    UI::UIManager::instance->Open<CtrlBookMore>([&](CtrlBookMore& more) {
        more.label = label;
        more.books = std::move(books);
    });
}

void CtrlBookMore::ShowAfterUpdate() {
    if (view) view->Init(label, books);
}

CLASS_MEMBERS(UIBookMore, UIBase, items, OVERLOAD(Init, void(const std::string&, const BookList&)), Refresh, Release)
CLASS_MEMBERS(CtrlBookMore, UI::UICtrlBase, view, label, books)
