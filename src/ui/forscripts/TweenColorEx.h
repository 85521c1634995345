#pragma once

// Blinks a picture between two colours, and ends on its own.

#include "engine/anim/Tween.h"
#include "engine/ui/Graphic.h"

class TweenColorEx : public engine::Component {
    CLASS_TYPE(TweenColorEx)

public:
    engine::Color src, from, to;
    int repeat = 3;  // changes
    float duration = 1;

    // A plain change to one colour; at once without a duration.
    static void Begin(engine::SceneObject* object, float duration, engine::Color color);

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override { tween.Stop(true); }

private:
    engine::TweenHandle tween;
    engine::Ref<engine::Graphic> mWidget;
};

// Changes how blurred a picture is.
class TweenBlur : public engine::Component {
    CLASS_TYPE(TweenBlur)

public:
    static constexpr const char* blurMatName = "ImageBlurMat";
    float from = 0, to = 0, duration = 1;  // 0 sharp, 1 the most

    static TweenBlur* Begin(engine::SceneObject* object, float duration, float to);
    void SetStartToCurrentValue() { from = Value(); }
    void SetEndToCurrentValue() { to = Value(); }
    void SetCurrentValueToStart() { SetValue(from); }
    void SetCurrentValueToEnd() { SetValue(to); }
    float Value() const;
    void SetValue(float blur);

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override { tween.Stop(); }

private:
    engine::TweenHandle tween;
    engine::Ref<engine::Graphic> _image;
};
