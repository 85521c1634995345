// A reader who returns to the phone finds what led to their line: the messages of a chat, the faces in a call.

#include <optional>
#include <unordered_map>

#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/session/Journal.h"
#include "story/stage/StageMono.h"
#include "story/stage/phone/StagePhone.h"

namespace {

// Which way the reader came is not saved, but the options that they took are, and the variables tell of conditions.
class WayBack {
public:
    using Lines = std::vector<ZelJDNodeRef>;

    // A choice empties a chat, while a call goes on as it was.
    explicit WayBack(bool pastChoices) : pastChoices(pastChoices) {
        for (const auto& [_, node] : ZelDataManager::data->jdataDict) {
            if (node->type() == ZelType::Branch)
                for (const std::string& option : node->branchOptions()) ways[option].push_back({node, true});
            else
                ways[node->nextKey()].push_back({node, true});
            if (node->preCode()) ways[node->elseNextKey()].push_back({node, false});
        }
    }

    // Those since the phone's command or a choice that emptied the chat; since a node at which ways meet, where it
    // stays open by which of them the reader came. Nothing: they cannot have come to this node.
    std::optional<Lines> LinesBefore(const std::string& key, int nodesBack = 40) {
        if (nodesBack == 0) return Lines();
        const auto [known, isNew] = found.try_emplace(key, Lines());
        if (!isNew) return known->second;
        std::vector<Lines> possible;
        for (const Way& way : ways[key])
            if (std::optional<Lines> lines = LinesThrough(way, nodesBack)) possible.push_back(std::move(*lines));
        std::optional<Lines> result;
        if (possible.empty() == ways[key].empty()) result = possible.size() == 1 ? possible.front() : Lines();
        return found[key] = result;
    }

private:
    // Asked once for both ways: it may take coins, or throw dice.
    bool Holds(ZelJDNode& node) {
        const auto [known, isNew] = holds.try_emplace(&node);
        if (isNew) known->second = ZelGameScriptLogic::ExecFirstCode(node.preCode().get());
        return known->second;
    }

    struct Way {
        ZelJDNodeRef from;
        bool isShown;  // false: its condition fails, so the story goes past it
    };

    std::optional<Lines> LinesThrough(const Way& way, int nodesBack) {
        ZelJDNode& node = *way.from;
        node.ParseJson();
        if (node.type() == ZelType::BrachOption) {
            if (!way.isShown || !GameLogic::GetBranchSelect(node.key, "p")) return {};
            if (!pastChoices) return Lines();
        } else if (way.isShown != Holds(node)) {
            return {};
        }
        if (way.isShown && node.ownStage()) return Lines();
        std::optional<Lines> lines = LinesBefore(node.key, nodesBack - 1);
        const bool isLine = node.type() == ZelType::Narrative || node.character();
        if (lines && way.isShown && isLine) lines->push_back(way.from);
        return lines;
    }

    const bool pastChoices;
    std::unordered_map<std::string, std::vector<Way>> ways;       // by the node to which they lead
    std::unordered_map<std::string, std::optional<Lines>> found;  // by node
    std::unordered_map<const ZelJDNode*, bool> holds;
};

core::Json RowOf(ZelJDNode& line, const std::string& reader) {
    const bool narration = line.type() == ZelType::Narrative;
    const bool own = narration || ZelGameJLogic::SpeakerOf(line) == reader;
    return core::Json::Array({ZelGameJLogic::GetMessage(line), own, line.monologue, narration});
}

void Refill(StagePhone& phone, const core::Json& rows) {
    phone.Refill(rows);
    if (rows.Count() > 0) openBook.chapter.isUnread = !rows.Items().back()[1].ToBool();  // not the reader's own
}

}  // namespace

core::Json runner::ChatNow() {
    const bool isUp = ZelGameJLogic::stageMono && core::As<ZelPhoneStage>(ZelGameJLogic::stage.get());
    return isUp ? ZelGameJLogic::stageMono->phone->Rows() : core::Json();
}

void runner::RefillPhone(ZelJDNode& node) {
    const auto* const call = core::As<ZelPhoneStage>(ZelGameJLogic::stage.get());
    if (!call) return;
    StagePhone& phone = *ZelGameJLogic::stageMono->phone;
    const core::Json& chat = openBook.journal->chat;
    if (openBook.journal->HasShown(node.key) && chat.GetText("key") == node.key) {
        return Refill(phone, chat["rows"]);
    }
    // On a new phone, and in a new chapter, nothing was said yet.
    if (node.ownStage() || GameLogic::currentKey == GameLogic::startKey) return;
    AskWithoutTrace([&] {
        core::Json rows = core::Json::Array();
        for (const ZelJDNodeRef& line : WayBack(phone.IsCall()).LinesBefore(node.key).value_or(WayBack::Lines())) {
            if (!phone.IsCall())
                rows.Add(RowOf(*line, call->selfCharacterName));
            else if (line->character())
                phone.ShowFace(*line->character());
        }
        if (!phone.IsCall()) Refill(phone, rows);
    });
}
