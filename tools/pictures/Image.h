#pragma once

// Pictures as the tools handle them: drawn from SVG or read from a file, and written as PNG or JPEG. What fails throws
// std::runtime_error with the reason. Any thread may use them.

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pictures {

using Sides = std::array<int, 4>;  // top, right, bottom, left

struct Image {
    int width = 0, height = 0;
    std::vector<std::uint32_t> pixels{};  // premultiplied 0xAARRGGBB, rows from the top

    static Image Decode(std::string_view bytes);    // a PNG, JPEG or WebP file, upright however its camera was held
    static bool IsUpright(std::string_view bytes);  // also for the app, which shows a file as it lies
    bool Opaque() const;
    // Cuts off the transparent margins but for a few pixels, and returns how wide they were.
    Sides Trim();

    std::string Jpeg(int quality) const;
    // With the margins that were cut off, by which the app gives the picture its whole size again.
    std::string Png(const Sides& trimmed = {}) const;
    static std::pair<int, int> WholeSize(std::string_view png);  // of one that Png has made, with those margins
    std::string PremultipliedPng() const;                        // as the app wants its pages
};

// The first comment of the file may say "slice 8 12", "outset 20" (one, two or four numbers, as in a style sheet) and
// "shown up to 320".
class Svg {
public:
    explicit Svg(std::string_view text);
    double width = 0, height = 0;  // in units
    Sides slice{}, outset{};
    int shownUpTo = 0;

    Image Draw(double scale) const;  // pixels a unit

private:
    std::shared_ptr<void> handle;
};

// To be called first by a program that draws much.
void PrepareToDraw();

}  // namespace pictures
