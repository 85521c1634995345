/*
 * Gets a layout by name and makes it under the UI manager's Top parent, so UIManager::instance
 * must exist before the call.
 */
#include "preview/dev/DevLayout.h"

#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "ui/UIManager.h"

engine::SceneObject* MakeDevLayout(std::string_view name) {
    const auto layout = engine::Assets::Get().GetLayout(name);
    if (!layout) return nullptr;
    engine::SceneObject& made = layout->Make(UI::UIManager::instance->GetParent(UI::PanelType::Top));
    made.name = name;
    return &made;
}
