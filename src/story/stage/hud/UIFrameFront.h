#pragma once

// The reading bar: home, the book's name, the diamonds, auto-play, history and settings. It leaves after a few seconds,
// and comes back at a touch on the upper or lower edge, or when the reader does nothing.

#include "engine/anim/Animator.h"
#include "engine/ui/Controls.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "story/stage/hud/IdlePanel.h"
#include "ui/UICtrlBase.h"
#include "ui/touch/UISuspensionWindow.h"

class UIFrameFront : public IdlePanel {
    CLASS_TYPE(UIFrameFront)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, view_panel, view_diamond, view_touch, view_down_touch, view_debuger,
                  setTipsObj),
                 (engine::Ref<engine::Label>, txt_title, txt_diamond),
                 (engine::Ref<engine::Button>, btn_home, btn_set, btn_history, btn_touch, btn_down_touch),
                 (engine::Ref<engine::Toggle>, toggle_autoPlay), (engine::Ref<engine::InputField>, speedInput),
                 (engine::Ref<UISuspensionWindow>, entry_debuger))

public:
    engine::Ref<engine::Animator> animator;  // without one, the bar is switched on and off

    bool Init() override;
    void Show() override;
    void UpdateUI() override;
    static std::string OpenBookName();

    // durable: until HideTopPanel. isOnlyBookName: without any button.
    void ShowTopPanel(bool durable, bool isOnlyBookName);
    void HideTopPanel();
    void UpdateHint();  // that points at the settings
    void ShowDiamond();
    void HideDiamond();
    void ShowDiamondCount(std::int64_t count);
    // Only what is shown: the server tells the true count later.
    void Spend(std::int64_t diamonds) { ShowDiamondCount(shownDiamonds - diamonds); }

    void OnAutoPlayChange(bool isOn);
    void OnClickRetHome();
    void OnClickShowSet();
    void OnClickHistory();
    void OnClickShowTop() { ShowTopPanel(false, false); }

protected:
    void OnIdle() override { OnClickShowTop(); }
    void OnResize() override { FitTitle(); }

private:
    void SlideBar(bool in);
    void ShowAutoPlay(bool on);
    void FitTitle();
    void Press(engine::Button& button);

    std::int64_t shownDiamonds = 0;
    bool barIsIn = false, hintIsOwed = false;
    engine::RoutineId leaving = 0;
};

namespace UI {

class CtrlFrameFront : public UICtrlBase {
    CLASS_TYPE(CtrlFrameFront)

public:
    static inline bool showDiamond = false;
    static inline bool choicesAreFree = false;  // the stage shows its badge for that
    engine::Ref<UIFrameFront> ui;

    CtrlFrameFront();
    void OnCreated(core::Object* view) override { KeepView(ui, view); }
    void ShowBeforeUpdate() override;
    void ShowAfterUpdate() override;

    void ResetTiming();
    void StartTiming();
    void OnHide() { ResetTiming(); }
    bool Pause() const { return ui && ui->tips_pause; }
    void SetPause(bool pause);

private:
    void OnEvent(int event, const EventArgs& args);
    void ShowDiamondAsAsked();
};

}  // namespace UI
