#pragma once

// The outfit chooser: a carousel of looks for one character, some with a price. Paying has the order of an option's
// (OviBranchOptionWidget.h); from the tap on the button until it is settled, the carousel stands still.

#include "engine/anim/Animator.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "story/player/ui/ZelGameCommandLogic.h"
#include "ui/UICtrlBase.h"
#include "ui/lists/InfiniteLoopScroll.h"

class OviCharacterArt;

// A cell of the carousel.
class ItemModel : public InfiniteLoopItem {
    CLASS_TYPE(ItemModel)

public:
    std::string character;
    std::shared_ptr<SelectModelData> data;
    engine::Ref<OviCharacterArt> model;
    engine::Vec3 scale{1, 1, 1}, position;

    void Refresh() override;
    OviCharacterArt* CreateModel();
    void RefreshModel();

protected:
    void OnLateFrame(float dt) override;
};

class UISelectModel : public UIBase {
    CLASS_TYPE(UISelectModel)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, view, introduce, obj_freeDimaond, flasheffect),
                 (engine::Ref<engine::Label>, txt_introduce, txt_cost, txt_title),
                 (engine::Ref<engine::Button>, btn_left, btn_right, btn_show_view, btn_hide_view, btn_buy, btn_confirm),
                 (engine::Ref<engine::Image>, imageHaveGet), (engine::Ref<InfiniteLoopScroll>, scroll))

public:
    using Looks = std::vector<std::shared_ptr<SelectModelData>>;

    static inline std::string s_DefaultIntroduce;  // the layout's, for a look without a description
    engine::Ref<engine::Animator> animator;
    std::string m_character, m_style, m_part;
    Looks m_SelectModelDataList;
    std::shared_ptr<SelectModelData> m_CurrentSelectData;  // in the middle
    int m_character_count = 0, m_character_index = 0;
    bool introduce_state = true;  // the panel is not folded away
    bool isWaittingCallBack = false, m_IsPlayConfirm = false;

    bool Init() override;
    void RefreshUI(const std::string& character, const std::string& style, const std::string& part, const Looks& list);
    void OnDefault();
    void OnScrollValueChanged(int index, const core::Any& data = {});
    void UpdateIntroduce();

    void OnClick_Left();
    void OnClick_Right();
    void OnClick_Show_View();
    void OnClick_Hide_View();
    void AnimationCompleteEvent(const std::string& name);

    // --- Choosing, step by step
    void OnClick_Buy();
    void CheckUserPayStateOver(int event, const EventArgs& args);
    void CheckBuyStateSuccess();
    void HandleBuy();
    void OnClick_Buy_Confirm();
    void OnClick_Confirm(bool cost);  // cost: it is paid for now
    void OnClick_Buy_Cancel();
    void HideConfirm();

protected:
private:
    bool Busy() const { return isWaittingCallBack || m_IsPlayConfirm || chosen; }
    void LockWhileBusy();
    void Turn(void (InfiniteLoopScroll::*step)());
    int PriceDue() const;  // 0 for a look that is free or owned

    bool chosen = false;
};

namespace UI {

class CtrlSelectModel : public UICtrlBase {
    CLASS_TYPE(CtrlSelectModel)

public:
    std::shared_ptr<SelectModelCmdData> selectModelCmd;
    engine::Ref<UISelectModel> ui;

    void OnCreated(core::Object* view) override { KeepView(ui, view); }
    void ShowBeforeUpdate() override;
    void HideAfter() override;
};

}  // namespace UI
