#pragma once

#include "engine/Engine.h"
#include "engine/render/Renderer.h"

namespace engine {

// An engine with the app's assets. It paints every frame that asks for it, and leaves the list where a graphics card
// would take it.
struct World {
    class NoCard : public Renderer {
        void Resize(int, int) override {}
        void Draw(const Painter&, const std::vector<View*>&) override {}
        void ShowAgain() override {}
        void Draw(const View&) override {}
        std::vector<std::uint8_t> Screenshot() override { return {}; }
    };

    World() { engine.SetRenderer(std::make_unique<NoCard>()); }
    void Frame() { engine.Tick(1 / 60.f); }

    Engine engine{{.assetFolder = BINARY_DIR "/assets"}};
};

}  // namespace engine
