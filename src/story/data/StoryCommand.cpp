/*
 * Finds a command's row in the table by a linear search for its exact name.
 */
#include "story/data/StoryCommand.h"

#include <algorithm>
#include <iterator>

const StoryCommand& StoryCommand::Of(std::string_view name) {
    // Static, so the returned reference stays valid; `unknown` keeps the struct's defaults.
    static constexpr StoryCommand unknown, known[] = {
#define STORY_COMMAND(constant, ...) {__VA_ARGS__},
                                               STORY_COMMANDS(STORY_COMMAND)
#undef STORY_COMMAND
                                           };
    const auto* const found = std::ranges::find(known, name, &StoryCommand::name);
    return found == std::end(known) ? unknown : *found;
}
