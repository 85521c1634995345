#pragma once

// Overlays that cover the screen while something is awaited: one on a veil, one on paper.
//
//     ui.OpenPanel_Waitting("Waitting_Loading");      // ends with ClosePanel_Waitting, or by itself when that is late
//     ui.OpenPanel_WaittingWithCommond("showTextRead", "Waitting_Loading");    // ends with that command only

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"

namespace UI {

class UIWaitting : public UIBase {
    CLASS_TYPE(UIWaitting)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_Loading), (engine::Ref<engine::Label>, txt_Loading))

public:
    float speed = 100;  // of the turning icon, degrees a second
    float _waitTime = 0, _timeOutTime = 10, _currentTime = 0;
    bool _autoClose = false;
    std::string commond;  // that alone may close it

    void Waitting(const std::string& text, bool autoClose, float waitTime, const std::string& command);
    void CloseByCommond(const std::string& command);
    void OnClickClose() override;
    virtual EUIPanel Panel() const { return EUIPanel::UIWaitting; }

protected:
    void OnFrame(float dt) override;
    void OnDisable() override;
};

class UIWaittingWhite : public UIWaitting {
    CLASS_TYPE(UIWaittingWhite)

public:
    UIWaittingWhite() { _timeOutTime = 30; }
    EUIPanel Panel() const override { return EUIPanel::UIWaittingWhite; }
};

class CtrlWaitting : public UICtrlBase {
    CLASS_TYPE(CtrlWaitting)

public:
    engine::Ref<UIWaitting> view;
    std::string content;  // in the reader's language
    float waitTime = 0;
    bool autoClose = false;
    std::string commond;

    // Also before the overlay is seen: a quick answer must not leave it behind.
    void CloseByCommond(const std::string& command);
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
    virtual EUIPanel Panel() const { return EUIPanel::UIWaitting; }
};

class CtrlWaittingWhite : public CtrlWaitting {
    CLASS_TYPE(CtrlWaittingWhite)

public:
    EUIPanel Panel() const override { return EUIPanel::UIWaittingWhite; }
};

}  // namespace UI
