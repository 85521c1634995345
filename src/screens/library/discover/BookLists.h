#pragma once
// A list of books of any length, as the search, the categories and "More" show it: up to 30 have a row each, and more
// than that share the few cells of a virtual list.

#include "services/books/records/BookInformation.h"
#include "ui/items/ItemBook.h"
#include "ui/items/ItemText.h"
#include "ui/lists/DynamicInfinityListRenderer.h"
#include "ui/lists/PrefabAndParent.h"

// The parts of a screen that make such a list.
struct BookLists {
    static constexpr std::size_t kMostPlainRows = 30;

    const std::vector<engine::Ref<engine::SceneObject>>& views;  // of the plain list, and of the virtual one
    const UI::PrefabAndParent& prefab;
    std::vector<engine::Ref<ItemBook>>& rows;
    DynamicInfinityListRenderer& dynamic;

    // From its top. A row that has an ItemText shows its place.
    void Show(const BookList& books) const;
    void DestroyRows() const;
};

// A cell of the virtual list.
class ItemBookDynamicInfinity : public DynamicInfinityItem {
    CLASS_TYPE(ItemBookDynamicInfinity)
    CLASS_FIELDS((engine::Ref<ItemBook>, item))

public:
    engine::Ref<ItemText> rank;
    BookRef book;

    void OnRenderer() override;
};
