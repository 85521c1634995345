#pragma once

// A small source of particles: rain, snow, sparks, rays. Starts afresh whenever it is switched on.

#include "engine/anim/Pace.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Graphic.h"

namespace engine {

struct Range {
    STRUCT_TYPE(Range)
    float min = 0, max = 0;
};

class Emitter : public Graphic {
    CLASS_TYPE(Emitter)

public:
    SpriteRef sprite;
    float rate = 10;  // a second
    int burst = 0;    // at the start
    int limit = 300;
    Range life{1, 1}, size{16, 16}, spin{0, 0}, turn{0, 0};
    Vec2 velocityMin, velocityMax, acceleration;
    Vec2 area;                         // born in a box of this size, or 0: the object's rectangle
    Color from, to;                    // over a particle's life
    Curve fade = Curve::Parse("0:1");  // factor of its alpha over its life, 0 to 1
    bool loop = true, additive = false, prewarm = false, stretch = false;  // stretch: long in the direction of flight
    float duration = 1;                                                    // without loop
    float movesPerSecond = 0;                                              // 0: with every frame

    int Alive() const { return static_cast<int>(particles.size()); }
    void Paint(Painter& painter) override;

protected:
    void OnEnable() override;
    void OnFrame(float dt) override;
    Rect DrawnArea() const override { return {-1e5f, -1e5f, 2e5f, 2e5f}; }  // particles fly where they like

private:
    struct Particle {
        Vec2 at, velocity;
        float age, life, size, turn, spin;
    };
    void Born();
    void Step(float dt);
    std::vector<Particle> particles;
    float due = 0, running = 0;
    Pace pace;
};

}  // namespace engine

// "1 2", or "1" for both.
template <>
struct core::TextForm<engine::Range> {
    static std::string To(const engine::Range& range);
    static bool From(std::string_view text, engine::Range& range);
};
