#pragma once

// The place of a scene object: a rectangle that hangs on its parent's by two anchors.
//
// anchorMin and anchorMax are points of the parent's rectangle, 0 to 1. Where they are equal, sizeDelta is the size;
// where they differ, the rectangle stretches with the parent and sizeDelta is added. anchoredPosition is the distance
// of the pivot from the point between the anchors. y points up; the origin of the scene is the centre of its root. All
// of it is valid at any time, also while the object is inactive or was changed in this frame.

#include "engine/scene/Component.h"
#include "engine/scene/Math.h"

namespace engine {

enum class Axis { Horizontal = 0, Vertical = 1 };

class RectTransform final : public Component {
    CLASS_TYPE(RectTransform)

public:
    Vec2 AnchorMin() const { return anchorMin; }
    Vec2 AnchorMax() const { return anchorMax; }
    Vec2 Pivot() const { return pivot; }
    Vec2 AnchoredPosition() const { return anchoredPosition; }
    Vec2 SizeDelta() const { return sizeDelta; }
    void SetAnchors(Vec2 min, Vec2 max);  // keeps anchoredPosition and sizeDelta
    void SetAnchorMin(Vec2 value) { SetAnchors(value, anchorMax); }
    void SetAnchorMax(Vec2 value) { SetAnchors(anchorMin, value); }
    void SetPivot(Vec2 value);
    void SetAnchoredPosition(Vec2 value);
    void SetSizeDelta(Vec2 value);

    // Distances of the lower left and upper right corner from their anchors.
    Vec2 OffsetMin() const;
    Vec2 OffsetMax() const;
    void SetOffsetMin(Vec2 value);
    void SetOffsetMax(Vec2 value);

    // The design's way: distance from the parent's top left corner, y down, and a size. Sets anchors and pivot too.
    void Place(float x, float y, float width, float height);

    Vec2 Size() const;
    float Width() const { return Size().x; }
    float Height() const { return Size().y; }
    void SetSize(Axis axis, float size);  // whatever the anchors are
    void SetSize(Vec2 size);
    // The point that stays where it is when content makes the rectangle grow, 0 to 1: its pivot, or its anchor when the
    // pivot is the centre. So what hangs on the top grows downwards and still opens from its centre.
    Vec2 GrowthPoint() const;
    void Grow(Vec2 size);
    // Own rectangle, measured from the pivot.
    Rect LocalRect() const;

    // Distance of the pivot from the parent's pivot.
    Vec3 LocalPosition() const;
    void SetLocalPosition(Vec3 value);
    Vec3 LocalEuler() const { return euler; }  // degrees
    void SetLocalEuler(Vec3 value);
    Vec3 LocalScale() const { return scale; }
    void SetLocalScale(Vec3 value);

    Vec3 WorldPosition() const;
    void SetWorldPosition(Vec3 value);
    const Affine& ToWorld() const;  // from this object's units, measured from its pivot
    Affine ToParent() const;        // the same, to the parent's
    Vec2 ToLocal(Vec2 world) const { return ToWorld().Inverse()(world); }
    Rect WorldRect() const;  // the upright rectangle around it

private:
    friend class SceneObject;
    friend class Scene;
    friend struct SceneState;
    friend class LayoutGroup;

    void PlaceChanged();  // also what hangs on it stands elsewhere now
    void SizeChanged();   // and whatever stretches with it
    void ParentChanged();
    void ForgetSize();
    void ForgetPlace();
    void SetWorldLinear(const Affine& place);  // turn and scale
    Vec2 AnchorPoint() const;                  // where anchoredPosition counts from, measured from the parent's pivot
    const RectTransform* ParentTransform() const;

    Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f}, anchoredPosition, sizeDelta{100, 100};
    Vec3 euler, scale{1, 1, 1};
    float z = 0;
    // Known values; a child's can only be known while those of its parent are that it was computed from.
    mutable Vec2 size;
    mutable Affine toWorld;
    mutable bool sizeKnown = false, worldKnown = false;
    Vec2 toldSize{-1, -1};  // by the last OnResize
    bool resized = false;   // waits for the layout step
};

}  // namespace engine
