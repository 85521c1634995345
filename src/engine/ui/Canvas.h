#pragma once

#include "engine/render/Painter.h"
#include "engine/scene/SceneObject.h"

namespace engine {

// Draws a subtree above or below others. Higher orders are drawn later and get touches first; equal ones go by place in
// the tree.
class Canvas : public Component {
    CLASS_TYPE(Canvas)

public:
    int Order() const { return order; }
    void SetOrder(int value);
    bool ownOrder = false;  // without: drawn with its parent's canvas
    bool touch = true;      // whether anything on it can be touched

    // Paints a whole scene or subtree.
    static void PaintTree(SceneObject& root, Painter& painter);
    // Paints what stands in an object, in that object's units.
    static void PaintChildren(SceneObject& object, Painter& painter);
    // The topmost graphic under a point that catches touches; null when none does.
    static class Graphic* At(SceneObject& root, Vec2 world);

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    int order = 0;
};

// Fits the root to the screen: the design is 996 x 2160 units; match 0 keeps the width, 1 the height. The root never
// gets narrower than the design, nor lower than `lowest`: then it is larger the other way.
class CanvasScaler : public Component {
    CLASS_TYPE(CanvasScaler)

public:
    Vec2 design{996, 2160};
    float lowest = 1770;  // of a phone of 9 to 16
    float Match() const { return match; }
    void SetMatch(float value);
    // Units of the root for a screen of so many pixels.
    Vec2 UnitsFor(Vec2 pixels) const;
    // By the active scaler of a scene, or by the design's width when it has none.
    static Vec2 UnitsFor(const SceneObject& root, Vec2 pixels);

protected:
    void OnEnable() override;

private:
    float match = 0;
};

// Alpha and touch of a whole subtree.
class CanvasGroup : public Component {
    CLASS_TYPE(CanvasGroup)

public:
    float Alpha() const { return alpha; }
    void SetAlpha(float value);
    bool touch = true;

protected:
    void OnEnable() override { Owner().PictureChanged(); }
    void OnDisable() override { Owner().PictureChanged(); }

private:
    float alpha = 1;
};

// Cuts the subtree to its rectangle while enabled.
class ClipMask : public Component {
    CLASS_TYPE(ClipMask)

protected:
    void OnEnable() override;
    void OnDisable() override;
};

}  // namespace engine
