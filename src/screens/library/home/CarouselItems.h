#pragma once
// The cells of the home screen's carousels.

#include <algorithm>

#include "services/books/records/BookInformation.h"
#include "ui/items/ItemBook.h"
#include "ui/lists/InfiniteLoopScroll.h"

// A single record stands still and alone, where the carousel would show it again on either side. The same ones as
// before are shown anew where they are, since a finger may be on them; else it begins at the first, and returns true.
template <class Record>
bool ShowInCarousel(InfiniteLoopScroll& scroll, const std::vector<Record>& records) {
    const auto isSame = [](const core::Any& shown, const Record& record) {
        const auto former = shown.Get<Record>();  // null where a hot-fix shows something else
        return former && former->ID == record->ID;
    };
    const bool isWhole = std::ranges::none_of(scroll.items, &engine::Ref<InfiniteLoopItem>::Lost);
    if (!records.empty() && isWhole && std::ranges::equal(scroll.source, records, isSame)) {
        scroll.source.assign(records.begin(), records.end());
        for (const auto& item : scroll.items) item->Refresh(item->Index, scroll.source.at(item->Index));
        return false;
    }
    scroll.Lock = records.size() == 1;
    scroll.Refresh(std::vector<core::Any>(records.begin(), records.end()));
    for (std::size_t i = 1; scroll.Lock && i < scroll.items.size(); ++i) scroll.items[i]->Owner().SetActive(false);
    return true;
}

class ItemBookInfiniteLoop : public InfiniteLoopItem {
    CLASS_TYPE(ItemBookInfiniteLoop)
    CLASS_FIELDS((engine::Ref<ItemBook>, item))

public:
    BookRef book;

    void Refresh() override;
};

// A book that is being read, and how far.
class ItemBookProgress : public ItemBookInfiniteLoop {
    CLASS_TYPE(ItemBookProgress)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_progress), (engine::Ref<engine::Slider>, sld_progress),
                 (engine::Ref<engine::Button>, button), (engine::Ref<engine::SceneObject>, play))

public:
    void Refresh() override;
    void OnClick();

protected:
    void OnCreate() override { button->onClick.Add(this, &ItemBookProgress::OnClick); }
};

// A character who invites into a book.
class ItemEngagement : public InfiniteLoopItem {
    CLASS_TYPE(ItemEngagement)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_name, txt_description, txt_button),
                 (engine::Ref<RenewableAsset>, asset_character, asset_background),
                 (engine::Ref<engine::Button>, button))

public:
    std::shared_ptr<BookCharacterInformation> book;
    std::string ID;  // of the book

    void Refresh() override;
    void OnClick();

protected:
    void OnCreate() override { button->onClick.Add(this, &ItemEngagement::OnClick); }
};
