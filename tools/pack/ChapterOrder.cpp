#include "ChapterOrder.h"

#include <fmt/core.h>

#include <algorithm>
#include <set>
#include <stdexcept>

namespace pack {

using core::Json;

ChapterOrder::ChapterOrder(const Json& listed, const std::map<int, std::string>& texts, const Json& lastRecord)
    : last(lastRecord) {
    std::set<ChapterId> taken;
    for (const Json& each : listed.Items())
        if (const ChapterId own = each.GetLong("chapterId"); own != 0 && !taken.insert(own).second)
            throw std::runtime_error(fmt::format("two chapters have the \"chapterId\" {}", own));
    const int entries = static_cast<int>(std::min<std::size_t>(listed.Items().size(), kMostChapters));
    const int files = texts.empty() ? 0 : texts.rbegin()->first;
    if (entries > 0 && entries < std::min(files, static_cast<int>(last.Count())))
        throw std::runtime_error(fmt::format(
            "\"chapters\" lists {0}, and the files go up to {1}.json: {2}number the files 1 to {0} without a gap; "
            "until then all chapters stay as they were published",
            entries, files,
            std::ssize(texts) > entries ? "write what is missing, or delete the file of the chapter that is gone and "
                                        : ""));

    std::map<std::string, ChapterId> named;  // 0 where two had the name
    for (const Json& each : last.Items())
        if (const auto [known, isNew] = named.emplace(each.GetText("name"), each.GetLong("id")); !isNew)
            known->second = 0;
    for (int number = 1; number <= std::max(entries, files); ++number) {
        const Json& entry = listed[number - 1];
        const ChapterId own = entry.GetLong("chapterId");
        const auto text = texts.find(number);
        Chapter& chapter = chapters[number];
        chapter = {own, own != 0, entry.GetText("name"), text == texts.end() ? "" : text->second};
        if (chapter.name == fmt::format("Chapter {}", number)) chapter.name.clear();  // as one without is called
        const auto before = chapter.name.empty() ? named.end() : named.find(chapter.name);
        if (own == 0 && before != named.end() && before->second != 0 && taken.insert(before->second).second)
            chapter.id = before->second;
    }
    ChapterId next = 1;
    for (auto& [number, chapter] : chapters) {
        if (chapter.id != 0) continue;
        while (taken.contains(next)) ++next;
        chapter.id = next++;
    }
    FindMoved();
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
        else if (hadText && chapters.size() < before.size())
            tell(fmt::format("a chapter is gone, and chapters/{}.json is another text than before", number), now.id);
    }
}

}  // namespace pack
