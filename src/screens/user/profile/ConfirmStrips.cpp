/*
 * Wires a sheet's two buttons: the action runs the callback and leaves the sheet open, while
 * cancel only hides m_target.
 */
#include "screens/user/profile/ConfirmStrips.h"

void ConfirmStrip::Listen(engine::Button& action) {
    action.onClick.Add(this, [this] { callback(); });
    btn_cancel->onClick.Add(this, [this] { SetActive(false); });
}

void ConfirmStrip::SetActive(bool active) {
    if (m_target) m_target->SetActive(active);
}

CLASS_MEMBERS(ConfirmStrip, engine::Component, callback, SetActive)
CLASS_MEMBERS(UIUC_OP_Follow, ConfirmStrip)
CLASS_MEMBERS(UIUC_OP_Report, ConfirmStrip)
