#pragma once

// Which chapter of a book is open, and in which version.

#include <string>

#include "core/Type.h"

class ChapterNum : public core::Object {
    CLASS_TYPE(ChapterNum)

public:
    int chapterId = -1;  // the server's
    int chapterIndex = -1, chapterSubIndex = -1;
    std::string version, time;  // both are part of the chapter file's name
    int downloadLine = 0;

    // "3" or "3-2". False, and no chapter, when a part is no integer.
    bool Parse(const std::string& text);
    void SetChapterIndex(int index, int subIndex);
    std::string GetChapterCombineId() const;  // in the form that Parse reads
    void Dispose() {}

    // Scripts may hold this one, so it stays where it is and takes the other's values.
    ChapterNum& operator=(const ChapterNum& other);
};
