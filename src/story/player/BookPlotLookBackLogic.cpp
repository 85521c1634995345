/*
 * Turns story nodes into entries of the list that the reader can look back through. SaveBookNode
 * sorts the node into a kind, fills in the message, option details and speaker, and adds the entry
 * last, so a node given up on the way leaves nothing behind.
 */
#include "story/player/BookPlotLookBackLogic.h"

#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

namespace {

LookBackType LookBackTypeOf(const ZelJDNode& node) {
    switch (node.type()) {
        case ZelType::Narrative:
            return LookBackType::Narrative;
        case ZelType::CharactorDialog:
            return LookBackType::CharactorDialog;
        case ZelType::Branch:
            return LookBackType::Branch;
        case ZelType::BrachOption:
            // An option counts as a picture as soon as it has an image path.
            return node.imagePath().empty() ? LookBackType::BrachOptionText : LookBackType::BrachOptionImage;
        default:
            return LookBackType::Null;
    }
}

}  // namespace

void BookPlotLookBackLogic::SaveBookNode(ZelJDNode& node) {
    auto entry = std::make_shared<BookLookBackData>();
    entry->lookBackType = LookBackTypeOf(node);
    if (entry->lookBackType == LookBackType::Null) return;
    entry->msg = ZelGameJLogic::GetHistoryMessage(node);
    if (node.type() == ZelType::BrachOption) {
        entry->isPay = node.isPayDiamond();
        entry->imagePath = node.imagePath();
    }
    if (const std::string speaker = ZelGameJLogic::SpeakerOf(node); !speaker.empty()) {
        const CharacterDefRef definition = ZelResourceManager::GetCharacterDef(speaker);
        // A speaker without a definition costs the whole entry, not just its name.
        if (!definition)
            return ZelGameCharacterLogic::ErrorOnce("缺少配置人物的关联! " + speaker +
                                                    " (info.json has no such character)");
        entry->name = definition->displayName;
        // Without the check for an empty name, a nameless character would pass for the reader
        // while the reader's own name is still empty.
        const bool hasReadersName = !entry->name.empty() && entry->name == ZelGameCharacterLogic::displayName;
        entry->isSelf = hasReadersName || speaker == ZelGameCharacterLogic::protagonist;
    }
    booklookBackDataList.push_back(std::move(entry));
}

CLASS_MEMBERS(BookLookBackData, core::Object, lookBackType, name, nameColor, msgColor, msg, imagePath, isPay, isSelf)
CLASS_MEMBERS(BookPlotLookBackLogic, HotFix::ScriptBase, PROPERTY(Instance), booklookBackDataList, Enter, Exit,
              SaveBookNode)
