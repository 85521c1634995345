/*
 * Runs the two pop-ups of the activities screen. The survey keeps the ID of its questions from
 * Refresh and sends it with the requests to open it and to claim the award. The rating pop-up
 * leads to the store or to Facebook and can copy the reader's number; it uses the base Refresh,
 * which accepts a null activity.
 */
#include "screens/user/activities/UIActivityBase.h"

#include "engine/platform/Window.h"
#include "net/account/UserLogic.h"
#include "screens/user/ServiceViews.h"
#include "services/Links.h"
#include "services/activities/ActivityLogic.h"

namespace {
void CopyReaderNumber() { engine::Device::SetClipboard(UserLogic::instance->userData->userId()); }
}  // namespace

void UIActivityBase::Refresh(const ActivityRef& shown) {
    activity = shown;
    SetActive(true);
}

// --- A survey

void UIActivitySurvey::OnCreate() {
    btn_go->onClick.Add(this, &UIActivitySurvey::OnClickGo);
    // Both buttons start the survey, and OnClickGo tells the cases apart by status.
    btn_undone->onClick.Add(this, &UIActivitySurvey::OnClickGo);
    btn_get->onClick.Add(this, &UIActivitySurvey::OnClickGet);
    btn_close->onClick.Add(this, &UIActivitySurvey::OnClickClose);
}

void UIActivitySurvey::Refresh(const ActivityRef& shown) {
    activity = shown;
    if (!activity) return;
    // Kept apart from the activity because both requests need just this ID.
    questionID = activity->deputyID;
    ServiceViews::ShowOnly({&btn_undone->Owner(), &btn_get->Owner(), &btn_completed->Owner()}, activity->status);
    SetActive(true);
}

void UIActivitySurvey::OnClickGo() {
    if (!activity || questionID.empty()) return;
    // Nobody answers questions that have no page.
    const bool hasPage = !activity->address.empty() || !Links::Address("survey").empty();
    // The first visit sends a request and returns without opening a page here. A survey that is no
    // longer undone, or has no page, goes to Links instead.
    if (hasPage && activity->status == TaskStatus::Undone)
        return ActivityLogic::Instance->RequestSurveyOpen(questionID);
    Links::Open("survey", activity->address);
}

void UIActivitySurvey::OnClickGet() {
    if (!questionID.empty()) ActivityLogic::Instance->RequestSurveyAward(questionID);
}

// --- A rating

void UIActivityFiveComment::OnCreate() {
    btn_store->onClick.Add(this, &UIActivityFiveComment::OnClickStore);
    btn_facebook->onClick.Add(this, &UIActivityFiveComment::OnClickFaceBook);
    btn_copy->onClick.Add(this, &UIActivityFiveComment::OnClickCopy);
    btn_close->onClick.Add(this, &UIActivityFiveComment::OnClickClose);
}

void UIActivityFiveComment::OnClickStore() { Links::OpenStore(true); }

void UIActivityFiveComment::OnClickFaceBook() {
    // The number is on the clipboard before the page opens; unlike OnClickCopy, this shows no
    // notice.
    CopyReaderNumber();
    // Without an activity the address is empty, as this pop-up may be shown with none.
    Links::Open("facebook", activity ? activity->address : "");
}

void UIActivityFiveComment::OnClickCopy() {
    CopyReaderNumber();
    ActivityLogic::Instance->DisplayOfNotification("Copy Success!");
}

CLASS_MEMBERS(UIActivityBase, engine::Component, activity, Refresh, SetActive, OnClickClose)
CLASS_MEMBERS(UIActivitySurvey, UIActivityBase, questionID, OnClickGo, OnClickGet)
CLASS_MEMBERS(UIActivityFiveComment, UIActivityBase, OnClickStore, OnClickFaceBook, OnClickCopy)
