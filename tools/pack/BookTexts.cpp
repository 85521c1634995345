#include "BookTexts.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

#include "BookArt.h"
#include "BookScripts.h"
#include "Edition.h"
#include "Proofreading.h"
#include "core/Utf.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Json;

namespace {

// The text that readers have; null when there is none.
Json LastText(const Chapter& chapter) {
    return chapter.texts.All().empty() ? Json() : Json::Parse(chapter.texts.Newest());
}

}  // namespace

// --- What there is

BookTexts::BookTexts(BookFolder& folder, BookFiles& files, const Json& book, const Json& edition, const Json& last)
    : folder(folder), files(files), edition(edition), areNamed(NamesFiles(book)) {
    for (const fs::path& each :
         folder.FilesIn(folder / "chapters", IsChapter, "chapter (.json, named by letters, digits, - and _)")) {
        Source& source = sources[ChapterName(each)];
        source.path = each;
        // What came without a date is of 1970, and was read all the same.
        folder.Try(
            each, [&] { source.text = ReadText(each), source.changedAt = std::max(ChangedAt(each), std::int64_t{1}); });
    }
    for (const fs::path& each : Inside(folder / "chapters"))  // two with one name are there, and neither is taken
        if (IsChapter(each) && sources[ChapterName(each)].path != each) sources[ChapterName(each)] = {};
    chapters = ReadChapters(edition, files.content);
    GoOn(chapters, ReadChapters(last, files.content), sources, areNamed);
    for (Chapter& each : chapters) {
        if (const auto source = sources.find(each.file); source != sources.end()) each.source = &source->second;
        const bool isOut = !each.texts.All().empty();
        if (each.IsWithdrawn() || each.source || (!isOut && sources.empty())) continue;
        const char* const outcome = isOut ? "readers keep its last text. To take it out, let \"chapters\" list all "
                                            "files, and this one with \"withdrawn\": true"
                                          : "the chapter is only announced";
        folder.Note(folder / "chapters", {fmt::format("{}.json is missing, so {}", each.file, outcome)});
    }
    for (const auto& [file, source] : sources)  // a list of names may leave one out
        if (!areNamed && !std::ranges::count(chapters, file, &Chapter::file))
            folder.Note(folder / "book.json",
                        {fmt::format("\"chapters\" has no entry for {}.json, so it is a draft: to publish it, list all "
                                     "files, each by its \"file\"",
                                     file)});
}

void BookTexts::AddNames(std::set<std::string>& names) const {
    const auto add = [&](const std::string& text) {
        try {
            AddTexts(Json::Parse(text), names);
        } catch (const std::runtime_error&) {  // told already
        }
    };
    for (const auto& [file, source] : sources) add(source.text);
    for (const Chapter& each : chapters)
        if (!each.waits.empty()) add(each.texts.Newest());
}

// --- Which comes out

// What lacks nothing comes out. With any other text it depends on what readers have of the chapter:
//
//     nothing yet             it waits, and so do the new chapters behind it
//     its last text           it waits, unless it is a mend: that names nothing new, so they have all that it needs
//     one that has been lost  it comes out, since nothing could stay
void BookTexts::Choose(const BookScripts& scripts) {
    std::string gap;  // a new chapter that waits, as the reason for those behind it
    for (Chapter& each : chapters) {
        if (each.IsWithdrawn()) continue;
        if (each.source && each.source->changedAt > 0)
            folder.Try(each.source->path, [&] { each.written = Read(each); });
        const std::string lack = each.written.IsNull() ? "its file" : scripts.LackOf(each.written, LastText(each));
        if (!each.IsNew()) {
            gap.clear();
            if (!lack.empty() && !ComesOutAnyway(each)) each.waits = lack;
        } else if (!gap.empty()) {
            each.waits = gap;
        } else if (!lack.empty()) {
            each.waits = lack;
            gap = fmt::format("chapters/{}.json, past which readers would be led{}", each.file,
                              !each.source && areNamed ? ": write it, or let its entry stand behind this one" : "");
        }
    }
}

// Of a chapter that readers know, although something lacks: its last text is lost, or the new one names nothing new.
bool BookTexts::ComesOutAnyway(const Chapter& chapter) const {
    if (chapter.written.IsNull()) return false;
    const Json last = LastText(chapter);
    return last.IsNull() || std::ranges::includes(NamesIn(last), NamesIn(WaysToWrite(chapter.written)[0]));
}

// All that a text as it is published names: people, faces, functions, and new chapters to which it jumps. What readers
// see has spaces.
std::set<std::string> BookTexts::NamesIn(const Json& text) const {
    std::set<std::string> names;
    AddTexts(text, names);
    std::erase_if(names, [](const std::string& each) { return each.find(' ') != each.npos; });
    for (const Json& each : text["content"].Items()) {
        const auto target = std::ranges::find(chapters, each["cmd"]["p"]["gameJumpChapterCi"].ToLong(), &Chapter::id);
        if (target != chapters.end() && target->IsNew()) names.insert("jump to " + target->file);
    }
    return names;
}

