// Whether the device has what a node is about to show.

#include <algorithm>

#include "core/Utf.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/characters/CharacterData.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

namespace {

// A null record counts as present: what is not in the table is nothing to wait for.
bool IsMissing(const DownloadDataRef& record) { return record && DownloadDataExt::IsNeedDown(*record); }

// True when the record is missing, and so is on the list now.
bool ListIfMissing(const DownloadDataRef& record) {
    if (!IsMissing(record)) return false;
    ZelGameDownLogic::needDownloadList.push_back(record);
    return true;
}

// The figures and the background that a node brings onto the stage.
std::vector<std::pair<DownLoadType, std::string>> ShownBy(ZelJDNode& node) {
    // The node is parsed before its character, command and stage are read. A named character ends
    // the search, so such a node yields that one figure and nothing else.
    node.ParseJson();
    if (node.character() && !node.character()->Name().empty())
        return {{DownLoadType::character, node.character()->Name()}};
    if (node.type() != ZelType::Command) return {};
    if (const std::string name = node.cmd()->GetText("n"); node.command() == ZelConfig::background_set) {
        // A plain colour, or no name at all, needs no file.
        if (name.empty() || ZelConfig::IsColor(name)) return {};
        return {{DownLoadType::background, name}};
    }
    const auto* const phone = core::As<ZelPhoneStage>(node.ownStage().get());
    if (!phone) return {};
    // The other party's figure comes first, and the reader's own is left out when the stage names
    // none.
    if (phone->selfCharacterName.empty()) return {{DownLoadType::character, phone->targetCharacterName}};
    return {{DownLoadType::character, phone->targetCharacterName}, {DownLoadType::character, phone->selfCharacterName}};
}

}  // namespace

// The checks stop at the first lack, so later ones may add to the list only on a further call.
// When a shown figure lacks hair or clothes, CheckNeedDownload answers false; this method can then
// return true although needDownloadList has grown, so a caller has to look at the list too.
bool ZelGameDownLogic::CheckUseRes(ZelJDNode& node) {
    if (node.type() == ZelType::Branch && node.isImageBranch() &&
        ListIfMissing(GetDownloadData(DownLoadType::atlas, ZelResourceManager::imageSelectName)))
        return false;
    if (node.type() == ZelType::Command && ListMissingParts(*node.cmd())) return false;
    return std::ranges::none_of(ShownBy(node),
                                [](const auto& shown) { return CheckNeedDownload(shown.first, shown.second, true); });
}

bool ZelGameDownLogic::ListMissingParts(const ZelCommand& command) {
    const std::string path = ZelResourceManager::GetArtPath(command.GetText("n"));
    if (path.empty()) return false;
    if (command.cmd() == ZelConfig::character_part_set)
        return ListIfMissing(CreateDownloadData(path, core::ToLower(command.GetText("part")), ValueSetBy(command)));
    if (command.cmd() != ZelConfig::character_dress_select) return false;
    bool missing = false;
    // The |= evaluates its right side every time, so all missing hair and clothes on offer join
    // the list, not just the first. Other parts are passed over.
    for (const auto& [part, value] : ValuesOfferedBy(command))
        if (part == "hair" || part == "clothes") missing |= ListIfMissing(CreateDownloadData(path, part, value));
    return missing;
}

// Figures are looked up by the path of their art, backgrounds by name. Unlike CheckUseRes, this
// goes through everything the node shows.
void ZelGameDownLogic::AddMissingBaseRes(ZelJDNode& node) {
    for (const auto& [type, name] : ShownBy(node))
        ListIfMissing(
            GetDownloadData(type, type == DownLoadType::character ? ZelResourceManager::GetArtPath(name) : name));
}

// True means that the figure or background itself is missing, or that no name was given. False
// covers two cases: nothing is missing, or hair or clothes are. With both the figure and its hair
// missing, the result starts as true and ends as false.
bool ZelGameDownLogic::CheckNeedDownload(DownLoadType type, const std::string& name, bool isAddDownloadList,
                                         const std::string& characterDress) {
    if (name.empty()) return true;
    if (type != DownLoadType::character) return AddDownloadDD(type, name);
    const std::string path = ZelResourceManager::GetArtPath(name);
    if (path.empty()) return false;

    bool lacksOnlyTheFigure = AddDownloadDD(type, path);
    const auto stored = ZelGameCharacterLogic::GetCharacterDataByName(name, false);
    if (!stored) return lacksOnlyTheFigure;
    // Without a named dress, the look the character wears now is checked. If there is no look, the
    // answer rests on the main figure alone.
    const ZelCharacterRef look =
        characterDress.empty() ? stored->currentCharacter : stored->GetCharacterSuit(characterDress);
    if (!look) return lacksOnlyTheFigure;
    for (const char* part : {"hair", "clothes"}) {
        const DownloadDataRef record = CreateDownloadData(path, part, look->GetPartValue(part));
        if (!IsMissing(record)) continue;
        lacksOnlyTheFigure = false;
        // The part is handed to the table even when the caller does not want it on
        // needDownloadList.
        AddDownloadList(record);
        if (isAddDownloadList) needDownloadList.push_back(record);
    }
    return lacksOnlyTheFigure;
}

// Only looks the record up and adds nothing, whatever its name suggests.
bool ZelGameDownLogic::AddDownloadDD(DownLoadType type, const std::string& name) {
    return IsMissing(GetDownloadData(type, name));
}

// Two sources are asked: the unit's own downloads, then the records of the nodes on its lines, of
// which only figures count. A line without a unit lacks nothing, and no list is changed.
bool ZelGameDownLogic::CheckSectionUseRes(const ZelJDNode& node) {
    const ChapterDownloadRef unit = ZelDataManager::data->GetDownloadItemsByLine(node.line);
    if (!unit) return false;
    return std::ranges::any_of(unit->downloadItem(), IsMissing) ||
           std::ranges::any_of(RecordsOfLines(unit->startLine, unit->endLine), [](const DownloadDataRef& each) {
               return each->type == DownLoadType::character && IsMissing(each);
           });
}
