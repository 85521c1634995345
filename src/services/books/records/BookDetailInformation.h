#pragma once

// Where the reader stands in a book, and what it takes to read on: all that its cover shows.

#include "app/time/Countdown.h"
#include "net/account/Bank.h"
#include "services/books/records/BookInformation.h"

ENUM_TYPE(ETypeRead, Common = 0, TextRead = 1)

class BookDetailInformation : public core::Object {
    CLASS_TYPE(BookDetailInformation)

public:
    BookDetailInformation() = default;
    explicit BookDetailInformation(const core::Json& json);
    // Of a book of which nothing more is known than its record.
    static std::shared_ptr<BookDetailInformation> Of(BookRef book);
    // What the cover shows until the server has answered: a copy of the name and the pictures.
    static std::shared_ptr<BookDetailInformation> Placeholder(const std::string& bookID, const BookInformation* book);

    BookRef simple = std::make_shared<BookInformation>();  // never null
    std::string music;
    int chapterID = 0, chapterNo = 0;
    int chapterMax = 0, chapterCount = 0;  // those that are out, and those that there will be
    std::string chapterName, chapterDescription;
    ETypeRead readType = ETypeRead::Common;
    CurrencyType costType = CurrencyType::None;
    int costValue = 0;  // of this chapter
    std::string dynamic;
    int readerNumber = 0, followNumber = 0, commentNumber = 0;
    float time = 0;            // minutes that the book takes
    bool achievement = false;  // one waits to be claimed
    bool purchased = false;
    bool completed = false, end = false;  // the chapter, the book
    bool dayTicket = false;
    Countdown dayTicketCountdown;  // 0: none runs
    int resetBookCost = 0, resetChapterCost = 0;
    std::vector<std::string> tips;  // for the loading screen
    bool enterAble = false;

    // --- The chapter was rewritten since the reader began it
    bool verChanged = false;
    int newVerMainChapter = 0, newVerSubChapter = 0, newVerChapterId = 0;
    std::string newVersion;
    int revisionId = 0;

    bool preview = false;  // it is the placeholder
    bool variety = false;  // it is out of date: the next opening asks again

    // The reader may read this chapter without paying for it now.
    bool IsOpen() const { return purchased || costType == CurrencyType::None || dayTicketCountdown > 0; }

private:
    BookRef Book() const { return simple; }
    void SetBook(BookRef book) { simple = book ? std::move(book) : std::make_shared<BookInformation>(); }
    float TicketSeconds() const { return dayTicketCountdown; }
    void SetTicketSeconds(float seconds) { dayTicketCountdown = seconds; }
};
using BookDetailRef = std::shared_ptr<BookDetailInformation>;

// The texts that the server sends only when a book is first asked for in a run.
class BookCacheInformation : public core::Object {
    CLASS_TYPE(BookCacheInformation)

public:
    std::string description;
    std::string tips;  // with "/" between them

    std::vector<std::string> Tips() const;
    void ToTips(const std::vector<std::string>& list);
};

// The new version of a chapter.
class Chapter : public core::Object {
    CLASS_TYPE(Chapter)

public:
    Chapter() = default;
    explicit Chapter(const core::Json& json);

    int mainChapter = 0, subChapter = 0, revisionId = 0;
    std::string newVersion;
};
