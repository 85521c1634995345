/*
 * Turns server JSON into book records, and book names into text that a search can compare. Picture
 * paths are put together here from a folder prefix and either the name given or the book's id.
 * Replace merges a newer record into the one that lists and screens already hold. For the search,
 * SearchWords reduces a text to plain lower-case words, SearchForms joins its two spellings with a
 * line break, and IsSought tests them; SearchedName keeps the result until the name changes.
 */
#include "services/books/records/BookInformation.h"

#include "app/helpers/Extensions.h"
#include "app/texts/BlockedTextLogic.h"
#include "app/time/TimeUtils.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/text/Characters.h"

namespace {

// A picture is named like its book, unless the server gives it a name of its own.
std::string PictureName(const core::Json& json, std::string_view key) {
    const std::string name = json.GetText(key);
    return name.empty() ? json.GetText("bookId") : name;
}

std::string Without(std::string text, std::string_view part) {
    // Starts again from the front after each cut, so a part that a cut joins together goes too.
    // `part` must not be empty: it would be found at 0 for ever.
    for (std::size_t at; (at = text.find(part)) != text.npos;) text.erase(at, part.size());
    return text;
}

// A default value counts as "not said". A newer progress of 0 therefore leaves 40 as it is, and an
// empty list cannot clear the tags.
template <class T>
void TakeIfGiven(T& mine, const T& newer) {
    if (newer != T{}) mine = newer;
}

}  // namespace

BookExtraInformation::BookExtraInformation(const core::Json& json)
    : begin(json.GetInt("limitFreeBeginMainChptNo")),
      end(json.GetInt("limitFreeEndMainChptNo")),
      beginTime(json.GetLong("limitFreeBeginTime")),
      endTime(json.GetLong("limitFreeEndTime")) {}

// Worked out from endTime at each call, so Open() turns false by itself when the time is over.
float BookExtraInformation::Countdown() const { return Utils::TimeUtils::Remaining(endTime); }

// `ID` is declared before the pictures, and so is set when `square` and the recommend paths use
// it. For book "b7" without an icon name, `icon` becomes "android/picture/icon/icon_b7". An end
// time of 0 means no free time, and bookExtra stays null.
BookInformation::BookInformation(const core::Json& json)
    : name(json.GetText("bookName")),
      ID(json.GetText("bookId")),
      order(json.GetInt("seq")),
      score(json.GetInt("score")),
      time(json.GetLong("updateTime")),
      tags(Extensions::GetStrings(json, "tags", ',')),
      categories(Extensions::GetStrings(json, "categorys", ',')),
      status(Extensions::GetEnum<BookSerialStatus>(json, "updateStatus")),
      progress(static_cast<float>(json.GetDouble("percentage"))),
      updateDescription(json.GetText("updateWeekday")),
      title(BookConfig::ImagePathTitle + PictureName(json, "titlePic")),
      icon(BookConfig::ImagePathIcon + PictureName(json, "icon")),
      cover(BookConfig::ImagePathCover + PictureName(json, "coverPic")),
      banner(BookConfig::ImagePathBanner + PictureName(json, "bannerPic")),
      square(BookConfig::ImagePathSquare + ID),
      recommend(BookConfig::ImagePathRecommend + ID),
      recommend2(BookConfig::ImagePathRecommend2 + ID),
      description(json.GetText("brief")),
      bookExtra(json.GetLong("limitFreeEndTime") != 0 ? std::make_shared<BookExtraInformation>(json) : nullptr) {}

// Of the pictures only `recommend` is taken over. bookExtra is taken as a pointer, so both records
// then share it; when the newer one has none, the old one stays and runs out by its own end time.
void BookInformation::Replace(const BookInformation& newer) {
    TakeIfGiven(name, newer.name);
    TakeIfGiven(order, newer.order);
    TakeIfGiven(score, newer.score);
    TakeIfGiven(time, newer.time);
    TakeIfGiven(categories, newer.categories);
    TakeIfGiven(tags, newer.tags);
    TakeIfGiven(progress, newer.progress);
    TakeIfGiven(updateDescription, newer.updateDescription);
    TakeIfGiven(recommend, newer.recommend);
    TakeIfGiven(description, newer.description);
    TakeIfGiven(bookExtra, newer.bookExtra);
}

const std::string& BookInformation::SearchedName() const {
    // The name last worked on is the cache's key, so writing to `name` directly is enough to have
    // the forms made anew. The reference returned shows the new forms after that.
    if (searchedName != name) searchForms = SearchForms(searchedName = name);
    return searchForms;
}

// Works on its own copy of the list, and keeps the order of what remains.
BookList FreeNow(BookList books) {
    std::erase_if(books, [](const BookRef& book) { return !book || !book->bookExtra || !book->bookExtra->Open(); });
    return books;
}

