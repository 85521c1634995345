/*
 * Fills the cell through ItemBook, then shows the range of free chapters, such as CH.3 - 7, and
 * starts the countdown to its end.
 */
#include "ui/items/ItemBookTimeLimit.h"

#include <fmt/core.h>

#include "services/books/records/BookInformation.h"

void ItemBookTimeLimit::Refresh(const BookRef& shown, const std::string&) {
    ItemBook::Refresh(shown);
    if (!book || !book->bookExtra) return;
    const BookExtraInformation& free = *book->bookExtra;
    txt_free->SetText(fmt::format("CH.{} - {}", free.begin, free.end));
    // callback is read when the time runs out, so one assigned after Refresh is still used.
    txt_countdown->CountDown(free.Countdown(), {this, [this] { callback(); }});
}

CLASS_MEMBERS(ItemBookTimeLimit, ItemBook, callback)
