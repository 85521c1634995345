#pragma once

// Opening movements of panels.

#include "core/Delegate.h"
#include "hotfix/ScriptBase.h"
#include "ui/UIBase.h"

namespace UI {

class UIAnimationManager : public HotFix::ScriptBase {
    CLASS_TYPE(UIAnimationManager)

public:
    // onEnd runs when the movement has ended; never for Null and LeftToRight, which have none.
    static void ShowUIAction(UIBase* view, UIShowType type, core::Delegate<void()> onEnd);

    virtual void SetPos(UIBase* view, engine::Vec3 position);
    virtual void MovePos(UIBase* view, engine::Vec3 from, engine::Vec3 to);
};

namespace Animation {

// Moves the part of a panel that is named "Content".
class UIAnimationMono : public engine::Component {
    CLASS_TYPE(UIAnimationMono)

public:
    core::Delegate<void()> callback;
    engine::Ref<engine::SceneObject> m_Content;

    void Init() {}  // tweens need no component here
    void PlayJellyElasticityAnimation();
    void PlayRightToLeftAnimation();
    void ScaleEndAnimation();
    void EndAnimation();

private:
    bool FindContent();
};

}  // namespace Animation
}  // namespace UI
