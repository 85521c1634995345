/*
 * Checks what book.json says against tables of members, and makes a record of it in which each
 * known member is present. ReadEdition first puts in what the folder's name tells, then Filled
 * copies the members and Checked holds each to its kind and bounds; FillEach does the same for the
 * entries of a list. What cannot be used throws, and names its entry on the way up. Unknown
 * members and categories are only added to the mistakes, and do not get into the record.
 */
#include "Edition.h"

#include <fmt/core.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <sstream>
#include <stdexcept>

#include "Chapters.h"
#include "core/Utf.h"

extern const char libraryCategories[];  // as JSON

namespace pack {

using core::Json;

namespace {

constexpr double kNumber = 2'000'000'000, kGift = 10'000, kText = 500, kLongText = 5000, kEntries = kMostChapters;
constexpr double kChapterId = 2'147'483'647;  // the highest NumberOf a file

// What these members say when they are left out, and the most that each may be or hold.
struct Members {
    // Names with blanks between them; they share one default and one limit.
    const char* names;
    // Its kind is also what a written value must be: 0 asks for a whole number, "" for a text.
    Json otherwise;
    double most;
};
using Form = std::vector<Members>;

Form OfBook() {
    return {{"bookId", "", 100},
            {"bookName categorys tags updateWeekday bgm", "", kText},
            {"brief outline tips", "", kLongText},
            {"score tickets minutes readers favourites votes", 0, kNumber},
            {"updateStatus", 0, 3},
            {"readType", 0, 1},
            {"free", Json::Array(), 2},
            {"chapterCount", 1, kEntries},
            {"chapters achievements", Json::Array(), kEntries}};
}

Form OfChapter() {
    return {{"chapterId", 0, kChapterId},
            {"withdrawn", 0, 1},
            {"file name", "", kText},
            {"brief", "", kLongText},
            {"prices", Json::Object(), kEntries}};
}

Form OfAchievement() {
    return {{"achieveId", 0, kNumber},
            {"kind", "otherList", kText},
            {"picUrl chapterName", "", kText},
            {"description brief", "", kLongText},
            {"freeDiamond freeTicket", 0, kGift}};
}

bool IsWhole(const Json& value) { return value.GetKind() == Json::Kind::Int || value.GetKind() == Json::Kind::Long; }

std::string Shown(const Json& value) { return value.ToJson().substr(0, 40); }

std::string Wanted(const Json& like) {
    return like.IsText()     ? "a text, between quotation marks"
           : like.IsArray()  ? "a list, between [ and ]"
           : like.IsObject() ? "an object, between { and }"
                             : "like " + like.ToJson();
}

Json Checked(const std::string& name, const Json& given, const Json& like, double most) {
    // So "withdrawn": true passes where the default is 0, and is kept as 1.
    const Json value = given.GetKind() == Json::Kind::Bool ? Json(given.ToBool() ? 1 : 0) : given;
    // Only "score" may have a fraction, which ReadEdition rounds later.
    const bool isNumber = IsWhole(value) || (value.GetKind() == Json::Kind::Double && name == "score");
    if (IsWhole(like) ? !isNumber : value.GetKind() != like.GetKind())
        throw std::runtime_error(fmt::format("\"{}\" must be {}, not {}", name, Wanted(like), Shown(value)));
    // Texts are measured in UTF-16 units, lists and objects by their entries. The same limit then
    // serves for a length or for the value of a number.
    const std::size_t length = value.IsText() ? core::Utf16Length(value.TextView()) : value.Count();
    const double size = isNumber ? value.ToDouble() : static_cast<double>(length);
    if (size < 0 || size > most)
        throw std::runtime_error(isNumber
                                     ? fmt::format("\"{}\" is {}, and may be 0 to {}", name, size, most)
                                     : fmt::format("\"{}\" has a length of {}, and may have {}", name, size, most));
    return value;
}

using Mistakes = std::vector<std::string>;

// `what` is what mistakes call it.
Json Filled(const Json& written, const Form& form, const std::string& what, Mistakes& mistakes) {
    if (!written.IsObject()) throw std::runtime_error(Shown(written) + " must be an object, between { and }");
    Json filled = Json::Object();
    std::string known;
    for (const Members& each : form) {
        std::istringstream names(each.names);
        for (std::string name; names >> name;) {
            const Json* const value = written.Find(name);
            // The copy starts empty and takes only names of the form, so later steps can rely on
            // each of these being there and on nothing else.
            filled.Set(name, value ? Checked(name, *value, each.otherwise, each.most) : each.otherwise);
            known += " " + name;
        }
    }
    for (const Json::Member& each : written.Members())
        if (!filled.Find(each.key))
            mistakes.push_back(fmt::format("{} has no \"{}\"; it may have{}", what, each.key, known));
    return filled;
}

// By option. A chapter file writes them as text, and who writes a book may do so here too.
Json Prices(const Json& written) {
    Json prices = Json::Object();
    for (const auto& [option, price] : written.Members()) {
        Checked("the key of a price", option, "", kText);
        const std::string digits = price.ToText();
        // Nine digits make 999999999 at most, which fits an int, so std::stoi cannot overflow. A
        // sign or a point is refused as well.
        if (digits.empty() || digits.size() > 9 || digits.find_first_not_of("0123456789") != digits.npos)
            throw std::runtime_error(
                fmt::format("the price of \"{}\" must be a number of diamonds, not {}", option, Shown(price)));
        prices.Set(option, std::stoi(digits));
    }
    return prices;
}

// Of those that the library has, as it spells them.
std::string Categories(const std::string& written, Mistakes& mistakes) {
    std::vector<std::string> offered, found;
    for (const Json all = Json::Parse(libraryCategories); const Json& each : all.Items())
        offered.push_back(each.GetText("catName"));
    std::istringstream names(written);
    for (std::string each; std::getline(names, each, ',');) {
        const std::string_view name = core::Trim(each);
        // Both sides are compared in small letters, and the library's spelling is kept: where it
        // offers "Love", a written "love" becomes "Love". An empty piece, as after a last comma,
        // is no mistake.
        const auto known = std::ranges::find_if(
            offered, [name](const std::string& category) { return core::ToLower(category) == core::ToLower(name); });
        if (known != offered.end())
            found.push_back(*known);
        else if (!name.empty())
            mistakes.push_back(
                fmt::format("\"categorys\": the library has no \"{}\"; it may be {}", name, fmt::join(offered, ", ")));
    }
    return fmt::format("{}", fmt::join(found, ","));
}

template <class Change>
void FillEach(Json& record, const char* list, const Form& form, Mistakes& mistakes, Change change) {
    for (std::size_t i = 0; i < record[list].Count(); ++i) {
        const std::string what = fmt::format("entry {} of \"{}\"", i + 1, list);
        try {
            // The entry is built apart and replaces the written one only after `change` has
            // accepted it. `change` gets its number from 1, as the messages count.
            Json entry = Filled(record[list][i], form, what, mistakes);
            change(entry, i + 1);
            record.At(list).At(i) = std::move(entry);
        } catch (const std::runtime_error& error) {
            throw std::runtime_error(what + ": " + error.what());
        }
    }
}

}  // namespace

bool NamesFiles(const Json& book) {
    return std::ranges::any_of(book["chapters"].Items(), [](const Json& each) { return each.Find("file"); });
}

Json ReadEdition(const Json& written, const std::string& folder, std::set<std::int64_t> numbers,
                 std::vector<std::string>& mistakes) {
    Json named = written;
    for (const char* name : {"bookId", "bookName"})
        if (!written.Find(name)) named.Set(name, folder);
    // The two words become false and true, which Checked turns into 0 and 1; as texts it would
    // refuse them.
    if (const std::string type = written.GetText("readType"); type == "Common" || type == "TextRead")
        named.Set("readType", type == "TextRead");
    Json record = Filled(named, OfBook(), "book.json", mistakes);

    record.Set("categorys", Categories(record.GetText("categorys"), mistakes));
    for (const Json& number : record["free"].Items()) Checked("free", number, 1, kEntries);
    // The form has limited the list to two. One number alone is refused, and so is [3, 1]; [2, 2]
    // means the second chapter only.
    if (record["free"].Count() == 1 || record["free"][0].ToInt() > record["free"][1].ToInt())
        throw std::runtime_error("\"free\" must be like [1, 3]: the first chapter and the last one");
    // Checked has kept it within 0 to 2'000'000'000, so the rounded value fits an int.
    record.Set("score", static_cast<int>(std::lround(record.GetDouble("score"))));  // the app shows whole ones
    // It counts only when there are neither listed chapters nor numbered files, and is not kept in
    // the record.
    const int announced = std::max(1, record.GetInt("chapterCount"));
    record.Remove("chapterCount");
    if (record["chapters"].Count() == 0) {  // 1.json, 2.json and so on
        // Files with words for names have numbers above the limit and drop out here. With 1, 2 and
        // 5 left, these three are the chapters, whatever "chapterCount" says; with none left, 1 up
        // to `announced` are.
        numbers.erase(numbers.upper_bound(kMostChapters), numbers.end());
        if (numbers.empty())
            for (int number = 1; number <= announced; ++number) numbers.insert(number);
        for (const std::int64_t each : numbers)
            record.At("chapters").Add(Json::Object({{"file", std::to_string(each)}}));
    }

    // This must be asked before FillEach, which gives each chapter a "file" and would make the
    // answer yes for every book.
    const bool areNamed = NamesFiles(record);

    // What a cover says of a book whose record leaves it out. One without any brief says "loading..." for good.
    const auto fill = [](Json& of, const char* name, const Json& otherwise) {
        // After Filled, a member left out and one written as "" or 0 look the same, so both get
        // this value.
        if (of[name] == Json("") || of[name] == Json(0)) of.Set(name, otherwise);
    };
    fill(record, "updateWeekday", record.GetInt("updateStatus") == 1 ? "Complete" : "More to come");
    const std::string brief = record.GetText("brief").empty() ? " " : record.GetText("brief");
    std::set<std::string> files;
    Json listed = Json::Array(), gone = Json::Array();
    FillEach(record, "chapters", OfChapter(), mistakes, [&](Json& chapter, std::size_t number) {
        // When chapters are counted, withdrawn ones count too: the third entry is file "3" even if
        // the second has gone.
        const std::string file = areNamed ? core::ToLower(chapter.GetText("file")) : std::to_string(number);
        if (!IsChapterName(file))
            throw std::runtime_error(
                fmt::format("its \"file\" is \"{}\", and must be like \"harbour\" for chapters/harbour.json: letters "
                            "from a to z, digits, - and _",
                            file));
        // The name of a withdrawn chapter is not put into `files`, so the same file may stand once
        // more as a chapter that stays.
        if (!chapter.GetInt("withdrawn") && !files.insert(file).second)
            throw std::runtime_error(fmt::format(
                "\"{}\" is listed twice; delete one, or add \"withdrawn\": true where the chapter has gone", file));
        chapter.Set("file", file).Set("fileNumber", NumberOf(file)).Set("entry", number);
        fill(chapter, "chapterId", NumberOf(file));
        // The title follows the place among those that stay. After one that stays and one that is
        // withdrawn, the third entry is "Chapter 2", though its "entry" is 3.
        fill(chapter, "name", fmt::format("Chapter {}", listed.Count() + 1));
        fill(chapter, "brief", brief);
        chapter.Set("prices", Prices(chapter["prices"]));
        (chapter.GetInt("withdrawn") ? gone : listed).Add(chapter);
    });
    if (listed.Count() == 0) throw std::runtime_error("\"chapters\" must list one that stays, be it only announced");
    record.Set("chapters", listed).Set("packed", Json::Object({{"gone", gone}}));
    // Three minutes for each chapter that stays, so 12 chapters make 36.
    fill(record, "minutes", 3 * listed.Count());
    FillEach(record, "achievements", OfAchievement(), mistakes, [](Json& achievement, std::size_t) {
        const std::string kind = achievement.GetText("kind");
        if (kind != "otherList" && kind != "posterList" && kind != "extraList")
            throw std::runtime_error("its \"kind\" must be otherList, posterList or extraList");
    });
    return record;
}

std::size_t TextSize(const Json& record) {
    std::size_t size = 0;
    // It looks at the record's own members and does not go down into "chapters" or "packed".
    // PackChanged adds this up over all books to find the room that is left.
    for (const auto& [name, value] : record.Members()) size += value.TextView().size();
    return size;
}

}  // namespace pack
