/*
 * Draws an object into a picture as large as the screen, which fades out over 0.2 seconds and is
 * then destroyed. An object that is inactive or has no parent leaves none.
 */
#include "ui/effects/Afterimage.h"

#include "engine/Engine.h"
#include "engine/anim/Tween.h"
#include "engine/render/View.h"
#include "engine/ui/Image.h"

void LeaveAfterimage(engine::SceneObject& object) {
    constexpr float kSeconds = 0.2f;
    engine::Engine& app = engine::Engine::Get();
    if (!object.Active() || !object.Parent() || !app.GetRenderer()) return;
    // Of the whole screen, pixel for pixel: veils reach beyond their panel.
    engine::SceneObject& screen = app.scene.Root();
    const engine::Vec2 pixels = app.ScreenPixels();
    engine::View view(object, static_cast<int>(pixels.x), static_cast<int>(pixels.y));
    view.area = screen.Transform().WorldRect();
    view.DrawNow();

    const engine::Ref left = engine::SceneObject::Create("afterimage", &screen);
    left->Transform().SetSizeDelta(screen.Transform().Size());
    left->Add<engine::Image>().SetTarget(view.target);
    left->SetParent(object.Parent(), true);
    // Next after the object among its siblings, so that those which followed it still come after
    // the picture.
    left->SetSiblingIndex(object.SiblingIndex() + 1);
    engine::FadeTo(*left, 0, kSeconds).OnEnd([left] { left->Destroy(); });
}
