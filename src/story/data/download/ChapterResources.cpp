// What the nodes of a chapter need, noted by key and by line while it is parsed.

#include <unordered_map>

#include "app/helpers/Extensions.h"
#include "core/Utf.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/ui/ZelGameCommandLogic.h"

namespace {

// Looked through for every command, whichever branch it took before.
constexpr std::pair<std::string_view, const char*> kAtlasOfCommand[] = {
    {ZelConfig::open_ui_phonedynamic, ZelResourceManager::dynamicHeadName},
    {ZelConfig::open_ui_phonenews, ZelResourceManager::phoneNewsName},
    {ZelConfig::open_ui_sign2, ZelResourceManager::ATLASUISIGNICON},
    {ZelConfig::ui_set, ZelResourceManager::UIColorName},
};

// By the character's name; there only during a pass.
std::optional<std::unordered_map<std::string, ZelGameDownLogic::Records>> recordsOfLook;

}  // namespace

// While this object lives, `AddDownloadCurrentCharacter` remembers the records of each character
// it has looked up; its end discards them, so a later pass sees looks that have changed since.
// Passes must not be nested: an inner one would empty the table of the outer one and then end it.
ZelGameDownLogic::OnePass::OnePass() { recordsOfLook.emplace(); }
ZelGameDownLogic::OnePass::~OnePass() { recordsOfLook.reset(); }

void ZelGameDownLogic::MustNeedDownload() {
    const auto add = [](DownLoadType type, const std::string& name) {
        AddDownloadList(std::make_shared<DownloadData>(type, name));
    };
    // Someone who reads only text sees no scenes, so the atlas of head icons is the one thing
    // noted here.
    if (GameLogic::onlyTextRead) return add(DownLoadType::atlas, ZelResourceManager::headIconName);
    add(DownLoadType::audio, ZelBookEnumConst::audio);
    for (const std::string& name : uiDownloadCache) add(DownLoadType::ui, name);
    // Empties only the table by line; the records just added stay in the table by key.
    downloadKeyNameMap.clear();
}

// --- By node

void ZelGameDownLogic::AddDownloadListByNode(ZelJDNode& node) {
    if (node.type() == ZelType::CharactorDialog) {
        // The returned records are not needed here; the call matters for what it enters into the
        // two tables.
        AddDownloadCurrentCharacter(node.m_JsonData["cd"]["c"].GetText("n"), node.line);
    } else if (node.type() == ZelType::BrachOption && !node.imagePath().empty()) {
        AddDownloadList(DownLoadType::atlas, ZelResourceManager::imageSelectName, node.line);
    } else if (node.type() == ZelType::Command) {
        AddDownloadListByCommand(node);
    }
}

// Works in two stages. At most one branch of the first chain notes what the command's subject
// needs, and the phone stage is looked at only if none of the names before it matched. The atlases
// come afterwards for any command, so one command can add to both.
void ZelGameDownLogic::AddDownloadListByCommand(ZelJDNode& node) {
    const ZelCommand& command = *node.cmd();
    const std::string name = command.cmd(), subject = command.GetText("n");
    if (name == ZelConfig::background_set) {
        // A plain colour has no bundle, so nothing is noted for it.
        if (!ZelConfig::IsColor(subject)) AddDownloadList(DownLoadType::background, subject, node.line);
    } else if (name == ZelConfig::character_part_set) {
        // The part is put in lower case because `AddDownloadCharacterByPartValue` compares it with
        // "body" and "face"; "Body" would otherwise be treated as a part with a bundle of its own.
        AddDownloadCharacterByPartValue(subject, node.line, core::ToLower(command.GetText("part")),
                                        ValueSetBy(command));
    } else if (name == ZelConfig::character_dress_select) {
        // Which dress will be chosen is not known while parsing, so every offered value is noted.
        for (const auto& [part, value] : ValuesOfferedBy(command))
            AddDownloadCharacterByPartValue(subject, node.line, part, value);
    } else if (const auto* const phone = core::As<ZelPhoneStage>(node.ownStage().get())) {
        AddDownloadCurrentCharacter(phone->selfCharacterName, node.line);
        AddDownloadCurrentCharacter(phone->targetCharacterName, node.line);
    }
    for (const auto& [showing, atlas] : kAtlasOfCommand)
        if (name == showing) AddDownloadList(DownLoadType::atlas, atlas, node.line);
    // The search keeps the name from entering the cache again with each further command of this
    // kind.
    if (name == ZelConfig::ui_set && !std::ranges::count(atlasDownloadCache, ZelResourceManager::UIColorName))
        atlasDownloadCache.emplace_back(ZelResourceManager::UIColorName);
}

// Gives the value that a part is set to. One that names an outfit is resolved through the
// character: "dress_5" loses its six leading characters, and "5" is looked up as the suit for this
// character and part. Any other value is returned as it stands.
std::string ZelGameDownLogic::ValueSetBy(const ZelCommand& partSet) {
    constexpr std::string_view ofOutfit = "dress_";
    const std::string value = partSet.GetText("value");
    if (!value.starts_with(ofOutfit)) return value;
    return ZelGameCharacterLogic::GetCharacterByPartAndSuit(partSet.GetText("n"), partSet.GetText("part"),
                                                            value.substr(ofOutfit.size()));
}

