#include "Chapters.h"

#include <fmt/core.h>

#include <algorithm>
#include <functional>
#include <list>
#include <set>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "core/Digest.h"
#include "core/Utf.h"

namespace pack {

using core::Json;

namespace {

using Places = std::set<std::pair<std::string, std::int64_t>>;  // files, each with the id of a chapter

// Sentences, which are what readers see.
std::set<std::string> LinesOf(const std::string& text) {
    std::set<std::string> lines;
    try {
        AddTexts(Json::Parse(text)["content"], lines);
    } catch (const core::JsonError&) {  // its writer is told; what stands between quotation marks tells enough
        std::istringstream parts(text);
        for (std::string part; std::getline(parts, part, '"');) lines.insert(core::ToLower(part));
    }
    std::erase_if(lines, [](const std::string& line) {
        return std::ranges::none_of(line, [](unsigned char c) { return c == ' ' || c >= 128; });
    });
    return lines;
}

// Where the last text of each chapter is: more than half of the lines that no other one has, for days may repeat.
Places FindTexts(const Chapters& known, const Sources& sources) {
    std::map<std::string, std::int64_t> owners;  // of lines; 0: several chapters
    for (const Chapter& each : known)
        if (!each.IsWithdrawn())
            for (const std::string& line : LinesOf(each.texts.Newest()))
                if (const auto [owner, isNew] = owners.emplace(line, each.id); !isNew) owner->second = 0;
    std::map<std::int64_t, int> lengths;
    for (const auto& [line, id] : owners) ++lengths[id];

    Places found;
    for (const auto& [file, source] : sources) {
        std::map<std::int64_t, int> there;
        for (const std::string& line : LinesOf(source.text))
            if (const auto owner = owners.find(line); owner != owners.end() && owner->second != 0)
                if (const std::int64_t id = owner->second; 2 * ++there[id] > lengths[id]) found.emplace(file, id);
    }
    return found;
}

// The same for all files of a row, as chapter-9 and chapter-10. A longer number is a date.
std::string RowOf(const std::string& file) {
    const std::size_t number = file.find_last_not_of("0123456789") + 1, digits = file.size() - number;
    return digits == 0 || digits > 4 ? file : file.substr(0, number) + "#";
}

// What book.json says of a chapter, or a file that it does not name. GoOn finds out the rest, pass by pass.
struct Entry {
    std::string file;
    Chapter* said = nullptr;  // all that book.json says; null when it does not name the file
    bool isWithdrawn = false;
    bool isGone = false;  // withdrawn, and without a file: it needs none, and another chapter may have the name
    bool isNew = false;   // its writer says so, by a number that no chapter has

