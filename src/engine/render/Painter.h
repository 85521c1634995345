#pragma once

// Takes the quads of a frame in drawing order and hands them on in batches. Needs no graphics card: tests read the
// list, and the renderer draws it.

#include <memory>
#include <vector>

#include "engine/render/Sprite.h"
#include "engine/scene/Math.h"

namespace engine {

class RenderTarget;

enum class Program : std::uint8_t {
    Sprite,   // texel x colour
    Text,     // coverage x colour, from a glyph page
    Mask,     // texel x colour x alpha of a second texture
    Blur,     // one picture, softened by a radius
    Effect,   // additive, tinted over an area
};

struct Vertex {
    float x, y;          // world units
    float u, v;          // 0 to 1
    float u2, v2;        // of the second texture, or the program's own values
    std::uint32_t color;  // premultiplied, R in the lowest byte
};

struct Batch {
    Program program = Program::Sprite;
    Texture* texture = nullptr;  // null: plain colour
    Texture* second = nullptr;
    const RenderTarget* target = nullptr;  // drawn as a picture instead of `texture`
    Rect clip;                             // world units
    float value = 0;                       // the program's own
    bool additive = false;
    std::uint32_t firstIndex = 0, indexCount = 0;
};

class Painter {
public:
    // --- State, set by the canvas on its way down the tree
    void Push();
    void Pop();
    void Move(const Affine& toWorld) { state.toWorld = toWorld; }
    void Fade(float alpha) { state.alpha *= alpha; }
    void Clip(const Rect& world) { state.clip = state.clip.Intersection(world); }
    bool Visible(const Rect& world) const { return state.clip.Overlaps(world) && state.alpha > 0; }
    const Affine& ToWorld() const { return state.toWorld; }
    float Alpha() const { return state.alpha; }
    const Rect& ClipRect() const { return state.clip; }

    // --- Drawing, in the units of the object being painted
    struct Paint {
        Color color;               // all corners
        const Color* bottom = nullptr;  // when set, a gradient from `color` above to this below
        Program program = Program::Sprite;
        Texture* second = nullptr;  // stretched over `secondArea`
        Rect secondArea;
        float value = 0;
        bool additive = false;
    };
    void Fill(const Rect& area, const Color& color);
    // `source`: pixels of the texture, rows from the top.
    void Quad(Texture& texture, const Rect& source, const Rect& area, const Paint& paint);
    void Quad(const RenderTarget& target, const Rect& area, const Paint& paint);
    // The whole sprite, sliced or not, its outset around the area. Corners shrink in proportion when it is too small.
    void Draw(const Sprite& sprite, const Rect& area, const Paint& paint);
    // Free triangles (radial fill, particles): corners in the object's units and pixels of the texture.
    struct Corner {
        Vec2 at, source;
        Color color;
    };
    void Triangles(Texture* texture, const Corner* corners, std::size_t count, const Paint& paint);

    // --- Result
    void Begin(const Rect& world);  // clears the list
    const std::vector<Vertex>& Vertices() const { return vertices; }
    const std::vector<std::uint32_t>& Indices() const { return indices; }
    const std::vector<Batch>& Batches() const { return batches; }

private:
    struct State {
        Affine toWorld;
        Rect clip;
        float alpha = 1;
    };
    Batch& BatchFor(Program program, Texture* texture, const RenderTarget* target, const Paint& paint);

    State state;
    std::vector<State> stack;
    std::vector<Vertex> vertices;
    std::vector<std::uint32_t> indices;
    std::vector<Batch> batches;
};

}  // namespace engine
