/*
 * Connects the panel's buttons to their click handlers on creation; a layout may leave out any of
 * the three.
 */
#include "story/forscripts/VideoPictureUI.h"

void VideoPictureUI::OnCreate() {
    if (btn_mute) btn_mute->onClick.Add(this, &VideoPictureUI::OnClickMute);
    if (btn_hangUp) btn_hangUp->onClick.Add(this, &VideoPictureUI::OnClickHangUp);
    if (btn_zoom) btn_zoom->onClick.Add(this, &VideoPictureUI::OnClickZoom);
}

CLASS_MEMBERS(VideoPictureUI, engine::Component, Init, Show, Hide, OnClickMute, OnClickHangUp, OnClickZoom)
