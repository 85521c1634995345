/*
 * Declares a base that holds an activity and shows or hides its own object, and two pop-ups built
 * on it. The screen calls Refresh through the base, so it need not know which pop-up it opens.
 */
#pragma once

// The pop-ups inside the screen of activities: a survey, and the wish for a rating.

#include "engine/ui/Controls.h"
#include "services/activities/ActivityInformation.h"

class UIActivityBase : public engine::Component {
    CLASS_TYPE(UIActivityBase)

public:
    ActivityRef activity;

    // The survey's override differs: with a null activity it does not show itself.
    virtual void Refresh(const ActivityRef& activity);  // and shows it
    void SetActive(bool active) { Owner().SetActive(active); }
    void OnClickClose() { SetActive(false); }
};

class UIActivitySurvey : public UIActivityBase {
    CLASS_TYPE(UIActivitySurvey)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_go, btn_undone, btn_get, btn_completed, btn_close))

public:
    // Empty until a Refresh brings an activity; while it is empty, neither request is sent.
    std::string questionID;

    void Refresh(const ActivityRef& activity) override;
    void OnClickGo();
    void OnClickGet();

protected:
    void OnCreate() override;
};

class UIActivityFiveComment : public UIActivityBase {
    CLASS_TYPE(UIActivityFiveComment)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_store, btn_facebook, btn_copy, btn_close))

public:
    void OnClickStore();
    void OnClickFaceBook();
    void OnClickCopy();

protected:
    void OnCreate() override;
};
