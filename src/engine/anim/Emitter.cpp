/*
 * Keeps a set of particles and draws them in one batch of textured triangles. OnEnable empties the
 * set and adds the burst, OnFrame hands the time to Step, which ages, moves and removes particles
 * and lets Born add new ones at the given rate, and Paint turns the living ones into corners.
 * Random values come from the engine's shared generator.
 */
#include "engine/anim/Emitter.h"

#include <numbers>

#include "engine/Engine.h"
#include "engine/scene/MathText.h"

namespace engine {

namespace {
// A layout or a script may ask for any numbers; more particles, or a longer past, nobody sees.
constexpr int kMostParticles = 2000;
constexpr float kLongestPast = 60;

float Pick(Range range) {
    return static_cast<float>(Engine::Get().random.Between(double{range.min}, double{range.max}));
}
}  // namespace

void Emitter::OnEnable() {
    Graphic::OnEnable();
    particles.clear();
    due = running = 0;
    pace = {};
    for (int i = 0; i < std::min(burst, kMostParticles); ++i) Born();
    if (!prewarm) return;
    constexpr float kStep = 0.1f;
    // Plays through one longest life in advance, so that the first picture shows particles of
    // different ages. A life.max of 1 takes ten steps.
    for (float t = 0; t < std::min(life.max, kLongestPast); t += kStep) Step(kStep);
}

void Emitter::OnFrame(float dt) {
    if (pace.Rests(dt, movesPerSecond)) return;
    // Remembered from before the step: when the last particle dies, one more draw is needed to
    // take it off the screen.
    const bool some = !particles.empty();
    Step(dt);
    if (some || !particles.empty()) Redraw();
}

void Emitter::Born() {
    if (Alive() >= std::min(limit, kMostParticles)) return;
    const Vec2 box = area == Vec2{} ? Transform().Size() : area;
    const Vec2 middle = Transform().LocalRect().Center();
    // Life is at least 0.01 seconds, because Paint divides the age by it.
    particles.push_back({{middle.x + Pick({-box.x / 2, box.x / 2}), middle.y + Pick({-box.y / 2, box.y / 2})},
                         {Pick({velocityMin.x, velocityMax.x}), Pick({velocityMin.y, velocityMax.y})},
                         0,
                         std::max(0.01f, Pick(life)),
                         Pick(size),
                         Pick(turn),
                         Pick(spin)});
}

void Emitter::Step(float dt) {
    running += dt;
    for (Particle& p : particles) {
        p.age += dt;
        p.velocity = p.velocity + acceleration * dt;
        p.at = p.at + p.velocity * dt;
        p.turn += p.spin * dt;
    }
    std::erase_if(particles, [](const Particle& p) { return p.age >= p.life; });
    // Without loop no more are born once the duration is over, but those in flight have been moved
    // above and live out their time.
    if (!loop && running > duration) return;
    // The fraction is carried over: at rate 10 and 0.016 s a frame adds 0.16, so the seventh frame
    // bears one and keeps 0.12. The cap bounds the loop for a huge rate.
    for (due = std::min<float>(due + rate * dt, kMostParticles); due >= 1; due -= 1) Born();
}

void Emitter::Paint(Painter& painter) {
    if (!sprite || particles.empty()) return;
    static std::vector<Painter::Corner> corners;  // reused by every emitter
    corners.clear();
    const Rect& px = sprite->pixels;
    const float shape = px.height > 0 ? px.width / px.height : 1;
    for (const Particle& p : particles) {
        const Color tint = Lerp(from, to, p.age / p.life) * Color{1, 1, 1, fade(p.age / p.life)};
        Vec2 across{p.size / 2 * shape, 0}, up{0, p.size / 2};
        // With stretch, the sprite's upward axis is turned into the direction of flight: flying
        // right gives -90 degrees. Otherwise `turn` is converted from degrees to radians.
        const float angle =
            stretch ? std::atan2(-p.velocity.x, p.velocity.y) : p.turn * std::numbers::pi_v<float> / 180;
        const float c = std::cos(angle), s = std::sin(angle);
        across = {across.x * c, across.x * s};
        up = {-up.y * s, up.y * c};
        const Painter::Corner a{p.at - across + up, {px.x, px.y}, tint},
            b{p.at + across + up, {px.Right(), px.y}, tint}, d{p.at + across - up, {px.Right(), px.Top()}, tint},
            e{p.at - across - up, {px.x, px.Top()}, tint};
        // Two triangles that share the diagonal from a to d make up the rectangle.
        corners.insert(corners.end(), {a, b, d, a, d, e});
    }
    Painter::Paint paint = BeginPaint(painter, Transform().LocalRect());
    paint.additive |= additive;
    painter.Triangles(sprite->texture.get(), corners.data(), corners.size(), paint);
    painter.Pop();
}

CLASS_MEMBERS(Range, void, min, max)
CLASS_MEMBERS(Emitter, Graphic, sprite, rate, burst, limit, life, size, spin, turn, velocityMin, velocityMax,
              acceleration, area, from, to, fade, loop, additive, prewarm, stretch, duration, movesPerSecond)

}  // namespace engine

std::string core::TextForm<engine::Range>::To(const engine::Range& range) {
    return engine::WriteNumbers({{range.min, range.max}});
}
bool core::TextForm<engine::Range>::From(std::string_view text, engine::Range& range) {
    float numbers[2];
    const int count = engine::ReadNumbers(text, numbers);
    if (count < 1) return false;
    // With one number, count - 1 is 0, so "3" gives a range from 3 to 3.
    range = {numbers[0], numbers[count - 1]};
    return true;
}
