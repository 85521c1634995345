#pragma once

// The renderer's hands on OpenGL: programs, buffers, and the card's copies of textures and targets. Needs a current
// context for as long as it lives.

#include <GLES3/gl3.h>

#include <span>

#include "engine/render/Renderer.h"

namespace engine {

class Card {
public:
    Card();
    ~Card();
    static std::uint32_t Current();  // the `id` of the one that exists; 0 without one
    const std::uint32_t id;

    struct Shader {
        GLuint name = 0;
        GLint view = -1, part = -1, offsets = -1, weights = -1;
    };
    Shader plain, sprite, text, mask, gauss;

    // Frees what textures and targets have left behind.
    // On a screen that could not show more, pages are kept at half their size.
    void SetPixelsPerUnit(float pixels);
    void Clean();
    void DrawInto(RenderTarget& target);
    void Fill(std::span<const Vertex> vertices, std::span<const std::uint32_t> indices);
    // For the next draws; the texture is brought to the card first. Mipmaps are made when they are first asked for.
    void Bind(int unit, Texture& texture, bool mipmaps);
    void Bind(int unit, const RenderTarget& target);
    // Draws a part (0 to 1) of what is bound over all of the target, with the program that is in use.
    void Pass(const Shader& shader, const Rect& part, RenderTarget& to);

private:
    void Upload(Texture& texture);

    GLuint array = 0, vertexBuffer = 0, indexBuffer = 0, clear = 0, nearSampler = 0, farSampler = 0;
    bool halfPages = false;
};

}  // namespace engine
