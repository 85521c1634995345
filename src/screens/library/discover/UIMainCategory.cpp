/*
 * Runs the tab that lists books by category. RefreshCategroy fills the toggles from BookLogic's
 * names and selects the first; a chosen one leads to OnClickCategory, which draws what BookLogic
 * has at once, and RefreshCategories draws what arrives later. They share current, the chosen key,
 * and waiting, which keeps the waiting view up until books have come.
 */
#include "screens/library/discover/UIMainCategory.h"

#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "services/books/BookLogic.h"

void ItemCategory::OnCreate() {
    // Switching off is ignored, so a toggle that loses the choice does not ask for its books.
    toggle->onChange.Add(this, [this](bool on) {
        if (on) OnClick();
    });
}

void ItemCategory::Refresh(const std::string& key) {
    category = key;
    Owner().SetActive(true);
    const BookCategoryRef record = BookLogic::Instance->GetCategory(key);
    for (const auto& text : txt_category) text->SetLiteral(record ? record->name : key);
    // The key "Drama" looks for "pictures/category_drama" and falls back to the common picture if
    // there is no such sprite.
    const std::string own = "pictures/category_" + core::ToLower(key);
    picture->SetSpriteName(engine::Assets::Get().HasSprite(own) ? own : "pictures/category_other");
}

void ItemCategory::OnClick() {
    if (!category.empty()) callback(category);
}

// --- The tab

void UIMainCategory::OnCreate() {
    EventManager::AddStaticHandler({this, [this](int, const EventArgs&) { RefreshCategroy(); }},
                                   {EEvent::Book_Refresh_Category});
    EventManager::AddStaticHandler({this, &UIMainCategory::RefreshCategories}, {EEvent::Book_Refresh_Categories});
}

// The login's request for the categories may have been refused or lost.
void UIMainCategory::OnStart() { BookLogic::Instance->categoryNames().empty() ? OnClickRetry() : RefreshCategroy(); }

void UIMainCategory::OnClickRetry() {
    // Passes a copy, because OnClickCategory assigns to current while its argument would refer to
    // the same string.
    if (!current.empty()) return OnClickCategory(std::string(current));
    RefreshView(kWaiting);
    BookLogic::Instance->RequestCategoryNames();
}

void UIMainCategory::RefreshCategroy() {
    const std::vector<std::string>& keys = BookLogic::Instance->categoryNames();
    for (std::size_t i = 0; i < keys.size(); ++i) {
        ItemCategory& item = pap_categroy.At(categories, i);
        item.callback = {this, &UIMainCategory::OnClickCategory};
        item.Refresh(keys[i]);
    }
    pap_categroy.HideFrom(categories, keys.size());
    // Has to return before front() is called, which is undefined on an empty vector.
    if (keys.empty()) return RefreshView(kEmpty);
    // One that was on already may be another category now, or its request was lost with the connection.
    ItemCategory& first = *categories.front();
    // An active toggle that is off is expected to report the change made by Select and so call
    // OnClick itself. Otherwise OnClick is called by hand, but only if books are still awaited or
    // the category differs from current.
    const bool tells = !first.toggle->On() && first.Owner().Active();
    first.Select();
    if (!tells && (waiting || current != first.category)) first.OnClick();
}

void UIMainCategory::OnClickCategory(const std::string& key) {
    current = key;
    RefreshView(kWaiting);
    // The argument is evaluated first, so ShowBooks already sees what Category has put into
    // waiting.
    ShowBooks(BookLogic::Instance->Category(current, true, waiting).value_or(BookList()));
}

void UIMainCategory::RefreshCategories(int, const EventArgs&) {
    bool asked = false;
    // Uses a variable of its own for the third argument, so waiting stays as it is when there are
    // no books for current.
    const std::optional<BookList> books = BookLogic::Instance->Category(current, false, asked);
    if (!books) return;  // those of a category that was chosen before
    waiting = false;
    ShowBooks(*books);
}

void UIMainCategory::ShowBooks(const BookList& books) {
    // While waiting, the waiting view stays up even though the list below is drawn, so an empty
    // list is not yet reported as empty.
    if (!waiting) RefreshView(books.empty() ? kEmpty : kBooks);
    BookLists{views, pap_book, items, *dynamic}.Show(books);
    for (const auto& scroll : scrolls) scroll->SetNormalized({0, 1});
}

void UIMainCategory::RefreshView(int status) {
    view_waiting->SetActive(false);  // its patience begins anew
    view_waiting->SetActive(status == kWaiting);
    view_empty->SetActive(status == kEmpty);
}

CLASS_MEMBERS(ItemCategory, engine::Component, category, callback, Refresh, Select, OnClick)
CLASS_MEMBERS(UIMainCategory, UI::UISubView, scrolls, categories, items, current, waiting, RefreshCategroy,
              RefreshCategories, RefreshView, OnClickCategory, OnClickRetry)
