#include "engine/scene/Math.h"

#include <array>
#include <charconv>
#include <cstdio>
#include <optional>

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
        if (at == end) return static_cast<int>(count);
        if (count == numbers.size()) return -1;
        if (*at == '+') ++at;
        const auto [next, error] = std::from_chars(at, end, numbers[count]);
        if (error != std::errc() || !std::isfinite(numbers[count])) return -1;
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
        text.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, number).ptr);
    }
    return text;
}

namespace {
struct NamedColor {
    std::string_view name;
    std::uint32_t rgb;
};
constexpr NamedColor kColors[] = {
    {"paper", 0xF7F4F0},    {"card", 0xFFFFFF},      {"well", 0xECE6E1},      {"line", 0xE2DAD6},
    {"ink", 0x241C36},      {"ink-2", 0x5F5673},     {"violet", 0x7F5CF4},    {"violet-deep", 0x6641E0},
    {"wash", 0xECE7FE},     {"night-0", 0x0F0B1E},   {"night", 0x17112A},     {"night-2", 0x241B3F},
    {"night-3", 0x3A2F63},  {"cream", 0xFFF4E4},     {"haze", 0xB9AED6},      {"lilac", 0xA093F6},
    {"free", 0xFFF4C0},     {"rose", 0xC42A5B},      {"teal", 0x17776F},      {"gold", 0xF2B84B},
    {"gold-ink", 0x4A3200}, {"gold-wash", 0xFFF2D6}, {"gold-text", 0x8A5A00}, {"alert", 0xDB0A33},
    {"star", 0xC77F14},     {"white", 0xFFFFFF},     {"black", 0x000000},
};

std::optional<Color> ReadHex(std::string_view digits) {
    std::string doubled;  // "f80" is short for "ff8800"
    if (digits.size() == 3 || digits.size() == 4) {
        for (const char digit : digits) doubled.append(2, digit);
        digits = doubled;
    }
    std::uint32_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    if (error != std::errc() || end != digits.data() + digits.size()) return std::nullopt;
    if (digits.size() == 6) return Color::Hex(value);
    if (digits.size() == 8) return Color::Hex(value >> 8, (value & 255) / 255.f);
    return std::nullopt;
}

// A share behind the colour: "62%".
std::optional<float> ReadShare(std::string_view text) {
    float number[1];
    if (text.empty() || text.back() != '%' || ReadNumbers(text.substr(0, text.size() - 1), number) != 1) return {};
    if (number[0] < 0 || number[0] > 100) return {};
    return number[0] / 100;
}
}  // namespace

}  // namespace engine

namespace core {

using namespace engine;

std::string TextForm<Vec2>::To(const Vec2& v) { return WriteNumbers(std::array{v.x, v.y}); }
bool TextForm<Vec2>::From(std::string_view text, Vec2& value) {
    float n[2];
    const int count = ReadNumbers(text, n);
    if (count < 1) return false;
    value = {n[0], count == 2 ? n[1] : n[0]};
    return true;
}

std::string TextForm<Vec3>::To(const Vec3& v) { return WriteNumbers(std::array{v.x, v.y, v.z}); }
bool TextForm<Vec3>::From(std::string_view text, Vec3& value) {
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
    auto byte = [](float value) { return static_cast<unsigned>(std::lround(std::clamp(value, 0.f, 1.f) * 255)); };
    char text[10];
    const int length = std::snprintf(text, sizeof text, "#%02X%02X%02X%02X", byte(color.r), byte(color.g),
                                     byte(color.b), byte(color.a));
    return std::string(text, byte(color.a) == 255 ? 7 : length);
}
bool TextForm<Color>::From(std::string_view text, Color& value) {
    text = Trim(text);
    std::optional<float> share = 1.f;
    if (const std::size_t space = text.find(' '); space != std::string_view::npos) {
        share = ReadShare(Trim(text.substr(space)));
        text = text.substr(0, space);
    }
    std::optional<Color> color;
    if (text.starts_with('#')) color = ReadHex(text.substr(1));
    for (const NamedColor& each : kColors) {
        if (each.name == text) color = Color::Hex(each.rgb);
    }
    if (text == "clear") color = Color{0, 0, 0, 0};
    if (!color || !share) return false;
    value = color->WithAlpha(color->a * *share);
    return true;
}

}  // namespace core
