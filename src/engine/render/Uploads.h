#pragma once

// Pictures on their way to the card. They set out as soon as they are decoded and are copied in slices between frames,
// so that a frame seldom finds one of its own still here.

#include <GLES3/gl3.h>

#include <deque>
#include <vector>

#include "engine/render/Sprite.h"

namespace engine {

class Uploads {
public:
    // --- Pictures that are likely to be shown soon; on any thread
    static void Announce(const TextureRef& picture);
    static void Withdraw(const TextureRef& picture);
    static std::vector<TextureRef> TakeAnnounced();
    // Grows whenever a picture has arrived on the card, which frees its pixels.
    static std::uint64_t Arrived();

    // --- On the card's thread
    struct Picture {
        GLuint name;
        int width, height;
        Texture::Use use;
        std::vector<std::uint8_t> pixels;
        bool halve;
        int rowsDone = 0;
    };
    void Add(Picture picture) { waiting.push_back(std::move(picture)); }
    // A slice of the first picture. False when none is left.
    bool Step();
    // All that is left of that one, if it is here.
    void Complete(GLuint name);
    void Drop(GLuint name);

    // Without mipmaps; leaves it bound. Without pixels its content is undefined.
    static void NewTexture(GLuint name, int width, int height, GLenum format, const void* pixels);
    // The unit for making textures. No program reads it, so what is bound for drawing stays so.
    static constexpr GLenum kSpareUnit = GL_TEXTURE2;

private:
    std::deque<Picture> waiting;
};

}  // namespace engine
