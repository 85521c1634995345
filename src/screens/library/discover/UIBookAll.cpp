/*
 * Searches the library's books by name and, if label is set, by tag. Init stores the books and
 * sends the words through Search, which normalises them, drops a repeated search and gives the
 * result of Found to Refresh. Refresh then chooses between the suggestions, the notice that
 * nothing was found and the list.
 */
#include "screens/library/discover/UIBookAll.h"

#include <algorithm>

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "core/Utf.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

void UIBookAll::OnCreate() {
    UIBase::OnCreate();
    search->onSearch = {this, &UIBookAll::Search};
    btn_cancel->onClick.Add(this, &UIBookAll::OnClickClose);
}

void UIBookAll::Init(const BookList& books) {
    source_books = books;
    // Emptying param first makes the old words count as new, so Search runs them again over the
    // new books. Without words Search returns early, and the lines below draw the start state.
    Search(std::exchange(param, {}));  // a screen that was only hidden still has its words in the box
    if (!param.empty()) return;
    Refresh({});
    search->input->Focus();  // who taps a search box means to type
}

void UIBookAll::Refresh(const BookList& books) {
    emptyIndex = param.empty() ? 0 : books.empty() ? 1 : -1;
    search->SetActive(param.empty());
    empty->SetActive(emptyIndex == 1);
    Lists().Show(books);
}

void UIBookAll::Search(const std::string& text) {
    const std::string lower = core::ToLower(core::Trim(text));
    // Stores the words and compares them in one step: after "cat", the input " Cat " comes to the
    // same and is not searched again.
    if (std::exchange(param, lower) == lower) return;
    search_books = param.empty() ? BookList() : Found();
    Refresh(search_books);
}

BookList UIBookAll::Found() const {
    // An answer from BookLogic counts even if its list is empty; only no value at all leads to the
    // search through source_books.
    if (std::optional<BookList> known = BookLogic::Instance->SearchKeyword(param)) return std::move(*known);
    BookList found;
    const std::string words = SearchWords(param);
    if (words.empty()) return found;
    std::ranges::copy_if(source_books, std::back_inserter(found), [&](const BookRef& book) {
        // Part of a name is enough, but a tag must match as a whole: Exist passes weak as false,
        // which Compare turns into true for IsSought.
        return book && (IsSought(book->SearchedName(), words, false) || (label && Exist(book->tags, words)));
    });
    return found;
}

bool UIBookAll::Compare(const std::string& source, const std::string& value, bool weak) const {
    return IsSought(SearchForms(source), SearchWords(value), !weak);
}

bool UIBookAll::Exist(const std::vector<std::string>& list, const std::string& value) const {
    return std::ranges::any_of(list, [&](const std::string& each) { return Compare(each, value, false); });
}

void UIBookAll::OnClickClose() {
    Release();
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIBookAll);
}

void CtrlBookAll::ShowAfterUpdate() {
    if (view) view->Init(books);
}

CLASS_MEMBERS(UIBookAll, UIBase, label, param, emptyIndex, source_books, search_books, items,
              OVERLOAD(Init, void(const BookList&)), Refresh, Search, Release, Compare, Exist)
CLASS_MEMBERS(CtrlBookAll, UI::UICtrlBase, view, books, OVERLOAD(Init, void(const BookList&)))
