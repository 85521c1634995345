/*
 * Paints a scene tree and finds the graphic under a touch, both from the same list of layers. A
 * layer is the root or an object whose canvas has its own order; FindLayers collects them anew for
 * each call and sorts them from lowest to highest. PaintTree goes through that list upwards and At
 * goes through it downwards, so what is drawn last is asked first. Within a layer both walk the
 * children and leave out those that begin a layer or are the root of a view. CanvasScaler, at the
 * end, works out how many units the root has for a given screen.
 */
#include "engine/ui/Canvas.h"

#include <algorithm>
#include <cmath>

#include "engine/Engine.h"
#include "engine/render/View.h"
#include "engine/scene/SceneState.h"
#include "engine/ui/Graphic.h"

namespace engine {

CLASS_MEMBERS(Canvas, Component, ownOrder, touch, ACCESSOR(order, Order, SetOrder))
CLASS_MEMBERS(CanvasScaler, Component, design, lowest, ACCESSOR(match, Match, SetMatch))
CLASS_MEMBERS(CanvasGroup, Component, touch, ACCESSOR(alpha, Alpha, SetAlpha))
CLASS_MEMBERS(ClipMask, Component)

void Canvas::SetOrder(int value) {
    if (order == value) return;
    order = value;
    Owner().PictureChanged();
}

// FindLayers looks for layers only in this list. It holds plain pointers, so OnDisable has to take
// the canvas out again.
void Canvas::OnEnable() {
    SceneState::Get().canvases.push_back(this);
    Owner().PictureChanged();
}

void Canvas::OnDisable() {
    std::erase(SceneState::Get().canvases, this);
    Owner().PictureChanged();
}

void CanvasGroup::SetAlpha(float value) {
    if (alpha == value) return;
    alpha = value;
    Owner().PictureChanged();
}

void ClipMask::OnEnable() { Owner().PictureChanged(); }
void ClipMask::OnDisable() { Owner().PictureChanged(); }

// --- Drawing order

namespace {
// Whether `a` comes before `b` in the tree; a parent comes before its parts.
bool Before(const SceneObject* a, const SceneObject* b) {
    // Steps up to the top of the tree: 0 for an object without a parent.
    auto depth = [](const SceneObject* object) {
        int steps = 0;
        while ((object = object->Parent())) ++steps;
        return steps;
    };
    const int depthA = depth(a), depthB = depth(b);
    // Brings both to the same depth first: with depths 4 and 2, `a` climbs two steps and `b` none.
    for (int i = depthA; i > depthB; --i) a = a->Parent();
    for (int i = depthB; i > depthA; --i) b = b->Parent();
    // They met, so one stands in the other and the shallower comes first. An object compared with
    // itself gives false, as std::sort requires.
    if (a == b) return depthA < depthB;
    // Climbs in step until both are children of one parent; their places there decide.
    while (a->Parent() != b->Parent()) {
        a = a->Parent();
        b = b->Parent();
    }
    return a->SiblingIndex() < b->SiblingIndex();
}

// Whether a view has this object as its root. Walks that start higher up stop at such an object,
// so it shows only where its view paints it.
bool IsApart(const SceneObject& object) {
    const auto& views = Engine::Get().views;
    return std::any_of(views.begin(), views.end(), [&](const View* view) { return view->root == &object; });
}

// A canvas of its own order begins a new layer; everything else is drawn with the layer that it stands in.
bool BeginsLayer(const SceneObject& object) {
    const Canvas* canvas = object.Has().canvas;
    return canvas && canvas->ownOrder && canvas->ActiveAndEnabled();
}

struct Layer {
    SceneObject* object;
    int order;
};

// The layers of a subtree, the lowest first.
void FindLayers(SceneObject& root, std::vector<Layer>& layers) {
    layers.clear();
    // The root is in the list even without a canvas, then with order 0. It need not stay first:
    // with canvases of order 5 and -1 the result is -1, root, 5.
    layers.push_back({&root, BeginsLayer(root) ? root.Has().canvas->Order() : 0});
    for (Canvas* canvas : SceneState::Get().canvases) {
        SceneObject& object = canvas->Owner();
        if (&object == &root || !BeginsLayer(object)) continue;
        // Climbs to see whether the canvas belongs to this root. The root is compared before
        // IsApart is asked, so a view can still collect the layers of its own root. A canvas below
        // another view's root stops there and is left out.
        const SceneObject* above = &object;
        while (above && above != &root && !IsApart(*above)) above = above->Parent();
        if (above == &root) layers.push_back({&object, canvas->Order()});
    }
    std::sort(layers.begin(), layers.end(), [](const Layer& a, const Layer& b) {
        return a.order != b.order ? a.order < b.order : Before(a.object, b.object);
    });
}

void PaintBelow(SceneObject& object, const Affine& place, Painter& painter);

void Paint(SceneObject& object, const Affine& place, Painter& painter) {
    const SceneObject::Roles& has = object.Has();
    // Drops the children too, so Reach has to cover whatever they draw outside the object's own
    // rectangle.
    if (!painter.Visible(Around(place, object.Reach()))) return;

    const bool clips = has.clip && has.clip->Enabled(), fades = has.group && has.group->Enabled();
    // Clip and fade hold for the object and its children; the Pop at the end keeps them from the
    // siblings that follow.
    if (clips || fades) painter.Push();
    if (clips) painter.Clip(Around(place, object.Transform().LocalRect()));
    if (fades) painter.Fade(has.group->Alpha());
    const bool shown = has.graphic && has.graphic->Enabled();
    if (shown && painter.Alpha() > 0) {
        painter.Move(place);
        SceneState::Guard(*has.graphic, "Paint", [&] { has.graphic->Paint(painter); });
    }
    // A graphic that paints its children itself is left to do so, for which there is
    // PaintChildren. While it is disabled, they are painted here like others.
    if (!shown || !has.graphic->PaintsChildren()) PaintBelow(object, place, painter);
    if (clips || fades) painter.Pop();
}

void PaintBelow(SceneObject& object, const Affine& place, Painter& painter) {
    // Compares addresses, not values: PaintTree and the branch below hand on the very reference
    // that ToWorld returns. With a place from elsewhere, such as that of PaintChildren, the places
    // are multiplied on the way down instead.
    const bool inWorld = &place == &object.Transform().ToWorld();  // whose places the objects know already
    for (auto& child : object.Children()) {
        if (!child->Active() || BeginsLayer(*child) || IsApart(*child)) continue;
        if (inWorld)
            Paint(*child, child->Transform().ToWorld(), painter);
        else
            Paint(*child, place * child->Transform().ToParent(), painter);
    }
}

// What the objects between a layer and the root do to it.
void Inherit(const SceneObject& layer, const SceneObject& root, Painter& painter) {
    // Moves up before it looks, so the layer's own clip and group are left to Paint, while those
    // of the root count. For the root as a layer it does nothing.
    for (const SceneObject* each = &layer; each != &root;) {
        each = each->Parent();
        const SceneObject::Roles& has = each->Has();
        if (has.clip && has.clip->Enabled()) painter.Clip(each->Transform().WorldRect());
        if (has.group && has.group->Enabled()) painter.Fade(has.group->Alpha());
    }
}
}  // namespace

void Canvas::PaintTree(SceneObject& root, Painter& painter) {
    if (!root.Active()) return;
    static std::vector<Layer> layers;
    FindLayers(root, layers);
    for (const Layer& layer : layers) {
        painter.Push();
        Inherit(*layer.object, root, painter);
        Paint(*layer.object, layer.object->Transform().ToWorld(), painter);
        painter.Pop();
    }
}

// The empty place makes the object's own units the starting point, wherever it stands in the
// world.
void Canvas::PaintChildren(SceneObject& object, Painter& painter) { PaintBelow(object, {}, painter); }

// --- Touch

namespace {
// Whether a touch at this point goes into the object at all.
bool LetsIn(const SceneObject& object, Vec2 world) {
    const SceneObject::Roles& has = object.Has();
    if (has.canvas && has.canvas->Enabled() && !has.canvas->touch) return false;
    if (has.group && has.group->Enabled() && !has.group->touch) return false;
    return !has.clip || !has.clip->Enabled() ||
           object.Transform().LocalRect().Contains(object.Transform().ToLocal(world));
}

// The topmost graphic of one layer at a point, or null. Alpha plays no part: a group faded to 0
// still catches touches unless its `touch` is off.
Graphic* Hit(const SceneObject& object, Vec2 world) {
    const Affine& place = object.Transform().ToWorld();
    // A place with determinant 0, as from a scale of 0, has no inverse, so the point could not be
    // brought into local units.
    if (place.Determinant() == 0 || !Around(place, object.Reach()).Contains(world) || !LetsIn(object, world)) {
        return nullptr;
    }
    const auto& children = object.Children();
    // Backwards, and before the object's own graphic: later children are painted over earlier
    // ones, and children over their parent.
    for (std::size_t i = children.size(); i-- > 0;) {
        const SceneObject& child = *children[i];
        if (!child.Active() || BeginsLayer(child) || IsApart(child)) continue;
        if (Graphic* found = Hit(child, world)) return found;
    }
    Graphic* own = object.Has().graphic;
    const bool catches = own && own->touch && own->Enabled();
    return catches && object.Transform().LocalRect().Contains(object.Transform().ToLocal(world)) ? own : nullptr;
}
}  // namespace

Graphic* Canvas::At(SceneObject& root, Vec2 world) {
    if (!root.Active()) return nullptr;
    std::vector<Layer> layers;
    FindLayers(root, layers);
    for (std::size_t i = layers.size(); i-- > 0;) {
        // Asks the objects from the layer's parent up to the root, as Hit only looks from the
        // layer downwards. If one of them refuses the touch, the next lower layer gets its turn.
        const SceneObject* above = layers[i].object;
        while (above != &root && LetsIn(*above->Parent(), world)) above = above->Parent();
        if (above != &root) continue;
        if (Graphic* found = Hit(*layers[i].object, world)) return found;
    }
    return nullptr;
}

// --- Fitting the screen

void CanvasScaler::OnEnable() { Engine::Get().Resize(Engine::Get().ScreenPixels()); }

// Goes through OnEnable to have the screen fitted again with the new match; an inactive scaler
// only keeps the value.
void CanvasScaler::SetMatch(float value) {
    match = value;
    if (ActiveAndEnabled()) OnEnable();
}

Vec2 CanvasScaler::UnitsFor(Vec2 pixels) const {
    // Sizes of zero or less would lead to a division by zero or a power without meaning.
    if (pixels.x <= 0 || pixels.y <= 0 || design.x <= 0 || design.y <= 0) return design;
    // Between the two by ratio, so that a match of 0.5 treats twice and half the size alike.
    const float scale = std::pow(pixels.x / design.x, 1 - match) * std::pow(pixels.y / design.y, match);
    // Units per pixel, the largest of three: what `match` asks for, what keeps the design's width,
    // and what keeps `lowest`. With the defaults, 1536 x 2048 pixels would give 996 x 1328 by
    // width; 1770 / 2048 is larger and makes it 1327.5 x 1770.
    return pixels * std::max({1 / scale, design.x / pixels.x, lowest / pixels.y});
}

Vec2 CanvasScaler::UnitsFor(const SceneObject& root, Vec2 pixels) {
    for (CanvasScaler* each : root.GetAll<CanvasScaler>()) {
        if (each->ActiveAndEnabled()) return each->UnitsFor(pixels);
    }
    // A scaler made on the spot supplies the default design and a match of 0; UnitsFor reads
    // nothing but its fields, so it needs no owner.
    return CanvasScaler().UnitsFor(pixels);
}

}  // namespace engine
