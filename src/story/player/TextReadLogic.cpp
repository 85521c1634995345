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
void BindRoleOf(ZelJDNode& node) {
    if (node.command() == ZelConfig::character_role)
        ZelGameCharacterLogic::SetCharacterRole(node.cmd()->GetText("n"), node.cmd()->GetText("a"));
}

// Looking back never moves the story on.
void PutAtTopOfList(ZelJDNode& node) {
    node.ParseJson();
    if (HasLineForList(node)) TextReadLogic::m_TrMono->AddItem(node, true);
    if (node.type() == ZelType::Command) BindRoleOf(node);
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
    if (node && !HasLineForList(*node)) ZelGameJLogic::RunNextNode();
}

void TextReadLogic::SyncTextItem(bool first) {
    if (!m_TrMono || !jFrontNode) return;
    if (first) PutAtTopOfList(*jFrontNode);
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
    HasLineForList(node) ? m_TrMono->SetAudoResetPosition(true) : ZelGameJLogic::RunNextNode();
}

void TextReadLogic::ExecCommand(ZelJDNode& node) {
    if (node.cmd()->cmdModule() == ECmdModule::Null) return core::Log::Error("CMD is Null!");
    BindRoleOf(node);
    ZelGameJLogic::RunNextNode();
}

CLASS_MEMBERS(TextReadLogic, core::Object, PROPERTY(instance), m_TrMono, jFrontNode, Init, Start, SetFrontNode,
              SyncTextItem, TextRead, ExecCommand, GetCompleted, FastForward)
