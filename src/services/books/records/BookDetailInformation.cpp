/*
 * Builds the record of a reader's place in a book in one of three ways: from a server reply,
 * around an existing book record, or as a placeholder until the reply comes. In each case `simple`
 * points to a book record, so callers can read through it without a check. Two small records go
 * with it, one for the loading tips as a single joined text and one for the new version of a
 * chapter.
 */
#include "services/books/records/BookDetailInformation.h"

#include <fmt/format.h>

#include "app/helpers/Extensions.h"

// The same JSON also fills a fresh book record. A coinCnt below 1 means no currency, and so
// IsOpen() holds; a coinCnt of 12 gives BookCoupon with a cost of 12. resetBookCost is not read
// and stays 0.
BookDetailInformation::BookDetailInformation(const core::Json& json)
    : simple(std::make_shared<BookInformation>(json)),
      chapterID(json.GetInt("readChapterId")),
      chapterNo(json.GetInt("readMainChptNo")),
      chapterMax(json.GetInt("chapterMax")),
      chapterCount(json.GetInt("chapterCnt")),
      chapterName(json.GetText("chapterName")),
      chapterDescription(json.GetText("chapterBrief")),
      readType(Extensions::GetEnum<ETypeRead>(json, "readType")),
      costType(json.GetInt("coinCnt") < 1 ? CurrencyType::None : CurrencyType::BookCoupon),
      costValue(json.GetInt("coinCnt")),
      dynamic(json.GetText("dynamicPic")),
      readerNumber(json.GetInt("readingCnt")),
      followNumber(json.GetInt("favouriteCnt")),
      commentNumber(json.GetInt("commentCnt")),
      time(static_cast<float>(json.GetInt("readingLong"))),
      achievement(json.GetBool("newAchievement")),
      purchased(json.GetBool("purchased")),
      completed(json.GetBool("isChapterComplete")),
      end(json.GetBool("isBookComplete")),
      dayTicket(json.GetBool("isDayTicket")),
      dayTicketCountdown(static_cast<float>(json.GetInt("dayTicketRemain"))),
      resetChapterCost(json.GetInt("resetChapterTicket")),
      tips(Extensions::GetStrings(json, "tips", ',')),
      enterAble(json.GetBool("enterable")),
      verChanged(json.GetBool("verChanged")) {
    // Without a track `music` stays empty, not a bare folder: "a.mp3" becomes "audio/cover/a.mp3".
    if (const std::string track = json.GetText("bgm"); !track.empty()) music = BookConfig::AudioPath_Cover + track;
    // Unless the chapter changed, the version fields keep 0 and empty text, whatever the reply
    // says of them.
    if (!verChanged) return;
    newVerMainChapter = json.GetInt("newMainChapterNo");
    newVerSubChapter = json.GetInt("newSubChapterNo");
    newVerChapterId = json.GetInt("newChapterId");
    newVersion = json.GetText("newVer");
    revisionId = json.GetInt("revisionId");
}

// Shares the given record, so later changes to it show here too. SetBook puts an empty record in
// place of null.
BookDetailRef BookDetailInformation::Of(BookRef book) {
    auto detail = std::make_shared<BookDetailInformation>();
    detail->SetBook(std::move(book));
    return detail;
}

// Copies into a record of its own, so that nothing written to the placeholder reaches the shared
// book. The id is set even when `book` is null, and the pictures not copied stay empty.
BookDetailRef BookDetailInformation::Placeholder(const std::string& bookID, const BookInformation* book) {
    auto detail = std::make_shared<BookDetailInformation>();
    detail->preview = true;
    BookInformation& copy = *detail->simple;
    copy.ID = bookID;
    if (!book) return detail;
    copy.name = book->name;
    copy.icon = book->icon;
    copy.cover = book->cover;
    copy.title = book->title;
    return detail;
}

std::vector<std::string> BookCacheInformation::Tips() const {
    std::vector<std::string> list = Extensions::ToStringList(tips, '/');
    // Empty pieces go, so "a//b" gives two tips and an empty text gives none.
    std::erase(list, "");
    return list;
}

// The inverse of Tips() only for tips that are not empty and have no "/" in them: "1/2" would come
// back as two.
void BookCacheInformation::ToTips(const std::vector<std::string>& list) {
    tips = fmt::format("{}", fmt::join(list, "/"));
}

Chapter::Chapter(const core::Json& json)
    : mainChapter(json.GetInt("newMainChapterNo")),
      subChapter(json.GetInt("newSubChapterNo")),
      revisionId(json.GetInt("revisionId")),
      newVersion(json.GetText("newVer")) {}

// `simple` is exposed through SetBook, which keeps it from becoming null, and the countdown as
// plain seconds.
CLASS_MEMBERS(BookDetailInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&),
              ACCESSOR(simple, Book, SetBook), music, chapterID, chapterNo, chapterMax, chapterCount, chapterName,
              chapterDescription, readType, costType, costValue, dynamic, readerNumber, followNumber, commentNumber,
              time, achievement, purchased, completed, end, dayTicket,
              ACCESSOR(dayTicketCountdown, TicketSeconds, SetTicketSeconds), resetBookCost, resetChapterCost, tips,
              enterAble, verChanged, newVerMainChapter, newVerSubChapter, newVerChapterId, newVersion, revisionId,
              preview, variety)
CLASS_MEMBERS(BookCacheInformation, core::Object, description, tips, PROPERTY(Tips), ToTips)
CLASS_MEMBERS(Chapter, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), mainChapter, subChapter, revisionId,
              newVersion)
