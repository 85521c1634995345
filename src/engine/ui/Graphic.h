#pragma once

// Everything that is seen: pictures, labels, particles.

#include <memory>
#include <optional>

#include "engine/render/Painter.h"
#include "engine/scene/SceneObject.h"

namespace engine {

class Material;

struct Gradient {
    Color top, bottom;
    bool sideways = false;  // from left to right instead
    friend bool operator==(const Gradient&, const Gradient&) = default;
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

    // Null while nothing special is done to it.
    std::shared_ptr<Material> GetMaterial() const { return material; }
    void SetMaterial(std::shared_ptr<Material> value);
    // Factors of the colour.
    void SetGradient(std::optional<Gradient> value);

    // Draws itself in its own units, measured from its pivot. `painter` carries place, alpha and clip.
    virtual void Paint(Painter& painter) = 0;
    // Whether Paint has drawn the object's children too.
    virtual bool PaintsChildren() const { return false; }

protected:
    void OnEnable() override { Redraw(); }
    void OnDisable() override { Redraw(); }
    void OnResize() override { Redraw(); }
    void OnCopied(const Component& original) override;
    void Redraw();

    // How to draw over `area`: colour, gradient, and what the material does. Good until the next call; between it and
    // painter.Pop(), because a material may cut what is drawn.
    Painter::Paint BeginPaint(Painter& painter, const Rect& area);

    Color color;
    std::shared_ptr<Material> material;
    std::optional<Gradient> gradient;

private:
    Color bottomColor;
};

// Puts the alpha of a sprite, stretched over `area`, over what is drawn with this paint.
void CutBy(const Sprite& mask, const Rect& area, Painter::Paint& paint);

}  // namespace engine
