#pragma once

// A word in passing that hides itself after a moment; its wording is the layout's.

#include "engine/ui/Label.h"
#include "ui/UIManager.h"

class UITips : public UIBase {
    CLASS_TYPE(UITips)
    CLASS_FIELDS((engine::Ref<engine::Label>, tips))

public:
    // Hides the panel after so many seconds, counted from the last call.
    void Open(const std::string& text, float seconds);

protected:
    void OnDisable() override;

private:
    engine::RoutineId timer = 0;
};

namespace UI {

class CtrlTips : public UICtrlBase {
    CLASS_TYPE(CtrlTips)

public:
    engine::Ref<UITips> m_view;
    std::string message;
    Callback callBack;  // once, when the panel has hidden

    void OnCreated(core::Object* view) override { KeepView(m_view, view); }
    void ShowAfterUpdate() override;
    void HideAfter() override;
};

}  // namespace UI
