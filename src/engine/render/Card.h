#pragma once

// The renderer's hands on OpenGL: programs, buffers, and the card's copies of textures and targets. Its methods are for
// the main thread and only write orders for `thread`, which has the context. Textures and framebuffers get their names
// from us, as OpenGL ES allows, so that nobody waits for one.

#include <GLES3/gl3.h>

#include <span>

#include "engine/render/CardThread.h"
#include "engine/render/Renderer.h"
#include "engine/render/Uploads.h"

namespace engine {

class Card {
public:
    explicit Card(CardThread::UseContext useContext);
    ~Card();
    static Card* Current();  // null without one
    const std::uint32_t id;
    bool isSoftware = false;  // there is none, and the processor draws

    struct Shader {
        GLuint name = 0;
        GLint view = -1, part = -1, offsets = -1, weights = -1;
    };
    Shader plain, sprite, text, mask, gauss, copy;

    // On a screen that could not show more, pages are kept at half their size.
    void SetPixelsPerUnit(float pixels);
    // Frees what textures and targets have left behind.
    void Clean();
    // Sends the pictures that were decoded since the last call on their way.
    void UploadAhead();
    void DrawInto(RenderTarget& target);
    void Fill(std::span<const Vertex> vertices, std::span<const std::uint32_t> indices);
    // For the next draws; the texture is brought to the card first. Mipmaps are made when they are first asked for.
    void Bind(int unit, Texture& texture, bool mipmaps);
    void Bind(int unit, const RenderTarget& target);
    // Draws a part (0 to 1) of what is bound over all of the target.
    void Pass(const Shader& shader, const Rect& part, RenderTarget& to);
    // Copies the boxes of a target to the same places of the window, which is as large.
    void CopyToWindow(const RenderTarget& from, const std::vector<PixelBox>& boxes);

private:
    void SetUp();
    void Upload(Texture& texture);
    void UploadChanges(Texture& texture);
    void BindName(int unit, GLuint name, GLuint sampler);

    GLuint lastName = 0, clear = ++lastName, nearSampler = 0, farSampler = 0;
    bool knowsScreen = false, halfPages = false;
    Uploads uploads;

public:
    CardThread thread;  // the last member, so that it ends while all that its orders use is there
};

}  // namespace engine
