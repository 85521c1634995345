#include "ui/InFront.h"

#include "ui/UIManager.h"

namespace UI {

std::string InFront() {
    for (const PanelType layer : {PanelType::Widget, PanelType::Window, PanelType::Base, PanelType::Bottom}) {
        const engine::SceneObject* const parent = UIManager::instance->GetParent(layer);
        if (!parent) continue;
        const auto& panels = parent->Children();
        for (auto panel = panels.rbegin(); panel != panels.rend(); ++panel)
            if ((*panel)->ActiveSelf() && (*panel)->Get<UIBase>()) return (*panel)->name;
    }
    return {};
}

}  // namespace UI
