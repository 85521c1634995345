#pragma once

// Small movements and helpers that layouts put on an object.

#include <vector>

#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"

// A bubble that rises and is gone.
class FoamingEffect : public engine::Component {
    CLASS_TYPE(FoamingEffect)

public:
    engine::Ref<engine::RectTransform> target;
    engine::Vec3 positionOrigin, positionDestination;
    float speed = 1, step = 0;

protected:
    void OnStart() override;
    void OnFrame(float dt) override;
    void OnDisable() override;
};

// Marks where the reader taps.
class Cursor : public engine::Component {
    CLASS_TYPE(Cursor)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, cursors))

public:
    void Play();

protected:
    void OnStart() override;
    void OnFrame(float dt) override;

private:
    engine::Ref<engine::SceneObject> cursor;
};

// Turns about the upright axis without end.
class Rotate : public engine::Component {
    CLASS_TYPE(Rotate)

public:
    engine::Vec3 angle;

protected:
    void OnStart() override { angle = Transform().LocalEuler(); }
    void OnFrame(float dt) override;
};

// Hides an object after a time.
class Alive : public engine::Component {
    CLASS_TYPE(Alive)

public:
    engine::Ref<engine::SceneObject> target;  // its own when not set
    float interval = 0, timer = 0;
    void SetActive(bool active);

protected:
    void OnEnable() override { timer = 0; }
    void OnFrame(float dt) override;
};

// Holds a text that can be shown at once.
class TypewriterEffect : public engine::Component {
    CLASS_TYPE(TypewriterEffect)

public:
    int charsPerSecond = 30;
    engine::Ref<engine::Label> m_Label;
    std::string m_Text;
    void OverDelay();
};

// Colours a picture from one side to the other, as its fields are in each frame.
class GradientImage : public engine::Component {
    CLASS_TYPE(GradientImage)

public:
    engine::Color startColor{1, 1, 1, 1}, endColor{0, 0, 0, 1};
    int axis = 0;  // 0 from left to right, else from top to foot

protected:
    void OnEnable() override { OnFrame(0); }
    void OnFrame(float) override;
    void OnDisable() override;
};

namespace Game::UI {

// An icon that turns by itself.
class UIWaiting : public engine::Component {
    CLASS_TYPE(UIWaiting)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, icon))

public:
    float angle = 1;  // degrees a second
    bool forward = false;
    engine::Vec3 vector;
    void SetActive(bool active);

protected:
    void OnStart() override;
    void OnFrame(float dt) override;
};

}  // namespace Game::UI
