#pragma once

// Draws with OpenGL ES 3, the same way on a phone, on a desktop and without a display.

#include <memory>
#include <string>
#include <vector>

#include "engine/render/Painter.h"

namespace engine {

class SceneObject;

// A picture that is drawn into: the video call's faces, the softened background, a portrait.
class RenderTarget {
public:
    RenderTarget(int width, int height);
    ~RenderTarget();
    const int width, height;
    std::uint32_t framebuffer = 0, texture = 0;  // the renderer's side
    // Reads the picture back, rows from the top; slow.
    std::vector<std::uint8_t> Read() const;
};

// Draws one subtree into a target, in the frames in which it is on (or once).
struct View {
    SceneObject* root = nullptr;
    RenderTarget* target = nullptr;
    Rect world;        // what of the world fills the target
    float blur = 0;    // two passes, sideways and upright, at half size
    bool on = true;
};

class Renderer {
public:
    virtual ~Renderer() = default;
    virtual void Resize(int width, int height) = 0;
    // The views first, then the list, then shows it on the window where there is one.
    virtual void Draw(const Painter& list, const Rect& world, const std::vector<View*>& views) = 0;
    // What a reader sees now, rows from the top, RGBA.
    virtual std::vector<std::uint8_t> Screenshot() = 0;
    virtual void Forget(Texture& texture) = 0;  // frees the card's copy

    // Without a window it draws off the screen. Throws when no OpenGL ES 3 is to be had.
    static std::unique_ptr<Renderer> Create(void* sdlWindow, int width, int height);
};

void SavePng(const std::string& path, int width, int height, const std::vector<std::uint8_t>& rgba);

}  // namespace engine
