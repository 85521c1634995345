#pragma once

// Words of chapters, scripts and bundles that both the player and the packer know.

#include <string_view>

// Statements that the player itself answers, in place of a script.
inline constexpr std::string_view kPlaySound = "soundPlay", kStopSound = "soundStop";

inline constexpr const char* kChapterEnd = "end";       // in the place of a node's key
inline constexpr const char* kCommonScript = "common";  // which every chapter of a book loads
inline constexpr const char* kStoryVariables = "tab";   // the scripts' table of them
inline constexpr const char* kOfText = "@";             // common@7: for the text of a chapter whose version is 7

// Atlases that a book may bring: of faces, of the pictures of options, and of what "open.anim" hangs up.
inline constexpr const char *kHeadIcons = "headicon", *kOptionPictures = "imageselect", *kSignIcons = "uisigniconatlas",
                            *kSignPictures = "uisignpictureatlas";
