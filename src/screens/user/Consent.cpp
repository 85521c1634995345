/*
 * Switches a consent box between its warning look and its calm one. Both looks go through one
 * helper, and only the warning adds a shake, whose end tells the caller when to calm the box.
 */
#include "screens/user/Consent.h"

#include "engine/anim/Tween.h"
#include "engine/ui/Label.h"

namespace Consent {

namespace {
void Show(const engine::Toggle& consent, engine::SceneObject& mark, bool warning, engine::Color color) {
    mark.SetActive(warning);
    // The label is looked up beside the toggle. Without it the mark still changes, only the colour
    // does not.
    const engine::SceneObject* const label = consent.Owner().Parent()->Child("Label");
    if (auto* const text = label ? label->Get<engine::Label>() : nullptr) text->SetColor(color);
}
}  // namespace

void Warn(const engine::Toggle& consent, engine::SceneObject& mark, engine::Color color, core::Delegate<void()> end) {
    Show(consent, mark, true, color);
    engine::ShakeTurn(*consent.Owner().Parent(), {0, 0, 3}, 0.8f).OnEnd(std::move(end));
}

void Calm(const engine::Toggle& consent, engine::SceneObject& mark) {
    Show(consent, mark, false, engine::Color::Hex(0x858585));
}

}  // namespace Consent
