/*
 * Opening starts a timer of 1.5 seconds, whose end sends the event that hides the panel.
 */
#include "ui/popups/UITips.h"

#include <utility>

void UITips::Open(const std::string&, float seconds) {
    Stop(timer);
    timer = After(seconds, [] { EventManager::SendEvent(EEvent::UI_Hide, {std::string("UITips")}); });
}

void UITips::OnDisable() {
    UIBase::OnDisable();
    Stop(timer);
}

namespace UI {

void CtrlTips::ShowAfterUpdate() {
    if (m_view) m_view->Open("", 1.5f);
}

// Emptied before it is called, so a callback set meanwhile is kept.
void CtrlTips::HideAfter() { std::exchange(callBack, {})(); }

CLASS_MEMBERS(CtrlTips, UICtrlBase, m_view, message, callBack)

}  // namespace UI

CLASS_MEMBERS(UITips, UIBase, Open)
