/*
 * Keeps the values set for a shader program by name and accepts only the properties that Has lists
 * for that program.
 */
#include "engine/ui/Material.h"

#include "engine/Engine.h"

namespace engine {

CLASS_MEMBERS(Material, core::Object, name, program, Has, Number, Numbers)

std::shared_ptr<Material> Material::Copy() const {
    // The copy gets a map of its own, so a later Set on either does not reach the other.
    auto copy = std::make_shared<Material>(program, name);
    copy->values = values;
    return copy;
}

bool Material::IsProgram(std::string_view name) {
    return name == "plain" || name == "mask" || name == "blur" || name == "effect";
}

bool Material::Has(std::string_view property) const {
    if (program == "mask") return property == "_MaskTex";
    if (program == "blur") return property == "_Blur";
    if (program == "effect") return property == "_TintColor" || property == "_Area";
    return false;
}

// The kind of value is not checked here: a float stored under _TintColor is kept, but Numbers then
// returns its default.
void Material::Set(std::string_view property, Value value) {
    if (!Has(property)) return;
    values.insert_or_assign(std::string(property), std::move(value));
    if (Engine::Exists()) Engine::Get().RequestDraw();
}

}  // namespace engine
