#pragma once

// Keys and folders of a book's bundles, by their kind.

#include <string>

#include "story/data/download/DownloadData.h"

// The kinds as those who pack a book know them.
ENUM_TYPE(ZelPackageResType, Null = 0, Atlas = 1, Audio = 2, BackGround = 3, Book = 4, Chapters = 5, Character = 6,
          CharacterExt = 7, Effect = 8, UI = 9, Script = 10, Profab = 11, All = 12)

class ZelBookEnumConst : public core::Object {
    CLASS_TYPE(ZelBookEnumConst)

public:
    static constexpr const char *atlas = "atlas", *effect = "effect", *ui = "ui", *audio = "audio",
                                *background = "background", *chapters = "chapters", *character = "character",
                                *characterext = "characterext", *script = "script", *book = "book", *prefab = "prefab";

    static std::string GetKeyByTypeName(DownLoadType type, const std::string& name);  // "background_park"
    static std::string GetDownloadUrl(DownLoadType type, const std::string& name);    // "background/park"

    static std::string GetResTypePath(ZelPackageResType type);                   // empty: the kind has no folder
    static std::string GetKey(ZelPackageResType type, const std::string& name);  // "Atlas_headicon"
};
