#include "engine/render/View.h"

#include "engine/Engine.h"

namespace engine {

View::View(SceneObject& root, int width, int height)
    : root(&root), target(std::make_shared<RenderTarget>(width, height)) {
    Engine::Get().views.push_back(this);
    Engine::Get().RequestDraw();
}

View::~View() {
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
