/*
 * Fills the sign-in screen from ActivityLogic::Instance->signIn and turns taps into requests or
 * notices. UISignIn::Refresh is the centre: it runs when the controller shows the screen and on
 * Refresh_Activity_SignIn, sets buttons and texts, then passes the day records to the ItemDay
 * cells, which pass amounts to their rewards. Claiming changes nothing here directly: OnClickAward
 * sends a request, and the screen follows with the next Refresh.
 */
#include "screens/user/activities/UISignIn.h"

#include <fmt/core.h>

#include <algorithm>

#include "screens/user/ServiceViews.h"
#include "services/activities/ActivityLogic.h"
#include "ui/UIManager.h"
#include "ui/WaitAnew.h"

void ItemReward::SetNumber(int number) {
    if (txt_number) txt_number->SetText("x" + std::to_string(number));
}

void ItemReward::SetActive(bool active) {
    if (target) target->SetActive(active);
}

// An amount of 0 hides the reward and leaves its old number alone. The coin's alpha is set both
// ways, 0.5 once received and 1 otherwise, so a cell can be filled again with another day.
void ItemDay::Refresh(const std::shared_ptr<ActivitySignInDayInformation>& day) {
    if (!day) return;
    const auto show = [&day](const std::vector<engine::Ref<ItemReward>>& rewards, int amount) {
        for (const auto& reward : rewards) {
            if (amount != 0) reward->SetNumber(amount);
            reward->SetActive(amount != 0);
            if (reward->img_coin) reward->img_coin->SetAlpha(day->status == TaskStatus::Received ? 0.5f : 1);
        }
    };
    show(rwd_diamond, day->diamond);
    show(rwd_bookcoupons, day->bookcoupons);
    ServiceViews::ShowOnly(status, day->status);
}

void UISignIn::OnCreate() {
    UIBase::OnCreate();
    btn_award->onClick.Add(this, &UISignIn::OnClickAward);
    btn_completed->onClick.Add(this, &UISignIn::OnClickCompleted);
    btn_close->onClick.Add(this, &UISignIn::OnClickClose);
    ServiceViews::WhileShown(*this, EEvent::Refresh_Activity_SignIn, [this] { Refresh(); });
}

void UISignIn::Refresh() {
    const auto signIn = ActivityLogic::Instance->signIn;
    // Without data the waiting object stays as it is, since it is hidden below.
    if (!signIn) return;
    obj_waiting->SetActive(false);
    btn_award->Owner().SetActive(signIn->available);
    btn_completed->Owner().SetActive(!signIn->available);
    const auto& days = signIn->data;
    const auto next = std::ranges::find(days, TaskStatus::Undone, [](const auto& day) { return day->status; });
    // The order of the tests matters: begin() is ruled out before std::prev, and end() before next
    // is read. With days 1, 2, 3 and 5, the first three done, 5 is not 3 + 1, so the text names
    // day 5. An empty list counts as tomorrow, so nothing is dereferenced.
    const bool isTomorrow = next == days.begin() || (next != days.end() && (*next)->day == (*std::prev(next))->day + 1);
    const bool isLast = next == days.end() && !isTomorrow;
    txt_completed->SetText(isTomorrow ? "Come back tomorrow"
                           : isLast   ? "All gifts taken"
                                      : fmt::format("Next gift on day {}", (*next)->day));
    // A tap leads to the notice about tomorrow, which would be untrue in the other two cases.
    btn_completed->SetInteractable(isTomorrow);
    txt_help->SetText(signIn->available || !isTomorrow ? "Login every day to get awesome reward"
                                                       : "Login tomorrow to get awesome reward!");
    // The last gift may still be waiting when no day is Undone, hence the test of available.
    txt_help->Owner().SetActive(signIn->available || !isLast);
    for (std::size_t i = 0; i < std::min(items.size(), signIn->data.size()); ++i) items[i]->Refresh(signIn->data[i]);
}

void UISignIn::OnClickAward() { ActivityLogic::Instance->RequestActivitySignInAward(); }

void UISignIn::OnClickRetry() {
    ActivityLogic::Instance->RequestActivitySignIn();
    UI::WaitAnew(*obj_waiting);
}

void UISignIn::OnClickCompleted() {
    UI::UIManager::instance->OpenPanel_Notice("Login tomorrow to get awesome reward", UI::NoticeType::Fade);
}

void UISignIn::OnClickClose() {
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UISignIn);
    ActivityLogic::Instance->PopupAfter(UI::EUIPanel::UISignIn);
}

void CtrlSignIn::ShowAfterUpdate() {
    if (view) view->Refresh();
}

CLASS_MEMBERS(ItemReward, engine::Component, SetNumber, SetActive)
CLASS_MEMBERS(ItemDay, engine::Component, Refresh)
CLASS_MEMBERS(UISignIn, UIBase, Refresh, OnClickAward, OnClickCompleted, OnClickRetry)
CLASS_MEMBERS(CtrlSignIn, UI::UICtrlBase, view)
