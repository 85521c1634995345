/*
 * Shows a post and its comments from one JSON list, whose first entry is the post. The controller
 * picks the source before each update: its own posts if it has some, else the parameters of the
 * current command node. Both ways end in UpdateTopUI and UpdateCommentUI.
 */
#include "story/stage/props/phone/UIPhoneSocial.h"

#include "engine/ui/LayoutGroup.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"

void UIPhoneSocialItem::UpdateUI(const core::Json& comment) {
    Init();
    m_HeadIcon->Show(comment.GetText("role"), CharacterType::PosType::Dialog);
    m_NickName->SetText(comment.GetText("nickname"));
    m_Content->SetText(comment.GetText("content"));
}

void UIPhoneSocial::UpdateUI() {
    const ZelJDNodeRef node = ZelGameJLogic::currentNode;
    // On any other node the panel keeps what it shows.
    if (!node || node->type() != ZelType::Command) return;
    const core::Json& posts = node->cmd()->param();
    UpdateTopUI(posts[0]);
    UpdateCommentUI(posts);
}

void UIPhoneSocial::UpdateCommentUI(const core::Json& list) {
    commentPanel->DestroyChildren();
    // Starts at 1, as entry 0 is the post itself; null entries get no row.
    for (std::size_t i = 1; i < list.Items().size(); ++i)
        if (!list[i].IsNull()) itemModel.Make<UIPhoneSocialItem>().UpdateUI(list[i]);
    if (auto* const rows = commentPanel->Get<engine::LayoutGroup>()) rows->RebuildNow();
    scroll->Fit(commentPanel->Transform().Height(), scroll->Owner().Parent()->Transform().Height());
}

void CtrlPhoneSocial::ShowBeforeUpdate() {
    if (!ui) return;
    if (posts.IsNull()) return ui->UpdateUI();
    // Must come before the exchange, which empties posts so that the next showing reads the node
    // again.
    ui->UpdateTopUI(posts[0]);
    ui->UpdateCommentUI(std::exchange(posts, {}));
}

CLASS_MEMBERS(UIPhoneSocialItem, engine::Component, m_CharArt, Init, UpdateUI)
CLASS_MEMBERS(UIPhoneSocial, UIBase, UpdateTopUI, UpdateCommentUI)
CLASS_MEMBERS(CtrlPhoneSocial, UI::UICtrlBase, ui)
