#include "Chapters.h"

#include <fmt/core.h>

#include <algorithm>
#include <set>
#include <stdexcept>

#include "core/Digest.h"

namespace pack {

using core::Json;

namespace {

// Sentences, which are what readers see.
using Lines = std::set<std::string>;

void AddLines(const Json& value, Lines& lines) {
    if (std::ranges::any_of(value.TextView(), [](unsigned char c) { return c == ' ' || c >= 128; }))
        lines.insert(value.ToText());
    for (const Json& each : value.Items()) AddLines(each, lines);
    for (const Json::Member& each : value.Members()) AddLines(each.value, lines);
}

Lines LinesOf(const std::string& text) {
    Lines lines;
    try {
        AddLines(Json::Parse(text)["content"], lines);
    } catch (const core::JsonError&) {  // its writer is told
    }
    return lines;
}

// Above 0 when more than half of a story's lines are there, and 0 when it is just half.
std::ptrdiff_t BeyondHalf(const Lines& story, const Lines& there) {
    return 2 * std::ranges::count_if(story, [&](const std::string& line) { return there.contains(line); }) -
           std::ssize(story);
}

// A file keeps its number, also one that book.json gave it.
void CheckNumbers(const Chapters& before, const Chapters& now) {
    std::map<std::string, std::int64_t> known;  // to readers
    for (const std::vector<Chapter>* const chapters : {&before.gone, &before.listed})
        for (const Chapter& each : *chapters)
            if (!each.texts.All().empty()) known[each.file] = each.id;
    Json entries = Json::Array();
    bool isSame = true;
    for (const Chapter& each : now.listed) {
        const std::int64_t id = known.contains(each.file) ? known[each.file] : each.id;
        isSame &= id == each.id;
        Json entry = Json::Object({{"file", each.file}});
        if (id != NumberOf(each.file)) entry.Set("chapterId", id);
        entries.Add(entry);
    }
    if (!isSame)
        throw std::runtime_error("readers know some chapters by another number: let \"chapters\" list them as " +
                                 entries.ToJson() + ", each with all else that it has");
}

// What has been out is there, under the name by which readers know it, or taken out of the list alone.
void CheckNames(const Chapters& before, const Chapters& now, const Drafts& drafts, bool areNamed) {
    const auto misspelt = std::ranges::find_if(now.listed, [&](const Chapter& each) {  // or it is announced
        return !drafts.contains(each.file) && !std::ranges::count(before.listed, each.file, &Chapter::file);
    });
    for (const Chapter& each : before.listed) {
        if (each.texts.All().empty()) continue;
        const Chapter* const same = now.Find(each.id);
        const std::string& file = same ? same->file : each.file;
        if (!drafts.contains(file))
            throw std::runtime_error(fmt::format(
                "chapters/{0}.json is missing, and readers know the chapter by that name: call it {0}.json again, in "
                "\"chapters\" too. To take it out, let its file stay, be it empty, and list all others",
                file));
        if (!same && !areNamed)
            throw std::runtime_error(fmt::format(
                "\"chapters\" has no entry for {}.json, which readers have: list all files, each by its \"file\"",
                file));
        if (!same && misspelt != now.listed.end())
            throw std::runtime_error(
                fmt::format("\"chapters\" has no entry for {}.json, which readers have, and one for {}.json, which is "
                            "missing: write its name as it is, or announce that chapter with the next edition",
                            file, misspelt->file));
    }
}

// Whoever numbers the files anew to make room for one moves their texts to other names. Texts may also become a part of
// another chapter, begin a new one as a copy, and stay behind as one.
void CheckTexts(const Chapters& before, const Chapters& now, const Drafts& drafts) {
    const auto isListed = [&](const std::string& file) {
        return std::ranges::count(now.listed, file, &Chapter::file) > 0;
    };
    std::map<std::string, Lines> today;
    for (const auto& [file, draft] : drafts) today[file] = LinesOf(draft.text);
    std::map<std::string, Lines> last;  // by the names of today
    for (const std::vector<Chapter>* const chapters : {&before.listed, &before.gone})
        for (const Chapter& each : *chapters) {
            if (each.file.empty()) continue;
            const Chapter* const same = now.Find(each.id);
            last[same ? same->file : each.file] = LinesOf(each.texts.Newest());
        }
    for (const auto& [file, story] : last) {
        const bool isThere = BeyondHalf(story, today[file]) >= 0;
        if (story.empty() || (isThere && isListed(file))) continue;
        for (const auto& [other, lines] : today) {
            if (other == file || BeyondHalf(story, lines) <= 0) continue;
            const Lines own = last.contains(other) ? last.at(other) : Lines();
            const bool hadIt = BeyondHalf(story, own) > 0;
            const bool takesItIn = !isListed(file) && BeyondHalf(own, lines) > 0;
            if (hadIt || takesItIn) continue;
            if (isListed(other) || (!isThere && IsNumber(other)))  // whose entry is still to be written
                throw std::runtime_error(fmt::format(
                    "chapters/{1}.json has what was in {0}.json, and readers know the chapter by that name: call it "
                    "{0}.json again, in \"chapters\" too. That lists all files in reading order, as "
                    "{{\"file\": \"{0}\"}}, so a new chapter may have any other name",
                    file, other));
        }
    }
}

}  // namespace

bool IsChapterName(std::string_view name) {
    return !name.empty() && std::ranges::all_of(name, [](unsigned char c) {
        return (c < 128 && std::isalnum(c)) || c == '-' || c == '_';
    });
}

bool IsNumber(const std::string& file) {
    return !file.empty() && file[0] != '0' && file.size() < 10 && file.find_first_not_of("0123456789") == file.npos;
}

std::int64_t NumberOf(const std::string& file) {
    return IsNumber(file) ? std::stoll(file) : 1 << 30 | core::Crc32(file) >> 2;
}

std::string StemOf(const std::string& book, std::int64_t place) {
    return fmt::format("chapters/{}_{}_0_", book, place);
}

Chapters::Chapters(const Json& record, const fs::path& content) {
    const std::string book = record.GetText("bookId");
    // Editions from before the files had names were counted, and nobody knows that of a chapter which is gone.
    const auto read = [&](const Json& each, std::int64_t place) {
        const std::string file = each.Find("file") || place < 0 ? each.GetText("file") : std::to_string(place);
        return Chapter{file, each.GetLong("chapterId"), each, {content, StemOf(book, place), each["texts"]}};
    };
    for (std::int64_t place = 0; const Json& each : record["chapters"].Items()) listed.push_back(read(each, ++place));
    for (const Json& each : record["packed"]["gone"].Items()) gone.push_back(read(each, -each.GetLong("chapterId")));
}

const Chapter* Chapters::Find(std::int64_t id) const {
    const auto found = std::ranges::find(listed, id, &Chapter::id);
    return found == listed.end() ? nullptr : &*found;
}

void Chapters::GoOnFrom(Chapters before, const Drafts& drafts, bool areNamed) {
    CheckNumbers(before, *this);
    CheckNames(before, *this, drafts, areNamed);
    CheckTexts(before, *this, drafts);
    for (std::vector<Chapter>* const chapters : {&before.listed, &before.gone})
        for (Chapter& each : *chapters) {
            const auto same = std::ranges::find(listed, each.id, &Chapter::id);
            if (same != listed.end())
                same->texts = std::move(each.texts);
            else if (!each.texts.All().empty())
                gone.push_back(std::move(each));
        }
}

}  // namespace pack
