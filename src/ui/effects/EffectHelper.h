#pragma once

// Keeps the particles below an object above everything else on their canvas, and hides them while the reader has
// effects turned off.

#include <memory>
#include <vector>

#include "app/EventManager.h"
#include "engine/scene/SceneObject.h"

namespace engine {
class Canvas;
class Graphic;
class Material;
}  // namespace engine

class EffectHelper : public engine::Component {
    CLASS_TYPE(EffectHelper)

public:
    bool autoOrder = true;  // scripts and layouts know it as `auto`
    bool ignore = false;    // shown whatever the reader chose
    bool variety = false;   // may be tinted
    engine::Color color;
    int lighteness = 255;
    bool active = true;      // wanted by the screen
    bool ctrlActive = true;  // allowed by the reader

    void SetOrder();
    void SetLighteness(int value);
    void SetActive(bool on);
    void ShowOrHide(bool show);
    void Refresh();
    engine::Canvas* GetCanvas(engine::RectTransform* from) const;  // the nearest one, upwards

protected:
    void OnCreate() override;
    void OnStart() override;

private:
    void OnNotice(int event, const EventArgs& args);
    std::vector<std::shared_ptr<engine::Material>> m_materials;
};
