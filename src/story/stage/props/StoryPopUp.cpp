/*
 * Brings a pop-up in and lets it go, with touches blocked during both. Open stores the completion,
 * resets what the last departure left behind and restarts the object; Finish fades it and, once
 * the time is up, hides it and runs the completion. Both go through Shield, whose single timer
 * they share.
 */
#include "story/stage/props/StoryPopUp.h"

#include <utility>

#include "engine/anim/Tween.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Image.h"

namespace {
constexpr float kArrivingSeconds = 0.35f, kLeavingSeconds = 0.16f;
}

void StoryPopUp::Open(Callback completion) {
    m_Action = std::move(completion);
    leaving = false;
    // The object is used again, and Finish left it transparent with its veil off.
    engine::StopTweens(Owner());
    engine::SetAlphaOf(Owner(), 1);
    if (engine::SceneObject* const veil = Owner().FindDeep("veil")) veil->SetActive(true);
    Owner().SetAsLastSibling();
    Owner().SetActive(false);  // its clips play when it is switched on
    Owner().SetActive(true);
    Shield(kArrivingSeconds, {});
}

void StoryPopUp::Finish() {
    // Once `leaving` is set, a second call ends here.
    if (!IsOpen()) return;
    leaving = true;
    KeepDark();
    engine::FadeTo(Owner(), 0, kLeavingSeconds);
    Shield(kLeavingSeconds, [this] {
        // The completion is taken out and the pop-up hidden before it runs, so that it may open
        // this same pop-up again.
        const Callback completion = std::exchange(m_Action, {});
        Hide();
        completion();
    });
}

// The veil outlives the thing, so that the place does not light up between this one and the next.
void StoryPopUp::KeepDark() {
    constexpr float kDarkSeconds = kLeavingSeconds + 0.3f;
    engine::SceneObject* const veil = Owner().FindDeep("veil");
    const auto* const own = veil ? veil->Get<engine::Image>() : nullptr;
    if (!own) return;
    veil->SetActive(false);
    // A sibling, not a child: hiding the pop-up would hide a child too. It takes the pop-up's
    // index and so lies just behind it.
    const engine::Ref dark = engine::SceneObject::Create("dark", Owner().Parent());
    dark->SetSiblingIndex(Owner().SiblingIndex());
    dark->Transform().SetAnchors({0, 0}, {1, 1});
    dark->Transform().SetSizeDelta({0, 0});
    dark->Add<engine::Image>().SetSprite(own->GetSprite());
    engine::FadeTo(*dark, 0, kDarkSeconds, engine::Ease::In).OnEnd([dark] { dark->Destroy(); });
}

void StoryPopUp::Hide() { Owner().SetActive(false); }

void StoryPopUp::Shield(float seconds, Callback then) {
    if (!shield) {
        shield = engine::SceneObject::Create("shield", &Owner());
        shield->Transform().SetAnchors({0, 0}, {1, 1});
        shield->Transform().SetSizeDelta({0, 0});
        shield->Add<engine::Selectable>();  // else the click would go on to a button around it
    }
    shield->SetActive(true);
    // An earlier timer would otherwise remove the shield too soon.
    Stop(shielding);
    shielding = After(seconds, [this, then] {
        if (shield) shield->SetActive(false);
        then();
    });
}

CLASS_MEMBERS(StoryPopUp, engine::Component, m_Action, Init, Hide)
