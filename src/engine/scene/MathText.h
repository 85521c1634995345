#pragma once

// How layout files and scripts write geometry: "12 40", "8" (the same on all sides) or "8 16 8 16" for edges,
// "#RRGGBB", "#RRGGBBAA" or a name of the palette for colours, with a share of its alpha if wanted: "night 62%".

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "core/Json.h"
#include "engine/scene/Math.h"

namespace engine {

// Reads numbers between spaces or commas; returns how many there were, or -1 when something else stands there, a number
// is not finite, or there are more than fit.
int ReadNumbers(std::string_view text, std::span<float> numbers);
std::string WriteNumbers(std::span<const float> numbers);

// Also a name that HTML has for it, as "red", which the design does not use.
std::optional<Color> ReadColor(std::string_view text);

// Gives colours their names: {"rose": "#C42A5B"}. Throws when one cannot be read; the others count.
void UsePalette(const core::Json& colors);
using Palette = std::map<std::string, Color, std::less<>>;
Palette& CurrentPalette();

}  // namespace engine

#define ENGINE_TEXT_FORM(T)                                \
    template <>                                            \
    struct core::TextForm<T> {                             \
        static std::string To(const T& value);             \
        static bool From(std::string_view text, T& value); \
    };
ENGINE_TEXT_FORM(engine::Vec2)
ENGINE_TEXT_FORM(engine::Vec3)
ENGINE_TEXT_FORM(engine::Rect)
ENGINE_TEXT_FORM(engine::Edges)
ENGINE_TEXT_FORM(engine::Color)
#undef ENGINE_TEXT_FORM
