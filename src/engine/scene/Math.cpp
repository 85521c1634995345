/*
 * Turns geometry and colours into text and back. Each number form goes through ReadNumbers and
 * decides by the count that comes back, and a From that fails leaves its target as it was. Colours
 * also look into one shared palette, so UsePalette has to run before text that uses its names is
 * read.
 */
#include "engine/scene/Math.h"

#include <array>
#include <charconv>
#include <cstdio>
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>

#include "core/Colors.h"
#include "core/Utf.h"
#include "engine/scene/MathText.h"

namespace engine {

CLASS_MEMBERS(Vec2, void, CONSTRUCTOR(float, float), x, y, Length)
CLASS_MEMBERS(Vec3, void, CONSTRUCTOR(float, float, float), x, y, z)
CLASS_MEMBERS(Rect, void, CONSTRUCTOR(float, float, float, float), x, y, width, height)
CLASS_MEMBERS(Edges, void, CONSTRUCTOR(float, float, float, float), top, right, bottom, left)
CLASS_MEMBERS(Color, void, CONSTRUCTOR(float, float, float, float), r, g, b, a)

int ReadNumbers(std::string_view text, std::span<float> numbers) {
    std::size_t count = 0;
    const char *at = text.data(), *end = at + text.size();
    for (;;) {
        while (at != end && (*at == ' ' || *at == ',')) ++at;
        // Tested before the limit, so a text that fills the span exactly still counts, also with
        // separators behind it. An empty text gives 0, not -1.
        if (at == end) return static_cast<int>(count);
        if (count == numbers.size()) return -1;
        // from_chars takes a minus but no plus.
        if (*at == '+') ++at;
        const auto [next, error] = std::from_chars(at, end, numbers[count]);
        // from_chars also reads "inf" and "nan", which are refused here. Numbers before the bad
        // one have already been written to the span.
        if (error != std::errc() || !std::isfinite(numbers[count])) return -1;
        // A number has to end at a separator, so "12px" is refused as a whole instead of being
        // read as 12.
        if (next != end && *next != ' ' && *next != ',') return -1;
        at = next;
        ++count;
    }
}

std::string WriteNumbers(std::span<const float> numbers) {
    std::string text;
    for (float number : numbers) {
        if (!text.empty()) text += ' ';
        char buffer[32];
        // The shortest digits that read back as the same float, whatever the locale; 32 characters
        // hold any of them.
        text.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, number).ptr);
    }
    return text;
}

namespace {
std::optional<Color> ReadHtmlColor(std::string_view text) {
    const std::optional<std::uint32_t> color = core::TryParseColor(text);
    if (!color) return {};
    // The lowest byte is the alpha: 0xC42A5BFF becomes the colour 0xC42A5B with alpha 1.
    return Color::Hex(*color >> 8, static_cast<float>(*color & 255) / 255);
}

// A share behind the colour: "62%".
std::optional<float> ReadShare(std::string_view text) {
    float number[1];
    // Room for one number only, so "10 20%" fails like a bare "%". The sign is cut off first
    // because ReadNumbers would refuse it.
    if (text.empty() || text.back() != '%' || ReadNumbers(text.substr(0, text.size() - 1), number) != 1) return {};
    if (number[0] < 0 || number[0] > 100) return {};
    return number[0] / 100;
}
}  // namespace

std::optional<Color> ReadColor(std::string_view text) {
    Color color;
    // The palette is asked first, so its "red" would win over the one of HTML.
    return core::TextForm<Color>::From(text, color) ? color : ReadHtmlColor(text);
}

Palette& CurrentPalette() {
    static Palette palette;
    return palette;
}

void UsePalette(const core::Json& colors) {
    std::string wrong;
    for (const auto& [name, written] : colors.Members()) {
        const std::string_view text = written.TextView();
        // Only the # form counts here: a colour cannot be given by the name of another.
        const std::optional<Color> color = text.starts_with('#') ? ReadHtmlColor(text) : std::nullopt;
        if (color)
            CurrentPalette().insert_or_assign(std::string(name), *color);
        else
            wrong = name;
    }
    // Thrown after the loop, so that one bad entry does not keep out those behind it. With several
    // bad ones, the last is named.
    if (!wrong.empty()) throw std::runtime_error("\"" + wrong + "\" needs a colour like \"#C42A5B\"");
}

}  // namespace engine

