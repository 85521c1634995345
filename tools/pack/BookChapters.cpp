// Which chapters a book has, who each of them was, and what the packer remembers of that.

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

#include "Book.h"
#include "core/Digest.h"
#include "core/Files.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

// What book.json need not tell: which chapter has which id. It lies with the book, since that may be published
// elsewhere next.
constexpr const char* kChapters = ".chapters";

}  // namespace

void Book::NameChapters() {
    const int listed = static_cast<int>(record["chapters"].Count()), last = LastNumber();
    const Json &known = this->last["chapters"], &gone = this->last["packed"]["gone"];
    const auto refuse = [&] {
        throw std::runtime_error(fmt::format(
            "\"chapters\" lists {0}, and the files go up to {1}.json: {2}number the files 1 to {0} without a gap",
            listed, last,
            std::ssize(chapterFiles) > listed
                ? "write what is missing, or delete the file of the chapter that is gone and "
                : ""));
    };
    if (listed > 0 && listed < std::min(last, static_cast<int>(known.Count()))) refuse();

    const auto comparable = [](const std::string& text) {
        try {
            Json chapter = Json::Parse(text);
            chapter.Remove("download");
            return chapter.ToJson();
        } catch (const core::JsonError&) {
            return text;
        }
    };
    std::map<ChapterId, ChapterTexts> out;
    std::vector<Chapter> here;
    const auto add = [&](const Json& chapter, int number) {
        const ChapterId chapterId = chapter.GetLong("chapterId");
        const ChapterTexts& published =
            out[chapterId] = {setup.content, StemOf(number > 0 ? number : -chapterId), chapter["texts"]};
        here.push_back({chapterId, number, chapter.GetText("name"), comparable(published.Newest())});
    };
    for (std::size_t i = 0; i < known.Count(); ++i) add(known[i], static_cast<int>(i) + 1);
    for (const Json& each : gone.Items()) add(each, 0);
    std::vector<Chapter> before = KeptChapters(here);
    std::set<ChapterId> kept;
    for (const Chapter& each : before) kept.insert(each.id);
    for (const Chapter& each : here)
        if (!kept.contains(each.id)) before.push_back(kept.empty() ? each : each.Gone());

    std::vector<Chapter> now, unlisted;
    for (const Json& each : edition["chapters"].Items())
        now.push_back({each.GetLong("chapterId"), static_cast<int>(now.size()) + 1, each.GetText("name"), ""});
    for (const auto& each : chapterFiles) {
        const auto place = static_cast<std::size_t>(each.first - 1);
        Chapter& chapter = place < now.size() ? now[place] : unlisted.emplace_back(Chapter{0, each.first, "", ""});
        Try(each.second, [&] {
            const Draft draft{ReadText(each.second), ChangedAt(each.second)};
            chapter.text = comparable(draft.text);
            drafts.emplace(each.first, draft);
        });
    }
    // A file may be saved before its entry. Until that is written, the ones behind it belong to other chapters.
    if (!unlisted.empty()) {
        std::vector<Chapter> files = now;
        files.insert(files.end(), unlisted.begin(), unlisted.end());
        for (Chapter& each : files) each.id = 0;
        const std::vector<ChapterId> ids = ChapterOrder(before, files, {}).ids;
        for (const Chapter& each : before)
            if (each.number > 0 && !each.text.empty() &&
                std::find(ids.begin() + std::ssize(now), ids.end(), each.id) != ids.end())
                refuse();
    }

    const ChapterOrder order(before, now, std::move(words));
    for (const std::string& question : order.questions)
        isSound = Try(folder / "book.json", [&] { throw std::runtime_error(question); });
    words = order.words;
    mustKeep = !kept.empty();
    for (std::size_t i = 0; i < now.size(); ++i) {
        Chapter& each = now[i];
        mustKeep |= each.id != order.ids[i] && !each.text.empty();
        each.id = order.ids[i];
        const auto same = std::ranges::find(before, each.id, &Chapter::id);
        if (each.text.empty() && same != before.end()) each.text = same->text;
        edition.At("chapters").At(i).Set("chapterId", each.id);
        texts.emplace(each.number, out[each.id]);
    }
    for (const Chapter& each : before) {
        if (std::ranges::count(order.ids, each.id)) continue;
        now.push_back(each.Gone());
        texts.emplace(-each.id, out[each.id]);
        edition.At("packed").At("gone").Add(
            Json::Object({{"chapterId", each.id}, {"name", now.back().name}, {"texts", out[each.id].Record()}}));
    }
    chapters = std::move(now);
}

