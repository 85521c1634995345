/*
 * Opens a chapter from JSON text and finds nodes in the one shared ZelChapterData. ParseJson turns
 * exceptions into a log entry and false, while whatever was stored before the throw stays
 * available.
 */
#include "story/data/chapter/ZelDataManager.h"

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "story/data/text/ZelDataNode.h"

ZelDataManager* ZelDataManager::instance() {
    static ZelDataManager one;
    return &one;
}

bool ZelDataManager::ParseJson(std::string_view text) {
    try {
        data->ParseJson(core::Json::Parse(text));
        return true;
    } catch (const std::exception& error) {
        core::Log::Error("ParseJson Error: {}", error.what());
        return false;
    }
}

ZelJDNodeRef ZelDataManager::GetJNodeByKey(const std::string& key) {
    return Extensions::GetValue(data->jdataDict, key);
}

ZelJDNodeRef ZelDataManager::GetJFrontNode(const ZelJDNode& node) {
    const auto& nodes = data->jdataDict;
    const auto place = nodes.find(node.key);
    // The address is compared as well as the key, so a node of an earlier chapter, or a rejected
    // duplicate, gives null. The first node has to be ruled out because nothing stands before
    // begin().
    if (place == nodes.end() || place == nodes.begin() || place->second.get() != &node) return nullptr;
    return std::prev(place)->second;
}

CLASS_MEMBERS(ZelDataManager, core::Object, PROPERTY(instance), data, Init, Reset, Exit, ParseJson, GetMaxLine,
              GetJNodeByKey, GetJNodeByLine, GetJFrontNode, CompileLines, SortNode, SaveJsonNode, GetTNodeByKey,
              GetTNodeByLine, GetTNextNode, GetTFrontNode, GetTFrontNodeByType, CompileLineToZelData,
              ComplineLineToNode, GetDeep, GetFirstCode, IsNarrative, FindFirstDialogIndex, DialogNodeSet,
              GetActualTextLength, frontCharacterName, frontCharacterFace)
