/*
 * Draws the mail lists that MailLogic holds and sends the reader's requests back to it.
 * UIMail::Refresh redraws the tabs, each tab fills its rows, and the title counts the rows of the
 * tab in front. A tap comes back up to UIMail::OnClickMail, which marks the mail as read and opens
 * it in UIMailDetail. Book_Refresh_Mail redraws the tabs and the open letter while they are shown.
 */
#include "screens/user/mail/UIMail.h"

#include <fmt/core.h>

#include <span>

#include "app/time/TimeUtils.h"
#include "engine/ui/ScrollView.h"
#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"
#include "services/mail/MailLogic.h"
#include "ui/UIManager.h"

namespace {

// A mail whose time is up gives an empty text, so its label goes blank.
std::string Expiry(const MailInformation& mail) {
    const bool isOver = Utils::TimeUtils::Remaining(mail.endTime) <= 0;
    return isOver ? "" : "Expires in " + Utils::TimeUtils::Remaining(mail.endTime, 0);
}
// A tab never shows more than MAX rows: 63 mails give 50, 12 give 12. The cast is there because
// std::min needs both arguments of one type.
int ShownOf(const MailList& mails) { return std::min(static_cast<int>(mails.size()), UIMail::MAX); }

}  // namespace

// --- A row

void ItemMail::OnCreate() {
    // Reads the field at the tap, so a row that is used again sends the mail it holds now.
    button->onClick.Add(this, [this] { callback(mail); });
}

// A null mail is stored but not drawn; a tap on the row then passes null up to
// UIMail::OnClickMail, which ignores it.
void ItemMail::Refresh(const MailRef& shown) {
    mail = shown;
    if (!mail) return;
    txt_title->SetLiteral(mail->title);
    txt_sender->SetLiteral(mail->sender);
    txt_countdown->SetText(Expiry(*mail));
    // Only the first gift lends its icon: a mail with three shows the first, and one with none
    // shows the sprite "mail".
    const std::vector<ItemRef> gifts = ItemData::FromProps(mail->props);
    img_reward->SetSprite(gifts.empty() ? BookLogic::Instance->bookResources->GetSprite("mail")
                                        : ItemData::OrParcel(gifts.front()->icon()));
    RefreshStatus(mail->status);
    SetActive(true);
}

void ItemMail::RefreshStatus(TaskStatus status) {
    // Has to run before the line for Undone, which lights a second object on top of the one shown
    // here.
    ServiceViews::ShowOnly(obj_status, status);
    // An unopened one has the dot, and the button too.
    if (status == TaskStatus::Undone && obj_status.size() > 1) obj_status[1]->SetActive(true);
}

// --- A tab

void UIMailContent::OnCreate() {
    btn_award->onClick.Add(this, &UIMailContent::OnClickAward);
    btn_clear->onClick.Add(this, &UIMailContent::OnClickClear);
}

const MailList& UIMailContent::list() const {
    // The result is a reference, so the empty list for any other kind must outlive the call.
    static const MailList none;
    if (kind == MailKind::Mail) return MailLogic::Instance->mails;
    return kind == MailKind::Notice ? MailLogic::Instance->notices : none;
}

void UIMailContent::Refresh() {
    empty->SetActive(list().empty());
    const auto shown = std::span(list()).first(ShownOf(list()));
    ServiceViews::ShowRows(prefab, items, shown, [this](ItemMail& row, const MailRef& mail) {
        row.callback = {this, &UIMailContent::OnClickMail};
        row.Refresh(mail);
    });
    RefreshMenu();
}

// Judges the whole list, not just the rows drawn, so the 51st mail can enable a button too. Null
// entries count for neither.
void UIMailContent::RefreshMenu() {
    const auto done = [](const MailRef& mail) { return mail && mail->status == TaskStatus::Received; };
    btn_award->SetInteractable(
        std::ranges::any_of(list(), [](const MailRef& mail) { return mail && mail->GiftsWait(); }));
    btn_clear->SetInteractable(std::ranges::any_of(list(), done));
    menu->SetActive(!list().empty());
}

void UIMailContent::OnClickAward() { MailLogic::Instance->RequestAwardAll(kind); }

void UIMailContent::OnClickClear() {
    // The request waits in the delegate, so the tap on its own deletes nothing.
    UI::UIManager::instance->MessageBox("Message_Mail_Clear",
                                        {this, [this] { MailLogic::Instance->RequestDeleteAll(kind); }}, nullptr, 1);
}

// --- The open letter

void UIMailDetail::OnCreate() {
    btn_award->onClick.Add(this, &UIMailDetail::OnClickAward);
    btn_delete->onClick.Add(this, &UIMailDetail::OnClickDelete);
    btn_close->onClick.Add(this, &UIMailDetail::OnClickClose);
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_Mail, [this] {
        const MailRef mail = MailLogic::Instance->Get(MailKind::Mail, mailID);
        if (!mail) return SetActive(false);  // it was the reader's who was signed in before
        Refresh(*mail);
    });
}

void UIMailDetail::OnEnable() {
    // Puts each scroll view back to the same end, so that a letter doesn't open where the last one
    // was left.
    for (engine::ScrollView* each : Owner().GetAll<engine::ScrollView>()) each->SetNormalized({0, 1});
}

