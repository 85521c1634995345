#pragma once

// The two screens that show how far a book is loaded: before a chapter, and in the middle of one.

#include "app/EventManager.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"

class RenewableAsset;

// Follows the load, and asks the reader what to do when it stands still. Times are seconds.
class UILoadingBase : public UIBase {
    CLASS_TYPE(UILoadingBase)

public:
    float loadingTime = 0, loadingTempTime = 0;  // since it was shown, and since the bar's last step
    float loadingTempSizeChange = 0;             // since it last looked whether the load moves
    float m_CurrentProcess = 0;                  // what it saw then
    bool m_IsWaitClick = false;                  // the reader is being asked
    float tipsInterval = 5, tipsTimer = 0;
    std::vector<std::string> generalTips, tips;  // the layout's, and those that are still to be shown

    void UpdateUI() override;

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame(float) override { UpdateUI(); }
    virtual void ShowProgress(float loaded) {}  // 0 to 1
    virtual void NextTip() {}
    virtual void LeaveBook();

private:
    void WatchForStall(float seconds);
    void Ask(const char* key, UI::Callback confirm, UI::Callback cancel);
    void TryAgain();

    int question = 0;  // which opening of the message box is its own
};

class UILoadingBook : public UILoadingBase {
    CLASS_TYPE(UILoadingBook)
    CLASS_FIELDS((engine::Ref<RenewableAsset>, asset_cover), (engine::Ref<engine::SceneObject>, default_cover),
                 (engine::Ref<engine::Image>, img_backdrop), (engine::Ref<engine::Label>, m_PromptText, m_LoadingText),
                 (engine::Ref<engine::Slider>, slider_progress), (engine::Ref<engine::Button>, m_ReturnButton))

public:
    float changeValue = 0;        // the bar's head start
    float m_LoadShowProcess = 0;  // it never goes back

    void RandomShowTips();
    void OnShowReturnButton(int event, const EventArgs& args);
    void OnClickRetHome();

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;
    void ShowProgress(float loaded) override;
    void NextTip() override { RandomShowTips(); }
    void LeaveBook() override;

private:
    void ShowCover();
};

class UIGameLoading : public UILoadingBase {
    CLASS_TYPE(UIGameLoading)
    CLASS_FIELDS((engine::Ref<engine::Label>, loadingText), (engine::Ref<engine::Slider>, sliderProgress))

public:
    float m_LoadProcessTemp = 0;  // it never goes back

protected:
    void OnEnable() override;
    void ShowProgress(float loaded) override;
};

class CtrlGameLoading : public UI::UICtrlBase {
    CLASS_TYPE(CtrlGameLoading)

public:
    engine::Ref<UILoadingBase> ui;

    CtrlGameLoading() { m_IsCheckCondition = true; }
    void OnCreated(core::Object* view) override { KeepView(ui, view); }
    void ShowBeforeUpdate() override;
};

class CtrlLoadingBook : public CtrlGameLoading {
    CLASS_TYPE(CtrlLoadingBook)

public:
    CtrlLoadingBook();
    void ShowAfterUpdate() override;

private:
    void MakeAhead(int event, const EventArgs& args);
};
