#pragma once

// One chapter: {"info": {"script": […], "start": KEY}, "download": [UNIT …], "content": [NODE …]}

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/Json.h"
#include "core/OrderedMap.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/download/DownloadData.h"

class ZelDataNode;

class ChapterInfo : public core::Object {
    CLASS_TYPE(ChapterInfo)

public:
    static constexpr const char* loadScriptCommon = "common";  // the book's shared script
    std::string loadScriptFile;                                // the chapter's own
    core::Json m_JsonData;

    void ParseJson(const core::Json& info);
    std::optional<std::string> GetStartKey() const;
    void Clear();
};

// A unit of the download map: what a stretch of lines needs.
class ChapterDownload : public core::Object {
    CLASS_TYPE(ChapterDownload)

public:
    static constexpr const char* kAlwaysNeeded = "init";  // the name of the unit that holds for all lines

    // Items that cannot be read are left out. Throws at a line that is no integer.
    explicit ChapterDownload(const core::Json& unit);

    std::optional<std::string> name;
    int startLine = 0, endLine = 0;
    std::vector<DownloadDataRef> m_DownloadItemList;
    const std::vector<DownloadDataRef>& downloadItem() const { return m_DownloadItemList; }
    bool IncludeLine(int line) const { return startLine <= line && line < endLine; }
};
using ChapterDownloadRef = std::shared_ptr<ChapterDownload>;

class ZelChapterData : public core::Object {
    CLASS_TYPE(ZelChapterData)

public:
    // Nodes and units whose name is missing, or comes a second time, are left out. Throws what was wrong, in the end.
    void ParseJson(const core::Json& document);
    void Clear();  // all but maxLine and the document

    core::Json m_JsonData;
    const std::shared_ptr<ChapterInfo> chapterInfo = std::make_shared<ChapterInfo>();
    void AddLoadScriptFile(const std::string& name) { chapterInfo->loadScriptFile = name; }

    // --- The nodes, in the chapter's order
    core::OrderedMap<std::string, ZelJDNodeRef> jdataDict;
    ZelJDNodeRef startJNode;
    int maxLine = 0;  // of the last node, which need not be the highest
    ZelJDNodeRef FirstNodeOfLine(int line) const;

    // --- The nodes of a chapter that was given as text, and the top of their tree
    core::OrderedMap<std::string, std::shared_ptr<ZelDataNode>> tdataDict;
    std::shared_ptr<ZelDataNode> textRoot;
    void AddZelDataNode(const std::shared_ptr<ZelDataNode>& node);  // it takes the place of one with its key

    // --- The download map, in the chapter's order
    core::OrderedMap<std::string, ChapterDownloadRef> downloadDict;
    ChapterDownloadRef GetDownloadItemsByKey(const std::string& name) const;
    ChapterDownloadRef GetDownloadItemsByLine(int line) const;
    // The first unit that includes the line and those that stand behind it, `num` at most.
    std::vector<ChapterDownloadRef> GetDownloadsByLine(int line, int num) const;

    // A chapter is never written back.
    core::Json ToJson() const { return {}; }
    std::string ToString() const { return {}; }

private:
    void AddUnit(const core::Json& object);
    void AddNode(const core::Json& object);
    std::unordered_map<int, ZelJDNodeRef> firstOfLine;
};
