#pragma once

// The parts of a video call's panel, for a script to bring to life: the app's own calls are StagePhone's, and their
// keys are only painted.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"

class VideoPictureUI : public engine::Component {
    CLASS_TYPE(VideoPictureUI)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, view_simple, view_detail, obj_mute),
                 (engine::Ref<engine::Image>, img_picture, video), (engine::Ref<engine::Label>, txt_dialog),
                 (engine::Ref<engine::Button>, btn_mute, btn_hangUp, btn_zoom))

public:
    void Init() {}
    void Show(core::Delegate<void()> callback) {}
    void Hide() {}
    void OnClickMute() {}
    void OnClickHangUp() {}
    void OnClickZoom() {}

protected:
    void OnCreate() override;
};