namespace core {

using namespace engine;

std::string TextForm<Vec2>::To(const Vec2& v) { return WriteNumbers(std::array{v.x, v.y}); }
bool TextForm<Vec2>::From(std::string_view text, Vec2& value) {
    float n[2];
    const int count = ReadNumbers(text, n);
    if (count < 1) return false;
    // A single number counts for both axes: "8" gives 8, 8.
    value = {n[0], count == 2 ? n[1] : n[0]};
    return true;
}

std::string TextForm<Vec3>::To(const Vec3& v) { return WriteNumbers(std::array{v.x, v.y, v.z}); }
bool TextForm<Vec3>::From(std::string_view text, Vec3& value) {
    // Zeros stand in for a missing z: "1 2" gives 1, 2, 0.
    float n[3] = {};
    if (ReadNumbers(text, n) < 2) return false;
    value = {n[0], n[1], n[2]};
    return true;
}

std::string TextForm<Rect>::To(const Rect& r) { return WriteNumbers(std::array{r.x, r.y, r.width, r.height}); }
bool TextForm<Rect>::From(std::string_view text, Rect& value) {
    float n[4];
    if (ReadNumbers(text, n) != 4) return false;
    value = {n[0], n[1], n[2], n[3]};
    return true;
}

std::string TextForm<Edges>::To(const Edges& e) { return WriteNumbers(std::array{e.top, e.right, e.bottom, e.left}); }
bool TextForm<Edges>::From(std::string_view text, Edges& value) {
    float n[4];
    // Two numbers are top and bottom, then right and left: "8 16" gives 8, 16, 8, 16. Three are
    // refused, like none at all.
    switch (ReadNumbers(text, n)) {
        case 1:
            value = {n[0], n[0], n[0], n[0]};
            return true;
        case 2:
            value = {n[0], n[1], n[0], n[1]};
            return true;
        case 4:
            value = {n[0], n[1], n[2], n[3]};
            return true;
        default:
            return false;
    }
}

std::string TextForm<Color>::To(const Color& color) {
    // Clamped, so that each part fits two hex digits and the text its 10 characters, the closing
    // zero included. 0.62 becomes 158, written 9E.
    auto byte = [](float value) { return static_cast<unsigned>(std::lround(std::clamp(value, 0.f, 1.f) * 255)); };
    char text[10];
    const int length = std::snprintf(text, sizeof text, "#%02X%02X%02X%02X", byte(color.r), byte(color.g),
                                     byte(color.b), byte(color.a));
    // The rounded byte decides: an alpha of 0.999 also becomes 255 and is left out.
    return std::string(text, byte(color.a) == 255 ? 7 : length);
}
bool TextForm<Color>::From(std::string_view text, Color& value) {
    text = Trim(text);
    std::optional<float> share = 1.f;
    // The first space parts the colour from its share, so a palette name with a space in it is not
    // found.
    if (const std::size_t space = text.find(' '); space != std::string_view::npos) {
        share = ReadShare(Trim(text.substr(space)));
        text = text.substr(0, space);
    }
    std::optional<Color> color;
    if (text.starts_with('#')) color = ReadHtmlColor(text);
    const Palette& palette = CurrentPalette();
    // Looked up after the # form and before "clear", which therefore means transparent whatever
    // the palette holds.
    if (const auto named = palette.find(text); named != palette.end()) color = named->second;
    if (text == "clear") color = Color{0, 0, 0, 0};
    if (!color || !share) return false;
    // The share multiplies the alpha that the colour already has: "#C42A5B80 50%" ends at about
    // 0.25.
    value = color->WithAlpha(color->a * *share);
    return true;
}

}  // namespace core
