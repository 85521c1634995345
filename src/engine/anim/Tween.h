#pragma once

// Movement from one value to another.
//
//     ScaleTo(panel, {1, 1, 1}, 0.17f, Ease::Out).OnEnd([this] { ShowText(); });
//     StopTweens(panel);
//
// A tween lives as long as the object that it moves. Tweens of one object and kind replace each other.

#include <functional>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "core/Type.h"
#include "engine/scene/SceneObject.h"

namespace engine {

ENUM_TYPE(Ease, Linear = 0, In = 1, Out = 2, InOut = 3, Smooth = 4, Sine = 5, SineIn = 6, QuintIn = 7, OutBack = 8)
float Eased(Ease ease, float t);

struct CurveKey {
    float time = 0, value = 0, in = 0, out = 0;  // slopes
};
// A line from (0, 0) to (1, 1) unless given keys. Outside its keys it keeps the end values.
class Curve {
public:
    Curve();
    explicit Curve(std::vector<CurveKey> keys);
    // "0:0 0.6:1.1 1:1", smooth through the points. Throws on anything else.
    static Curve Parse(std::string_view text);
    float operator()(float t) const;
    const std::vector<CurveKey>& Keys() const { return keys; }

private:
    std::vector<CurveKey> keys;
};

// What a running tween can still be told. Copies mean the same tween.
class TweenHandle {
public:
    TweenHandle& OnEnd(std::function<void()> action);
    TweenHandle& Loop(bool pingPong = false);
    TweenHandle& Along(Curve curve);
    void Stop(bool toTheEnd = false);
    bool Running() const;
    std::uint64_t id = 0;
};

TweenHandle MoveTo(SceneObject& object, Vec3 localPosition, float seconds, Ease ease = Ease::Linear);
TweenHandle AnchorTo(SceneObject& object, Vec2 anchoredPosition, float seconds, Ease ease = Ease::Linear);
TweenHandle ScaleTo(SceneObject& object, Vec3 scale, float seconds, Ease ease = Ease::Linear);
TweenHandle TurnTo(SceneObject& object, Vec3 euler, float seconds, Ease ease = Ease::Linear);
// The alpha of an object is its CanvasGroup's (added when missing), or its Graphic's when it has no children.
float AlphaOf(const SceneObject& object);
void SetAlphaOf(SceneObject& object, float alpha);
TweenHandle FadeTo(SceneObject& object, float alpha, float seconds, Ease ease = Ease::Linear);
TweenHandle ColorTo(SceneObject& object, Color color, float seconds, Ease ease = Ease::Linear);
// Both swing less and less, and leave the object where it was, also when they are stopped or replaced.
TweenHandle Shake(SceneObject& object, Vec3 strength, float seconds, Ease ease = Ease::Linear);
TweenHandle ShakeTurn(SceneObject& object, Vec3 degrees, float seconds, Ease ease = Ease::Linear);
TweenHandle MoveAlong(SceneObject& object, std::vector<Vec3> worldPath, float seconds, Ease ease = Ease::Linear);
TweenHandle ValueTo(SceneObject& owner, float from, float to, float seconds, std::function<void(float)> set,
                    Ease ease = Ease::Linear);
void StopTweens(SceneObject& object);

}  // namespace engine

template <>
struct core::TextForm<engine::Curve> {
    static bool From(std::string_view text, engine::Curve& curve);
};
