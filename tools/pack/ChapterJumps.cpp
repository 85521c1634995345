#include "ChapterJumps.h"

#include <algorithm>

#include "story/data/ZelConfig.h"

namespace pack {

using core::Json;

namespace {

int PlaceOf(const Json& id, const Json& chapters) {  // 0: it is not among them
    const auto found = std::ranges::find(chapters.Items(), id, [](const Json& each) { return each["chapterId"]; });
    return found == chapters.Items().end() ? 0 : static_cast<int>(found - chapters.Items().begin()) + 1;
}

}  // namespace

ChapterJumps::ChapterJumps(const Json& text, const Json& chapters, const Json& before, const Json& known) {
    for (const Json& node : text["content"].Items()) {
        const Json& command = node["cmd"];
        if (command.GetText("m") + "." + command.GetText("a") != ZelConfig::game_jumpChapter) continue;
        const int number = command["p"].GetInt("gameJumpChapterCi");
        const std::string key = node.GetText("k"), name = key + ": " + std::to_string(number);
        const Json& there = chapters[number - 1]["chapterId"];
        // A chapter that is new in this very place may well be what its writer wants.
        const int place = PlaceOf(there, before) > 0 ? PlaceOf(known[name], chapters) : 0;
        const bool isMisled = place > 0 && place != number;
        meant.Set(name, isMisled ? known[name] : there);
        if (isMisled) misled[key] = place;
    }
}

}  // namespace pack
