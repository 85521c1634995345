#include "ChapterOrder.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

namespace pack {

using core::Json;

ChapterOrder::ChapterOrder(const Json& listed, const std::map<int, std::string>& texts, const Json& lastRecord)
    : last(lastRecord),
      lastCount(static_cast<int>(
          std::ranges::count(last.Items(), false, [](const Json& each) { return each.GetBool("gone"); }))) {
    std::set<ChapterId> taken;
    for (const Json& each : listed.Items())
        if (const ChapterId own = each.GetLong("chapterId"); own != 0 && !taken.insert(own).second)
            throw std::runtime_error(fmt::format("two chapters have the \"chapterId\" {}", own));
    const int entries = static_cast<int>(std::min<std::size_t>(listed.Items().size(), kMostChapters));
    const int files = texts.empty() ? 0 : texts.rbegin()->first;
    if (entries > 0 && entries < std::min(files, lastCount))
        throw std::runtime_error(fmt::format(
            "\"chapters\" lists {0}, and the files go up to {1}.json: {2}number the files 1 to {0} without a gap; "
            "until then all chapters stay as they were published",
            entries, files,
            std::ssize(texts) > entries ? "write what is missing, or delete the file of the chapter that is gone and "
                                        : ""));

    for (int number = 1; number <= std::max(entries, files); ++number) {
        const Json& entry = listed[number - 1];
        const ChapterId own = entry.GetLong("chapterId");
        const std::string name = entry.GetText("name");
        const bool hasName = name != fmt::format("Chapter {}", number);  // which one without is called
        const auto text = texts.find(number);
        chapters[number] = {own, own != 0, hasName ? name : "", text == texts.end() ? "" : text->second};
    }
    Identify(std::move(taken));
    FindMoved();
}

// The server does the same: a chapter keeps the id that it had by its name, or else by the chapter before it. Any other
// gets one that no chapter of the book ever had.
void ChapterOrder::Identify(std::set<ChapterId> taken) {
    std::map<std::string, ChapterId> named;  // 0 where two had the name
    std::map<ChapterId, int> numbers;        // that they had, 0 for those that were gone
    for (int number = 1; number <= static_cast<int>(last.Count()); ++number) {
        const Json& each = last[number - 1];
        const ChapterId id = each.GetLong("id");
        numbers[id] = number <= lastCount ? number : 0;
        if (const auto [known, isNew] = named.emplace(each.GetText("name"), id); !isNew && number <= lastCount)
            known->second = 0;
    }
    const auto take = [&taken](Chapter& chapter, ChapterId id) {
        if (chapter.id == 0 && id != 0 && taken.insert(id).second) chapter.id = id;
    };
    for (auto& [number, chapter] : chapters)
        if (!chapter.name.empty()) take(chapter, named[chapter.name]);
    int before = 0;  // the number that the chapter before had
    ChapterId next = 1;
    for (auto& [number, chapter] : chapters) {
        if (before < lastCount) take(chapter, last[before].GetLong("id"));
        while (taken.contains(next) || numbers.contains(next)) ++next;
        take(chapter, next);
        if (const auto known = numbers.find(chapter.id); known != numbers.end() && known->second > 0)
            before = known->second;
    }
}

ChapterTexts::Numbers ChapterOrder::Numbers() const {
    ChapterTexts::Numbers numbers;
    for (const auto& [number, chapter] : chapters) numbers[number] = chapter.id;
    return numbers;
}

std::map<ChapterId, ChapterId> ChapterOrder::NewIds() const {
    std::set<ChapterId> ids;
    for (const auto& [number, chapter] : chapters) ids.insert(chapter.id);
    std::map<ChapterId, ChapterId> renamed;
    for (const auto& [number, chapter] : chapters)
        for (const Json& before : last.Items())
            if (!chapter.name.empty() && before.GetText("name") == chapter.name && !ids.contains(before.GetLong("id")))
                renamed[before.GetLong("id")] = chapter.id;
    return renamed;
}

Json ChapterOrder::Record() const {
    if (!mistakes.empty()) return last;
    Json record = Json::Array();
    for (const auto& [number, each] : chapters)
        record.Add(Json::Object({{"id", each.id}, {"name", each.name}, {"text", each.text}}));
    for (Json each : last.Items())
        if (std::ranges::none_of(chapters, [&](const auto& now) { return now.second.id == each.GetLong("id"); }))
            record.Add(each.Set("gone", true));
    return record;
}

bool ChapterOrder::Chapter::Was(const Json& before) const {
    return text == before.GetText("text") || (!name.empty() && name == before.GetText("name"));
}

bool ChapterOrder::IsGone(const Json& before) const {
    return std::ranges::none_of(
        chapters, [&](const auto& each) { return each.second.id == before.GetLong("id") && each.second.Was(before); });
}

void ChapterOrder::FindMoved() {
    const auto before = last.Items();
    const auto tell = [&](const std::string& what, ChapterId chapter) {
        mistakes.push_back(fmt::format(
            "{}: write into its entry in \"chapters\" which one it is, as \"chapterId\": {}, or readers lose "
            "their places",
            what, chapter));
    };
    for (const auto& [number, chapter] : chapters) {
        const Chapter& now = chapter;
        const auto same = std::ranges::find(before, now.id, [](const Json& each) { return each.GetLong("id"); });
        const bool hadText = same != before.end();
        if (now.hasOwnId || now.text.empty() || (hadText && now.Was(*same))) continue;
        const auto from = std::ranges::find_if(before, [&](const Json& each) { return now.Was(each) && IsGone(each); });
        if (from != before.end())
            tell(fmt::format("chapters/{}.json is no new chapter", number), from->GetLong("id"));
        else if (hadText && std::ssize(chapters) < lastCount)
            tell(fmt::format("a chapter is gone, and chapters/{}.json is another text than before", number), now.id);
    }
}

}  // namespace pack
