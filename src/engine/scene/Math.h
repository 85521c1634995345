#pragma once

// Small geometry. Positions are in design units (the screen is 996 wide on the reference phone), y up, as the scene
// counts them; only layout files and pictures count y down.

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "core/Type.h"

namespace engine {

struct Vec2 {
    STRUCT_TYPE(Vec2)

    float x = 0, y = 0;
    friend constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr Vec2 operator*(Vec2 a, Vec2 b) { return {a.x * b.x, a.y * b.y}; }
    friend constexpr Vec2 operator*(Vec2 a, float f) { return {a.x * f, a.y * f}; }
    constexpr Vec2 operator-() const { return {-x, -y}; }
    friend constexpr bool operator==(const Vec2&, const Vec2&) = default;
    float Length() const { return std::sqrt(x * x + y * y); }
};

struct Vec3 {
    STRUCT_TYPE(Vec3)

    float x = 0, y = 0, z = 0;
    constexpr Vec3() = default;
    constexpr Vec3(float x, float y, float z = 0) : x(x), y(y), z(z) {}
    constexpr Vec3(Vec2 v, float z = 0) : x(v.x), y(v.y), z(z) {}
    constexpr Vec2 Xy() const { return {x, y}; }
    friend constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend constexpr Vec3 operator*(Vec3 a, float f) { return {a.x * f, a.y * f, a.z * f}; }
    friend constexpr bool operator==(const Vec3&, const Vec3&) = default;
};

// Lower left corner and size.
struct Rect {
    STRUCT_TYPE(Rect)

    float x = 0, y = 0, width = 0, height = 0;
    constexpr float Right() const { return x + width; }
    constexpr float Top() const { return y + height; }
    constexpr Vec2 Center() const { return {x + width / 2, y + height / 2}; }
    constexpr Vec2 Size() const { return {width, height}; }
    constexpr bool Contains(Vec2 p) const { return p.x >= x && p.x < Right() && p.y >= y && p.y < Top(); }
    // Rectangles that only touch do not overlap.
    constexpr bool Overlaps(const Rect& o) const {
        return x < o.Right() && o.x < Right() && y < o.Top() && o.y < Top();
    }
    Rect Intersection(const Rect& o) const {
        float left = std::max(x, o.x), bottom = std::max(y, o.y);
        return {left, bottom, std::max(0.f, std::min(Right(), o.Right()) - left),
                std::max(0.f, std::min(Top(), o.Top()) - bottom)};
    }
    // The smallest around both; one without any area adds nothing.
    Rect Union(const Rect& o) const {
        if (o.width <= 0 || o.height <= 0) return *this;
        if (width <= 0 || height <= 0) return o;
        float left = std::min(x, o.x), bottom = std::min(y, o.y);
        return {left, bottom, std::max(Right(), o.Right()) - left, std::max(Top(), o.Top()) - bottom};
    }
    constexpr Rect Grown(float by) const { return {x - by, y - by, width + 2 * by, height + 2 * by}; }
    friend constexpr bool operator==(const Rect&, const Rect&) = default;
};

// Distances from the four edges, in the order in which the design writes them.
struct Edges {
    STRUCT_TYPE(Edges)

    float top = 0, right = 0, bottom = 0, left = 0;
    friend constexpr bool operator==(const Edges&, const Edges&) = default;
};

// Straight (not premultiplied) colour, 0 to 1.
struct Color {
    STRUCT_TYPE(Color)

    float r = 1, g = 1, b = 1, a = 1;
    static constexpr Color Hex(std::uint32_t rgb, float alpha = 1) {
        return {((rgb >> 16) & 255) / 255.f, ((rgb >> 8) & 255) / 255.f, (rgb & 255) / 255.f, alpha};
    }
    constexpr Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
    friend constexpr Color operator*(Color x, Color y) { return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a}; }
    friend constexpr bool operator==(const Color&, const Color&) = default;
};

template <class T>
constexpr T Lerp(T a, T b, float t) {
    return a + (b - a) * t;
}
constexpr Color Lerp(Color a, Color b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

// Maps (x, y) to (a x + c y + tx, b x + d y + ty). Flat things seen without perspective need no more, also when they
// turn about the x or y axis.
struct Affine {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
    constexpr Vec2 operator()(Vec2 p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    friend constexpr Affine operator*(const Affine& o, const Affine& i) {  // o after i
        return {o.a * i.a + o.c * i.b, o.b * i.a + o.d * i.b,          o.a * i.c + o.c * i.d,
                o.b * i.c + o.d * i.d, o.a * i.tx + o.c * i.ty + o.tx, o.b * i.tx + o.d * i.ty + o.ty};
    }
    constexpr float Determinant() const { return a * d - b * c; }
    // The identity when nothing can be undone (a scale of 0).
    constexpr Affine Inverse() const {
        float det = Determinant();
        if (det == 0) return {};
        float i = 1 / det;
        return {d * i, -b * i, -c * i, a * i, (c * ty - d * tx) * i, (b * tx - a * ty) * i};
    }
    friend constexpr bool operator==(const Affine&, const Affine&) = default;
};

// The upright rectangle around another that was moved, scaled or turned.
inline Rect Around(const Affine& place, const Rect& area) {
    const float width = std::abs(place.a) * area.width + std::abs(place.c) * area.height;
    const float height = std::abs(place.b) * area.width + std::abs(place.d) * area.height;
    const Vec2 center = place(area.Center());
    return {center.x - width / 2, center.y - height / 2, width, height};
}

}  // namespace engine
