#pragma once

// What the settings screen and the quick menu both have: the two volumes, and the cache tool.

#include "engine/ui/Controls.h"
#include "screens/user/settings/UICacheClear.h"
#include "ui/UIBase.h"

class UISettingsBase : public UIBase {
    CLASS_TYPE(UISettingsBase)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, go_music, go_sound),  // shown while it is muted
                 (engine::Ref<engine::Slider>, slider_music, slider_sound),
                 (engine::Ref<engine::Button>, btn_music, btn_sound, btn_clearCache),
                 (engine::Ref<UICacheClear>, viewCache))

public:
    bool ban_music = false, ban_sound = false;  // muted

    bool Init() override;
    void OnValueChangedMusic(float value);
    void OnValueChangedSound(float value);
    // Mutes it, or lets it be heard softly.
    void OnClickMusic();
    void OnClickSound();
    void OnClickClearCache();

protected:
    void OnCreate() override;
    void ShowVolumes();
};
