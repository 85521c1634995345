/*
 * Turns a chapter's JSON document into tables that the player can search: nodes by key and by
 * line, and download units by name. ParseJson fills them in document order, units before nodes,
 * and throws the collected faults only when everything readable is in place. It empties the node
 * tables itself but not the download map, so Clear has to run between two chapters, or units of
 * the same name count as duplicates. The line lookups rest on the order in which units and nodes
 * were added.
 */
#include "story/data/chapter/ZelChapterData.h"

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/data/text/ZelDataNode.h"
#include "story/player/GameLogic.h"

using core::Json;

void ChapterInfo::ParseJson(const Json& info) {
    m_JsonData = info;
    for (const Json& script : info["script"].Items()) {
        // The first entry other than "common" wins: ["common", "ch3", "ch4"] gives "ch3". With no
        // such entry loadScriptFile keeps what it had.
        if (script.TextView() == loadScriptCommon) continue;
        loadScriptFile = script.ToText();
        break;
    }
}

std::optional<std::string> ChapterInfo::GetStartKey() const {
    const Json* const start = m_JsonData.Find("start");
    return start ? std::optional(start->ToText()) : std::nullopt;
}

void ChapterInfo::Clear() {
    loadScriptFile.clear();
    m_JsonData = {};
}

ChapterDownload::ChapterDownload(const Json& unit) {
    if (!unit["n"].IsNull()) name = unit.GetText("n");
    if (const auto lines = unit["l"].Items(); lines.size() == 2) {
        startLine = core::ParseInteger<int>(lines[0].ToText());
        endLine = core::ParseInteger<int>(lines[1].ToText());
    }
    for (const Json& each : unit["down"].Items()) {
        auto item = std::make_shared<DownloadData>();
        if (item->ParseJson(each)) m_DownloadItemList.push_back(std::move(item));
    }
}

// --- The chapter

void ZelChapterData::ParseJson(const Json& document) {
    jdataDict.clear();
    firstOfLine.clear();
    ChapterFile::CheckSize(document);
    m_JsonData = document;
    if (const Json* const info = document.Find("info")) chapterInfo->ParseJson(*info);

    // One that is faulty is left out, so that the others reach the reader.
    std::string faults;
    // Units and nodes share this one handler. Each message is appended after "; ", and the loop
    // goes on with the next object.
    const auto add = [&faults, this](const Json& each, void (ZelChapterData::*part)(const Json&)) {
        try {
            (this->*part)(each);
        } catch (const std::exception& error) {
            faults += (faults.empty() ? "" : "; ") + std::string(error.what());
        }
    };
    for (const Json& each : document["download"].Items()) add(each, &ZelChapterData::AddUnit);

    const auto content = document["content"].Items();
    jdataDict.reserve(content.size());
    firstOfLine.reserve(content.size());
    const ZelGameDownLogic::OnePass pass;
    for (const Json& each : content) add(each, &ZelChapterData::AddNode);

    // With no start key, or one that names no node, startJNode is left alone, which after Clear
    // means null.
    if (const std::optional<std::string> start = chapterInfo->GetStartKey(); start && jdataDict.contains(*start))
        startJNode = jdataDict[*start];
    if (!faults.empty()) throw std::runtime_error(faults);
}

void ZelChapterData::AddUnit(const Json& object) {
    const auto unit = std::make_shared<ChapterDownload>(object);
    if (!unit->name) throw std::runtime_error("a unit of \"download\" has no name \"n\"");
    if (!downloadDict.emplace(*unit->name, unit).second)
        throw std::runtime_error("two units of \"download\" are named \"" + *unit->name + "\"");
}

void ZelChapterData::AddNode(const Json& object) {
    core::Log::Info("run node Line: {}", jdataDict.size());
    const auto node = std::make_shared<ZelJDNode>(object);
    if (!GameLogic::onlyTextRead) ZelGameDownLogic::AddDownloadListByNode(*node);
    // A rejected node leaves here, before it can become the first of its line or move maxLine.
    if (!jdataDict.emplace(node->key, node).second)
        throw std::runtime_error(fmt::format("the key \"{}\" comes a second time in line {}", node->key, node->line));
    firstOfLine.try_emplace(node->line, node);
    maxLine = node->line;
}

void ZelChapterData::AddZelDataNode(const ZelDataNodeRef& node) {
    if (node) tdataDict[node->key] = node;
}

void ZelChapterData::Clear() {
    startJNode = nullptr;
    textRoot = nullptr;
    tdataDict.clear();
    downloadDict.clear();
    jdataDict.clear();
    firstOfLine.clear();
    // The pointer is const, so the object is emptied in place and whoever shares it sees it empty.
    chapterInfo->Clear();
}

ZelJDNodeRef ZelChapterData::FirstNodeOfLine(int line) const { return Extensions::GetValue(firstOfLine, line); }

ChapterDownloadRef ZelChapterData::GetDownloadItemsByKey(const std::string& name) const {
    return Extensions::GetValue(downloadDict, name);
}

ChapterDownloadRef ZelChapterData::GetDownloadItemsByLine(int line) const {
    return Extensions::Begin(GetDownloadsByLine(line, 1));
}

std::vector<ChapterDownloadRef> ZelChapterData::GetDownloadsByLine(int line, int num) const {
    std::vector<ChapterDownloadRef> units;
    for (const auto& [name, unit] : downloadDict) {
        if (std::ssize(units) >= num) break;
        if (unit && (!units.empty() || unit->IncludeLine(line))) units.push_back(unit);
    }
    return units;
}

CLASS_MEMBERS(ChapterInfo, core::Object, loadScriptCommon, loadScriptFile, m_JsonData, ParseJson, GetStartKey, Clear)
CLASS_MEMBERS(ChapterDownload, core::Object, CONSTRUCTOR(const Json&), name, startLine, endLine, m_DownloadItemList,
              NAMED(downloadItem, &ChapterDownload::m_DownloadItemList), IncludeLine)
CLASS_MEMBERS(ZelChapterData, core::Object, CONSTRUCTOR(), ParseJson, Clear, m_JsonData, chapterInfo, AddLoadScriptFile,
              jdataDict, tdataDict, AddZelDataNode, startJNode, maxLine, downloadDict, GetDownloadItemsByKey,
              GetDownloadItemsByLine, GetDownloadsByLine, ToJson, ToString)
