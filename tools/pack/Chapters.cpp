#include "Chapters.h"

#include <fmt/core.h>

#include <algorithm>
#include <list>
#include <set>
#include <stdexcept>
#include <tuple>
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
    } catch (const core::JsonError&) {  // its writer is told
    }
    std::erase_if(lines, [](const std::string& line) {
        return std::ranges::none_of(line, [](unsigned char c) { return c == ' ' || c >= 128; });
    });
    return lines;
}

// Where the last text of each chapter is: more than half of the lines that no other one has, for days may repeat.
Places FindTexts(const Chapters& known, const Drafts& drafts) {
    std::map<std::string, std::int64_t> owners;  // of lines; 0: several chapters
    for (const Chapter& each : known)
        if (!each.IsWithdrawn())
            for (const std::string& line : LinesOf(each.texts.Newest()))
                if (const auto [owner, isNew] = owners.emplace(line, each.id); !isNew) owner->second = 0;
    std::map<std::int64_t, int> lengths;
    for (const auto& [line, id] : owners) ++lengths[id];

    Places found;
    for (const auto& [file, draft] : drafts) {
        std::map<std::int64_t, int> there;
        for (const std::string& line : LinesOf(draft.text))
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

// What book.json says of a chapter. A file that it does not name has an entry without a number.
struct Entry {
    std::string file;
    std::int64_t id = 0;
    bool isWithdrawn = false;
    const Chapter* said = nullptr;     // all of that; null without an entry
    const Chapter* chapter = nullptr;  // which of those that readers know it is; null: a new one
    bool hasFile = true;               // what is withdrawn needs none, and another chapter may have its name
    // By a number that no chapter has, its writer says that it is new. A file without an entry may be a backup.
    bool isNew = false;
};
using Entries = std::list<Entry>;

std::string TitleOf(const Chapter& chapter) { return chapter.record.GetText("name"); }
bool HasPlainTitle(const Chapter& chapter) {  // which it gets without one
    const std::string title = TitleOf(chapter);
    return chapter.IsWithdrawn() ? RowOf(title) == "Chapter #" : title == fmt::format("Chapter {}", chapter.place);
}

constexpr int kName = 1, kNumber = 2, kText = 4;

// How much speaks for an entry being that chapter. `hasText`: its file has the text that readers know.
int Likeness(const Entry& entry, const Chapter& chapter, bool hasText, bool isFileGone) {
    const int said = (entry.file == chapter.file ? kName : 0) + (entry.id == chapter.id ? kNumber : 0);
    if (!entry.hasFile || (entry.isWithdrawn && chapter.IsWithdrawn())) return 2 * said;
    if (!hasText || (entry.isWithdrawn && said == 0)) return said;
    // Where a row is numbered anew, its last file has no entry yet, or one with the next number.
    if (!entry.isNew || RowOf(entry.file) == RowOf(chapter.file)) return said + kText;
    return entry.id != 0 ? said + kName : isFileGone ? kText : 0;
}

// Files get other names, also such as another one had, and rows are numbered anew. When tide.json is called flood.json,
// and a new tide.json is written, the entry of "tide" has the name and the number of the chapter that readers know, but
// that of "flood" has its text. So flood is that chapter, and tide a new one.
void FindChapters(Entries& entries, const Chapters& known, const Drafts& drafts) {
    std::set<std::string> files;
    for (const Entry& each : entries)
        if (!each.isWithdrawn) files.insert(each.file);
    const Places texts = FindTexts(known, drafts);
    std::vector<std::tuple<int, Entry*, const Chapter*>> pairs;
    for (Entry& entry : entries) {
        entry.isNew = entry.id != NumberOf(entry.file) && !std::ranges::count(known, entry.id, &Chapter::id);
        entry.hasFile = !entry.isWithdrawn || (drafts.contains(entry.file) && !files.contains(entry.file));
        for (auto each = known.rbegin(); each != known.rend(); ++each)
            if (const int likeness =
                    Likeness(entry, *each, texts.contains({entry.file, each->id}), !drafts.contains(each->file)))
                pairs.emplace_back(likeness, &entry, &*each);
    }
    std::ranges::stable_sort(pairs, {}, [](const auto& pair) { return -std::get<int>(pair); });
    const auto isFound = [&](const Chapter* chapter) { return std::ranges::count(entries, chapter, &Entry::chapter); };
    for (const auto& [likeness, entry, chapter] : pairs)
        if (!entry->chapter && !isFound(chapter)) entry->chapter = chapter;
    // Of two that were joined the later one counts, or its readers would miss it.
    for (const auto& [likeness, entry, chapter] : pairs)
        if (entry->hasFile && likeness >= kText && !isFound(chapter) &&
            (!entry->chapter || chapter->place > entry->chapter->place))
            entry->chapter = chapter;
}

}  // namespace

bool IsChapterName(std::string_view name) {
    return !name.empty() && std::ranges::all_of(name, [](unsigned char c) {
        return (c < 128 && std::isalnum(c)) || c == '-' || c == '_';
    });
}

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

void GoOn(Chapters& now, Chapters known, const Drafts& drafts, bool areNamed) {
    std::erase_if(known, [](const Chapter& each) { return each.texts.All().empty(); });
    for (Chapter& each : known) {
        const auto isIts = [&](const Chapter& entry) { return entry.file == each.file || entry.id == each.id; };
        if (each.IsWithdrawn() && !each.record.Find("withdrawn") && std::ranges::none_of(now, isIts))
            now.insert(now.begin(), each);  // earlier packers let its entry go
    }

    Entries entries;
    for (const Chapter& each : now) entries.push_back({each.file, each.id, each.IsWithdrawn(), &each});
    for (const auto& [file, draft] : drafts)
        if (!std::ranges::count(now, file, &Chapter::file)) entries.push_back({file});
    FindChapters(entries, known, drafts);

    // What book.json lacks comes in front of the chapter that follows.
    std::set<std::int64_t> taken{0};
    auto next = entries.end();
    for (auto each = known.rbegin(); each != known.rend(); ++each) {
        taken.insert(each->id);
        auto entry = std::ranges::find(entries, &*each, &Entry::chapter);
        if (entry == entries.end()) {  // it has no file, either; perhaps that was forgotten
            const auto hasName = [&](const Entry& other) { return !other.isWithdrawn && other.file == each->file; };
            entry = entries.insert(next, {each->file, 0, std::ranges::any_of(entries, hasName), nullptr, &*each});
        } else if (entry->id == 0) {
            entries.splice(next, entries, entry);
        }
        if (entry->id == 0) entry->isWithdrawn |= each->IsWithdrawn();
        next = entry;
    }

    bool isRight = true;
    Json all = Json::Array(), missing = Json::Array();
    for (const Entry& each : entries) {
        if (!each.chapter && (each.id == 0 || each.isWithdrawn)) continue;  // a draft, or nobody knows it
        std::int64_t id = each.chapter ? each.chapter->id : each.id;        // of a new one perhaps that of another
        for (std::string name = each.file; !each.chapter && !taken.insert(id).second; name += '+') id = NumberOf(name);
        isRight &= each.id == 0 || each.id == id;
        // What has no file is no chapter yet, unless its entry names it.
        if (!each.chapter && !drafts.contains(each.file) && (!areNamed || each.id != id)) continue;
        Json entry = Json::Object({{"file", each.file}, {"chapterId", id}});
        // What has another chapter's number speaks of that one.
        const Chapter& told = each.chapter && each.id != id && taken.contains(each.id) ? *each.chapter : *each.said;
        // A title that counts, as "Night 2", belongs to its place.
        const bool counts = each.said && each.chapter && RowOf(TitleOf(*each.said)) == RowOf(TitleOf(*each.chapter));
        const Chapter& titled = counts ? *each.said : told;
        if (!HasPlainTitle(titled) || (each.chapter && !HasPlainTitle(*each.chapter)))
            entry.Set("name", TitleOf(titled));
        if (told.record["prices"] != Json::Object()) entry.Set("prices", told.record["prices"]);
        if (each.isWithdrawn) entry.Set("withdrawn", true);
        all.Add(entry);
        if (each.id == 0) missing.Add(entry);
    }
    if (isRight && missing.Count() == 0) {
        for (auto entry = entries.begin(); Chapter & each : now)
            if (const Chapter* const chapter = entry++->chapter) each.texts = chapter->texts;
        return;
    }
    const bool isWhole = !isRight || !areNamed;
    throw std::runtime_error(fmt::format(
        "readers know each chapter by its \"chapterId\", so let \"chapters\" {} {}, in reading order, and keep what "
        "else your entries say. Where a number stands at the wrong file, move it; give a new chapter one that no "
        "other has; and if a chapter shall go, add \"withdrawn\": true to its entry",
        isWhole ? "be" : "also have", (isWhole ? all : missing).ToJson()));
}

}  // namespace pack
