#pragma once
// A book that speaks up on the home screen while the reader idles. RecommendBookLogic says when, and which.

#include "app/time/TimerManager.h"
#include "engine/anim/Animator.h"
#include "engine/ui/Controls.h"
#include "story/stage/frames/OviTypewriterWidget.h"

class UIBOOKAd : public engine::Component {
    CLASS_TYPE(UIBOOKAd)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, closeBtn), (engine::Ref<engine::Image>, image),
                 (engine::Ref<OviTypewriterWidget>, text), (engine::Ref<engine::Animator>, shakeAnim))

public:
    std::string animName;  // of the animator's only clip

    void ShowBookData();
    void EnterToBook();
    void OnCloseClick();

    void ShakeBookAd();
    void ResetAnimator();
    void OnShakePlayOver(Timer&, const TimerArgs&) { ResetAnimator(); }

protected:
    void OnCreate() override;

private:
    engine::SpriteRef standIn;
};
