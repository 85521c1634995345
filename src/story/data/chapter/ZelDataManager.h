#pragma once

// Holds the one chapter that is open. Everybody finds its nodes here; each lookup takes constant time and gives null
// when there is no such node.

#include <memory>
#include <string>
#include <string_view>

#include "story/data/chapter/ZelChapterData.h"

class ZelDataManager : public core::Object {
    CLASS_TYPE(ZelDataManager)

public:
    static ZelDataManager* instance();
    static inline const std::shared_ptr<ZelChapterData> data = std::make_shared<ZelChapterData>();

    static void Init() {}
    static void Reset();  // before the next chapter
    static void Exit() { Reset(); }

    // False when the text is no whole chapter. The log says why, and the nodes before the fault can be read.
    static bool ParseJson(std::string_view text);
    static inline bool parseFailed = false;  // of the open chapter: a key that it lacks is then not its end

    static int GetMaxLine() { return data->maxLine; }
    static ZelJDNodeRef GetJNodeByKey(const std::string& key);
    static ZelJDNodeRef GetJNodeByLine(int line) { return data->FirstNodeOfLine(line); }
    static ZelJDNodeRef GetJFrontNode(const ZelJDNode& node);  // the one that stands before it in the chapter
};
