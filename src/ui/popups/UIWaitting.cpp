/*
 * Turns an icon while something is awaited and decides each frame whether the overlay must end.
 * With _autoClose it ends after _waitTime, otherwise after _timeOutTime. A command held in commond
 * blocks the ordinary close, but not the timeout.
 */
#include "ui/popups/UIWaitting.h"

namespace UI {

void UIWaitting::Waitting(const std::string& text, bool autoClose, float waitTime, const std::string& command) {
    _currentTime = 0;
    _autoClose = autoClose;
    _waitTime = waitTime;
    txt_Loading->SetText(text);
    // An empty command leaves one that is already set in force.
    if (!command.empty()) commond = command;
}

void UIWaitting::OnFrame(float dt) {
    const engine::Vec3 turn = img_Loading->Transform().LocalEuler();
    img_Loading->Transform().SetLocalEuler({turn.x, turn.y, turn.z - speed * dt});
    _currentTime += dt;
    if (_autoClose) {
        if (_currentTime <= _waitTime) return;
        _currentTime = 0;
        // Does nothing while a command is held; the time starts over, so it is tried again after
        // another _waitTime.
        OnClickClose();
    } else if (_currentTime > _timeOutTime) {
        _currentTime = 0;
        UIManager::instance->ClosePanel(Panel());
        // The white overlay closes without a notice.
        if (Panel() == EUIPanel::UIWaitting)
            UIManager::instance->OpenPanel_Notice("Notice_ConnectionTimedOut", NoticeType::Fade);
    } else if (_currentTime > _timeOutTime - 1) {
        // With a limit of 10 seconds the text changes after 9.
        txt_Loading->SetText("The request timeout");
    }
}

void UIWaitting::OnDisable() {
    UIBase::OnDisable();
    commond.clear();
    _currentTime = 0;
}

void UIWaitting::OnClickClose() {
    if (commond.empty()) UIManager::instance->ClosePanel(Panel());
}

void UIWaitting::CloseByCommond(const std::string& command) {
    // Without a held command any command closes it; with one, only the same.
    if (!commond.empty() && command != commond) return;
    commond.clear();
    UIManager::instance->ClosePanel(Panel());
}

void CtrlWaitting::CloseByCommond(const std::string& command) {
    if (view && m_IsShow) return view->CloseByCommond(command);
    // Not shown yet but no longer Null: the controller's own command decides, as the view has not
    // received it.
    if (loadState != EState::Null && (commond.empty() || command == commond)) UIManager::instance->ClosePanel(Panel());
}

void CtrlWaitting::ShowAfterUpdate() {
    if (view) view->Waitting(content, autoClose, waitTime, commond);
}

CLASS_MEMBERS(UIWaitting, UIBase, speed, _waitTime, _timeOutTime, _currentTime, _autoClose, commond, Waitting,
              CloseByCommond)
CLASS_MEMBERS(UIWaittingWhite, UIWaitting)
CLASS_MEMBERS(CtrlWaitting, UICtrlBase, view, content, waitTime, autoClose, commond, CloseByCommond)
CLASS_MEMBERS(CtrlWaittingWhite, CtrlWaitting)

}  // namespace UI