// Lets the command logic read the chooser's parameter, then pairs each offered part with the value
// that the offered character has for it.
std::vector<std::pair<std::string, std::string>> ZelGameDownLogic::ValuesOfferedBy(const ZelCommand& dressSelect) {
    SelectModelCmdData chooser;
    ZelGameCommandLogic::GetDataListJson(dressSelect.m_Param, chooser);
    std::vector<std::pair<std::string, std::string>> values;
    for (const auto& each : chooser.list) values.emplace_back(each->part, each->character->GetPartValue(each->part));
    return values;
}

// --- Characters

ZelGameDownLogic::Records ZelGameDownLogic::AddDownloadCurrentCharacter(const std::string& name, int line) {
    // A known character still has to be entered for this line. The table by key needs nothing
    // more, since the first call has filled it.
    if (recordsOfLook && recordsOfLook->contains(name)) {
        const Records& known = recordsOfLook->at(name);
        for (const DownloadDataRef& each : known) AddDownloadKeyMap(line, each);
        return known;
    }
    Records records;
    if (const ZelCharacterRef look = name.empty() ? nullptr : ZelGameCharacterLogic::GetZelCharacter(name, true)) {
        for (const auto& [part, value] :
             {std::pair{"body", look->body()}, {"hair", look->hair}, {"clothes", look->clothes}})
            records.push_back(AddDownloadCharacterByPartValue(name, line, part, value));
        // Hair or clothes without a value give null. A character with hair but no clothes thus
        // keeps two records, which can share a key if the hair falls back to the main bundle.
        std::erase(records, nullptr);
    }
    // Empty results are remembered too, so a name without a character is looked up once per pass.
    if (recordsOfLook) recordsOfLook->emplace(name, records);
    return records;
}

// Appends to `list` without looking for records it already holds.
void ZelGameDownLogic::AddDownloadCurrentCharacter(const std::string& name, int line, Records& list) {
    std::ranges::copy(AddDownloadCurrentCharacter(name, line), std::back_inserter(list));
}

DownloadDataRef ZelGameDownLogic::AddDownloadCharacterByPartValue(const std::string& name, int line,
                                                                  const std::string& part, const std::string& value) {
    const std::string path = ZelResourceManager::GetArtPath(name);
    // Body and face come with the main bundle, so they need no value and no search for a separate
    // bundle.
    const bool isInMainBundle = part == "body" || part == "face";
    // Null tells the callers that there is nothing to load: the character has no art, or a part
    // such as hair has no value.
    if (path.empty() || (!isInMainBundle && value.empty())) return nullptr;
    DownloadDataRef record = isInMainBundle ? nullptr : CreateDownloadData(path, part, value);
    // Falls back to the main bundle when the part has no bundle of its own, and also when that
    // bundle needs no download, so the line always gets a record. `IsNeedDown` may forget a
    // recorded hash on the way.
    if (!record || !DownloadDataExt::IsNeedDown(*record))
        record = std::make_shared<DownloadData>(DownLoadType::character, path);
    AddDownloadList(record);
    AddDownloadKeyMap(line, record);
    return record;
}

DownloadDataRef ZelGameDownLogic::CreateDownloadData(const std::string& path, const std::string& part,
                                                     const std::string& value) {
    const std::string layer = ZelGameCharacterLogic::GetPathByCharacterPart(part, value, "");
    const std::string bundle = ZelResourceManager::GetCharacterExtNameByPartValue(path, layer);
    if (bundle.empty()) return nullptr;
    auto record = std::make_shared<DownloadData>(DownLoadType::character, path);
    // The constructor has set `ext` to the path. Replacing it makes key and address follow the
    // part's bundle, while `name` remains the path of the art.
    record->SetExt(bundle);
    return record;
}

// --- The two tables

void ZelGameDownLogic::AddDownloadList(const DownloadDataRef& item) {
    // `emplace` keeps the first record of a key, and with it that record's state and action. A
    // later one with the same key is dropped here, so the tables by line may hold another object
    // than this one.
    if (item) downloadDict.emplace(item->GetKey(), item);
}

void ZelGameDownLogic::AddDownloadList(DownLoadType type, const std::string& name, int line) {
    const auto record = std::make_shared<DownloadData>(type, name);
    AddDownloadList(record);
    AddDownloadKeyMap(line, record);
}

void ZelGameDownLogic::AddDownloadKeyMap(int line, const DownloadDataRef& item) {
    std::shared_ptr<DownloadDataList>& list = downloadKeyNameMap[line];
    // The lookup above creates a null entry for a new line, which gets its list here.
    if (!list) list = std::make_shared<DownloadDataList>();
    list->AddDownloadData(item);
}

DownloadDataRef ZelGameDownLogic::GetDownloadData(DownLoadType type, const std::string& name) {
    // Records are stored under their bundle name, so a character's part is found by its bundle and
    // not by the path of the art.
    return Extensions::GetValue(downloadDict, ZelBookEnumConst::GetKeyByTypeName(type, name));
}

ZelGameDownLogic::Records ZelGameDownLogic::RecordsOfLines(std::int64_t first, std::int64_t last) {
    Records records;
    for (const auto& [line, list] : downloadKeyNameMap)
        if (list && line >= first && line <= last)
            records.insert(records.end(), list->downloadDataList.begin(), list->downloadDataList.end());
    std::erase(records, nullptr);
    return records;
}