// Those of the last edition that was published anywhere; none when only the record here knows them. With them come the
// words for them. A writer may send the same file again and again, long after its chapters have gone on here. Who was
// published `here` first without that file has other ids there, which would give readers another chapter.
std::vector<Chapter> Book::KeptChapters(const std::vector<Chapter>& here) {
    const fs::path file = folder / kChapters;
    std::string taken = last["packed"].GetText("taken");
    std::vector<Chapter> kept;
    const auto read = [this](const Json& given) {
        words.clear();
        for (const auto& [word, chapter] : given.Members()) words[std::stoll(word)] = chapter.ToLong();
    };
    try {
        const std::string text = WhyClosed(folder, file).empty() ? ReadFile(file) : "", digest = core::Md5Text(text);
        // Earlier packers went by the time, and left an old file where book.json has got the ids.
        if (const fs::path published = setup.content / kEditions / (id + ".json");
            !last["packed"].Find("taken") && Files::Exists(published) &&
            fs::last_write_time(file) < fs::last_write_time(published))
            taken = digest;
        const Json there = digest == taken ? Json() : Json::Parse(text);
        const bool isOwn = digest == last["packed"].GetText("left");
        if (!isOwn) taken = digest;
        for (const Json& each : there["chapters"].Items())
            kept.push_back(
                {each.GetLong("chapterId"), each.GetInt("number"), each.GetText("name"), each.GetText("text")});
        if (!isOwn && !ChapterOrder::HaveSameIds(kept, here)) kept.clear();
        read(there["words"]);
    } catch (const std::exception&) {  // there is none, or it is damaged, or somebody else's
        kept.clear();
    }
    if (kept.empty()) read(last["packed"]["words"]);
    edition.At("packed").Set("taken", taken);
    return kept;
}

void Book::KeepChapters(Json& packed) const {
    Json kept = Json::Array();
    for (const auto& [chapter, number, name, text] : chapters)
        kept.Add(Json::Object({{"chapterId", chapter}, {"number", number}, {"name", name}, {"text", text}}));
    const std::string text = Json::Object({{"chapters", kept}, {"words", packed["words"]}}).ToJson();
    const std::string taken = packed.GetText("taken"), file = folder / kChapters;
    try {  // Where nobody may write, the content folder alone knows it, and what lies there is old.
        packed.Set("taken", core::Md5Text(Files::Read(file).value_or("")));
        WriteIfChanged(file, text);
        packed.Set("taken", taken).Set("left", core::Md5Text(text));
    } catch (const std::exception&) {
    }
}

// The library shows as many chapters as book.json lists, or else as there are.
void Book::CheckNumberOfChapters() {
    const int shown = static_cast<int>(edition["chapters"].Count());
    for (const auto& [number, file] : chapterFiles)
        if (number > shown)
            Note(folder / "book.json",
                 {fmt::format("\"chapters\" lists {}, so nobody comes to chapters/{}.json", shown, number)});
    if (chapterFiles.empty() && record["chapters"].Count() == 0) return;
    for (int number = 1; number <= shown; ++number)
        if (!chapterFiles.contains(number))
            Note(folder / "chapters",
                 {fmt::format("{}.json is missing, so {}", number,
                              texts.at(number).All().empty() ? "the chapter cannot be read"
                                                             : "readers keep the text that was published last")});
}

}  // namespace pack
