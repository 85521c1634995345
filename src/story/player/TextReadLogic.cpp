/*
 * Fills a list with the lines of a chapter in two directions. Forward, the runner hands its nodes
 * to TextRead, which adds lines and options at the bottom; backward, SyncTextItem walks from
 * jFrontNode towards the chapter's beginning and adds lines at the top. Each direction has its own
 * role: the protagonist changes with the story, while frontRole follows the way back. Start has to
 * find the list's view first, since without it neither direction does anything.
 */
#include "story/player/TextReadLogic.h"

#include "core/Log.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/text/TextReadMono.h"

namespace {

constexpr int kEarlierNodesAtFirst = 12, kEarlierNodesAPull = 5;

bool HasLineForList(const ZelJDNode& node) {
    return node.type() == ZelType::Narrative || node.type() == ZelType::CharactorDialog;
}

// The one command that counts without the stage: it tells whose lines stand on the right.
bool IsRole(ZelJDNode& node) {
    return node.type() == ZelType::Command && node.cmd()->cmd() == ZelConfig::character_role;
}
void BindRoleOf(ZelJDNode& node) {
    if (IsRole(node)) ZelGameCharacterLogic::SetCharacterRole(node.cmd()->GetText("n"), node.cmd()->GetText("a"));
}

// The nearest role command above the node, or null if the chapter has none before it.
ZelJDNodeRef RoleBefore(const ZelJDNode& node) {
    ZelJDNodeRef front = ZelDataManager::GetJFrontNode(node);
    while (front && !IsRole(*front)) front = ZelDataManager::GetJFrontNode(*front);
    return front;
}

// Looking back neither moves the story on nor changes who the reader is in it.
void PutAtTopOfList(ZelJDNode& node) {
    node.ParseJson();
    if (HasLineForList(node)) TextReadLogic::m_TrMono->AddItem(node, true);
    // Above a role command the role before it holds. With roles A and later B, passing B on the
    // way up makes frontRole A; if there is none before, the command's own name stays.
    if (!IsRole(node)) return;
    const ZelJDNodeRef before = RoleBefore(node);
    TextReadLogic::frontRole = (before ? *before : node).cmd()->GetText("n");
}

}  // namespace

void TextReadLogic::Start() {
    const engine::RectTransform* const view = ZelGameUILogic::LoadRes("TextRead", UI::PanelType::Base);
    m_TrMono = view ? view->Get<TextReadMono>() : nullptr;
    if (!m_TrMono) return;
    m_TrMono->Init();
    m_TrMono->Show();
}

void TextReadLogic::SetFrontNode(const ZelJDNodeRef& node) {
    jFrontNode = node;
    // A node without a line would leave the reader with nothing to go on from, so the story runs
    // on by itself.
    if (node && !HasLineForList(*node)) ZelGameJLogic::RunNextNode();
}

void TextReadLogic::SyncTextItem(bool first) {
    if (!m_TrMono || !jFrontNode) return;
    if (first) {
        // The chapter may begin with it, or have got it since the reader passed there.
        const bool isUntold = ZelGameCharacterLogic::protagonist.empty();
        if (const ZelJDNodeRef role = isUntold ? RoleBefore(*jFrontNode) : nullptr) BindRoleOf(*role);
        BindRoleOf(*jFrontNode);
        // Set before the first node goes into the list, because that node may be a role command
        // and then moves frontRole back at once.
        frontRole = ZelGameCharacterLogic::protagonist;
        PutAtTopOfList(*jFrontNode);
    }
    // Counts nodes, not lines, so a pull may add fewer than five lines. At the chapter's beginning
    // jFrontNode becomes null, and later pulls end at the check above.
    for (int left = first ? kEarlierNodesAtFirst : kEarlierNodesAPull; left > 0 && jFrontNode; --left) {
        jFrontNode = ZelDataManager::GetJFrontNode(*jFrontNode);
        if (jFrontNode) PutAtTopOfList(*jFrontNode);
    }
    if (first) m_TrMono->SetBaseLinePosition();
    m_TrMono->SetAudoResetPosition(false);
}

void TextReadLogic::TextRead(ZelJDNode& node, bool& isAddKey) {
    if (!m_TrMono) return;
    if (node.type() == ZelType::Command) return ExecCommand(node);
    isAddKey = HasLineForList(node) || node.type() == ZelType::Branch;
    if (HasLineForList(node) || node.type() == ZelType::BrachOption) m_TrMono->AddItem(node, false);
    // Only a line stops the runner here; branches, their options and all other nodes hand on to
    // the next one at once.
    HasLineForList(node) ? m_TrMono->SetAudoResetPosition(true) : ZelGameJLogic::RunNextNode();
}

void TextReadLogic::ExecCommand(ZelJDNode& node) {
    if (node.cmd()->cmdModule() == ECmdModule::Null) return core::Log::Error("CMD is Null!");
    BindRoleOf(node);
    ZelGameJLogic::RunNextNode();
}

CLASS_MEMBERS(TextReadLogic, core::Object, PROPERTY(instance), m_TrMono, jFrontNode, Init, Start, SetFrontNode,
              SyncTextItem, TextRead, ExecCommand, GetCompleted, FastForward)
