// `show impatience`: a finger that comes down somewhere every 50 ms.

#include "core/Random.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "story/player/ZelGameJLogic.h"
#include "ui/Situations.h"

// Each touch comes down in one frame and is lifted in the next, at the same spot.
class RestlessFinger : public engine::Component {
    CLASS_TYPE(RestlessFinger)

protected:
    void OnFrame(float dt) override {
        constexpr float kInterval = 0.05f;
        engine::Engine& engine = engine::Engine::Get();
        // Stands before the return, so the last finger is lifted even when the story has ended.
        if (std::exchange(isDown, false)) engine.pointers->Feed({engine::RawInput::Up, spot});
        if ((waited += dt) < kInterval || ZelGameJLogic::runState == GameRunState::End) return;
        // Takes off the interval instead of starting at 0: after two frames of 0.03 s, 0.01 s is
        // kept for the next touch.
        waited -= kInterval;
        const engine::Vec2 share{static_cast<float>(dice.Share()), static_cast<float>(dice.Share())};
        spot = {engine.ScreenPixels().x * share.x, engine.ScreenPixels().y * share.y};
        isDown = share.x > 0.15f || share.y > 0.12f;  // in that corner the home button may slide under it
        if (isDown) engine.pointers->Feed({engine::RawInput::Down, spot});
    }

private:
    // A fixed seed, so each run draws the same shares of the screen in the same order.
    core::Random dice{1};
    engine::Vec2 spot;
    float waited = 0;
    bool isDown = false;
};
CLASS_MEMBERS(RestlessFinger, engine::Component)

namespace {

const UI::Situations kImpatience = {
    {"impatience", [] { engine::SceneObject::Create("RestlessFinger").Add<RestlessFinger>(); },
     UI::Situation::DrivenOnly},
};

}  // namespace