// "Don't Go--Home!" becomes "dont go home": the apostrophe vanishes, the run of dashes makes one
// blank, and the mark at the end leaves nothing.
std::string SearchWords(std::string_view text) {
    std::string words;
    bool isBetweenWords = false;
    for (std::size_t at = 0; at < text.size();) {
        const char32_t each = core::NextCharacter(text, at);
        const bool isAccent = each >= 0x300 && each < 0x370;      // that follows its letter
        // Must come before the test for letters, which would take these for a gap and make "don t"
        // of "don't".
        if (isAccent || each == U'\'' || each == U'’') continue;  // within a word
        if (!core::IsLetter(each) && !core::IsDecimalDigit(each)) {
            // Only noted here and written before the next letter or digit, so no blank stands at
            // either end and a run of marks gives one.
            isBetweenWords = !words.empty();
            continue;
        }
        if (std::exchange(isBetweenWords, false)) words += ' ';
        words += core::ToLower(engine::PlainLetter(each));
    }
    return words;
}

std::string SearchForms(std::string_view text) {
    // The second form goes through the same reduction as the first, so the two differ only by what
    // Typable took out. It is left off when it is empty or says the same.
    const std::string words = SearchWords(text), typed = SearchWords(BlockedTextLogic::Typable(text));
    return typed.empty() || typed == words ? words : words + '\n' + typed;
}

// With forms "cafe lumiere" and "caf lumire", the words "caf" are found in the text but refused
// when they must stand alone. `words` should come from SearchWords, since the comparison itself is
// exact. Empty words are found in every text unless `alone` is set.
bool IsSought(std::string_view forms, const std::string& words, bool alone) {
    if (!alone) return forms.find(words) != forms.npos;
    // With a single form, find gives npos, which is cut down to the size. The second comparison is
    // then skipped; its substr would start past the end and throw.
    const std::size_t end = std::min(forms.find('\n'), forms.size());
    return forms.substr(0, end) == words || (end < forms.size() && forms.substr(end + 1) == words);
}

// The paths are kept without their extension, whether or not the server sent one: "mia.png" and
// "mia" both end in "character_mia".
BookCharacterInformation::BookCharacterInformation(const core::Json& json, int order)
    : name(json.GetText("roleName")),
      ID(json.GetText("bookId")),
      order(order),
      play(json.GetText("buttonText")),
      character(Without(BookConfig::ImagePathCharacter + PictureName(json, "rolePic"), ".png")),
      background(Without(BookConfig::ImagePathCharacterBackground + PictureName(json, "bgPic"), ".jpg")),
      description(json.GetText("brief")) {}

// The number is drawn here and stored, so it holds still while the record lives, but two records
// made from one reply may differ.
BookRankInformation::BookRankInformation(const core::Json& json)
    : ID(json.GetText("bookId")),
      name(json.GetText("bookName")),
      number(engine::Engine::Get().random.Between(json.GetInt("minHeat"), json.GetInt("maxHeat"))),
      status(Extensions::GetEnum<Trend>(json, "heatStatus")),
      isNew(json.GetBool("new")),
      isHot(json.GetBool("hot")) {}

BookPreviewInformation::BookPreviewInformation(const core::Json& json)
    : ID(json.GetText("bookId")),
      name(json.GetText("bookName")),
      vote(json.GetBool("voted")),
      poll(json.GetInt("voteCnt")),
      description(json.GetText("outlineContent")) {}

CLASS_MEMBERS(BookConfig, core::Object, AssetPath, AudioPath, ImagePath, TextPath, ImagePathIcon, ImagePathCover,
              ImagePathTitle, ImagePathToday, ImagePathBanner, ImagePathSquare, ImagePathPoster, ImagePathRecommend,
              ImagePathRecommend2, ImagePathCharacter, ImagePathCharacterBackground, AudioPath_Cover, ResourceIcon,
              ResourceCover)
CLASS_MEMBERS(BookExtraInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), begin, end, beginTime,
              endTime, content, description, PROPERTY(Countdown), PROPERTY(Open))
CLASS_MEMBERS(BookInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), name, ID, order, score,
              time, tags, categories, status, progress, updateDescription, title, icon, cover, banner, square,
              recommend, recommend2, description, bookExtra, Replace)
CLASS_MEMBERS(BookCharacterInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&, int), name, ID,
              order, play, character, background, description)
CLASS_MEMBERS(BookRankInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), ID, name, number,
              status, isNew, isHot)
CLASS_MEMBERS(BookPreviewInformation, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), ID, name, vote, poll,
              description)
