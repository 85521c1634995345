// A reader who returns to the phone finds what led to their line: the messages of a chat, the faces in a call.

#include <algorithm>
#include <unordered_map>

#include "story/data/chapter/ZelDataManager.h"
#include "story/player/runner/Runner.h"
#include "story/stage/StageMono.h"
#include "story/stage/phone/StagePhone.h"

namespace {

struct WayTo {
    ZelJDNodeRef from;
    bool wasShown;  // false: its precondition failed
};

std::unordered_map<std::string, std::vector<WayTo>> WaysByGoal() {
    std::unordered_map<std::string, std::vector<WayTo>> ways;
    for (const auto& [_, node] : ZelDataManager::data->jdataDict) {
        ways[node->nextKey()].push_back({node, true});
        if (node->preCode()) ways[node->elseNextKey()].push_back({node, false});
    }
    return ways;
}

// Which way the reader came is not saved, so only as far back as there is but one: to the phone's command, a choice, or
// a node at which ways meet.
std::vector<ZelJDNodeRef> LinesLeadingTo(const ZelJDNode& node) {
    constexpr int kNodesBack = 40;
    std::vector<ZelJDNodeRef> lines;
    const auto ways = WaysByGoal();
    std::string key = node.key;
    for (int left = kNodesBack; left > 0; --left) {
        const auto found = ways.find(key);
        if (found == ways.end() || found->second.size() != 1) break;
        const auto& [before, wasShown] = found->second.front();
        before->ParseJson();
        if (before->ownStage() || before->type() == ZelType::Branch || before->type() == ZelType::BrachOption) break;
        if (wasShown && (before->type() == ZelType::Narrative || before->character())) lines.push_back(before);
        key = before->key;
    }
    std::ranges::reverse(lines);
    return lines;
}

}  // namespace

void runner::RefillPhone(ZelJDNode& node) {
    using EPhoneType = ZelPhoneStage::EPhoneType;
    const auto* const call = core::As<ZelPhoneStage>(ZelGameJLogic::stage.get());
    if (!call || node.ownStage()) return;
    StagePhone& phone = *ZelGameJLogic::stageMono->phone;
    for (const ZelJDNodeRef& line : LinesLeadingTo(node)) {
        const bool narration = line->type() == ZelType::Narrative;
        const bool own = narration || ZelGameJLogic::SpeakerOf(*line) == call->selfCharacterName;
        if (call->eType == EPhoneType::Sms)
            phone.AddMessage(ZelGameJLogic::GetMessage(*line), own, line->monologue, narration);
        else if (call->eType == EPhoneType::Twitter)
            phone.AddMessageTwitter(ZelGameJLogic::GetMessage(*line), own, line->monologue, narration);
        else if (line->character())
            phone.ShowFace(*line->character());
    }
}
