/*
 * Works out where rectangles are and how large, when somebody asks, and keeps the answers. Setters
 * store a value only if it differs, then forget what depended on it, down through the children.
 * Size and ToWorld fill the gaps again by asking the parent first. The forgetting relies on that
 * order: below an unknown world place there is no known one, so it can stop early.
 */
#include "engine/scene/RectTransform.h"

#include <numbers>

#include "engine/Engine.h"
#include "engine/scene/MathText.h"
#include "engine/scene/SceneState.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {

CLASS_MEMBERS(RectTransform, Component, Place, ACCESSOR(anchorMin, AnchorMin, SetAnchorMin),
              ACCESSOR(anchorMax, AnchorMax, SetAnchorMax), ACCESSOR(pivot, Pivot, SetPivot),
              ACCESSOR(anchoredPosition, AnchoredPosition, SetAnchoredPosition),
              ACCESSOR(sizeDelta, SizeDelta, SetSizeDelta), ACCESSOR(offsetMin, OffsetMin, SetOffsetMin),
              ACCESSOR(offsetMax, OffsetMax, SetOffsetMax), ACCESSOR(localPosition, LocalPosition, SetLocalPosition),
              ACCESSOR(localEuler, LocalEuler, SetLocalEuler), ACCESSOR(localScale, LocalScale, SetLocalScale),
              ACCESSOR(worldPosition, WorldPosition, SetWorldPosition), PROPERTY(Size), PROPERTY(Width),
              PROPERTY(Height))

namespace {
constexpr float kDegree = std::numbers::pi_v<float> / 180;

// Turn and scale as they look from the front: first about z, then x, then y.
Affine TurnAndScale(Vec3 euler, Vec3 scale) {
    // Without a turn the sines and cosines are not needed, and the result is exact.
    if (euler == Vec3{}) return {scale.x, 0, 0, scale.y, 0, 0};
    const float sx = std::sin(euler.x * kDegree), cx = std::cos(euler.x * kDegree);
    const float sy = std::sin(euler.y * kDegree), cy = std::cos(euler.y * kDegree);
    const float sz = std::sin(euler.z * kDegree), cz = std::cos(euler.z * kDegree);
    // The first two values are where the x axis goes, the next two the y axis. A turn of 90 about
    // z gives 0, 1, -1, 0, so right becomes up; a turn of 60 about y leaves half the width.
    return {(cy * cz + sy * sx * sz) * scale.x,
            cx * sz * scale.x,
            (sy * sx * cz - cy * sz) * scale.y,
            cx * cz * scale.y,
            0,
            0};
}
}  // namespace

const RectTransform* RectTransform::ParentTransform() const {
    const SceneObject* parent = Owner().Parent();
    return parent ? &parent->Transform() : nullptr;
}

// --- What changed

void RectTransform::ForgetPlace() {
    // ToWorld makes the parent's place known before the child's, so nothing below an unknown one
    // needs a visit.
    if (!worldKnown) return;
    worldKnown = false;
    for (auto& child : Owner().Children()) child->Transform().ForgetPlace();
}

void RectTransform::ForgetSize() {
    SceneObject& object = Owner();
    const bool wasKnown = sizeKnown;
    sizeKnown = false;
    object.ForgetReach();
    if (object.Active()) {
        SceneState::Get().MarkResized(*this);
        if (object.Has().layout) SceneState::Get().MarkGroup(*object.Has().layout);
    }
    // The marks above are set in any case, but a stretched child can only know its size through
    // this one's, so an unknown size ends the descent.
    if (!wasKnown) return;
    for (auto& child : object.Children()) {
        RectTransform& each = child->Transform();
        // With equal anchors the size is sizeDelta alone, whatever the parent's is.
        if (each.anchorMin != each.anchorMax) each.ForgetSize();
    }
}

void RectTransform::PlaceChanged() {
    ForgetPlace();
    if (SceneObject* parent = Owner().Parent()) parent->ForgetReach();
    if (Owner().Active()) Engine::Get().RequestDraw();
}