Json BookTexts::Read(const Chapter& chapter) const {
    Json text = ParseObject(chapter.source->text);
    ChapterFile::CheckSize(text);
    if (text["content"].Count() == 0 && LastText(chapter)["content"].Count() > 0)
        throw std::runtime_error("\"content\" has no nodes, so readers keep the text that was published last");
    if (const std::string other = CopiedFrom(chapter, text); !other.empty())
        throw std::runtime_error(
            fmt::format("it has the text of chapters/{}.json now, so readers keep its last one; if "
                        "both shall have it, change a letter in one",
                        other));
    return text;
}

// The chapter whose text was saved over that of this one, which readers know; empty: none.
std::string BookTexts::CopiedFrom(const Chapter& chapter, const Json& text) const {
    if (chapter.texts.All().empty() || text["content"].Count() < 2) return "";  // two may begin with the same line
    const auto has = [&](const Chapter& each) { return LastText(each)["content"] == text["content"]; };
    for (const auto& [file, source] : sources) {
        if (file == chapter.file || source.text != chapter.source->text) continue;
        const auto other = std::ranges::find(chapters, file, &Chapter::file);
        if (other != chapters.end() && !other->IsWithdrawn() && has(*other) && !has(chapter)) return file;
    }
    return "";
}

// --- As readers get it

void BookTexts::Plan(const BookScripts& scripts, const BookArt& art) {
    for (Chapter& each : chapters) {
        if (each.written.IsNull()) continue;
        folder.Plan(each.source->path, [&each, &scripts, &art, this] {
            const auto& [path, text, changedAt] = *each.source;
            folder.Note(path, Proofreader::InText(text));
            folder.Note(path,
                        scripts.proofreader->InChapter(text, edition, each.record["prices"], each.texts.LongestOut()));
            Json packed = each.written;
            if (!packed.Find("download")) packed.Set("download", art.NeedsOf(packed));
            const std::vector<Json> ways = WaysToWrite(packed);
            ChapterTexts texts = each.texts;
            texts.Add(ways[0] == Json::Parse(text) ? text : ways[0].ToJson(), changedAt, ways);
            if (each.waits.empty())
                each.texts = std::move(texts);
            else if (texts.Record() != each.texts.Record())
                throw std::runtime_error(fmt::format("it waits for {}{}", each.waits,
                                                     each.texts.All().empty() ? "" : "; readers keep its last text"));
        });
    }
}

// A jump goes by the chapter's id, whatever its file is called one day, and has a mark that says so. Earlier packers
// wrote the id alone, and the first ones the number of the file. A withdrawn chapter may share its file's name with a
// later one.
std::vector<Json> BookTexts::WaysToWrite(const Json& text) const {
    std::vector<Json> ways(3, text);
    for (std::size_t i = 0; i < text["content"].Count(); ++i)
        if (const Json& target = text["content"][i]["cmd"]["p"]["gameJumpChapterCi"]; !target.IsNull()) {
            const std::string file = core::ToLower(target.ToText());
            const auto found = std::ranges::max_element(
                chapters, {}, [&](const Chapter& each) { return std::pair(each.file == file, each.place); });
            const std::int64_t number = NumberOf(file), id = found->file == file ? found->id : number;
            const auto jump = [i](Json& way) -> Json& { return way.At("content").At(i).At("cmd").At("p"); };
            jump(ways[0]).Set("gameJumpChapterCi", id).Set("gameJumpChapterSi", 1);
            jump(ways[1]).Set("gameJumpChapterCi", id);
            jump(ways[2]).Set("gameJumpChapterCi", number);
        }
    return ways;
}

// Under each place the texts of its chapter and no others.
void BookTexts::Put() {
    for (Chapter& chapter : chapters) {
        if (!chapter.waits.empty() && !chapter.IsNew())  // the prices stand in the text, too
            chapter.record.Set("prices", chapter.before["prices"]);
        for (const ChapterTexts::Text& each : chapter.texts.All()) {
            const std::string path = StemOf(files.id, chapter.place) + each.Name();
            if (path != each.file || !files.PutAgain(path))
                files.Put(path, each.file.empty() ? each.packed : ReadFile(files.content / each.file));
        }
    }
}

std::map<std::string, std::string> BookTexts::OlderVersions() const {
    std::map<std::string, std::string> older;
    // A chapter without a file has the scripts of today.
    const auto isKept = [](const Chapter& each) { return !each.waits.empty() && each.source; };
    for (const Chapter& each : chapters) older.merge(each.texts.OlderVersions(isKept(each)));
    for (const Chapter& each : chapters)  // one may have begun as a copy of another, which is still today's
        if (!each.IsWithdrawn() && !isKept(each) && !each.texts.All().empty())
            older.erase(each.texts.All().front().version);
    return older;
}

}  // namespace pack
