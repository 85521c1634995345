/*
 * Fits positions and sizes to screens of another shape than the design. UIConfig reads the screen
 * size anew at each call, and UIUtils uses it to turn screen points into design units. The two
 * suit components scale their listed areas by the manager's ratio, while the grid component sizes
 * its cells from its own height.
 */
#include "ui/forscripts/ScreenFit.h"

#include "engine/Engine.h"
#include "engine/ui/LayoutGroup.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

namespace {

engine::Vec2 ScreenInPixels() { return engine::Engine::Get().ScreenPixels(); }

void ScaleAreas(const std::vector<engine::Ref<engine::RectTransform>>& areas, float ratio) {
    for (const auto& area : areas)
        if (area) area->SetLocalScale({ratio, ratio, ratio});
}

}  // namespace

float UIConfig::Screen_Ratio() { return ScreenInPixels().x / ScreenInPixels().y; }
float UIConfig::Screen_Width_Half() { return ScreenInPixels().x / 2; }
float UIConfig::Screen_Height_Half() { return ScreenInPixels().y / 2; }
// Design units per pixel: a design 1920 wide on 960 pixels would give 2.
float UIConfig::Screen_Width_Ratio() { return Resolution_Width / ScreenInPixels().x; }
float UIConfig::Screen_Height_Ratio() { return Resolution_Height / ScreenInPixels().y; }

engine::Vec3 UIUtils::Position_Offset(engine::RectTransform& transform, int depth) {
    engine::Vec3 sum;
    // Depth 1 takes the object alone, 2 adds its parent, and the walk ends early at the root.
    // Scales and rotations of the parents are not applied.
    for (const engine::SceneObject* each = &transform.Owner(); each && depth > 0; each = each->Parent(), --depth)
        sum = sum + each->Transform().LocalPosition();
    return sum;
}

engine::Vec3 UIUtils::Position_Format(engine::Vec3 position, engine::Vec3 offset, bool flag) {
    const float wider = UIConfig::Screen_Ratio() / UIConfig::Resolution_Ratio;  // than the design
    // On a screen 1.25 times as wide as the design, y is multiplied by 0.8, or x by 1.25 with the
    // flag set. Either way both axes end with the same units per pixel, so nothing is stretched.
    const engine::Vec2 factor = (wider > 1) != flag ? engine::Vec2{1, 1 / wider} : engine::Vec2{wider, 1};
    // Half the screen is taken off first, so the result is measured from the centre.
    return {(position.x - UIConfig::Screen_Width_Half()) * factor.x * UIConfig::Screen_Width_Ratio() - offset.x,
            (position.y - UIConfig::Screen_Height_Half()) * factor.y * UIConfig::Screen_Height_Ratio() - offset.y,
            position.z - offset.z};
}

void UISuit::Suit() {
    const UI::UIManager& ui = *UI::UIManager::instance;
    // Sets the scale back to 1 when width does not rule, so Suit can be called again after a
    // change.
    ScaleAreas(content, ui.currentMathTypeIsWidth() ? ui.UISuitRatio() : 1);
}

void UISuitInGame::Suit() {
    // Unlike UISuit, this leaves the scale untouched when height is matched.
    if (!GameLogic::userMatchHeight) ScaleAreas(content, UI::UIManager::instance->UISuitRatio());
}

void AppalchGridLayoutGroup::OnStart() {
    auto* const grid = Get<engine::GridGroup>();
    if (!grid) return;
    // A height of 100 gives cells of 62 by 97.
    grid->cell = engine::Vec2{0.62f, 0.97f} * Transform().Height();
    grid->RebuildNow();
}

CLASS_MEMBERS(UIConfig, core::Object, Resolution_Width, Resolution_Height, Resolution_Ratio, PROPERTY(Screen_Ratio),
              PROPERTY(Screen_Width_Half), PROPERTY(Screen_Height_Half), PROPERTY(Screen_Width_Ratio),
              PROPERTY(Screen_Height_Ratio))
CLASS_MEMBERS(UIUtils, core::Object, Position_Offset, Position_Format)
CLASS_MEMBERS(UISuit, engine::Component, content, Suit)
CLASS_MEMBERS(UISuitInGame, engine::Component, content, Suit)
CLASS_MEMBERS(AppalchGridLayoutGroup, engine::Component)
CLASS_MEMBERS(SortingLayerAttribute, core::Object)
