/*
 * Registers each view with the engine by its address while it exists, and asks for a new frame
 * when one is switched or softened, since the setters draw nothing themselves.
 */
#include "engine/render/View.h"

#include "engine/Engine.h"

namespace engine {

float Softening::Radius() const {
    if (!(weights[0] > 0)) return radius;
    float spread = 0;
    // Sums the squared distances by weight, for weights that add up to 1: 0.5 and 0.25 at step 2
    // give 2 * sqrt(0.5) = 1.41.
    for (std::size_t i = 1; i < weights.size(); ++i) spread += 2 * weights[i] * static_cast<float>(i * i);
    return step * std::sqrt(spread);
}

View::View(SceneObject& root, int width, int height)
    : root(&root), target(std::make_shared<RenderTarget>(width, height)) {
    Engine::Get().views.push_back(this);
    Engine::Get().RequestDraw();
}

View::~View() {
    // A view may outlive the engine.
    if (!Engine::Exists()) return;
    std::erase(Engine::Get().views, this);
    Engine::Get().RequestDraw();
}

void View::SetOn(bool value) {
    on = value;
    Engine::Get().RequestDraw();
}

void View::SetSoftening(const Softening& value) {
    softening = value;
    Engine::Get().RequestDraw();
}

void View::DrawNow() const {
    Engine& engine = Engine::Get();
    if (!engine.GetRenderer()) return;
    engine.scene.Layout();
    engine.GetRenderer()->Draw(*this);
    engine.RequestDraw();
}

}  // namespace engine
