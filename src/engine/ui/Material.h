#pragma once

// What a shader program does to a picture, with its properties by name. A graphic that changes them has its own copy:
//
//     image.SetMaterial(image.GetMaterial()->Copy());
//     image.GetMaterial()->Set("_Blur", 0.36f);
//
// Programs and their properties:
//     plain   none
//     mask    _MaskTex   a picture whose alpha cuts this one
//     blur    _Blur      0 sharp, 0.36 a place that is closed, up to 1
//     effect  _TintColor factor of the colour; its light is added to what lies below
//             _Area      left, bottom, right, top in world units: nothing is drawn outside

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

#include "core/Type.h"
#include "engine/render/Sprite.h"

namespace engine {

class Material : public core::Object {
    CLASS_TYPE(Material)

public:
    using Value = std::variant<float, Color, SpriteRef>;  // four numbers come as a Color

    Material() = default;
    explicit Material(std::string program, std::string name = {})
        : name(std::move(name)), program(std::move(program)) {}
    std::shared_ptr<Material> Copy() const;

    std::string name;
    std::string program = "plain";

    static bool IsProgram(std::string_view name);
    bool Has(std::string_view property) const;
    // Ignored when the program has no such property.
    void Set(std::string_view property, Value value);
    float Number(std::string_view property) const { return Get<float>(property, 0); }
    Color Numbers(std::string_view property) const { return Get<Color>(property, Color{}); }
    SpriteRef Picture(std::string_view property) const { return Get<SpriteRef>(property, nullptr); }

private:
    template <class T>
    T Get(std::string_view property, T otherwise) const {
        const auto found = values.find(property);
        const T* value = found == values.end() ? nullptr : std::get_if<T>(&found->second);
        return value ? *value : otherwise;
    }
    std::map<std::string, Value, std::less<>> values;
};

}  // namespace engine
