#pragma once

// Lists of books: the rows of the home screen, the reader's own lists, and today's picks.

#include "engine/scene/Math.h"
#include "services/books/records/BookInformation.h"

ENUM_TYPE(BookcaseType, Normal = 0, Collect = 1, Preview = 2, Comingsoon = 3, VersionError = 4, TimeLimit = 5, Last = 6)
ENUM_TYPE(BookcaseStyle, None = 0, HorizontalA = 1, HorizontalB = 2, HorizontalC = 3, HorizontalD = 4, HorizontalE = 5,
          HorizontalF = 6, HorizontalG = 7, VerticalA = 8, VerticalB = 9, SingleA = 10, SingleB = 11, SingleC = 12,
          Matrix2x2 = 13, Count = 14)

// Books by their ids. Also a category, and a keyword of the search with its weight as `order`.
class Bookcase : public core::Object {
    CLASS_TYPE(Bookcase)

public:
    std::string name;
    int ID = 0;
    BookcaseType type = BookcaseType::Normal;
    BookcaseStyle style = BookcaseStyle::None;
    int order = 0;
    std::vector<std::string> _books;

    // Made for each call, without the books that the library lacks.
    virtual BookList books() const;
};
using BookcaseRef = std::shared_ptr<Bookcase>;

// One that changes while the app runs: the collection, the history, what was read last.
class BookcaseVariable : public Bookcase {
    CLASS_TYPE(BookcaseVariable)

public:
    explicit BookcaseVariable(int capacity = 0) : Capacity(capacity) {}

    int Capacity;  // above 0: Insert keeps so many behind the first one
    BookList _list;

    BookList books() const override;
    bool Exist(const std::string& ID) const;
    BookRef Search(const std::string& name) const;

    void Insert(const std::string& bookID, const BookRef& book);        // in front
    void AddOrReplace(const std::string& bookID, const BookRef& book);  // at the end; one that is there takes its time
    void Remove(const std::string& ID);
    void UpdateProgress(const std::string& ID, float value);

    // By `order`, then the newest first, then by the first letter.
    void Sort();
    int Compare(const BookInformation& a, const BookInformation& b) const;

private:
    BookList::const_iterator Find(const std::string& ID) const;
};

struct TextInformation {
    STRUCT_TYPE(TextInformation)

    std::string content;
    int size = 36;
    engine::Color color{0, 0, 0, 1};
};

// One of today's picks: a card, and the article behind it.
class BookPackage : public core::Object {
    CLASS_TYPE(BookPackage)

public:
    BookPackage() = default;
    explicit BookPackage(const core::Json& json);

    int ID = 0, order = 0;
    std::string cover;
    bool move = false;
    TextInformation title, subTitle, description;

    // --- The article, once it was asked for (BookLogic::RequestTodayContent)
    bool isGetDetail = false;
    std::vector<std::string> content{3}, image{3};
    std::vector<std::string> _books;
    BookList books() const;
    void ParseServerJsonDetailData(const core::Json& json);
};
using BookPackageRef = std::shared_ptr<BookPackage>;
