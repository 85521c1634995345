#pragma once

// The fixed words of stories: names of commands, colours, marks of the text form, keys of the story's screens. Chapter
// files and saved story state rely on their spelling.

#include <string>
#include <string_view>
#include <vector>

#include "core/Type.h"
#include "story/data/StoryCommand.h"

ENUM_TYPE(EBackGroundColor, Red = 0, Green = 1, Blue = 2, White = 3, Black = 4, Yellow = 5, Cyan = 6, Magenta = 7,
          Gray = 8, Grey = 9)

class ZelConfig : public core::Object {
    CLASS_TYPE(ZelConfig)

public:
    // --- Marks of the text form
    static constexpr char16_t BranchOptionPrefix = u'-', CommandPrefix = u'>', CommentPrefix = u'#', FacePrefix = u'@',
                              BestDialogPrefix = u':';
    static inline const std::vector<char16_t> DialogPrefixes{u':', u'：'};
    static inline const std::vector<char16_t> MonologuePrefixes{u'"', u'“', u'”'}, MonologueSuffixes{u'"', u'“', u'”'};

    // --- Backgrounds that are a plain colour and have no art: these, and all that begin with '#'.
    static inline const std::vector<std::string> colorList{"Red",    "Green", "Blue",    "White", "Black",
                                                           "Yellow", "Cyan",  "Magenta", "Gray",  "Grey"};
    static bool IsColor(std::string_view backgroundName);

    // --- Commands, by name: background_set is "background.set"
#define STORY_COMMAND(constant, name, ...) static constexpr const char* constant = name;
    STORY_COMMANDS(STORY_COMMAND)
#undef STORY_COMMAND
};

// Keys and values of ZelGameUIData.
class ZelUIKey : public core::Object {
    CLASS_TYPE(ZelUIKey)

public:
    static constexpr const char *ICON = "icon", *PICTURE = "picture", *MAZE = "maze", *UIStage = "uistage",
                                *MAZERES = "mazeres", *ELIMINATE = "eliminate", *ELIMINATERES = "eliminateres",
                                *CLOSE = "close", *CLEAR = "clear", *Key = "key";
    static constexpr const char* ONPHONE = "|phone";  // behind what a sign shows, if it hangs over the phone
    static constexpr const char *TRUE = "1", *FALSE = "0", *ZERO = "0", *ONE = "1", *TWO = "2", *THREE = "3";
};
