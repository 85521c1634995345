#pragma once

// Shows or hides a rectangle by one movement of its place, turn, scale and alpha. It plays whenever it is switched on.

#include "core/Delegate.h"
#include "engine/anim/Tween.h"
#include "engine/scene/SceneObject.h"

namespace engine {
class CanvasGroup;
}

class SimpleAnimation : public engine::Component {
    CLASS_TYPE(SimpleAnimation)

public:
    static constexpr float ANIMATION_SPEED = 6;

    engine::Ref<engine::RectTransform> target;  // its own when not set
    engine::Ref<engine::CanvasGroup> canvas;    // carries the alpha; added when it is needed
    engine::Vec3 positionOrigin, positionDestination;
    engine::Vec3 rotationOrigin, rotationDestination;
    float scaleOrigin = 1, scaleDestination = 1;
    float alphaOrigin = 1, alphaDestination = 1;
    engine::Curve curve;
    float speed = 0.1f;               // of a whole movement, in a second
    bool useConfig = true;            // ANIMATION_SPEED in place of it
    core::Delegate<void()> callBack;  // once, at the end
    float step = 0, progress = 0;
    bool forward = true, play = false;

    // The object's one, made when it has none. It moves `target`, else the child "Content", else the object itself.
    static SimpleAnimation* AddCompontent(engine::SceneObject* object, engine::RectTransform* target);

    void Show();
    void Hide(core::Delegate<void()> callBack);
    void Default() { Transition(0); }
    void Stop();
    void Transition(float step);
    void SetActive(bool active);

    void ScaleAnimation(float origin, float destination);
    void ShiftAnimation(engine::Vec3 origin, engine::Vec3 destination);
    void FadeAnimation(float origin, float destination);

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override { Transition(0); }
    void OnFixedStep(float dt) override;

private:
    void NeedCanvas();
    void Changed();
};