void UIMailDetail::Refresh(const MailInformation& mail) {
    mailID = mail.ID;
    txt_title->SetLiteral(mail.title);
    txt_sender->SetLiteral(mail.sender);
    txt_time->SetText(Utils::TimeUtils::ToString(mail.rcvTime));
    txt_countdown->SetText(Expiry(mail));
    txt_mail->SetLiteral(mail.content);
    RefreshReward(mail.props);
    RefreshStatus(mail.status);
    SetActive(true);
}

void UIMailDetail::RefreshReward(const PropList& props) {
    constexpr float kAboveSheet = 40;
    ServiceViews::ShowRows(prefab, items, props, [](ItemProp& cell, const auto& prop) { cell.Refresh(*prop); });
    // The bottom part grows with the gifts and the letter ends 40 above it: no gifts give 390 and
    // 430, three give 640 and 680, four give 900 and 940.
    const float height = props.empty() ? 390 : props.size() <= 3 ? 640 : 900;
    bottom->SetSize(engine::Axis::Vertical, height);
    letter->SetOffsetMin({letter->OffsetMin().x, height + kAboveSheet});
}

// At most one button shows: the award until the status is Received, deletion only from then on.
// Any other status hides both.
void UIMailDetail::RefreshStatus(TaskStatus status) {
    btn_award->Owner().SetActive(status == TaskStatus::Undone || status == TaskStatus::Available);
    btn_delete->Owner().SetActive(status == TaskStatus::Received);
}

void UIMailDetail::OnClickAward() { MailLogic::Instance->RequestAward(MailKind::Mail, mailID); }

void UIMailDetail::OnClickDelete() {
    const auto confirmed = [this] {
        MailLogic::Instance->RequestDelete(MailKind::Mail, mailID);
        SetActive(false);
    };
    UI::UIManager::instance->MessageBox("Message_Mail_Delete", {this, confirmed}, nullptr, 1);
}

// --- The screen

void UIMail::OnCreate() {
    UIBase::OnCreate();
    toggle->OnClick.Add(this, &UIMail::Switch);
    btn_tips->onClick.Add(this, &UIMail::OnClickTips);
    btn_close->onClick.Add(this, &UIMail::OnClickClose);
    for (const auto& tab : contents) {
        if (!tab) continue;
        tab->Init();
        tab->callback = {this, &UIMail::OnClickMail};
    }
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_Mail, [this] { Refresh(); });
}

// Redraws the hidden tabs as well, so Switch only has to change what is visible.
void UIMail::Refresh() {
    for (const auto& tab : contents)
        if (tab) tab->Refresh();
    RefreshTitle();
}

void UIMail::RefreshTitle() {
    btn_tips->Owner().SetActive(index == 0);
    // Any other tab keeps the last title and count.
    if (index != 0 && index != 1) return;
    // Counts the rows shown, so 63 letters read "Mailbox 50/50" and 12 read "Mailbox 12/50".
    count = ShownOf(index == 0 ? MailLogic::Instance->mails : MailLogic::Instance->notices);
    txt_title->SetText(fmt::format("{} {}/{}", index == 0 ? "Mailbox" : "Notification", count, MAX));
}

void UIMail::Switch(int tab) {
    // Set first, because RefreshTitle reads it.
    index = tab;
    ServiceViews::ShowOnly(contents, index);
    RefreshTitle();
}

void UIMail::OnClickMail(MailKind kind, MailRef mail) {
    if (!mail) return;
    if (mail->status == TaskStatus::Undone) {
        // A mail without gifts has nothing to collect and goes straight to Received; one with
        // gifts becomes Available. The status changes before the sheet is drawn, so its buttons
        // already fit.
        mail->status = mail->props.empty() ? TaskStatus::Received : TaskStatus::Available;
        MailLogic::Instance->RequestRead(kind, mail->ID, mail->status);
    }
    mailDetail->Refresh(*mail);
}

void UIMail::OnClickTips() {
    if (mailTips) mailTips->SetActive(true);
}

void UIMail::OnClickCloseTips() {
    if (mailTips) mailTips->SetActive(false);
}

void UIMail::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMail); }

void CtrlMail::ShowAfterUpdate() {
    // The view is unset until OnCreated has kept it.
    if (view) view->Refresh();
}

CLASS_MEMBERS(ItemMail, ItemBase, callback, mail, Refresh, RefreshStatus)
CLASS_MEMBERS(UIMailContent, UI::UISubView, kind, callback, items, PROPERTY(list), RefreshMenu, OnClickMail,
              OnClickAward, OnClickClear)
CLASS_MEMBERS(UIMailDetail, UI::UISubView, mailID, items, OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(const MailInformation&)), RefreshReward, RefreshStatus, OnClickAward,
              OnClickDelete, OnClickClose)
CLASS_MEMBERS(UIMail, UIBase, MAX, index, count, Refresh, Switch, OnClickMail, OnClickTips, OnClickCloseTips)
CLASS_MEMBERS(CtrlMail, UI::UICtrlBase, view)
