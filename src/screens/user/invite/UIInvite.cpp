/*
 * Shows the state of the invitations that ActivityLogic holds, and sends the reader's claims and
 * code back to it. Requests return nothing here: the Refresh_Activity_Invite event leads to
 * Refresh, which takes the new state, hides the waiting object and fills title, tabs and both
 * sides. A reader who was invited has two views to switch between, others see only that of the
 * inviter.
 */
#include "screens/user/invite/UIInvite.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "engine/platform/Window.h"
#include "screens/user/ServiceViews.h"
#include "sdk/DeviceSdk.h"
#include "services/Links.h"
#include "services/activities/ActivityLogic.h"
#include "ui/UIManager.h"
#include "ui/WaitAnew.h"

namespace {

std::string Invitation(const ActivityInviteInformation& invite) {
    return fmt::format("Download Vorelle and enter your friend’s invitation code {} to get free diamonds! \r\n{}",
                       invite.inviterCode, Links::Address("download"));
}

}  // namespace

void UIInvite::OnCreate() {
    UIBase::OnCreate();
    toggle->OnClick.Add(this, &UIInvite::Switch);
    input_invite->onChange.Add(this, &UIInvite::OnEdit);
    input_invite->onEndEdit.Add(this, &UIInvite::OnEdit);
    btn_confirm->onClick.Add(this, &UIInvite::OnClickConfirm);
    btn_copy->onClick.Add(this, &UIInvite::OnClickCopy);
    btn_share->onClick.Add(this, &UIInvite::OnClickShare);
    btn_close->onClick.Add(this, &UIInvite::OnClickClose);
    // at() throws when the list is too short, so the screen must be built with both contents.
    contents.at(0)->callback.Add(this, &UIInvite::OnClickInvitedTaskAward);
    contents.at(1)->callback.Add(this, &UIInvite::OnClickInviterTaskAward);
    for (const auto& milestone : progress) milestone->callback = {this, &UIInvite::OnClickProgressAward};
    ServiceViews::WhileShown(*this, EEvent::Refresh_Activity_Invite, [this] { Refresh(); });
}

void UIInvite::Refresh() {
    // Until the first state has come, everything stays as it is, the waiting object included.
    if (!ActivityLogic::Instance->invite) return;
    invite = ActivityLogic::Instance->invite;
    obj_waiting->SetActive(false);
    RefreshTitle();
    if (invite->invitedStatus) RefreshInvited();
    RefreshInviter();
}

void UIInvite::OnClickRetry() {
    ActivityLogic::Instance->RequestActivityInvite();
    UI::WaitAnew(*obj_waiting);
}

void UIInvite::RefreshTitle() {
    if (!invite) return;
    ServiceViews::ShowOnly(titles, invite->invitedStatus ? 0 : 1);
    // The flag is spent at the first state, even when that has no tabs, so the first tab is chosen
    // for the reader at most once and later refreshes keep their choice.
    const bool first = std::exchange(once, false);
    if (!invite->invitedStatus) return Switch(1);
    if (first) toggle->DesignatedIndex(0);
    // Without tabs, as for another account, the other view was shown.
    const auto chosen = std::ranges::find_if(toggle->toggles, [](const auto& tab) { return tab && tab->On(); });
    // The position of the tab that is on is the index of its view: with the second one on, this is
    // 1.
    Switch(static_cast<int>(chosen - toggle->toggles.begin()));
}

void UIInvite::RefreshInvited() {
    if (!invite) return;
    // A code that was entered locks the field and hides the button. A locked field is always
    // overwritten, even with an empty code, so that of an earlier state cannot remain; an open one
    // is left alone while there is no code.
    const bool entered = !invite->invitedCode.empty();
    // What is being typed stays, when the state comes late.
    if (entered || !input_invite->Interactable()) input_invite->SetValue(invite->invitedCode);
    input_invite->SetInteractable(!entered);
    btn_confirm->Owner().SetActive(!entered);
    contents.at(0)->Refresh(invite->invitedTask);
}

void UIInvite::RefreshInviter() {
    if (!invite) return;
    txt_invite->SetLiteral(invite->inviterCode);
    txt_inviteNumber->SetText(std::to_string(invite->invitedNumber));
    // Runs over the milestones on the screen: with five of them and three in the data, the last
    // two are hidden.
    for (int i = 0; i < std::ssize(progress); ++i) {
        const auto milestone = Extensions::GetValueByIndex(invite->progress, i);
        milestone ? progress[i]->Refresh(*milestone) : progress[i]->SetActive(false);
    }
    contents.at(1)->Refresh(invite->inviterTask);
}

void UIInvite::Switch(int index) { ServiceViews::ShowOnly(views, index); }

void UIInvite::OnClickConfirm() {
    // `code` follows both onChange and onEndEdit, so it is up to date even if the button is
    // clicked while the field is being edited.
    if (!code.empty()) ActivityLogic::Instance->RequestActivityInvitedCode(code);
}

void UIInvite::OnClickCopy() {
    if (!invite) return;
    engine::Device::SetClipboard(Invitation(*invite));
    UI::UIManager::instance->OpenPanel_Notice("Copy Success!", UI::NoticeType::Fade);
}

void UIInvite::OnClickShare() {
    // Without a state there is no code to put into the message.
    if (!invite) return;
    // Only phones have a sheet for it.
    engine::Device::IsPhone() ? DeviceSdk::instance->ShareText(Invitation(*invite)) : OnClickCopy();
}

// The three claims differ only in the request they make, but must not be mixed up, as an ID alone
// does not tell which list it came from.
void UIInvite::OnClickInvitedTaskAward(int id) { ActivityLogic::Instance->RequestActivityInvitedTaskAward(id); }
void UIInvite::OnClickInviterTaskAward(int id) { ActivityLogic::Instance->RequestActivityInviterTaskAward(id); }
void UIInvite::OnClickProgressAward(int id) { ActivityLogic::Instance->RequestActivityInviterProgressAward(id); }
void UIInvite::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIInvite); }

void CtrlInvite::ShowAfterUpdate() {
    if (view) view->Refresh();
}

CLASS_MEMBERS(UIInvite, UIBase, invite, code, once, Refresh, RefreshTitle, RefreshInvited, RefreshInviter, Switch,
              OnEdit, OnClickConfirm, OnClickCopy, OnClickShare, OnClickRetry, OnClickInvitedTaskAward,
              OnClickInviterTaskAward, OnClickProgressAward)
CLASS_MEMBERS(CtrlInvite, UI::UICtrlBase, view)
