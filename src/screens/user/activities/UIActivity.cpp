/*
 * Lists the activities held by ActivityLogic and opens what belongs to each: a pop-up inside this
 * screen, another panel or a film. The frame's height follows the number of rows and is animated
 * by one animator, forward to open and backward to close. The refresh event redraws the rows while
 * the screen is shown, and the controller forces a full redraw when it is opened. Closing waits
 * for an animation, and the id of that wait in closing also marks the screen as on its way out.
 */
#include "screens/user/activities/UIActivity.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/anim/Animator.h"
#include "screens/user/ServiceViews.h"
#include "sdk/Adsdk.h"
#include "services/activities/ActivityLogic.h"
#include "ui/UIManager.h"
#include "ui/WaitAnew.h"

using UI::EUIPanel;

namespace {

void WatchFilm(const ActivityInformation& film) {
    if (film.status != TaskStatus::Available) return;
    if (!Adsdk::instance->IsADOpen(AdPositon::Activity))
        return ActivityLogic::Instance->DisplayOfNotification("Notice_NoFilms");
    // Just the number is captured, so the callback does not depend on the activity still existing
    // when the film ends. An ID that is not a number becomes 0.
    const int ID = core::TryParseInteger<int>(film.deputyID).value_or(0);
    Adsdk::instance->ShowVideo([ID] { ActivityLogic::Instance->RequestAdvertisementAward(ID); }, AdPositon::Activity);
}

}  // namespace

void UIActivity::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add(this, &UIActivity::OnClickClose);
    // False keeps the scroll position, and the frame moves only if the count has changed.
    ServiceViews::WhileShown(*this, EEvent::Refresh_Activity, [this] { Refresh(false); });
}

void UIActivity::OnDisable() {
    UIBase::OnDisable();
    // Cancels a delayed Close, which would otherwise run on a screen already hidden.
    Stop(std::exchange(closing, 0));
}

// On a screen that has become lower the frame's close button would be out of reach.
void UIActivity::OnResize() {
    UIBase::OnResize();
    // Not while closing: the same animator is then running backward, and this would open the frame
    // again.
    if (animator && Owner().Active() && !closing) FitFrame(true);
}

void UIActivity::Refresh(bool first) {
    const ActivityLogic& service = *ActivityLogic::Instance;
    ServiceViews::ShowRows(papItem, items, service.activities, [this](ItemActivity& row, const ActivityRef& activity) {
        row.callBack = {this, &UIActivity::OnClickActivity};
        row.Refresh(activity, config->Get(activity->type));
    });
    obj_waiting->SetActive(service.activities.empty());
    // Compared before count is updated below; the other order would hide a change in the number of
    // rows.
    if (first || service.count != count) FitFrame(true);
    if (first) papItem.SetAnchorPosition({});
    count = service.count;
    // A redraw from the refresh event therefore also hides a pop-up that is open.
    Default();
}

// Until the first list is in, the frame has room for what says that it is awaited.
void UIActivity::FitFrame(bool forward) { AdjustWidget(std::max(ActivityLogic::Instance->count, 1), forward); }

void UIActivity::AdjustWidget(int rows, bool forward) {
    constexpr float kRow = 270, kGap = 20, kAround = 240;
    const float limit = UI::UIManager::instance->Resolution().y - kAround;
    // The last row has no gap after it. With the base of 245, one row gives 245 + 290 - 20 = 515.
    height = baseHeight + (kRow + kGap) * static_cast<float>(rows) - kGap;
    // Takes off whole rows until the frame fits, so that no row is cut at its edge. With a
    // resolution 1920 high the limit is 1680; six rows need 1965, which is 285 too many, so one
    // step of 290 leaves 1675, the height for five.
    if (height > limit) height -= std::ceil((height - limit) / (kRow + kGap)) * (kRow + kGap);
    // Both ends are set anew each time, so playing backward shrinks the frame from its present
    // full height.
    animator->Revise({{{0, baseHeight}, {0, height}}});
    animator->Begin(forward);
}

// No pop-up stands at index -1, so all of them are hidden.
void UIActivity::Default() { ServiceViews::ShowOnly(view, -1); }

void UIActivity::OnClickActivity(ActivityRef activity) {
    if (!activity) return;
    UI::UIManager& ui = *UI::UIManager::instance;
    switch (activity->type) {
        case ActivityType::Survey:
            return OpenPopup(1, activity);
        case ActivityType::FiveComment:
            return OpenPopup(2, activity);
        case ActivityType::Advertisement:
            return WatchFilm(*activity);
        case ActivityType::SignIn:
            // The data is requested before the panel opens, as it is for Invite below.
            ActivityLogic::Instance->RequestActivitySignIn();
            return ui.OpenPanel(EUIPanel::UISignIn);
        case ActivityType::Exchange:
            return ui.OpenPanel(EUIPanel::UIConversionCode);
        case ActivityType::TimeLimitFreeDiamond:
            return ui.OpenPanel(EUIPanel::UITimeLimitFreeDiamond);
        case ActivityType::Invite:
            ActivityLogic::Instance->RequestActivityInvite();
            return ui.OpenPanel(EUIPanel::UIInvite);
        default:
            // A type that has a name but no case is ignored silently; only an unknown number is
            // logged.
            if (core::EnumName(activity->type).empty())
                core::Log::Error("暂不支持此类型：{}", static_cast<int>(activity->type));
    }
}

void UIActivity::OpenPopup(int index, const ActivityRef& activity) {
    if (const auto popup = Extensions::GetValueByIndex(view, index)) popup->Refresh(activity);
}

void UIActivity::OnClickClose() {
    auto* const clips = Get<engine::Animator>();
    if (!clips) return Close();
    // A second tap during the animation must not start a second wait.
    if (closing) return;
    FitFrame(false);
    clips->Play("Hide");
    closing = After(0.2, [this] {
        // Cleared before Close, so that OnDisable finds nothing left to stop.
        closing = 0;
        Close();
    });
    if (samEnter) samEnter->Begin(false);
}

void UIActivity::OnClickRetry() {
    ActivityLogic::Instance->RequestActivity();
    UI::WaitAnew(*obj_waiting);
}

void UIActivity::Close() {
    ActivityLogic::Instance->Dispose();
    UI::UIManager::instance->ClosePanel(EUIPanel::UIActivity);
    EventManager::SendEvent(EEvent::Button_Activity);
    animator->Default();
}

void CtrlActivity::ShowAfterUpdate() {
    // True fits the frame whatever the count and scrolls back to the top.
    if (view) view->Refresh(true);
}

CLASS_MEMBERS(UIActivity, UIBase, baseHeight, height, count, items, Refresh, AdjustWidget, Default, OnClickActivity,
              OpenPopup, OnClickRetry, Close)
CLASS_MEMBERS(CtrlActivity, UI::UICtrlBase, view)
