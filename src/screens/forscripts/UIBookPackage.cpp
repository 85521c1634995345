/*
 * Shows one item per book and hides the items from there on, so a shorter package leaves none of
 * the earlier books visible.
 */
#include "screens/forscripts/UIBookPackage.h"

void UIBookPackage::Refresh(const BookPackage& package) {
    const BookList books = package.books();
    for (std::size_t i = 0; i < books.size(); ++i) prefab.At(items, i).Refresh(books[i]);
    prefab.HideFrom(items, books.size());
}

CLASS_MEMBERS(UIBookPackage, UIBase, items, Refresh)
