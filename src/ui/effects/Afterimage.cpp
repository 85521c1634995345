#include "ui/effects/Afterimage.h"

#include "engine/Engine.h"
#include "engine/anim/Tween.h"
#include "engine/render/View.h"
#include "engine/ui/Image.h"

void LeaveAfterimage(engine::SceneObject& object) {
    constexpr float kSeconds = 0.2f;
    engine::Engine& app = engine::Engine::Get();
    const engine::Rect world = object.Transform().WorldRect();
    if (!object.Active() || !object.Parent() || world.width <= 0 || world.height <= 0) return;
    const float scale = app.ScreenPixels().x / app.scene.Root().Transform().Width();
    const auto pixels = [scale](float units) {
        return std::clamp(static_cast<int>(std::lround(units * scale)), 1, 4096);
    };
    const engine::View view(object, pixels(world.width), pixels(world.height));
    view.DrawNow();

    const engine::Ref left = engine::SceneObject::Create("afterimage", object.Parent());
    left->SetSiblingIndex(object.SiblingIndex() + 1);
    engine::RectTransform& place = left->Transform();
    place.SetPivot(object.Transform().Pivot());
    place.SetSizeDelta(object.Transform().Size());
    place.SetLocalScale(object.Transform().LocalScale());
    place.SetLocalPosition(object.Transform().LocalPosition());
    left->Add<engine::Image>().SetTarget(view.target);
    engine::FadeTo(*left, 0, kSeconds).OnEnd([left] { left->Destroy(); });
}
