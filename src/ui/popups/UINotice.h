#pragma once

// A short text over everything, which goes by itself and catches no touches.

#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"

namespace UI {

class UINotice : public UIBase {
    CLASS_TYPE(UINotice)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, target), (engine::Ref<engine::CanvasGroup>, canvas),
                 (engine::Ref<engine::Label>, txt_notice))

public:
    engine::Vec2 start, end;        // of `target`, while it moves
    float duration = 1, speed = 1;  // seconds; steps a second
    NoticeType type = NoticeType::Stay;
    float interval = 0, step = 0;
    bool forward = true, play = false;

    // A key of the text table, or plain text.
    void Notice(const std::string& text, NoticeType type, const std::vector<core::Any>& args) {
        Notice(text, type, duration, args);
    }
    void Notice(const std::string& text, NoticeType type, float time, const std::vector<core::Any>& args);
    void Stop();

protected:
    void OnFrame(float dt) override;

private:
    void FitText();
    void Finish();
    std::optional<engine::Vec2> home;  // of `target`, while a notice has moved it away
};

class CtrlNotice : public UICtrlBase {
    CLASS_TYPE(CtrlNotice)

public:
    engine::Ref<UINotice> view;
    NoticeType type = NoticeType::Stay;
    std::string content;
    float time = 0;
    bool useConfig = false;  // the view's duration in place of `time`
    std::vector<core::Any> obj;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};

}  // namespace UI
