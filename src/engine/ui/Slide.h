#pragma once

// The knob of a switch, the thumb or cursor of tabs. Each state of a switch and each tab has one of its own; the one
// that appears glides in from where the other stood, so they are seen as one thing that moves.

#include <cstdint>

#include "engine/scene/SceneObject.h"

namespace engine {

class Slide : public Component {
    CLASS_TYPE(Slide)

public:
    static constexpr float kSeconds = 0.2f;

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    const Slide* Predecessor() const;
    Vec2 Middle() const;  // in the world; where it stood last while it is not shown
    Routine Glide(Vec2 from);
    void SetOffset(Vec2 value);

    bool shown = false;
    std::uint64_t leftInFrame = ~std::uint64_t{0};
    Vec2 leftAt, offset;
};

}  // namespace engine
