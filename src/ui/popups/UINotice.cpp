/*
 * Shows a short text and takes it away again. Notice sets the text, fits its frame and resets the
 * clock; OnFrame then advances `step` according to the type until Finish closes the panel. The
 * controller only passes its stored values on.
 */
#include "ui/popups/UINotice.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/texts/LanguageLogic.h"

namespace UI {

void UINotice::Notice(const std::string& text, NoticeType kind, float time, const std::vector<core::Any>& args) {
    interval = time;
    type = kind;
    const std::optional<std::string> known = LanguageLogic::GetTextParams(text, args);
    txt_notice->SetLiteral(known && !known->empty() ? *known : text);
    // A moving notice before this one left the target displaced, so it is put back before
    // measuring. The exchange empties `home`, and notices that do not move leave the place alone.
    if (home) target->SetAnchoredPosition(*std::exchange(home, std::nullopt));
    FitText();
    if (type == NoticeType::Move) {
        home = target->AnchoredPosition();
        target->SetLocalPosition(start);
    }
    if (canvas) canvas->SetAlpha(type == NoticeType::Fade ? 0.f : 1.f);
    forward = play = true;
    step = 0;
}

void UINotice::FitText() {
    constexpr float kWidest = 800;
    // The margin around the text, taken before the target grows. A text 500.2 wide gets 502, so
    // rounding does not wrap it; beyond 800 it wraps, and the height is asked for at that width.
    const engine::Vec2 frame = target->Size() - txt_notice->Transform().Size();
    const float width = std::min(std::ceil(txt_notice->PreferredWidth()) + 1, kWidest);
    target->Grow(frame + engine::Vec2{width, txt_notice->PreferredHeight(width)});
}

void UINotice::Stop() {
    // Ends the run but leaves the panel open; Finish also closes it.
    forward = true;
    play = false;
    step = 0;
}

void UINotice::Finish() {
    Stop();
    UIManager::instance->ClosePanel(EUIPanel::UINotice);
}

void UINotice::OnFrame(float dt) {
    constexpr float kFadeSteepness = 5;  // it can be read for nearly all of its time
    if (!play) return;
    switch (type) {
        case NoticeType::Stay:
            step += speed * dt;
            if (step > interval) Finish();
            return;
        case NoticeType::Fade:
            if (!canvas) return Finish();
            // Runs up to `interval` and back to 0, so it lasts about twice that long. At speed 1
            // the text is opaque after 0.2 seconds and begins to fade 0.2 seconds before the end.
            step += forward ? speed * dt : -speed * dt;
            if (forward && step > interval) forward = false;
            canvas->SetAlpha(std::clamp(step * kFadeSteepness, 0.f, 1.f));
            if (step < 0) Finish();
            return;
        case NoticeType::Move:
            // Here `step` is the share of the way from `start` to `end`; `interval` plays no part,
            // and at speed 2 it takes half a second.
            step += speed * dt;
            target->SetLocalPosition(start + (end - start) * std::clamp(step, 0.f, 1.f));
            if (step > 1) Finish();
            return;
    }
}

void CtrlNotice::ShowAfterUpdate() {
    if (!view) return;
    // The overload without a time takes the view's own `duration`.
    useConfig ? view->Notice(content, type, obj) : view->Notice(content, type, time, obj);
}

CLASS_MEMBERS(UINotice, UIBase, start, end, duration, speed, type, interval, forward, step, play,
              OVERLOAD(Notice, void(const std::string&, NoticeType, const std::vector<core::Any>&)),
              OVERLOAD(Notice, void(const std::string&, NoticeType, float, const std::vector<core::Any>&)), Stop)
CLASS_MEMBERS(CtrlNotice, UICtrlBase, view, type, content, time, useConfig, obj)

}  // namespace UI
