/*
 * Turns the list and texts that earlier packers left into records like those of today, so that a
 * book's next edition can go on from them. ReadEarlierPacks does this for books that have no
 * record yet. What Follow builds has no "bookId", and by that RemoveEarlierPacks sees that a book
 * has not been packed since, and keeps the old files.
 */
#include "EarlierPacks.h"

#include <fmt/core.h>

#include <algorithm>

#include "core/Files.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

constexpr const char *kList = ".books.json", *kTexts = ".texts";

// The newest first; their names are VERSION_TIME.
Json TextsIn(const fs::path& folder) {
    // A name like 3_1700000000 becomes the pair of 1700000000 and "3". The time stands first, so
    // the falling sort goes by it, and by the version where two times are equal. Names without _
    // are passed over.
    std::vector<std::pair<std::int64_t, std::string>> found;
    for (const fs::path& each : Inside(folder)) {
        const std::string name = each.filename();
        if (const std::size_t middle = name.find('_'); middle != name.npos)
            found.emplace_back(std::atoll(name.c_str() + middle + 1), name.substr(0, middle));
    }
    std::ranges::sort(found, std::greater());
    Json texts = Json::Array();
    for (const auto& [time, version] : found) texts.Add(Json::Array({version, std::to_string(time)}));
    return texts;
}

Json Follow(const Json& earlier, const fs::path& content) {
    const std::string id = earlier.GetText("id");
    Json edition = Json::Object(), packed = Json::Object({{"files", earlier["files"]}});
    for (const auto& [path, digest] : earlier["files"].Members())
        if (const auto music = path.starts_with("audio/cover/") ? Files::Read(content / path) : std::nullopt) {
            WriteIfChanged(content / "audio/cover" / id, *music);
            packed.At("files").Set("audio/cover/" + id, digest);
        }
    int number = 0;
    for (const Json& each : earlier["chapters"].Items()) {
        const std::int64_t chapter = each.GetLong("id");
        const bool isGone = each.GetBool("gone");
        const fs::path texts = content / kTexts / id / std::to_string(chapter);
        const Json published = TextsIn(texts);
        for (const Json& text : published.Items()) {
            const std::string name = text[0].ToText() + "_" + text[1].ToText();
            // Chapters that stay are counted from 1, and one that is gone has minus its id: ids 7,
            // 9 (gone) and 12 get the places 1, -9 and 2.
            const std::string path = fmt::format("chapters/{}_{}_0_{}", id, isGone ? -chapter : number + 1, name);
            WriteIfChanged(content / path, ReadFile(texts / name));
            // The empty digest makes the file a named one, which DeleteUnnamed spares, while
            // WriteLists leaves it out of its list.
            packed.At("files").Set(path, "");
        }
        (isGone ? packed.At("gone") : edition.At("chapters"))
            .Add(Json::Object({{"chapterId", chapter}, {"name", each["name"]}, {"texts", published}}));
        number += !isGone;
    }
    return edition.Set("packed", packed);
}

}  // namespace

void ReadEarlierPacks(const fs::path& content, std::map<std::string, Json>& editions) {
    try {
        const Json books = Json::Parse(Files::Read(content / kList).value_or("{}"));
        for (const auto& [folder, earlier] : books.Members())
            if (const std::string id = earlier.GetText("id"); !id.empty() && !editions.contains(id)) {
                // Follow ends before the entry is made, so one that throws leaves no half record
                // behind; the books before it stay.
                editions[id] = Follow(earlier, content);
                editions[id].At("packed").Set("folder", folder);
            }
    } catch (const core::JsonError&) {  // it is damaged, and packed anew
    }
}

void RemoveEarlierPacks(const fs::path& content, const std::map<std::string, Json>& editions) {
    if (std::ranges::any_of(editions, [](const auto& each) { return !each.second.Find("bookId"); })) return;
    Files::Remove(content / kList);
    Files::Remove(content / kTexts);
}

}  // namespace pack
