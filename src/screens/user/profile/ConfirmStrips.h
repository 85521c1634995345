#pragma once

// Sheets that ask before another reader is followed or reported. Scripts show them, and say what happens then.

#include "engine/ui/Controls.h"

class ConfirmStrip : public engine::Component {
    CLASS_TYPE(ConfirmStrip)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, m_target), (engine::Ref<engine::Button>, btn_cancel))

public:
    core::Delegate<void()> callback;
    void SetActive(bool active);

protected:
    void Listen(engine::Button& action);
};

class UIUC_OP_Follow : public ConfirmStrip {
    CLASS_TYPE(UIUC_OP_Follow)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_ok))

protected:
    void OnCreate() override { Listen(*btn_ok); }
};

class UIUC_OP_Report : public ConfirmStrip {
    CLASS_TYPE(UIUC_OP_Report)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_report))

protected:
    void OnCreate() override { Listen(*btn_report); }
};
