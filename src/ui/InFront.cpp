#include "ui/InFront.h"

#include <ranges>

#include "ui/UIManager.h"

namespace UI {

std::string InFront() {
    for (const PanelType layer : {PanelType::Widget, PanelType::Window, PanelType::Base, PanelType::Bottom}) {
        const engine::SceneObject* const parent = UIManager::instance->GetParent(layer);
        if (!parent) continue;
        for (const auto& panel : parent->Children() | std::views::reverse)
            if (panel->ActiveSelf() && panel->Get<UIBase>()) return panel->name;
    }
    return {};
}

}  // namespace UI
