#pragma once

// Everything that is seen: pictures, labels, particles.

#include <memory>
#include <optional>

#include "engine/render/Painter.h"
#include "engine/scene/SceneObject.h"

namespace engine {

// What a shader program does to a picture; a graphic has its own copy. Programs: "plain", "mask" (its picture's alpha
// cuts this one), "blur" (value "_Blur", 0 sharp), "effect" ("_TintColor", "_Area").
class Material;

struct Gradient {  // top to bottom
    Color top, bottom;
};

class Graphic : public Component {
    CLASS_TYPE(Graphic)

public:
    Color GetColor() const { return color; }
    void SetColor(Color value);
    float Alpha() const { return color.a; }
    void SetAlpha(float alpha) { SetColor(color.WithAlpha(alpha)); }

    // Whether it catches touches for itself and the handlers above it.
    bool touch = false;

    std::shared_ptr<Material> GetMaterial() const { return material; }
    void SetMaterial(std::shared_ptr<Material> value);
    void SetGradient(std::optional<Gradient> value);

    // Draws itself in its own units, measured from its pivot. `painter` carries place, alpha and clip.
    virtual void Paint(Painter& painter) = 0;

protected:
    void OnEnable() override { Redraw(); }
    void OnDisable() override { Redraw(); }
    void OnResize() override { Redraw(); }
    void Redraw();

    Color color;
    std::shared_ptr<Material> material;
    std::optional<Gradient> gradient;
};

}  // namespace engine
