#pragma once

// Tells of a new version of the app, which the reader may skip or must install.

#include "engine/ui/Controls.h"
#include "ui/UIManager.h"

class UICheckVersion : public UIBase {
    CLASS_TYPE(UICheckVersion)
    CLASS_FIELDS((engine::Ref<engine::Button>, skipBtn, updateBtn, sourceUpdateBtn, closeBtn))

public:
    std::string downUrl;
    bool sourceUpdate = false;  // it must be installed

    void SetVersionState(bool sourceUpdate, const std::string& url);
    void OnSkipBtnClick();
    void OnUpdateBtnClick() { OpenStore(); }
    void OnSourceUpdateBtnClick() { OpenStore(); }
    void QuitGame();

protected:
    void OnCreate() override;

private:
    void OpenStore();
};

class CtrlCheckVersion : public UI::UICtrlBase {
    CLASS_TYPE(CtrlCheckVersion)

public:
    std::string downUrl;
    bool forceUpdate = false;

    void ShowAfterUpdate() override;
    void OnLoadFailed() override;
};
