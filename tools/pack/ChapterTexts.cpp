#include "ChapterTexts.h"

#include <fmt/core.h>

#include <algorithm>
#include <optional>

#include "core/Digest.h"
#include "core/Files.h"
#include "proofreading/StoryNames.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

// Each was out for a while, and has readers. Of a day with a thousand drafts those stay that were out the longest.
constexpr std::size_t kMostTexts = 50;

// Nothing when it is damaged, as after a power cut.
std::optional<Json> ReadChapter(const fs::path& file) {
    try {
        return Json::Parse(ChapterFile::Unpack(ReadFile(file)));
    } catch (const std::runtime_error&) {
        return {};
    }
}

Json WithoutFiles(Json chapter) {
    chapter.Remove("download");
    return chapter;
}

}  // namespace

ChapterTexts::ChapterTexts(fs::path folder, std::string id, const Numbers& numbers)
    : content(std::move(folder)), kept(content / ".texts" / id), book(std::move(id)) {
    if (Files::Exists(kept)) return;
    for (const auto& [number, name] : Published())
        if (const auto chapter = numbers.find(number); chapter != numbers.end())
            WriteIfChanged(FolderOf(chapter->second) / name.substr(name.find("_0_") + 3),
                           ReadFile(content / "chapters" / (book + "_" + name)));
}

std::pair<std::string, int> ChapterTexts::OwnerOf(const std::string& file) {
    // BOOK_NUMBER_0_VERSION_TIME, and the book's id may have all of these, too.
    std::size_t part = file.size();
    for (int parts = 4; parts > 0 && part != file.npos; --parts)
        part = part > 0 ? file.rfind('_', part - 1) : file.npos;
    if (part == file.npos) return {};
    return {file.substr(0, part), std::atoi(file.c_str() + part + 1)};
}

std::multimap<int, std::string> ChapterTexts::Published() const {
    std::multimap<int, std::string> found;
    for (const fs::path& each : Inside(content / "chapters"))
        if (const auto [owner, number] = OwnerOf(each.filename()); owner == book && number > 0)
            found.emplace(number, each.filename().native().substr(book.size() + 1));
    return found;
}

std::vector<ChapterTexts::Text> ChapterTexts::TextsOf(ChapterId chapter) const {
    std::vector<Text> texts;
    for (const fs::path& each : Inside(FolderOf(chapter))) {
        const std::string name = each.filename();
        if (const std::size_t middle = name.find('_'); middle != name.npos)
            texts.push_back({name.substr(0, middle), std::atoll(name.c_str() + middle + 1)});
    }
    std::ranges::stable_sort(texts, {}, &Text::time);
    return texts;
}

void ChapterTexts::Add(ChapterId chapter, const std::string& text, std::int64_t changedAt) {
    const fs::path folder = FolderOf(chapter);
    std::vector<Text> texts = TextsOf(chapter);
    const auto remove = [&](std::size_t place) {
        Files::Remove(folder / texts[place].Name());
        texts.erase(texts.begin() + static_cast<std::ptrdiff_t>(place));
    };
    while (!texts.empty() && !ReadChapter(folder / texts.back().Name())) remove(texts.size() - 1);

    Text added{std::to_string(core::Crc32(text) >> 1), changedAt};
    if (!texts.empty()) {
        const Json last = *ReadChapter(folder / texts.back().Name()), now = Json::Parse(text);
        if (last == now) return;
        if (WithoutFiles(last) == WithoutFiles(now)) added.version = texts.back().version;
        added.time = std::max(added.time, texts.back().time + 1);
    }
    Files::Write(folder / added.Name(), ChapterFile::Pack(text), Files::Access::Normal, Files::Flush::Later);
    const auto same = std::ranges::find(texts, added.version, &Text::version);
    if (same != texts.end()) remove(static_cast<std::size_t>(same - texts.begin()));
    texts.push_back(added);
    while (texts.size() > kMostTexts) {
        std::size_t shortest = 0;
        const auto wasOutFor = [&](std::size_t place) { return texts[place + 1].time - texts[place].time; };
        for (std::size_t place = 1; place + 1 < texts.size(); ++place)
            if (wasOutFor(place) < wasOutFor(shortest)) shortest = place;
        remove(shortest);
    }
}

void ChapterTexts::Rename(ChapterId from, ChapterId to) const {
    if (Files::Exists(FolderOf(from)) && !Files::Exists(FolderOf(to))) Files::Move(FolderOf(from), FolderOf(to));
}

std::set<std::string> ChapterTexts::Publish(const Numbers& numbers) const {
    const std::multimap<int, std::string> before = Published();
    std::set<std::string> paths;
    for (const auto& [number, chapter] : numbers) {
        for (const Text& each : TextsOf(chapter)) {
            const std::string path = fmt::format("chapters/{}_{}_0_{}", book, number, each.Name());
            WriteIfChanged(content / path, ReadFile(FolderOf(chapter) / each.Name()));
            paths.insert(path);
        }
        for (auto [each, end] = before.equal_range(number); each != end; ++each)
            if (const std::string path = "chapters/" + book + "_" + each->second; !paths.contains(path))
                Files::Remove(content / path);
    }
    return paths;
}

std::map<std::string, std::string> ChapterTexts::OlderVersions() const {
    std::map<std::string, std::string> older;
    for (const fs::path& chapter : Inside(kept)) {
        const std::vector<Text> texts = TextsOf(std::atoll(chapter.filename().c_str()));
        for (std::size_t back = 2; back <= std::min<std::size_t>(texts.size(), 11); ++back) {
            const Text& text = texts[texts.size() - back];
            older[text.version] = OwnScript(ReadChapter(chapter / text.Name()).value_or(Json()));
        }
    }
    return older;
}

std::vector<Json> ChapterTexts::Read() const {
    std::vector<Json> found;
    for (const fs::path& chapter : Inside(kept))
        for (const fs::path& text : Inside(chapter))
            if (std::optional<Json> read = ReadChapter(text)) found.push_back(std::move(*read));
    return found;
}

}  // namespace pack
