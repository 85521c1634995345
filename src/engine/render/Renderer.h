#pragma once

// Draws with OpenGL ES 3, the same way on a phone, on a desktop and without a display. The drawing itself is done
// by a thread of its own (CardThread.h), which may still be at it when a call has returned.

#include <memory>
#include <string>
#include <vector>

#include "engine/render/Changes.h"
#include "engine/render/Painter.h"

namespace engine {

struct View;

// A picture that is drawn into: the video call's faces, the softened background, a portrait. Transparent until then.
class RenderTarget {
public:
    RenderTarget(int width, int height);
    ~RenderTarget();
    RenderTarget(const RenderTarget&) = delete;
    RenderTarget& operator=(const RenderTarget&) = delete;

    const int width, height;
    // Reads the picture back, rows from the top and without its softness; slow. Empty when nothing was drawn yet.
    std::vector<std::uint8_t> Read() const;
    // When it has one, the target is drawn from it before it is shown. A view's target has none.
    std::unique_ptr<Painter> list;

    // --- The renderer's side
    std::uint32_t framebuffer = 0, texture = 0, renderer = 0;
    std::uint64_t edition = Texture::NewEdition();
    float softness = 0;  // the radius, in its pixels, with which it is blurred wherever it is shown
    bool opaque = false;
    Changes changes;
};

class Renderer {
public:
    virtual ~Renderer() = default;
    virtual void Resize(int width, int height) = 0;
    // In every frame, drawn or not: new pictures set out for the card, and what is gone is freed there.
    virtual void Prepare() {}
    // The views first, then the list, then shows it on the window where there is one. Of each, only what has changed
    // is drawn.
    virtual void Draw(const Painter& list, const std::vector<View*>& views) = 0;
    virtual void Draw(const View& view) = 0;
    // The window has lost its picture: the next Draw shows it, changed or not.
    virtual void ShowAgain() = 0;
    // What a reader sees now, rows from the top, RGBA.
    virtual std::vector<std::uint8_t> Screenshot() = 0;

    // Before the SDL window is made for which a renderer is wanted.
    static void AskForContext();
    // Without a window it draws off the screen. Throws when no OpenGL ES 3 is to be had.
    static std::unique_ptr<Renderer> Create(void* sdlWindow, int width, int height);
};

// Throws when the file cannot be written.
void SavePng(const std::string& path, int width, int height, const std::vector<std::uint8_t>& rgba);

}  // namespace engine
