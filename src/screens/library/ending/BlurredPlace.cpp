/*
 * Copies the sprite and colour of the stage's current background each time the component is
 * enabled; it does not follow changes made after that.
 */
#include "screens/library/ending/BlurredPlace.h"

#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/stage/background/BGNodeMono.h"
#include "story/stage/background/BackGroundMono.h"

void BlurredPlace::OnEnable() {
    auto* const ground = Get<engine::Image>();
    if (!ground) return;
    // There may be no stage, or a stage without a current node; both count as no place.
    const BackGroundMono* const view = ZelGameSceneLogic::currentBG.Get();
    const engine::Image* const place =
        view && view->currentNodeMono ? view->currentNodeMono->background.Get() : nullptr;
    ground->SetSprite(place ? place->GetSprite() : nullptr);
    ground->SetColor(place ? place->GetColor() : engine::Color{0, 0, 0});
}

CLASS_MEMBERS(BlurredPlace, engine::Component)
