// `show impatience`: a finger that comes down somewhere every 50 ms.

#include "core/Random.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "engine/ui/Graphic.h"
#include "story/player/ZelGameJLogic.h"
#include "ui/Situations.h"

class RestlessFinger : public engine::Component {
    CLASS_TYPE(RestlessFinger)

protected:
    void OnFrame(float dt) override {
        constexpr float kInterval = 0.05f;
        engine::Engine& engine = engine::Engine::Get();
        if (std::exchange(isDown, false)) engine.pointers->Feed({engine::RawInput::Up, spot});
        if ((waited += dt) < kInterval || ZelGameJLogic::runState == GameRunState::End) return;
        waited -= kInterval;
        spot = engine.ScreenPixels();
        spot = {spot.x * static_cast<float>(dice.Share()), spot.y * static_cast<float>(dice.Share())};
        const engine::Graphic* const hit = engine.pointers->GraphicAt(spot);
        isDown = !hit || hit->Owner().Path().find("btn_home") == std::string::npos;
        if (isDown) engine.pointers->Feed({engine::RawInput::Down, spot});
    }

private:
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
