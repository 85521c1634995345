/*
 * Keeps the tabs, their toggles and the book advert of the home screen in step. A toggle that
 * comes on leads to OnTab, which calls SwitchView if the tab is another one; SwitchView shows one
 * view, hides the others, reports the tab and starts or stops the countdown to the advert. Refresh
 * takes the tab from the static Index, which outlives the screen, and the controller passes its
 * calls on to whatever screen it holds.
 */
#include "screens/library/home/UIMain.h"

#include <cmath>

#include "app/Config.h"
#include "app/start/StartAppMono.h"
#include "app/time/VexTimer.h"
#include "screens/library/home/LogOnce.h"
#include "screens/library/home/UIBOOKAd.h"
#include "screens/start/UIInitDownLoad.h"
#include "sdk/StatisticsSDK.h"
#include "services/RedDotLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/UIManager.h"

namespace {

void ReportTab(int index) {
    StatisticsSDK& statistics = *StatisticsSDK::Instance;
    switch (index) {
        case UIMain::kToday:
            statistics.Trigger("today_page");
            return LogOnce("firsttoday");
        case UIMain::kBooks:
            LogOnce("click_bookmain");
            return statistics.Trigger("books_page");
        case UIMain::kExplore:
            LogOnce("click_message");
            return statistics.Trigger("Category_page");
        case UIMain::kMe:
            return LogOnce("click_selfInfo");
    }
}

// In whole seconds, and once in a run.
void ReportStartTimes() {
    for (const char* const watch : {"start1", "start2"}) {
        // Rounded up, so 1200 milliseconds are reported as 2 seconds. A watch without a positive
        // time is not reported, but it is removed all the same.
        if (const double milliseconds = VexTimer::End(watch); milliseconds > 0)
            StatisticsSDK::Instance->Trigger(watch, {std::to_string(std::lround(std::ceil(milliseconds / 1000)))});
        VexTimer::Remove(watch);
    }
}

}  // namespace

void UIMain::OnCreate() {
    UIBase::OnCreate();
    EventManager::AddStaticHandler({this, &UIMain::RefreshUserData}, {EEvent::RefreshUserData});
    EventManager::AddStaticHandler({this, &UIMain::RefreshButtonActivity}, {EEvent::Button_Activity});
    for (int i = 0; i < std::ssize(menu); ++i)
        menu[i]->onChange.Add(this, [this, i](bool on) {
            // A toggle that goes off is ignored; the one that comes on does the work for both.
            if (on) OnTab(i);
        });
    btn_quick->onClick.Add(this, [] { UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIQuickBag); });
    btn_activity->onClick.Add(this, &UIMain::OnClickActivity);
}

void UIMain::OnStart() {
    UIBase::OnStart();
    LogOnce("firstbookcase");
    if (currentIndex < 0) Refresh();  // nobody has told its controller that it is shown
}

bool UIMain::Init() {
    for (const auto& tab : view) tab->Init();
    return UIBase::Init();
}

// --- Tabs

// The number may be the server's.
int UIMain::WantedTab() const { return Index >= 0 && Index < std::ssize(menu) ? Index : kBooks; }

void UIMain::Refresh() {
    // Set before the toggle, so that OnTab, if the toggle calls it, finds no change and does not
    // switch as well. The call of SwitchView below does not depend on a change and thus also works
    // for a toggle that was on already.
    currentIndex = WantedTab();
    menu.at(currentIndex)->SetOn(true);
    SwitchView(currentIndex);
    if (currentIndex < std::ssize(view)) view[currentIndex]->Refresh();
}

void UIMain::RefreshUserData(int, const EventArgs&) { menu.at(WantedTab())->SetOn(true); }

void UIMain::OnTab(int index) {
    // The exchange stores the new tab and yields the former one, so choosing the same tab twice
    // neither refreshes nor reports it again. The activities are closed in both cases.
    if (std::exchange(currentIndex, index) != index) SwitchView(index);
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIActivity);
    SetActiveActivity(true);
}

void UIMain::SwitchView(int index) {
    for (int i = 0; i < std::ssize(view); ++i) {
        if (i == index) view[i]->Refresh();
        view[i]->SetActive(i == index);
    }
    money->SetActive(index != kMe);
    ReportTab(index);

    RecommendBookLogic& adverts = *RecommendBookLogic::instance;
    if (index == kMe) {
        // The countdown rests on this tab. On the other three it is started unless
        // bookAdIsDownTime is set, so that moving among them does not begin it anew.
        adverts.StopDownBookAdTime();
        RedDotLogic::Instance->RequestReddotInteract();
    } else if (index >= kToday && index < kMe && !adverts.bookAdIsDownTime) {
        adverts.StartDownBookAdTime();
    }
}

// --- Above the tabs

void UIMain::OnClickActivity() {
    if (!Config::showDiamond) return;
    NetManager::SendStatisticsData("click_activelist");
    ActivityLogic::Instance->RequestActivity();
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIActivity);
    StatisticsSDK::Instance->Trigger("hd_page");
    // Hidden while the activities are open; the next OnTab or the event Button_Activity brings it
    // back.
    SetActiveActivity(false);
}

void UIMain::SetActiveActivity(bool active) {
    if (activity) activity->SetActive(active);
}

void UIMain::OpenBookAd() {
    if (!bookAd) return;
    bookAd->SetActive(true);
    if (auto* const advert = bookAd->Get<UIBOOKAd>()) advert->ShowBookData();
}

void UIMain::HideBookAd() {
    if (bookAd) bookAd->SetActive(false);
}

void UIMain::ShakeBookAd() {
    if (auto* const advert = bookAd ? bookAd->Get<UIBOOKAd>() : nullptr) advert->ShakeBookAd();
}

// --- The controller

void CtrlMain::OpenBookAd() {
    // The controller can be called while it has no screen; the call then does nothing, as in the
    // two methods below.
    if (view) view->OpenBookAd();
}

void CtrlMain::HideBookAd() {
    if (view) view->HideBookAd();
}

void CtrlMain::ShakeBookAd() {
    if (view) view->ShakeBookAd();
}

void CtrlMain::ShowAfterUpdate() {
    if (StartAppMono::instance && StartAppMono::instance->initDownLoad) StartAppMono::instance->initDownLoad->Hide();
    if (view) view->Refresh();
    // Comes last, so that the watches are ended after the home screen has been refreshed.
    ReportStartTimes();
}

CLASS_MEMBERS(UIMain, UIBase, Index, currentIndex, Refresh, SwitchView, GetCurrentIndex, SetActiveActivity, OpenBookAd,
              HideBookAd, ShakeBookAd, RefreshUserData, RefreshButtonActivity)
CLASS_MEMBERS(CtrlMain, UI::UICtrlBase, view, GetCurrentIndex, OpenBookAd, HideBookAd, ShakeBookAd)
