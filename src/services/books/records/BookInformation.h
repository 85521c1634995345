#pragma once

// What the server says of books. There is one BookInformation for each book: every list and screen holds that very
// object, and later replies are merged into it (BookLogic::Store).

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

// Where a book's pictures and sounds lie on the content server, and those that ship with the app.
class BookConfig : public core::Object {
    CLASS_TYPE(BookConfig)

public:
    static inline const std::string AssetPath = "android/", AudioPath = "audio/", TextPath = "information/";
    static inline const std::string ImagePath = AssetPath + "picture/";
    static inline const std::string ImagePathIcon = ImagePath + "icon/icon_";
    static inline const std::string ImagePathCover = ImagePath + "cover/cover_";
    static inline const std::string ImagePathTitle = ImagePath + "title/title_";
    static inline const std::string ImagePathToday = ImagePath + "today/today_";
    static inline const std::string ImagePathBanner = ImagePath + "banner/banner_";
    static inline const std::string ImagePathSquare = ImagePath + "square/square_";
    static inline const std::string ImagePathPoster = ImagePath + "poster/poster_";
    static inline const std::string ImagePathRecommend = ImagePath + "recommend/recommend_";
    static inline const std::string ImagePathRecommend2 = ImagePath + "recommend2/recommend2_";
    static inline const std::string ImagePathCharacter = ImagePath + "character/character_";
    static inline const std::string ImagePathCharacterBackground = ImagePath + "characterBG/characterbg_";
    static inline const std::string AudioPath_Cover = AudioPath + "cover/";
    static inline const std::string ResourceIcon = "local/icon/", ResourceCover = "local/cover/";
};

// Ready: announced, and coming soon. Preview: only an outline, for which readers vote.
ENUM_TYPE(BookSerialStatus, Serial = 0, Complete = 1, Ready = 2, Preview = 3)

// A time in which the choices of some chapters cost nothing.
class BookExtraInformation : public core::Object {
    CLASS_TYPE(BookExtraInformation)

public:
    BookExtraInformation() = default;
    explicit BookExtraInformation(const core::Json& json);

    int begin = 0, end = 0;  // chapters
    std::int64_t beginTime = 0, endTime = 0;
    std::string content, description;

    float Countdown() const;  // seconds that are left of it
    bool Open() const { return Countdown() > 0; }
};

class BookInformation : public core::Object {
    CLASS_TYPE(BookInformation)

public:
    BookInformation() = default;
    explicit BookInformation(const core::Json& json);

    std::string name, ID;
    int order = 0;
    int score = 0;          // in half stars
    std::int64_t time = 0;  // of its last change, or when the reader collected it
    std::vector<std::string> tags, categories;
    BookSerialStatus status = BookSerialStatus::Serial;
    float progress = 0;             // per cent of the chapter in which the reader stands
    std::string updateDescription;  // "Tuesdays"
    std::string title, icon, cover, banner, square, recommend, recommend2;  // pictures
    std::string description;
    std::shared_ptr<BookExtraInformation> bookExtra;  // null: it has no such time

    // Takes over what a newer record has to say. The id, the status and the pictures stay as they were first given.
    void Replace(const BookInformation& newer);

    const std::string& SearchedName() const;  // in all forms; a hot-fix may have given the book another name

private:
    mutable std::string searchedName, searchForms;
};
using BookRef = std::shared_ptr<BookInformation>;
using BookList = std::vector<BookRef>;
BookList FreeNow(BookList books);  // those whose free time is running
// A text as the search compares it: "table for one twice", whatever its case, accents, blanks and punctuation.
std::string SearchWords(std::string_view text);
// The words of a text in each form in which a reader may write them, one a line: "cafe lumiere", and "caf lumire" for
// who types the accents, which the search box takes out.
std::string SearchForms(std::string_view text);
// Whether one of these forms has those words in it, or is made of them alone.
bool IsSought(std::string_view forms, const std::string& words, bool alone);

// A character who invites into a book, on the home screen.
class BookCharacterInformation : public core::Object {
    CLASS_TYPE(BookCharacterInformation)

public:
    BookCharacterInformation() = default;
    BookCharacterInformation(const core::Json& json, int order);

    std::string name, ID;  // the character's, and the book's
    int order = 0;
    std::string play;                   // the text of the button
    std::string character, background;  // pictures
    std::string description;
};

ENUM_TYPE(Trend, None = 0, Up = 1, Down = 2)

// A place in the list of what is searched most.
class BookRankInformation : public core::Object {
    CLASS_TYPE(BookRankInformation)

public:
    BookRankInformation() = default;
    explicit BookRankInformation(const core::Json& json);

    std::string ID, name;
    int number = 0;  // its heat, drawn once between the server's bounds
    Trend status = Trend::None;
    bool isNew = false, isHot = false;
};

// The outline of a book that is not written yet, and the votes for it.
class BookPreviewInformation : public core::Object {
    CLASS_TYPE(BookPreviewInformation)

public:
    BookPreviewInformation() = default;
    explicit BookPreviewInformation(const core::Json& json);

    std::string ID, name;
    bool vote = false;  // this reader has voted
    int poll = 0;       // so many have
    std::string description;
};
