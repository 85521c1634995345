#pragma once

// For situations (ui/Situations.h): panels in a view that has no past.

#include <functional>

#include "ui/UIManager.h"

namespace UI {

inline void OpenAnew(EUIPanel panel) {
    UIManager::instance->RemovePanel(panel);
    UIManager::instance->OpenPanel(panel);
}

template <class View>
engine::Routine OnceShown(EUIPanel panel, std::function<void(View&)> act) {
    while (!UIManager::instance->GetController(panel)->IsShow()) co_await engine::NextFrame{};
    act(*UIManager::instance->GetPanel<View>(panel));
}
// Opens a panel, and then does something with its view.
template <class View>
void OpenAnew(EUIPanel panel, std::function<void(View&)> act) {
    OpenAnew(panel);
    UIManager::instance->UI2DRoot()->Run(OnceShown(panel, std::move(act)));
}

}  // namespace UI
