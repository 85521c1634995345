/*
 * Fills a book list either with one row per book or through a virtual list, and turns on the view
 * that belongs to that choice. Plain rows stay in the screen's vector for the next Show, until
 * DestroyRows empties it.
 */
#include "screens/library/discover/BookLists.h"

void BookLists::Show(const BookList& books) const {
    // 30 books still get their own rows, 31 go to the virtual list.
    const bool plain = books.size() <= kMostPlainRows;
    if (plain) {
        for (std::size_t i = 0; i < books.size(); ++i) {
            ItemBook& row = prefab.At(rows, i);
            row.Refresh(books[i]);
            if (auto* const rank = row.Get<ItemText>()) rank->SetText(static_cast<int>(i) + 1);
        }
        prefab.HideFrom(rows, books.size());
    } else {
        dynamic.InitRendererList();
        dynamic.SetDataProvider(std::vector<core::Any>(books.begin(), books.end()));
    }
    for (std::size_t i = 0; i < views.size(); ++i) {
        if (!views[i]) continue;
        views[i]->SetActive(i == (plain ? 0 : 1));
        if (auto* const scroll = views[i]->Get<engine::ScrollView>()) scroll->SetNormalized({0, 1});
    }
}

void BookLists::DestroyRows() const {
    // The vector is emptied before the first Destroy, so it holds no row that is going.
    for (const auto& row : std::exchange(rows, {}))
        if (row) row->Owner().Destroy();
}

void ItemBookDynamicInfinity::OnRenderer() {
    book = source.Get<BookRef>();
    item->Refresh(book);
    if (rank) rank->SetText(index + 1);
}

CLASS_MEMBERS(ItemBookDynamicInfinity, DynamicInfinityItem, rank, book)
