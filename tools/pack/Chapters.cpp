#include "Chapters.h"

#include <fmt/core.h>

#include <algorithm>
#include <set>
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

using Ids = std::map<std::string, std::int64_t>;

// Which chapter each file is. Somebody may have given a file another name, or numbered a row anew, to make room or to
// close a gap.
Ids WhatFilesAre(const Chapters& now, const Chapters& known, const Drafts& drafts) {
    std::map<std::int64_t, std::string> last;  // where the chapters were that readers know
    std::set<std::int64_t> taken;
    for (const Chapter& each : known) {
        taken.insert(each.id);
        if (!each.IsWithdrawn()) last[each.id] = each.file;
    }
    Places said;
    for (const Chapter& each : now)
        if (!each.IsWithdrawn()) said.emplace(each.file, each.id);

    Ids ids;
    const auto take = [&](const std::string& file, std::int64_t id) {
        if (last.contains(id) && ids.emplace(file, id).second) last.erase(id);
    };
    const Places texts = FindTexts(known, drafts);
    for (const auto& [file, id] : texts)  // the best clue: "chapters" says so, and the text is there
        if (said.contains({file, id})) take(file, id);
    for (const auto& [file, id] : texts)  // it has moved there
        if (last.contains(id) && (!drafts.contains(last[id]) || RowOf(file) == RowOf(last[id]))) take(file, id);
    for (const Chapter& each : known)  // "chapters" says so, as before
        if (said.contains({each.file, each.id})) take(each.file, each.id);
    for (const auto& [file, id] : said) take(file, id);
    for (const Chapter& each : known) take(each.file, each.id);
    const auto place = [&](std::int64_t id) { return std::ranges::find(known, id, &Chapter::id)->place; };
    for (const auto& [file, id] : texts)  // of two that were joined the later one counts, or its readers would miss it
        if (last.contains(id) && ids.contains(file) && place(id) > place(ids[file])) ids[file] = id;

    for (auto [file, id] : said) {  // a new chapter, perhaps with the number of another one
        if (ids.contains(file) || (taken.contains(id) && !drafts.contains(file))) continue;
        for (std::string name = file; taken.contains(id); name += '+') id = NumberOf(name);
        taken.insert(ids[file] = id);
    }
    return ids;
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
    return chapters;
}

void GoOn(Chapters& now, Chapters known, const Drafts& drafts, bool areNamed) {
    std::erase_if(known, [](const Chapter& each) { return each.texts.All().empty(); });
    const auto find = [&](const Chapter& each) {  // of two entries with its number, the one for its file
        const auto isSame = [&](const Chapter& entry) { return entry.id == each.id && entry.file == each.file; };
        const auto same = std::ranges::find_if(now, isSame);
        return same != now.end() ? same : std::ranges::find(now, each.id, &Chapter::id);
    };
    const auto isMissing = [&](const Chapter& each) { return find(each) == now.end(); };
    for (Chapter& each : known) {
        const auto isBack = [&](const Chapter& entry) { return !entry.IsWithdrawn() && entry.file == each.file; };
        if (!isMissing(each))
            each.place = find(each)->place;
        else if (const auto entry = std::ranges::find_if(now, isBack); entry != now.end())
            each.place = entry->place;  // and the number was forgotten
        else if (each.IsWithdrawn() && !each.record.Find("withdrawn"))
            now.push_back(each);  // earlier packers let its entry go
    }

    Ids ids = WhatFilesAre(now, known, drafts);
    std::vector<Json> shown;  // entries in reading order
    const auto show = [&](std::size_t at, const std::string& file, std::int64_t id, bool isWithdrawn) {
        Json entry = Json::Object({{"file", file}, {"chapterId", id}});
        if (isWithdrawn) entry.Set("withdrawn", true);
        shown.insert(shown.begin() + static_cast<std::ptrdiff_t>(at), entry);
    };
    bool isRight = true;
    for (const Chapter& each : now) {
        if (each.IsWithdrawn()) continue;
        const auto own = ids.extract(each.file);
        // Without a list, one that has no file is no chapter yet.
        if (own && (areNamed || drafts.contains(each.file) || std::ranges::count(known, own.mapped(), &Chapter::id)))
            show(shown.size(), each.file, own.mapped(), false);
        isRight &= own && own.mapped() == each.id;
    }
    if (isRight && std::ranges::none_of(known, isMissing)) {
        for (Chapter& each : known) find(each)->texts = std::move(each.texts);
        return;
    }
    const bool isWhole = !isRight || !areNamed;
    if (!isWhole) shown.clear();
    std::size_t place = shown.size();  // in front of the chapter that follows
    for (auto each = known.rbegin(); each != known.rend(); ++each) {
        const auto isSame = [&](const Json& entry) { return entry.GetLong("chapterId") == each->id; };
        if (const auto same = std::ranges::find_if(shown, isSame); same != shown.end()) {
            place = static_cast<std::size_t>(same - shown.begin());
        } else if (isWhole || isMissing(*each)) {
            const auto file = std::ranges::find(ids, each->id, &Ids::value_type::second);  // one without an entry
            const bool isGone = file == ids.end();
            show(each->IsWithdrawn() ? shown.size() : place, isGone ? each->file : file->first, each->id, isGone);
        }
    }
    Json entries = Json::Array();
    for (const Json& each : shown) entries.Add(each);
    throw std::runtime_error(fmt::format(
        "readers know chapters by their \"chapterId\". Where a file has a new name, give its entry the number of "
        "the old one; else let \"chapters\" {} {}, in reading order, each with the title and prices that belong to "
        "its number. To take a chapter out, add \"withdrawn\": true to its entry",
        isWhole ? "be" : "also have", entries.ToJson()));
}

}  // namespace pack
