// A reader who returns in the middle of a chat finds the messages that led to theirs.

#include <deque>

#include "story/data/chapter/ZelDataManager.h"
#include "story/player/runner/Runner.h"
#include "story/stage/StageMono.h"
#include "story/stage/phone/StagePhone.h"

namespace {

// Which way the reader came is not saved, so only as far back as there is but one: to the phone's command, a choice or
// a condition.
std::deque<ZelJDNodeRef> LinesLeadingTo(ZelJDNode& goal) {
    constexpr std::size_t kMostLines = 20;
    std::deque<ZelJDNodeRef> lines;
    for (ZelJDNode* node = &goal; lines.size() < kMostLines;) {
        const ZelJDNodeRef before = ZelDataManager::GetJFrontNode(*node);
        if (!before || before->nextKey() != node->key || before->preCode() || before->deep() > node->deep()) break;
        before->ParseJson();
        if (before->ownStage() || before->type() == ZelType::Branch || before->type() == ZelType::BrachOption) break;
        if (before->type() == ZelType::Narrative || before->character()) lines.push_front(before);
        node = before.get();
    }
    return lines;
}

}  // namespace

void runner::RefillChat(ZelJDNode& node) {
    using EPhoneType = ZelPhoneStage::EPhoneType;
    const auto* const chat = core::As<ZelPhoneStage>(ZelGameJLogic::stage.get());
    if (!chat || node.ownStage() || (chat->eType != EPhoneType::Sms && chat->eType != EPhoneType::Twitter)) return;
    const auto add = chat->eType == EPhoneType::Sms ? &StagePhone::AddMessage : &StagePhone::AddMessageTwitter;
    for (const ZelJDNodeRef& line : LinesLeadingTo(node)) {
        const bool narration = line->type() == ZelType::Narrative;
        const bool own = narration || ZelGameJLogic::SpeakerOf(*line) == chat->selfCharacterName;
        (*ZelGameJLogic::stageMono->phone.*add)(ZelGameJLogic::GetMessage(*line), own, line->monologue, narration);
    }
}