void RectTransform::SizeChanged() {
    ForgetSize();
    PlaceChanged();
    // Its children hang on its corners, so their places are forgotten even where its own was not known.
    for (auto& child : Owner().Children()) child->Transform().ForgetPlace();
    const SceneObject* parent = Owner().Parent();
    // A layout group arranges its children by their sizes, so it has to run again when one of them
    // changes.
    if (parent && parent->Has().layout && Owner().Active()) LayoutGroup::MarkDirty(*parent);
}

void RectTransform::ParentChanged() {
    // A stretched size and the world place both come from the parent, so neither holds under a new
    // one.
    ForgetSize();
    ForgetPlace();
}

// --- Anchors

void RectTransform::SetAnchors(Vec2 min, Vec2 max) {
    if (anchorMin == min && anchorMax == max) return;
    anchorMin = min;
    anchorMax = max;
    SizeChanged();
}

void RectTransform::SetPivot(Vec2 value) {
    if (pivot == value) return;
    pivot = value;
    // The size stays, but the children's anchor points are measured from this pivot, so their
    // places must be forgotten too.
    SizeChanged();
}

void RectTransform::SetAnchoredPosition(Vec2 value) {
    if (anchoredPosition == value) return;
    anchoredPosition = value;
    PlaceChanged();
}

void RectTransform::SetSizeDelta(Vec2 value) {
    if (sizeDelta == value) return;
    sizeDelta = value;
    SizeChanged();
}

// With position 10, size 100 and a centre pivot, the offsets are -40 and 60.
Vec2 RectTransform::OffsetMin() const { return anchoredPosition - sizeDelta * pivot; }
Vec2 RectTransform::OffsetMax() const { return anchoredPosition + sizeDelta * (Vec2{1, 1} - pivot); }

void RectTransform::SetOffsetMin(Vec2 value) {
    // Taken before anything moves. The opposite corner stays: raising the lower offset from -40 to
    // -20 in the example above makes the position 20 and the size 80, and the upper offset is
    // still 60.
    const Vec2 change = value - OffsetMin();
    SetAnchoredPosition(anchoredPosition + change * (Vec2{1, 1} - pivot));
    SetSizeDelta(sizeDelta - change);
}

void RectTransform::SetOffsetMax(Vec2 value) {
    const Vec2 change = value - OffsetMax();
    SetAnchoredPosition(anchoredPosition + change * pivot);
    SetSizeDelta(sizeDelta + change);
}

void RectTransform::Place(float x, float y, float width, float height) {
    SetAnchors({0, 1}, {0, 1});
    SetPivot({0.5f, 0.5f});
    SetSizeDelta({width, height});
    // From the top left anchor to the centre, with y turned upwards: 10, 20, 100, 40 gives 60,
    // -40.
    SetAnchoredPosition({x + width / 2, -y - height / 2});
}

// --- Size

Vec2 RectTransform::Size() const {
    if (sizeKnown) return size;
    size = sizeDelta;
    if (anchorMin != anchorMax) {
        // Anchors at 0 and 1 in a parent 300 wide with a sizeDelta of -20 give 280. Without a
        // parent there is nothing to stretch with, and sizeDelta is the size.
        if (const RectTransform* parent = ParentTransform()) size = size + (anchorMax - anchorMin) * parent->Size();
    }
    sizeKnown = true;
    return size;
}

// sizeDelta is added to the stretched part, so adding the missing difference works for any
// anchors: to get 300 instead of 280, -20 becomes 0.
void RectTransform::SetSize(Vec2 wanted) { SetSizeDelta(sizeDelta + wanted - Size()); }

void RectTransform::SetSize(Axis axis, float wanted) {
    const Vec2 now = Size();
    SetSize(axis == Axis::Horizontal ? Vec2{wanted, now.y} : Vec2{now.x, wanted});
}

Vec2 RectTransform::GrowthPoint() const {
    // Decided for each axis alone. Where the anchors differ there is no single anchor point, so
    // the pivot holds.
    auto along = [](float pivot, float min, float max) { return pivot == 0.5f && min == max ? min : pivot; };
    return {along(pivot.x, anchorMin.x, anchorMax.x), along(pivot.y, anchorMin.y, anchorMax.y)};
}

