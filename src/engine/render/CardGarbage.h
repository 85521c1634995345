#pragma once

// What the graphics card may free. Textures can be let go from any thread and after the renderer that knew them; the
// renderer collects its own before a frame.

#include <cstdint>
#include <vector>

namespace engine {

class CardGarbage {
public:
    enum Kind : std::uint8_t { Texture, Framebuffer };
    struct Item {
        std::uint32_t renderer;
        Kind kind;
        std::uint32_t name;
    };
    static void Add(std::uint32_t renderer, Kind kind, std::uint32_t name);
    // Takes out all that belonged to a renderer.
    static std::vector<Item> Collect(std::uint32_t renderer);
};

}  // namespace engine
