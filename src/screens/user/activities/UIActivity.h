#pragma once

// All that the reader can take part in, a row each, in a frame that grows to hold them.

#include "screens/user/activities/ItemActivity.h"
#include "screens/user/activities/UIActivityBase.h"
#include "ui/UICtrlBase.h"
#include "ui/kel/KelSize.h"
#include "ui/lists/PrefabAndParent.h"

class UIActivity : public UIBase {
    CLASS_TYPE(UIActivity)
    CLASS_FIELDS((UI::PrefabAndParent, papItem), (engine::Ref<ActivityConfig>, config),
                 (std::vector<engine::Ref<UIActivityBase>>, view),  // 1: the survey, 2: the rating
                 (engine::Ref<engine::Button>, btn_close), (engine::Ref<KelSize>, animator),
                 (engine::Ref<KelBase>, samEnter), (engine::Ref<engine::SceneObject>, obj_waiting))

public:
    float baseHeight = 245, height = 0;  // of the frame without rows, and with them
    int count = 0;                       // of rows for which it was measured
    std::vector<engine::Ref<ItemActivity>> items;

    void Refresh(bool first);
    void AdjustWidget(int count, bool forward);
    void Default();  // no pop-up is shown
    void OnClickActivity(ActivityRef activity);
    void OpenPopup(int index, const ActivityRef& activity);
    void OnClickClose() override;
    void OnClickRetry();
    void Close();

protected:
    void OnCreate() override;
    void OnDisable() override;
    void OnResize() override;

private:
    void FitFrame(bool forward);

    engine::RoutineId closing = 0;
};

class CtrlActivity : public UI::UICtrlBase {
    CLASS_TYPE(CtrlActivity)

public:
    engine::Ref<UIActivity> view;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
