#pragma once

// Holds the one chapter that is open. Everybody finds its nodes here; a lookup gives null when there is no such node.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "story/data/chapter/ZelChapterData.h"

class ZelDataManager : public core::Object {
    CLASS_TYPE(ZelDataManager)

public:
    static ZelDataManager* instance();
    static inline const std::shared_ptr<ZelChapterData> data = std::make_shared<ZelChapterData>();

    static void Init() {}
    static void Reset() { data->Clear(); }  // before the next chapter
    static void Exit() { Reset(); }

    // False when the text is no sound chapter. The log says why, and all that is sound in it can be read.
    static bool ParseJson(std::string_view text);

    // --- Its nodes, each in constant time
    static int GetMaxLine() { return data->maxLine; }
    static ZelJDNodeRef GetJNodeByKey(const std::string& key);
    static ZelJDNodeRef GetJNodeByLine(int line) { return data->FirstNodeOfLine(line); }
    static ZelJDNodeRef GetJFrontNode(const ZelJDNode& node);  // the one that stands before it in the chapter

    // --- A chapter as text, for writers' tools (text/TextChapter.cpp, docs/story-text.md)
    using TextNode = std::shared_ptr<ZelDataNode>;
    // Takes the place of the open chapter. A faulty line is logged and left out.
    static void CompileLines(const std::vector<std::string>& lines);
    static void SortNode();  // builds the tree, by indentation
    static void SaveJsonNode() {}
    static TextNode GetTNodeByKey(const std::string& key);
    static TextNode GetTNodeByLine(int line);
    // Its sibling, or else that of the nearest node above it.
    static TextNode GetTNextNode(const ZelDataNode& node);
    static TextNode GetTFrontNode(const ZelDataNode& node);
    static TextNode GetTFrontNodeByType(const ZelDataNode& node, ZelType type);

    // One line: null for a blank one. Both throw at a faulty command.
    static TextNode CompileLineToZelData(const std::string& text, int line);
    static void ComplineLineToNode(ZelDataNode& node, const std::string& text, int line);
    static int GetDeep(const std::string& text, std::string& outstring);
    static std::string GetFirstCode(const std::string& trimmed, std::string& surplusstr);
    static bool IsNarrative(const std::string& text);
    static int FindFirstDialogIndex(const std::string& text);
    static void DialogNodeSet(const std::string& text, ZelDataNode& node);
    static int GetActualTextLength(const std::string& text);
    static inline std::string frontCharacterName, frontCharacterFace;  // for a line that names none; never reset
};
