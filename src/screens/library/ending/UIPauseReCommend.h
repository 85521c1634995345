#pragma once

// The banner of another book, for scripts that put it beside a question of their own. It opens only when there is a
// book to offer.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UICtrlBase.h"

class CtrlPauseReCommend;
class ItemStar;

class UIPauseReCommend : public UIBase {
    CLASS_TYPE(UIPauseReCommend)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, recommendBG), (engine::Ref<engine::Image>, recommendImage),
                 (engine::Ref<engine::Button>, recommendBGBtn, recommendPlayBtn),
                 (engine::Ref<engine::Label>, bookTitle), (engine::Ref<ItemStar>, itemStar))

public:
    static inline int s_ShowCount = 0;  // today, before this one
    core::Ref<CtrlPauseReCommend> ctrl;

    bool Init() override;
    void Show() override;
    void UpdateUI() override;
    void OnClickRecommend();

private:
    void RevealBanner();
};

class CtrlPauseReCommend : public UI::UICtrlBase {
    CLASS_TYPE(CtrlPauseReCommend)

public:
    std::string awardBookId;
    engine::Ref<UIPauseReCommend> ui;

    CtrlPauseReCommend() { m_IsCheckCondition = true; }
    void OnCreated(core::Object* view) override;
    bool CheckCondition() override;
    void ShowBeforeUpdate() override;
};
