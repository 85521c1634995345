#pragma once

// Changes of a picture. Scripts set one up after they have added it, so its fields count as they are in each frame.

#include "engine/ui/Graphic.h"

// Runs once whenever it is switched on.
class PictureTween : public engine::Component {
    CLASS_TYPE(PictureTween)

public:
    float duration = 1;

protected:
    void OnEnable() override { part = 0; }
    void OnFrame(float dt) override;
    virtual void Show(float part) = 0;  // 0 to 1

    float part = 0;
};

// Blinks between two colours, and ends on its own.
class TweenColorEx : public PictureTween {
    CLASS_TYPE(TweenColorEx)

public:
    engine::Color src, from, to;
    int repeat = 3;  // changes

    // A plain change to one colour; at once without a duration.
    static void Begin(engine::SceneObject* object, float duration, engine::Color color);

protected:
    void OnCreate() override;
    void OnDisable() override { Show(1); }
    void Show(float part) override;

private:
    engine::Ref<engine::Graphic> mWidget;
};

// Changes how blurred a picture is.
class TweenBlur : public PictureTween {
    CLASS_TYPE(TweenBlur)

public:
    static constexpr const char* blurMatName = "ImageBlurMat";
    float from = 0, to = 0;  // 0 sharp, 1 the most

    static TweenBlur* Begin(engine::SceneObject* object, float duration, float to);
    void SetStartToCurrentValue() { from = Value(); }
    void SetEndToCurrentValue() { to = Value(); }
    void SetCurrentValueToStart() { SetValue(from); }
    void SetCurrentValueToEnd() { SetValue(to); }
    float Value() const;
    void SetValue(float blur);

protected:
    void OnCreate() override;
    void Show(float part) override { SetValue(engine::Lerp(from, to, part)); }

private:
    engine::Ref<engine::Graphic> _image;
};