void RectTransform::Grow(Vec2 wanted) {
    const Vec2 more = wanted - Size();
    if (more == Vec2{}) return;
    // Moves the pivot so that the growth point stands still. Hung on the top by its centre, a
    // height going from 100 to 140 shifts by 40 * (0.5 - 1) = -20, and the upper edge stays.
    SetAnchoredPosition(anchoredPosition + more * (pivot - GrowthPoint()));
    SetSize(wanted);
}

Rect RectTransform::LocalRect() const {
    const Vec2 own = Size();
    return {-own.x * pivot.x, -own.y * pivot.y, own.x, own.y};
}

// --- Place

Vec2 RectTransform::AnchorPoint() const {
    const RectTransform* parent = ParentTransform();
    if (!parent) return {};
    // The pivot also picks the point between two different anchors. With both anchors at 1 in a
    // parent 200 wide whose pivot is its centre, this is 100.
    return (anchorMin + (anchorMax - anchorMin) * pivot - parent->pivot) * parent->Size();
}

Vec3 RectTransform::LocalPosition() const { return {AnchorPoint() + anchoredPosition, z}; }

void RectTransform::SetLocalPosition(Vec3 value) {
    // No kept value contains z, since WorldPosition adds it up afresh, so a change of z alone
    // forgets nothing.
    z = value.z;
    SetAnchoredPosition(value.Xy() - AnchorPoint());
}

void RectTransform::SetLocalEuler(Vec3 value) {
    if (euler == value) return;
    euler = value;
    PlaceChanged();
}

void RectTransform::SetLocalScale(Vec3 value) {
    if (scale == value) return;
    scale = value;
    PlaceChanged();
}

Affine RectTransform::ToParent() const {
    Affine place = TurnAndScale(euler, scale);
    const Vec2 at = AnchorPoint() + anchoredPosition;
    place.tx = at.x;
    place.ty = at.y;
    return place;
}

const Affine& RectTransform::ToWorld() const {
    if (worldKnown) return toWorld;
    const RectTransform* parent = ParentTransform();
    // The parent's place is applied after the own one; the two cannot be swapped.
    toWorld = parent ? parent->ToWorld() * ToParent() : ToParent();
    worldKnown = true;
    return toWorld;
}

Vec3 RectTransform::WorldPosition() const {
    float depth = 0;
    // Depths are simply added: the turns and scales of the parents do not affect them.
    for (const RectTransform* each = this; each; each = each->ParentTransform()) depth += each->z;
    const Affine& place = ToWorld();
    return {place.tx, place.ty, depth};
}

void RectTransform::SetWorldPosition(Vec3 value) {
    const RectTransform* parent = ParentTransform();
    if (!parent) return SetLocalPosition(value);
    // ToLocal measures from the parent's pivot, just as LocalPosition does, and the parent's whole
    // depth is taken off because WorldPosition adds it again.
    SetLocalPosition({parent->ToLocal(value.Xy()), value.z - parent->WorldPosition().z});
}

void RectTransform::SetWorldLinear(const Affine& place) {
    const RectTransform* parent = ParentTransform();
    const Affine wanted = parent ? parent->ToWorld().Inverse() * place : place;
    const Affine now = ToParent();
    auto near = [](float a, float b) { return std::abs(a - b) < 1e-5f; };
    // Setting the angles below would replace turns about x and y by one about z, so they are left
    // alone when the result already looks the same.
    if (near(wanted.a, now.a) && near(wanted.b, now.b) && near(wanted.c, now.c) && near(wanted.d, now.d)) return;
    const float scaleX = std::hypot(wanted.a, wanted.b);
    // An x axis without length has no direction to read an angle from, and the division below
    // needs it.
    if (scaleX == 0) return;
    SetLocalEuler({0, 0, std::atan2(wanted.b, wanted.a) / kDegree});
    // The determinant is the product of both scales, so its sign carries a mirroring into y. For
    // 0, 2, -1, 0 the angle is 90, the x scale 2 and the y scale 2 / 2 = 1. A slant cannot be kept
    // in a turn and two scales.
    SetLocalScale({scaleX, wanted.Determinant() / scaleX, scale.z});
}

Rect RectTransform::WorldRect() const { return Around(ToWorld(), LocalRect()); }

}  // namespace engine
