/*
 * Lets a part that appears start at the place of the one it replaces and glide to its own.
 * OnDisable leaves place and frame behind, Predecessor finds them from OnEnable, and Glide shrinks
 * the offset to zero.
 */
#include "engine/ui/Slide.h"

#include "engine/Engine.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Controls.h"

namespace engine {

CLASS_MEMBERS(Slide, Component)

void Slide::OnEnable() {
    shown = true;
    const Slide* const before = Predecessor();
    if (!before) return;
    const RectTransform& around = Owner().Parent()->Transform();
    Run(Glide(around.ToLocal(before->Middle()) - around.ToLocal(Middle())));
}

void Slide::OnDisable() {
    // Middle must be read while `shown` is true and the offset still applies, so that a part
    // hidden in mid-glide passes on the place where it was seen.
    leftAt = Middle();
    leftInFrame = Engine::Get().time.frame;
    shown = false;
    SetOffset({});
}

// It goes in the same frame in which this one comes, a moment before or after.
const Slide* Slide::Predecessor() const {
    const Toggle* const toggle = Owner().GetInParents<Toggle>();
    if (!toggle) return nullptr;
    const ToggleGroup* const group = toggle->Group();
    for (const Slide* each : (group ? group->Owner() : toggle->Owner()).GetAll<Slide>(true))
        if (each != this && (each->shown || each->leftInFrame == Engine::Get().time.frame)) return each;
    return nullptr;
}

Vec2 Slide::Middle() const { return shown ? Transform().WorldRect().Center() : leftAt; }

Routine Slide::Glide(Vec2 from) {
    for (float passed = 0; passed < kSeconds; passed += Engine::Get().time.delta) {
        SetOffset(from * (1 - Eased(Ease::Out, passed / kSeconds)));
        co_await NextFrame{};
    }
    SetOffset({});
}

void Slide::SetOffset(Vec2 value) {
    // Only the offset's share is exchanged, so position changes made by others survive: at 10 with
    // offset 30, a new offset of 20 gives 0.
    Transform().SetAnchoredPosition(Transform().AnchoredPosition() - offset + value);
    offset = value;
}

}  // namespace engine
