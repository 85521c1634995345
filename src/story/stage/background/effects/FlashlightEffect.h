#pragma once

// Darkness with a hole of light that travels along a path, and then stays on its spot of the place when that moves.

#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Image.h"

class ZelEffect;

class FlashlightEffect : public engine::Component {
    CLASS_TYPE(FlashlightEffect)
    // The children of pathsTrans are the points of the path.
    CLASS_FIELDS((engine::Ref<engine::Image>, flashLightObj), (engine::Ref<engine::SceneObject>, pathsTrans))

public:
    std::vector<engine::Vec3> paths;          // from the middle of the screen, y up
    std::vector<engine::Vec3> defaultPosArr;  // the layout's own path
    core::Delegate<void()> m_Action;
    bool isPlayOver = false;
    engine::Ref<engine::SceneObject> bgRoot;
    engine::Vec3 oldBgRootPos, oldFlashLightPos;  // at the end of the path

    // isResume: the light is at the end of its path at once, and `action` does not run.
    void MoveAnimation(const ZelEffect& effect, bool isResume, core::Delegate<void()> action);
    void OnComplete();

protected:
    void OnCreate() override;
    void OnLateFrame(float dt) override;

private:
    void ReadPath(const core::Json& points);
    void HoldOnToPlace();
    engine::TweenHandle move;
};
