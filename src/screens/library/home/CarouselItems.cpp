/*
 * Fills the carousel cells from the record each was given as its Source, and turns taps into
 * requests to BookLogic and statistics events. The book cells build on one another, while the
 * character cell has its own record and loads two pictures.
 */
#include "screens/library/home/CarouselItems.h"

#include <fmt/core.h>

#include <utility>

#include "resource/renewable/RenewableUtils.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "ui/effects/UIFadeIn.h"

void ItemBookInfiniteLoop::Refresh() {
    book = Source.Get<BookRef>();
    item->Refresh(book);
}

void ItemBookProgress::Refresh() {
    ItemBookInfiniteLoop::Refresh();
    if (!book) return;
    txt_progress->SetText(fmt::format("{:.0f}%", book->progress));  // halves go to the even number
    sld_progress->SetValue(book->progress / 100);
}

void ItemBookProgress::OnClick() {
    // A copy of the reference keeps the record alive even if a request leads to this cell being
    // refreshed. A book that is Ready sends no request, just the statistics event.
    const BookRef tapped = book;
    if (!tapped) return;
    if (tapped->status == BookSerialStatus::Preview)
        BookLogic::Instance->RequestBookPreview(tapped);
    else if (tapped->status != BookSerialStatus::Ready)
        BookLogic::Instance->RequestBookDetail(tapped->ID, false);
    StatisticsSDK::Instance->Trigger("jd_" + tapped->ID);
}

void ItemEngagement::Refresh() {
    // The former record is kept for one comparison: if the character's picture is unchanged and
    // already the one in the asset, it is neither loaded nor faded in again.
    const auto former = std::exchange(book, Source.Get<std::shared_ptr<BookCharacterInformation>>());
    if (!book) return;
    ID = book->ID;
    txt_name->SetLiteral(book->name);
    txt_description->SetLiteral(book->description);
    txt_button->SetLiteral(book->play);

    asset_background->CreateAsset(book->background, RenewableUtils::AssetKey(book->background));
    if (former && former->character == book->character && asset_character->key == book->character) return;
    UIFadeIn& fade = asset_character->Owner().GetOrAdd<UIFadeIn>();
    fade.Default();  // the character before is not seen under this name
    asset_character->CreateAsset(book->character, RenewableUtils::AssetKey(book->character), 0,
                                 {&fade, &UIFadeIn::Begin});
}

void ItemEngagement::OnClick() {
    if (ID.empty()) return;
    StatisticsSDK::Instance->Trigger("rw_" + ID);
    BookLogic::Instance->RequestBookDetail(ID, false);
}

CLASS_MEMBERS(ItemBookInfiniteLoop, InfiniteLoopItem, book)
CLASS_MEMBERS(ItemBookProgress, ItemBookInfiniteLoop, OnClick)
CLASS_MEMBERS(ItemEngagement, InfiniteLoopItem, book, ID, OnClick)
