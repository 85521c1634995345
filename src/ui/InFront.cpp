/*
 * Answers whether a panel hides the story and which one lies in front. Both questions walk the
 * layers' children and take active objects with a UIBase for panels. CoversStory also counts
 * panels still loading, and leaves out those named through MakePartOfStory.
 */
#include "ui/InFront.h"

#include "core/Enum.h"
#include "engine/Engine.h"
#include "engine/ui/Canvas.h"
#include "ui/UIManager.h"

namespace UI {

namespace {

std::set<std::string, std::less<>> partsOfStory;

bool IsOnItsWay(const std::string& panel) {
    // Asked to show but still loading, so the walk through the layers cannot find it yet.
    const UICtrlBase* const controller = UIManager::instance->GetController(panel);
    return controller && controller->m_IsLogicShow && controller->loadState == UICtrlBase::EState::Loading;
}

}  // namespace

// To be called before the first CoversStory, which fixes its list of panels to check for loading.
void MakePartOfStory(EUIPanel panel) { partsOfStory.insert(NameOf(panel)); }

bool CoversStory(const engine::SceneObject* stage) {
    const engine::Vec2 middle = engine::Engine::Get().scene.Root().Transform().WorldRect().Center();
    bool isAbove = !stage;  // what a script has left open on the home screen may lie below
    for (const PanelType layer :
         {PanelType::Bottom, PanelType::Base, PanelType::Window, PanelType::Widget, PanelType::Top}) {
        const engine::SceneObject* const parent = UIManager::instance->GetParent(layer);
        if (!parent) continue;
        for (const auto& panel : parent->Children()) {
            // The walk goes upwards, so panels before the stage are passed over and later ones
            // count, as do all higher layers. A stage that is no direct child of a layer never
            // sets this.
            isAbove |= panel.get() == stage;
            if (isAbove && panel->ActiveSelf() && panel->Get<UIBase>() && !partsOfStory.contains(panel->name) &&
                engine::Canvas::At(*panel, middle))
                return true;
        }
    }
    static const std::vector<std::string> others = [] {
        std::vector<std::string> names;
        for (const core::EnumMember& each : core::TypeOf<EUIPanel>().EnumMembers())
            if (!partsOfStory.contains(each.name)) names.emplace_back(each.name);
        return names;
    }();
    return std::ranges::any_of(others, IsOnItsWay);
}

std::string InFront() {
    for (const PanelType layer : {PanelType::Widget, PanelType::Window, PanelType::Base, PanelType::Bottom}) {
        const engine::SceneObject* const parent = UIManager::instance->GetParent(layer);
        if (!parent) continue;
        const auto& panels = parent->Children();
        // Backwards, as later children lie in front. Parts of the story count here, the Top layer
        // does not.
        for (auto panel = panels.rbegin(); panel != panels.rend(); ++panel)
            if ((*panel)->ActiveSelf() && (*panel)->Get<UIBase>()) return (*panel)->name;
    }
    return {};
}

}  // namespace UI
