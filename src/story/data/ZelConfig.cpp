/*
 * Recognises plain-colour backgrounds and lists the members of both classes for their types.
 */
#include "story/data/ZelConfig.h"

#include <algorithm>

bool ZelConfig::IsColor(std::string_view backgroundName) {
    // Case counts: "Red" matches, "red" does not.
    return backgroundName.starts_with('#') || std::ranges::find(colorList, backgroundName) != colorList.end();
}

// The leading comma lets each row continue the member list after colorList.
#define STORY_COMMAND(constant, ...) , constant
CLASS_MEMBERS(ZelConfig, core::Object, BranchOptionPrefix, CommandPrefix, CommentPrefix, FacePrefix, BestDialogPrefix,
              DialogPrefixes, MonologuePrefixes, MonologueSuffixes, colorList STORY_COMMANDS(STORY_COMMAND))
CLASS_MEMBERS(ZelUIKey, core::Object, ICON, PICTURE, MAZE, UIStage, MAZERES, ELIMINATE, ELIMINATERES, CLOSE, CLEAR, Key,
              TRUE, FALSE, ZERO, ONE, TWO, THREE)
