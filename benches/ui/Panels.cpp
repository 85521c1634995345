// What opening a panel costs on the main thread, from the call to the frame that shows it.

#include <benchmark/benchmark.h>

#include "app/CoroutineManager.h"
#include "app/LanguageLogic.h"
#include "app/Services.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/render/Renderer.h"
#include "engine/ui/Canvas.h"
#include "services/RewardInformation.h"
#include "ui/UIReward.h"

namespace UI {
namespace {

// Paints like the engine does, and leaves the list where a renderer would take it.
class NoCard : public engine::Renderer {
public:
    void Resize(int, int) override {}
    void Draw(const engine::Painter&, const engine::Rect&, const std::vector<engine::View*>&) override {}
    std::vector<std::uint8_t> Screenshot() override { return {}; }
};

struct App {
    App() {
        engine.SetRenderer(std::make_unique<NoCard>());
        engine::SceneObject& top = engine::SceneObject::Create("UIRoot");
        engine::SceneObject& panels = engine::SceneObject::Create("2DUI", &top);
        panels.Transform().SetSizeDelta({996, 2160});
        panels.Add<engine::Canvas>();
        CoroutineManager::Init(panels.Transform());
        LanguageLogic::ReadData();
        UIManager::instance->Init();
        UIManager::instance->GetController<CtrlReward>(EUIPanel::UIReward)->reward =
            std::make_shared<RewardInformation>(50, 2, std::vector<ItemRef>());
        engine.Tick(kFrame);
    }
    void Open(EUIPanel panel) {
        UIManager::instance->OpenPanel(panel);
        engine.Tick(kFrame);
        engine.Tick(0);
    }
    static constexpr float kFrame = 1 / 60.f;
    engine::Engine engine{{.assetFolder = BINARY_DIR "/assets"}};
    Services services;
};

void Panel(benchmark::State& state, EUIPanel panel, bool first) {
    App app;
    app.Open(panel);  // the atlas, which is decoded while the app starts, is there
    for (auto _ : state) {
        state.PauseTiming();
        if (first) {
            UIManager::instance->RemovePanel(panel);
            app.engine.Tick(App::kFrame);
            app.engine.assets->Forget();
        } else {
            UIManager::instance->ClosePanel(panel);
            app.engine.Tick(App::kFrame);
        }
        state.ResumeTiming();
        app.Open(panel);
    }
    state.counters["limit"] = first ? 16 : 2;
}

void Register(EUIPanel panel) {
    for (const bool first : {true, false})
        benchmark::RegisterBenchmark((NameOf(panel) + (first ? ", first time" : ", again")).c_str(), Panel, panel,
                                     first)
            ->Unit(benchmark::kMillisecond)
            ->Iterations(100);
}

const bool registered = [] {
    for (const EUIPanel panel :
         {EUIPanel::UIMessageBox, EUIPanel::UILogin, EUIPanel::UIReward, EUIPanel::UICheckVersion})
        Register(panel);
    return true;
}();

}  // namespace
}  // namespace UI
