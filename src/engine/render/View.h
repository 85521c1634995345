#pragma once

// Draws one subtree into a picture of its own, and while the view exists only there: the faces of a video call, the
// softened background, a portrait. The rectangle of the subtree's root fills the picture, unless `area` names another.
//
//     view.emplace(background, 498, 1080);
//     view->SetSoftening({.radius = 10});
//     image.SetTarget(view->target);

#include <array>
#include <memory>

#include "engine/render/Renderer.h"
#include "engine/scene/SceneObject.h"

namespace engine {

// Either by a radius, or by weights: the middle, then those that are 1 to 9 steps away on both sides. Radius and step
// are world units, so a blur looks the same on every screen.
struct Softening {
    float radius = 0;
    std::array<float, 10> weights{};
    float step = 1;

    // Of the bell curve that spreads a point as far as these do.
    float Radius() const;
};

struct View {
    View(SceneObject& root, int width, int height);  // of the picture, in pixels
    ~View();
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    const Ref<SceneObject> root;  // when it is gone, the target keeps its last picture
    const std::shared_ptr<RenderTarget> target;
    Rect area;  // of the world
    Rect World() const { return area.width > 0 ? area : root->Transform().WorldRect(); }

    // While on, it is drawn again whenever its subtree looks different; while off, the target keeps its picture.
    bool On() const { return on; }
    void SetOn(bool value);
    // At once, on or off, so that the target can be read. Does nothing while there is no renderer.
    void DrawNow() const;

    const Softening& GetSoftening() const { return softening; }
    void SetSoftening(const Softening& value);

private:
    bool on = true;
    Softening softening;
};

}  // namespace engine
