#pragma once

// What a reader can reach in a book, in three tabs: posters, extra chapters, deeds.

#include "ui/UIBase.h"
#include "ui/UISubView.h"
#include "ui/touch/ToggleGroupHelper.h"

class UIAchievement : public UIBase {
    CLASS_TYPE(UIAchievement)
    CLASS_FIELDS((engine::Ref<ToggleGroupHelper>, toggle), (std::vector<engine::Ref<engine::Toggle>>, toggles),
                 (std::vector<engine::Ref<UI::UISubView>>, view), (engine::Ref<engine::Button>, btn_close),
                 (engine::Ref<engine::SceneObject>, obj_waiting))

public:
    int startIndex = 0;

    bool Init() override;
    void Refresh();
    void RefreshMenu();  // a tab without entries cannot be chosen
    void OnClickRetry();
    void Switch(int index);
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;

private:
    void LeadToWhatWaits();
    bool led = false;  // since it was opened
};