    const Chapter* chapter = nullptr;  // which of those that readers know it is; null: a new one, or a draft
    std::int64_t id = 0;               // by which readers know it, or will
    const Chapter* titled = nullptr;   // whose title and prices it is to have
};
using Entries = std::list<Entry>;

Entries ReadEntries(Chapters& now, const Chapters& known, const Sources& sources) {
    std::set<std::string> files;
    for (const Chapter& each : now)
        if (!each.IsWithdrawn()) files.insert(each.file);
    Entries entries;
    for (Chapter& each : now) {
        const bool isGone = each.IsWithdrawn() && (!sources.contains(each.file) || files.contains(each.file));
        const bool isNew = each.id != NumberOf(each.file) && !std::ranges::count(known, each.id, &Chapter::id);
        entries.push_back({each.file, &each, each.IsWithdrawn(), isGone, isNew});
    }
    for (const auto& [file, source] : sources)
        if (!files.contains(file)) entries.push_back({file});  // where only a withdrawn chapter has its name, too
    return entries;
}

// --- Which chapter is each entry?

struct Match {
    int likeness;
    Entry* entry;
    const Chapter* chapter;
};

// What speaks for an entry being a chapter: its text more than its number and its file's name together.
constexpr int kLastResort = 1, kName = 2, kNumber = 4, kText = 8;

// `hasText`: the entry's file has the text that readers know. `unnamed`: what that tells when book.json lacks the file.
int Likeness(const Entry& entry, const Chapter& chapter, bool hasText, int unnamed) {
    const bool hasNumber = entry.said && entry.said->id == chapter.id;
    const int said = (entry.file == chapter.file ? kName : 0) + (hasNumber ? kNumber : 0);
    if (entry.isGone || (entry.isWithdrawn && chapter.IsWithdrawn())) return 2 * said;  // no text tells
    if (!hasText || (entry.isWithdrawn && said == 0)) return said;
    // Where a row is numbered anew, its last file has no entry yet, or one with the next number.
    if (RowOf(entry.file) == RowOf(chapter.file)) return said + kText;
    if (!entry.said) return unnamed;
    return said + (entry.isNew ? kName : kText);  // a new chapter may begin as a copy
}

// All that may be, the best first.
std::vector<Match> FindMatches(Entries& entries, const Chapters& known, const Sources& sources) {
    const Places texts = FindTexts(known, sources);
    const auto isFileGone = [&](const Chapter& each) { return !each.IsWithdrawn() && !sources.contains(each.file); };
    // A file without an entry is a backup, unless the chapter's own one has gone. But where none has gone, a row may
    // have grown, and its end be called finale.json now.
    const int backup = std::ranges::any_of(known, isFileGone) ? 0 : kLastResort;
    std::vector<Match> matches;
    for (Entry& entry : entries)
        for (auto each = known.rbegin(); each != known.rend(); ++each) {
            const bool hasText = texts.contains({entry.file, each->id});
            if (const int likeness = Likeness(entry, *each, hasText, isFileGone(*each) ? kText : backup))
                matches.push_back({likeness, &entry, &*each});
        }
    std::ranges::stable_sort(matches, std::greater(), &Match::likeness);
    return matches;
}

// Gives each entry the chapter that it is most like, and each chapter to one entry. For files get other names, also
// such as another one had, and rows are numbered anew. When tide.json is called flood.json, and a new tide.json is
// written, the entry of "tide" has the name and the number of the chapter that readers know, but that of "flood" has
// its text. So flood is that chapter, and tide a new one.
void FindChapters(Entries& entries, const Chapters& known, const Sources& sources) {
    const std::vector<Match> matches = FindMatches(entries, known, sources);
    const auto isFound = [&](const Chapter* chapter) { return std::ranges::count(entries, chapter, &Entry::chapter); };
    for (const auto& [likeness, entry, chapter] : matches)
        if (!entry->chapter && !isFound(chapter)) entry->chapter = chapter;
    // Of two that were joined the later one counts, or its readers would miss it. The other one may have a copy.
    for (const auto& [likeness, entry, chapter] : matches)
        if (!entry->isGone && likeness >= kText && !isFound(chapter) &&
            (!entry->chapter || chapter->place > entry->chapter->place))
            entry->chapter = chapter;
}

// --- What does the list lack?

// Each chapter that readers know gets an entry, in front of the one that follows it.
void AddMissing(Entries& entries, const Chapters& known) {
    auto next = entries.end();
    for (auto each = known.rbegin(); each != known.rend(); ++each) {
        auto entry = std::ranges::find(entries, &*each, &Entry::chapter);
        if (entry == entries.end()) {
            // It has no file, either. Perhaps that was forgotten, but not where another chapter has its name.
            const auto hasName = [&](const Entry& other) { return !other.isWithdrawn && other.file == each->file; };
            const bool isWithdrawn = std::ranges::any_of(entries, hasName);
            entry = entries.insert(next, {.file = each->file, .isWithdrawn = isWithdrawn, .chapter = &*each});
        } else if (!entry->said) {
            entries.splice(next, entries, entry);
        }
        if (!entry->said) entry->isWithdrawn |= each->IsWithdrawn();  // until its entry says that it is back
        next = entry;
    }
}

// --- What is it to say?

// A new chapter may have said the number of another one.
std::int64_t FreeNumber(const Chapter& said, std::set<std::int64_t>& taken) {
    std::int64_t number = said.id;
    for (std::string name = said.file; !taken.insert(number).second; name += '+') number = NumberOf(name);
    return number;
}

// Readers know a chapter by its number, so it keeps that, whatever its entry says.
void GiveNumbers(Entries& entries, const Chapters& known) {
    std::set<std::int64_t> taken;
    for (const Chapter& each : known) taken.insert(each.id);
    for (Entry& each : entries) {
        each.id = each.chapter ? each.chapter->id : FreeNumber(*each.said, taken);
        // What has another chapter's number speaks of that one.
        const bool isOfAnother = !each.said || (each.said->id != each.id && taken.contains(each.said->id));
        each.titled = each.chapter && isOfAnother ? each.chapter : each.said;
    }
}

// Its entry is there, and has the number by which readers know it.
bool IsRight(const Entry& entry) { return entry.said && entry.said->id == entry.id; }

std::string TitleOf(const Chapter& chapter) { return chapter.record.GetText("name"); }
bool HasPlainTitle(const Chapter& chapter) {  // which it gets without one
    const std::string title = TitleOf(chapter);
    return chapter.IsWithdrawn() ? RowOf(title) == "Chapter #" : title == fmt::format("Chapter {}", chapter.place);
}

Json Shown(const Entry& entry) {
    Json shown = Json::Object({{"file", entry.file}, {"chapterId", entry.id}});
    // A title that counts, as "Night 2", belongs to its place.
    const bool counts = entry.said && entry.chapter && RowOf(TitleOf(*entry.said)) == RowOf(TitleOf(*entry.chapter));
    const Chapter& titled = counts ? *entry.said : *entry.titled;
    if (!HasPlainTitle(titled) || (entry.chapter && !HasPlainTitle(*entry.chapter))) shown.Set("name", TitleOf(titled));
    if (const Json& prices = entry.titled->record["prices"]; prices != Json::Object()) shown.Set("prices", prices);
    if (entry.isWithdrawn) shown.Set("withdrawn", true);
    return shown;
}

// Shows the whole list, or only what has no entry yet when all others are right.
std::string WhatToSay(const Entries& entries, const Sources& sources, bool areNamed) {
    const bool isWhole =
        !areNamed || std::ranges::any_of(entries, [](const Entry& each) { return each.said && !IsRight(each); });
    Json shown = Json::Array();
    for (const Entry& each : entries) {
        // What has no file is no chapter yet, unless its entry names it.
        const bool isThere = each.chapter || sources.contains(each.file) || (areNamed && IsRight(each));
        if (isThere && (isWhole || !each.said)) shown.Add(Shown(each));
    }
    return fmt::format(
        "readers know each chapter by its \"chapterId\", so let \"chapters\" {} {}, in reading order, and keep what "
        "else your entries say. Where a number stands at the wrong file, move it; give a new chapter one that no "
        "other has; and if a chapter shall go, add \"withdrawn\": true to its entry",
        isWhole ? "be" : "also have", shown.ToJson());
}

}  // namespace

bool IsChapterName(std::string_view name) {
    return !name.empty() && std::ranges::all_of(name, [](unsigned char c) {
        return (c < 128 && std::isalnum(c)) || c == '-' || c == '_';
    });
}

std::string ChapterName(const fs::path& file) { return core::ToLower(file.stem().native()); }
bool IsChapter(const fs::path& file) { return EndsIn(file, {".json"}) && IsChapterName(ChapterName(file)); }

void AddTexts(const Json& value, std::set<std::string>& texts) {
    if (value.IsText()) texts.insert(core::ToLower(value.TextView()));
    for (const Json& each : value.Items()) AddTexts(each, texts);
    for (const Json::Member& each : value.Members()) AddTexts(each.value, texts);
}

std::int64_t NumberOf(const std::string& file) {
    const bool isNumber = file[0] > '0' && file.size() < 10 && file.find_first_not_of("0123456789") == file.npos;
    return isNumber ? std::stoll(file) : 1 << 30 | core::Crc32(file) >> 2;
}

std::string StemOf(const std::string& book, std::int64_t place) {
    return fmt::format("chapters/{}_{}_0_", book, place);
}

Chapters ReadChapters(const Json& record, const fs::path& content) {
    Chapters chapters;
    const auto read = [&](const Json& each, std::int64_t place) {
        // Editions from before the files had names were counted.
        const std::string file = each.Find("file") ? each.GetText("file") : std::to_string(place);
        const std::string stem = StemOf(record.GetText("bookId"), place);
        chapters.push_back({file, each.GetLong("chapterId"), place, each, {content, stem, each["texts"]}});
    };
    for (const Json& each : record["packed"]["gone"].Items()) read(each, -each.GetLong("chapterId"));
    for (std::int64_t place = 0; const Json& each : record["chapters"].Items()) read(each, ++place);
    std::ranges::stable_sort(chapters, {}, [](const Chapter& each) { return each.record.GetInt("entry"); });
    return chapters;
}

void GoOn(Chapters& now, Chapters known, const Sources& sources, bool areNamed) {
    for (const Chapter& last : known)  // whose texts may be damaged
        for (Chapter& each : now)
            if (each.id == last.id && last.record["texts"].Count() > 0) each.before = last.record;
    std::erase_if(known, [](const Chapter& each) { return each.texts.All().empty(); });
    for (const Chapter& each : known) {
        const auto isIts = [&](const Chapter& entry) { return entry.file == each.file || entry.id == each.id; };
        if (each.IsWithdrawn() && !each.record.Find("withdrawn") && std::ranges::none_of(now, isIts))
            now.insert(now.begin(), each);  // earlier packers let its entry go
    }
    Entries entries = ReadEntries(now, known, sources);
    FindChapters(entries, known, sources);
    AddMissing(entries, known);
    // The rest are drafts, and withdrawn ones that nobody knows.
    std::erase_if(entries, [](const Entry& each) { return !each.chapter && (!each.said || each.isWithdrawn); });
    GiveNumbers(entries, known);
    if (!std::ranges::all_of(entries, IsRight)) throw std::runtime_error(WhatToSay(entries, sources, areNamed));
    for (const Entry& each : entries)
        if (each.chapter) each.said->texts = each.chapter->texts;
}

}  // namespace pack
