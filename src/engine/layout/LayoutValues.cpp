/*
 * Reads attribute texts as typed values, led by the description of the type. ReadLayoutValue
 * chooses the way: sprite, material, list, the type's own text form, and last a record of named
 * fields. ReadList and ReadRecord call it again for their items, so a list may hold records. The
 * outer form splits the text first, which leaves its separator unusable further in. A false from
 * any depth ends the whole reading, and the value may then be partly written.
 */
#include "engine/layout/LayoutValues.h"

#include <algorithm>
#include <cmath>

#include "core/Any.h"
#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "engine/scene/MathText.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Material.h"

namespace engine {

namespace {

// Compares addresses, which relies on there being one Type object for each type.
template <class... T>
bool IsOneOf(const core::Type& type) {
    return ((&type == &core::TypeOf<T>()) || ...);
}

bool IsPossible(const core::Type& type, std::string_view text) {
    if (!IsOneOf<float, Vec2, Vec3, Rect, Edges>(type)) return true;
    float numbers[4];
    const int count = ReadNumbers(text, numbers);
    // The count is tested because all_of is true for no numbers at all. The limit itself passes,
    // 100001 does not, and neither does NaN, since no comparison with it holds.
    return count > 0 && std::all_of(numbers, numbers + count, [](float n) { return std::abs(n) <= kLargestMeasure; });
}

// "name=value"
std::pair<std::string_view, std::string_view> NameAndValue(std::string_view text) {
    // Splits at the first '=': "min=1" gives "min" and "1". Without one, the name is the whole
    // text and the value is empty; the second min keeps substr from starting past the end, where
    // it would throw.
    const std::size_t equals = std::min(text.find('='), text.size());
    return {core::Trim(text.substr(0, equals)), core::Trim(text.substr(std::min(equals + 1, text.size())))};
}

bool ReadList(const core::Type& type, void* list, std::string_view text) {
    const std::vector<std::string_view> items = SplitAt('|', text);
    // Sized before the loop, since each item is read straight into its place. A text without items
    // asks for size 0 and counts as read.
    type.Resize(list, items.size());
    for (std::size_t i = 0; i < items.size(); ++i)
        if (!ReadLayoutValue(*type.element, type.At(list, i), items[i])) return false;
    return true;
}

bool ReadRecord(const core::Type& type, void* record, std::string_view text) {
    for (const std::string_view part : SplitAt(';', text)) {
        const auto [name, written] = NameAndValue(part);
        const core::Member* const member = type.Variable(name);
        // Since the parts come trimmed, the name equals the whole part just when '=' is missing:
        // "min" is refused here, while "min=" goes on with an empty value.
        if (!member || member->isStatic || !member->CanWrite() || name == part) return false;
        // Read into a value of its own first, so a field changes only once its text was
        // understood. Fields set before a failure keep their new values, and fields not named keep
        // their old ones.
        core::Any value = core::Any::Make(member->type());
        if (!ReadLayoutValue(member->type(), value.Data(), written)) return false;
        member->Set(record, value.Data());
    }
    return true;
}

bool ReadMaterial(std::shared_ptr<Material>& material, std::string_view text) {
    const std::vector<std::string_view> parts = SplitAt(';', text);
    if (parts.empty() || !Material::IsProgram(parts[0])) return false;
    // The new material replaces the old one before its settings are read, so a failure further
    // down leaves it with part of them.
    material = std::make_shared<Material>(std::string(parts[0]), std::string(parts[0]));
    for (std::size_t i = 1; i < parts.size(); ++i) {
        const auto [name, written] = NameAndValue(parts[i]);
        // A setting must pass twice: the program has to have it, and one of the branches below has
        // to know its form. "_Blur=0.36" gives one number and fits; "_Blur=1 2" does not, if read
        // as two.
        if (!material->Has(name)) return false;
        float numbers[4];
        const int count = ReadNumbers(written, numbers);
        if (name == "_MaskTex")
            material->Set(name, Assets::Get().GetSprite(written));
        else if (name == "_Blur" && count == 1)
            material->Set(name, numbers[0]);
        else if (name == "_Area" && count == 4)
            material->Set(name, Color{numbers[0], numbers[1], numbers[2], numbers[3]});
        else if (Color tint; name == "_TintColor" && core::TextForm<Color>::From(written, tint))
            material->Set(name, tint);
        else
            return false;
    }
    return true;
}

}  // namespace

const core::Type* SceneTarget(const core::Type& type) {
    if (type.kind != core::Kind::Reference || !type.element) return nullptr;
    const bool inScene =
        type.element == &SceneObject::StaticType() || type.element->DerivesFrom(Component::StaticType());
    return inScene ? type.element : nullptr;
}

std::vector<std::string_view> SplitAt(char separator, std::string_view text) {
    // The parts are views into the text and last no longer than it does. For "a | b" the first
    // round takes "a" and leaves " b"; the second finds no separator, takes the rest and empties
    // the text.
    std::vector<std::string_view> parts;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(separator), text.size());
        if (const std::string_view part = core::Trim(text.substr(0, end)); !part.empty()) parts.push_back(part);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

bool ReadLayoutValue(const core::Type& type, void* value, std::string_view text) {
    if (IsOneOf<SpriteRef>(type)) {
        *static_cast<SpriteRef*>(value) = Assets::Get().GetSprite(text);
        return true;
    }
    if (IsOneOf<std::shared_ptr<Material>>(type))
        return ReadMaterial(*static_cast<std::shared_ptr<Material>*>(value), text);
    if (type.kind == core::Kind::Array) return ReadList(type, value, text);
    // Once the type has understood the text, the range check decides alone; the record form is
    // tried only when FromText fails.
    if (type.FromText(value, text)) return IsPossible(type, text);
    // The '=' is required because ReadRecord finds nothing wrong with a text without parts: " ; "
    // would otherwise pass as a record that sets nothing.
    return type.kind == core::Kind::Struct && text.find('=') != text.npos && ReadRecord(type, value, text);
}

}  // namespace engine
