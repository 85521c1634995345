/*
 * Fills the rows of books. Refresh takes a bookcase's books and title, and a derived class decides
 * which books to show and how each cell is prepared. ShowBooks does the common work: it reuses the
 * cells in items, makes those that are lacking, hides the surplus and switches the row itself on
 * or off. Prepare runs before a cell gets its book and learns whether the cell is new.
 */
#include "screens/library/home/ItemBookGroup.h"

#include <algorithm>

#include "app/ConfigLogic.h"
#include "app/helpers/Extensions.h"
#include "core/Utf.h"
#include "screens/library/discover/UIBookMore.h"
#include "screens/library/home/CarouselItems.h"
#include "ui/UIManager.h"
#include "ui/items/ItemBookTimeLimit.h"
#include "ui/items/ItemMask.h"

// Cuts the key after three characters, not bytes, so that a UTF-8 character is not split:
// "Romance" gives "book_Rom_". A shorter key is used whole, and an empty one gives an empty
// trigger.
std::string ItemBookGroup::Trigger(const std::string& key) const {
    std::size_t end = 0;
    for (int i = 0; i < 3 && end < key.size(); ++i) core::NextCharacter(key, end);
    return key.empty() ? key : "book_" + key.substr(0, end) + "_";
}

void ItemBookGroup::Take(const BookcaseRef& shown) {
    bookcase = shown;
    books = shown->books();
    if (txt_title) txt_title->SetText(type == BookcaseType::Last ? "Recently read" : shown->name);
}

std::size_t ItemBookGroup::ShowBooks(const BookList& list, const std::string& trigger, int most) {
    // A negative limit becomes 0 before the cast, which would otherwise turn it into a huge
    // number.
    const std::size_t count = std::min(list.size(), static_cast<std::size_t>(std::max(0, most)));
    for (std::size_t i = 0; i < count; ++i) {
        // Has to be read before At, which may lengthen items.
        const bool made = i >= items.size();
        ItemBook& item = pap_item.At(items, i);
        Prepare(item, made);
        item.Refresh(list[i], trigger);
    }
    pap_item.HideFrom(items, count);
    SetActive(count > 0 || permanent);
    return count;
}

void ItemBookGroupSample1::ShowBookListByBookInfoData(const BookList& list) {
    books = list;
    ShowBooks(books, "todayn_", number);
}

void ItemBookGroupSingle::Refresh(const BookcaseRef& shown) {
    if (!shown) return;
    Take(shown);
    scroll->onValueChanged = {this, [this](int index, const core::Any&) { ItemPoint::Select(points, index); }};
    const bool isNew = ShowInCarousel(*scroll, books);
    // Points appear from two books on. When the carousel kept its place, the selected point is
    // left alone too.
    ItemPoint::Show(points, pap_point, books.size() > 1 ? books.size() : 0);
    if (isNew) ItemPoint::Select(points, 0);
    SetActive(!books.empty() || permanent);
}

// --- Rows with "More"

void ItemBookGroupDefault::OnCreate() {
    if (btn_more) btn_more->onClick.Add(this, &ItemBookGroupDefault::OnClickMore);
}

void ItemBookGroupDefault::Refresh(const BookcaseRef& shown) {
    if (!shown) return;
    Take(shown);
    // Set before Fill, which builds the trigger from it.
    label = shown->name;
    Fill();
}

void ItemBookGroupDefault::OnClickMore() { CtrlBookMore::OpenWith(label, AllBooks()); }

void ItemBookGroupHistory::FillWithPlaces(const std::string& trigger) {
    const std::size_t count = ShowBooks(books, trigger, number);
    for (std::size_t i = 0; i < defaultIcons.size(); ++i) {
        // With 3 books and 5 icons, icons 3 and 4 are shown. Moving each to the end in turn keeps
        // them behind newly made cells and in their own order.
        defaultIcons[i]->SetActive(i >= count);
        defaultIcons[i]->SetAsLastSibling();
    }
}

void ItemBookGroupHorizontalAD::Prepare(ItemBook& item, bool) {
    auto* const mask = item.Get<ItemMask>();
    if (!mask) return;
    // The mask's index is the distance from HorizontalA. It is set for reused cells as well, since
    // the row may have received a bookcase of another style.
    const int place = static_cast<int>(bookcase->style) - static_cast<int>(BookcaseStyle::HorizontalA);
    mask->SwitchMask(Extensions::GetValueByIndex(textures, place));
}

void ItemBookGroupHorizontalE::Fill() {
    const auto setting = ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::BOOKTOP);
    // The headings must be split before the base class fills the row, because Prepare reads them.
    // A missing or empty setting leaves the former ones.
    if (setting && !setting->empty()) titles = Extensions::ToStringList(*setting, '|');
    ItemBookGroupDefault::Fill();
}

void ItemBookGroupHorizontalE::Prepare(ItemBook& item, bool made) {
    // A cell takes its heading once, when made; otherwise each refresh would move the shared Index
    // on.
    if (!made) return;
    // From "New%This week|Top" the cell at Index 0 gets "New" in Title and "This week" in Title2.
    const auto lines = Extensions::ToStringList(Extensions::GetValueByIndex(titles, Index++), '%');
    for (int line = 0; const char* const name : {"Title", "Title2"}) {
        const engine::SceneObject* const child = item.Owner().FindDeep(name);
        if (auto* const text = child ? child->Get<engine::Label>() : nullptr)
            text->SetLiteral(Extensions::GetValueByIndex(lines, line));
        // Counted even if the child is absent, so Title2 keeps to the second part.
        ++line;
    }
}

void ItemBookGroupTimeLimit::Fill() { ShowBooks(AllBooks(), {}, static_cast<int>(books.size())); }

void ItemBookGroupTimeLimit::Prepare(ItemBook& item, bool made) {
    // One callback per cell is enough: it refreshes the row from the stored bookcase, and AllBooks
    // then selects the free books anew.
    if (auto* const timed = core::As<ItemBookTimeLimit>(&item); timed && made)
        timed->callback = {this, [this] { Refresh(); }};
}

CLASS_MEMBERS(ItemBookGroup, engine::Component, number, permanent, type, bookcase, label, books, items, Init, Refresh,
              Trigger, SetActive)
CLASS_MEMBERS(ItemBookGroupSample1, ItemBookGroup, ShowBookListByBookInfoData)
CLASS_MEMBERS(ItemBookGroupSingle, ItemBookGroup, points)
CLASS_MEMBERS(ItemBookGroupDefault, ItemBookGroup, OnClickMore)
CLASS_MEMBERS(ItemBookGroupMatrix2x2, ItemBookGroupDefault)
CLASS_MEMBERS(ItemBookGroupHistory, ItemBookGroupDefault)
CLASS_MEMBERS(ItemBookGroupCollect, ItemBookGroupHistory)
CLASS_MEMBERS(ItemBookGroupHorizontalAD, ItemBookGroupDefault, textures)
CLASS_MEMBERS(ItemBookGroupHorizontalE, ItemBookGroupDefault, Index, titles)
CLASS_MEMBERS(ItemBookGroupTimeLimit, ItemBookGroupDefault, OVERLOAD(Refresh, void()))
