#pragma once

// Takes the quads of a frame in drawing order and hands them on in batches. Needs no graphics card: tests read the
// list, and the renderer draws it.

#include <cstdint>
#include <vector>

#include "engine/render/Sprite.h"
#include "engine/scene/Math.h"

namespace engine {

class RenderTarget;

enum class Program : std::uint8_t {
    Sprite,  // texel x colour
    Text,    // coverage x colour, from a glyph page
    Mask,    // texel x colour x alpha of a second texture
};

struct Vertex {
    float x, y;           // world units
    float u, v;           // 0 to 1
    float u2, v2;         // Mask: place in the second texture. Sprite: u2 = 1 is plain colour, whatever the texture
    std::uint32_t color;  // premultiplied, R in the lowest byte; an alpha of 0 adds its light
    friend bool operator==(const Vertex&, const Vertex&) = default;
};

struct Batch {
    Program program = Program::Sprite;
    Texture* texture = nullptr;  // null: plain colour
    Texture* second = nullptr;
    RenderTarget* target = nullptr;  // drawn as a picture instead of `texture`
    Rect clip{};                     // world units
    bool shrunk = false;             // shown so small that it needs mipmaps
    float blur = 0;                  // radius in texels
    Rect part{0, 0, 1, 1};           // of the picture, what is blurred
    // A large upright quad has a batch to itself, which is drawn the cheapest way. `covers` is its place when its
    // colour lets nothing through.
    bool alone = false;
    Rect covers{};
    std::uint32_t firstIndex = 0, indexCount = 0;
    friend bool operator==(const Batch&, const Batch&) = default;
};

class Painter {
public:
    // --- State, set by the canvas on its way down the tree
    void Push() { stack.push_back(state); }
    void Pop();
    void Move(const Affine& toWorld) { state.toWorld = toWorld; }
    void Fade(float alpha) { state.alpha *= alpha; }
    void Clip(const Rect& world) { state.clip = state.clip.Intersection(world); }
    bool Visible(const Rect& world) const { return state.clip.Overlaps(world) && state.alpha > 0; }
    const Affine& ToWorld() const { return state.toWorld; }
    float Alpha() const { return state.alpha; }

    // --- Drawing, in the units of the object being painted
    struct Paint {
        Color color{};                  // all corners
        const Color* bottom = nullptr;  // when set, a gradient from `color` above to this below
        bool sideways = false;          // the gradient runs from left to right instead
        Program program = Program::Sprite;
        Texture* second = nullptr;  // stretched over `secondArea`
        Rect secondArea{};
        float blur = 0;  // radius
        bool additive = false;
    };
    void Fill(const Rect& area, const Color& color) { Fill(area, Paint{.color = color}); }
    void Fill(const Rect& area, const Paint& paint);
    // `source`: pixels of the texture, rows from the top. A negative width or height mirrors.
    void Quad(Texture& texture, const Rect& source, const Rect& area, const Paint& paint);
    void Quad(RenderTarget& target, const Rect& area, const Paint& paint);
    // The whole sprite, sliced or not, its outset around the area. Where the area is too small for the corners, they
    // and the outset shrink in proportion.
    void Draw(const Sprite& sprite, const Rect& area, const Paint& paint);
    // Free triangles (radial fill, particles): corners in the object's units and pixels of the texture; three each.
    struct Corner {
        Vec2 at, source;
        Color color;
    };
    void Triangles(Texture* texture, const Corner* corners, std::size_t count, const Paint& paint);

    // --- Result
    // Clears the list. `pixels` is the size of the picture that `world` will fill: text is drawn for exactly that.
    void Begin(const Rect& world, Vec2 pixels);
    void Begin(const Rect& world) { Begin(world, world.Size()); }
    const Rect& World() const { return world; }
    // Pixels per world unit, and the place of a world point in pixels from the lower left corner.
    Vec2 PixelScale() const { return pixelScale; }
    Vec2 ToPixels(Vec2 point) const { return (point - Vec2{world.x, world.y}) * pixelScale; }
    Vec2 FromPixels(Vec2 pixel) const { return {pixel.x / pixelScale.x + world.x, pixel.y / pixelScale.y + world.y}; }
    // Text that changes its size with every frame is drawn a little softly; it asks for one more frame to be drawn,
    // which is sharp when the movement has ended. A list that is drawn only now and then has to be exact at once.
    void AskForAnother() { another = true; }
    bool AnotherAsked() const { return another; }
    bool exact = false;

    const std::vector<Vertex>& Vertices() const { return vertices; }
    const std::vector<std::uint32_t>& Indices() const { return indices; }
    const std::vector<Batch>& Batches() const { return batches; }

private:
    struct State {
        Affine toWorld;
        Rect clip;
        float alpha = 1;
    };
    struct Source {  // what a quad shows: 0 to 1, from its left top to its right bottom corner
        Texture* texture = nullptr;
        RenderTarget* target = nullptr;
        float left = 0, top = 0, right = 0, bottom = 0;
    };
    // `whole` is what the gradient and the second texture are measured by, when the quad is a part of something.
    void Add(const Source& source, const Rect& area, const Rect& whole, const Paint& paint);
    Vertex VertexAt(const Source& source, const Rect& area, const Rect& whole, const Paint& paint, float x,
                    float y) const;
    Batch Describe(const Source& source, const Rect& area, const Paint& paint) const;
    Batch& BatchFor(const Batch& wanted);
    std::uint32_t Packed(Color color, bool additive) const;

    State state;
    std::vector<State> stack;
    std::vector<Vertex> vertices;
    std::vector<std::uint32_t> indices;
    std::vector<Batch> batches;
    Rect world;
    Vec2 pixelScale{1, 1};
    bool another = false;
};

}  // namespace engine
