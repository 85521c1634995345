/*
 * Holds shelves of books in two ways. Bookcase and BookPackage keep references that BookLogic
 * resolves at each call of books(), so BookLogic::Instance must be set by then. BookcaseVariable
 * holds the shared records themselves and can be searched, changed and sorted; what it writes to a
 * record shows wherever that record is held. Its list may contain nulls, which the lookups step
 * over and Sort removes.
 */
#include "services/books/records/Bookcase.h"

#include <algorithm>
#include <tuple>

#include "app/helpers/Extensions.h"
#include "core/Utf.h"
#include "services/books/BookLogic.h"
#include "services/books/records/BookCategory.h"

namespace {

// Not the alphabet's order, but the one in which readers know their collection.
char32_t FirstLetterRank(const std::string& name) {
    std::size_t position = 0;
    // The exclusive or shuffles neighbours: A to D give 0xB5E4, 0xB5E7, 0xB5E6 and 0xB5E1, so they
    // sort as D, A, C, B. Another constant would reorder every collection. An empty name ranks 0.
    return name.empty() ? 0 : core::NextCharacter(name, position) ^ 0xB5A5;
}

// For the key "brief" it reads "brief", "briefSize" and "briefColor". The alpha of 1 keeps a text
// without a colour visible, in white.
TextInformation TextOf(const core::Json& json, const std::string& key) {
    return {json.GetText(key), json.GetInt(key + "Size"), BookCategory::ColorIn(json, key + "Color", 1)};
}

}  // namespace

BookList Bookcase::books() const { return BookLogic::Instance->Get(_books); }

// Cleans a copy only; `_list` keeps its nulls.
BookList BookcaseVariable::books() const {
    BookList list = _list;
    std::erase(list, nullptr);  // a script's
    return list;
}

// The iterator is const but the record behind it is not, which lets the callers below write to it.
BookList::const_iterator BookcaseVariable::Find(const std::string& ID) const {
    return std::ranges::find_if(_list, [&](const BookRef& book) { return book && book->ID == ID; });
}

bool BookcaseVariable::Exist(const std::string& ID) const { return Find(ID) != _list.end(); }

BookRef BookcaseVariable::Search(const std::string& name) const {
    const auto found = std::ranges::find_if(_list, [&](const BookRef& book) { return book && book->name == name; });
    return found == _list.end() ? nullptr : *found;
}

void BookcaseVariable::Insert(const std::string& bookID, const BookRef& book) {
    if (!book) return;
    BookRef first = book;  // it may be the very entry that is taken out
    // A book that is already there moves to the front, so it does not appear twice.
    if (Exist(bookID))
        Remove(bookID);
    else if (Capacity > 0 && std::ssize(_list) > Capacity)
        _list.erase(_list.begin() + Capacity);
    _list.insert(_list.begin(), std::move(first));
}

// A book that is already listed keeps its record and its place, and takes over only the time; a
// new one goes to the end.
void BookcaseVariable::AddOrReplace(const std::string& bookID, const BookRef& book) {
    if (!book) return;
    if (const auto found = Find(bookID); found != _list.end())
        (*found)->time = book->time;
    else
        _list.push_back(book);
}

void BookcaseVariable::Remove(const std::string& ID) {
    if (const auto found = Find(ID); found != _list.end()) _list.erase(found);
}

void BookcaseVariable::UpdateProgress(const std::string& ID, float value) {
    if (const auto found = Find(ID); found != _list.end()) (*found)->progress = value;
}

void BookcaseVariable::Sort() {
    // Must come first, because the comparison dereferences both entries. The stable sort then
    // leaves equal books in their former order.
    std::erase(_list, nullptr);
    std::ranges::stable_sort(_list, [this](const BookRef& a, const BookRef& b) { return Compare(*a, *b) < 0; });
}

int BookcaseVariable::Compare(const BookInformation& a, const BookInformation& b) const {
    // The times stand crosswise so that the later comes first: with equal orders and times 200 and
    // 100, the tuples compare 100 with 200, and `a` goes ahead. The letter decides only when order
    // and time are both equal.
    const auto order =
        std::tuple(a.order, b.time, FirstLetterRank(a.name)) <=> std::tuple(b.order, a.time, FirstLetterRank(b.name));
    return order < 0 ? -1 : order > 0;
}

// Fills only what the overview of a package needs; the books, contents and images wait for
// ParseServerJsonDetailData.
BookPackage::BookPackage(const core::Json& json)
    : ID(json.GetInt("id")),
      order(json.GetInt("seq")),
      cover(BookConfig::ImagePathToday + json.GetText("mainPic")),
      move(json.GetBool("move")),
      title(TextOf(json, "mainTitle")),
      subTitle(TextOf(json, "subTitle")),
      description(TextOf(json, "brief")) {}

BookList BookPackage::books() const { return BookLogic::Instance->Get(_books); }

// Replaces the earlier details whole, so a second reply does not double the books. Content and
// image have three places each, in the order of their keys. The flag is set even when the list of
// books is empty.
void BookPackage::ParseServerJsonDetailData(const core::Json& json) {
    _books.clear();
    for (const core::Json& book : json["bookList"].Items()) _books.push_back(BookLogic::GetBookID(book));
    content = {json.GetText("content1"), json.GetText("content2"), json.GetText("content3")};
    image = {json.GetText("image1"), json.GetText("image2"), json.GetText("image3")};
    isGetDetail = true;
}

CLASS_MEMBERS(Bookcase, core::Object, name, ID, type, style, order, _books, PROPERTY(books))
// To scripts its `books` are the list itself.
CLASS_MEMBERS(BookcaseVariable, Bookcase, CONSTRUCTOR(int), Capacity, NAMED(books, &BookcaseVariable::_list), Exist,
              Search, Insert, AddOrReplace, Remove, UpdateProgress, Sort, Compare)
CLASS_MEMBERS(TextInformation, void, content, size, color)
CLASS_MEMBERS(BookPackage, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), ID, order, cover, move, title,
              subTitle, description, isGetDetail, content, image, _books, PROPERTY(books), ParseServerJsonDetailData)
