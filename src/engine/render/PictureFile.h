#pragma once

// The pixels of a PNG, JPEG or WebP file, for the app and its tools. Any thread may read one.

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct PictureFile {
    // Of the longer side, in pixels. A small file can claim any size, so one above `taken` is refused before there is
    // room for its pixels. One above `kept` is scaled down.
    struct Limits {
        int taken = 8192, kept = 8192;
    };

    int width = 0, height = 0;
    float scale = 1;                 // pixels here for one of the file
    std::vector<std::uint8_t> rgba;  // rows from the top
    bool opaque = false;             // no pixel of it is transparent
    // Transparent margins (top, right, bottom, left), in pixels of the file, that were cut off before it was stored. A
    // PNG tells them in its text "trimmed".
    std::array<unsigned short, 4> trimmed{};

    // Whether a file is one, by its first 12 bytes. Its name says nothing.
    static bool IsBegunBy(std::string_view bytes);

    // Throws with the reason when it cannot be used. The colours come out premultiplied; those of a file that has them
    // so already are left alone.
    enum class Colours { Straight, Premultiplied };
    static PictureFile Read(std::string_view bytes, Limits limits, Colours inFile = Colours::Straight);
    static PictureFile Read(std::string_view bytes) { return Read(bytes, Limits()); }
};

}  // namespace engine
