/*
 * Keeps the successive texts of one chapter in a list, newest first, each with a version and the
 * time it came out. The constructor reads the list back in the form that Record writes, and Add
 * puts a new text at its front. How long a text was out is not stored but is the gap to the next
 * newer one's time, so the order must hold.
 */
#include "ChapterTexts.h"

#include <algorithm>
#include <ctime>

#include "Publishing.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "proofreading/StoryNames.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Json;

namespace {

// Each was out for a while, and has readers. Of a day with a thousand drafts those stay that were out the longest.
constexpr std::size_t kMostTexts = 50;

}  // namespace

// Texts without a file are left out, then unreadable ones are dropped from the front until one can
// be read. Add parses the front one and relies on this; older ones may still be damaged.
ChapterTexts::ChapterTexts(fs::path folder, const std::string& stem, const Json& published)
    : content(std::move(folder)) {
    for (const Json& each : published.Items()) {
        Text text{each[0].ToText(), each[1].ToLong(), "", ""};
        text.file = stem + text.Name();
        if (core::Files::Exists(content / text.file)) texts.push_back(std::move(text));
    }
    while (!texts.empty() && Newest().empty()) texts.erase(texts.begin());
}

std::string ChapterTexts::Unpacked(const Text& text) const {
    try {
        return ChapterFile::Unpack(text.file.empty() ? text.packed : ReadFile(content / text.file));
    } catch (const std::runtime_error&) {
        return "";
    }
}

std::string ChapterTexts::LongestOut() const {
    const Text* longest = nullptr;
    std::int64_t end = std::time(nullptr), time = 0;
    for (const Text& each : texts) {
        // The newest is measured up to the present. Of two that were out equally long, the older
        // one wins.
        if (!longest || end - each.time >= time) longest = &each, time = end - each.time;
        end = each.time;
    }
    return longest ? Unpacked(*longest) : "";
}

void ChapterTexts::Add(const std::string& text, std::int64_t changedAt, const std::vector<Json>& ways) {
    Text added{std::to_string(core::Crc32(text) >> 1), changedAt, "", ChapterFile::Pack(text)};
    if (!texts.empty()) {
        const Json last = Json::Parse(Newest());
        if (last == Json::Parse(text)) return;
        // Keeps times falling from front to back: a text changed at 1000 gets 2001 when the front
        // one has 2000.
        added.time = std::max(changedAt, texts.front().time + 1);
        const auto isSame = [&](Json story) { return story.Set("download", last["download"]) == last; };
        if (std::ranges::any_of(ways, isSame)) {  // and out as long as it was
            // Only "download" differs, so this takes the front one's place under the same version.
            // The time moves by 1, which gives Name() another value.
            added.version = texts.front().version;
            added.time = texts.front().time + 1;
            texts.erase(texts.begin());
        }
    }
    texts.insert(texts.begin(), std::move(added));
    while (texts.size() > kMostTexts) {
        // Starts at 1, so the newest is never dropped. With times 100, 90, 89 and 50 the gaps are
        // 10, 1 and 39, so 89 goes, and the text from 50 then counts as out for 40.
        std::size_t shortest = 1;
        const auto wasOutFor = [&](std::size_t place) { return texts[place - 1].time - texts[place].time; };
        for (std::size_t place = 2; place < texts.size(); ++place)
            if (wasOutFor(place) <= wasOutFor(shortest)) shortest = place;
        texts.erase(texts.begin() + static_cast<std::ptrdiff_t>(shortest));
    }
}

Json ChapterTexts::Record() const {
    Json record = Json::Array();
    for (const Text& each : texts) record.Add(Json::Array({each.version, std::to_string(each.time)}));
    return record;
}

std::map<std::string, std::string> ChapterTexts::OlderVersions(bool isKept) const {
    std::map<std::string, std::string> older;
    // A version that came back counts once towards the ten, as the map is keyed by version.
    for (std::size_t back = isKept ? 0 : 1; back < texts.size() && older.size() < 10; ++back)
        if (const std::string text = Unpacked(texts[back]);
            !text.empty() && (isKept || texts[back].version != texts[0].version))
            older[texts[back].version] = OwnScript(Json::Parse(text));
    return older;
}

}  // namespace pack
