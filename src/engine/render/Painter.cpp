/*
 * Turns rectangles, sprites and loose triangles into one list of vertices, indices and batches, in
 * the order in which they are painted. Begin empties the list and sets the first state; transform,
 * clip and alpha of the current state then apply to whatever is added. All quads go through Add,
 * which cuts them to the clip, asks Describe how their picture is to be sampled, lets BatchFor
 * find a batch and VertexAt work out the corners. Triangles goes to BatchFor directly.
 */
#include "engine/render/Painter.h"

#include <array>

#include "engine/render/Renderer.h"

namespace engine {

namespace {

constexpr float kShrunk = 2.25f;  // up to here, the four texels around a point are as good as a mipmap
constexpr float kLarge = 0.125f;  // of the whole picture

Rect BoxAround(const std::array<Vec2, 4>& points) {
    float left = points[0].x, right = left, bottom = points[0].y, top = bottom;
    for (Vec2 p : points) {
        left = std::min(left, p.x);
        right = std::max(right, p.x);
        bottom = std::min(bottom, p.y);
        top = std::max(top, p.y);
    }
    return {left, bottom, right - left, top - bottom};
}

bool Inside(const Rect& inner, const Rect& outer) {
    return inner.x >= outer.x && inner.y >= outer.y && inner.Right() <= outer.Right() && inner.Top() <= outer.Top();
}

}  // namespace

// The stack must not be empty.
void Painter::Pop() {
    state = stack.back();
    stack.pop_back();
}

void Painter::Begin(const Rect& area, Vec2 pixels) {
    world = area;
    // Pixels per unit of the world: 1600 pixels over 800 units give 2. An empty area gives 1
    // instead of a division by zero.
    pixelScale = {area.width > 0 ? pixels.x / area.width : 1, area.height > 0 ? pixels.y / area.height : 1};
    state = {{}, area, 1};
    another = false;
    stack.clear();
    vertices.clear();
    indices.clear();
    batches.clear();
}

// The colour is multiplied by its alpha, with red in the lowest byte. Full red at half alpha gives
// 0x80000080. Additive colour keeps its light but has an alpha of 0, so that premultiplied
// blending takes nothing away from what lies below.
std::uint32_t Painter::Packed(Color color, bool additive) const {
    const float alpha = std::clamp(color.a * state.alpha, 0.f, 1.f);
    const auto byte = [](float value) { return static_cast<std::uint32_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(color.r * alpha) | byte(color.g * alpha) << 8 | byte(color.b * alpha) << 16 |
           (additive ? 0 : byte(alpha) << 24);
}

// Leaves the clip to the caller, and needs an area that is not empty, because it divides by its
// size.
Batch Painter::Describe(const Source& source, const Rect& area, const Paint& paint) const {
    Batch batch{paint.program, source.texture, paint.second, source.target};
    if (!source.texture && !source.target) return batch;
    // The pictures of a page come in all sizes.
    const bool page = source.texture && source.texture->use == Texture::Use::Page;
    batch.shrunk = page;
    // Without a blur, these do not depend on the scale they are drawn at, so the measuring below
    // is spared.
    if (paint.blur <= 0 && (page || source.target || source.texture->ChangesOften())) return batch;

    const Rect part{std::min(source.left, source.right), std::min(source.top, source.bottom),
                    std::abs(source.right - source.left), std::abs(source.bottom - source.top)};
    const float texels = source.texture ? 1.f * source.texture->width * source.texture->height
                                        : 1.f * source.target->width * source.target->height;
    // A mean of both directions: a texture of 512 by 512 over an area of 128 by 128 has 4 texels
    // to the unit.
    const float texelsPerUnit = std::sqrt(texels * part.width * part.height / (area.width * area.height));
    if (paint.blur > 0 && texelsPerUnit > 0) {
        // The blur is given in units and kept in texels. The part is set only here, so sharp quads
        // from different places of a texture can still share a batch.
        batch.blur = paint.blur * texelsPerUnit;
        batch.part = part;
    }
    // Compares texels with the pixels they land on. 4 texels to the unit are too many at 1 pixel
    // to the unit, where the limit is 2.25, but not at 2, where it is 4.5.
    batch.shrunk |= texelsPerUnit > kShrunk * pixelScale.x * std::sqrt(std::abs(state.toWorld.Determinant()));
    return batch;
}

// Plain colour fits into any batch of sharp sprites, and takes on the texture of what follows it.
Batch& Painter::BatchFor(const Batch& wanted) {
    const auto plain = [](const Batch& batch) { return !batch.texture && !batch.target; };
    const auto mixes = [](const Batch& batch) { return batch.program == Program::Sprite && !batch.target; };
    // Only the last batch is tried, because joining an earlier one would change what is painted
    // over what.
    if (!batches.empty() && !wanted.alone) {
        Batch& last = batches.back();
        const bool sameWay = !last.alone && last.program == wanted.program && last.second == wanted.second &&
                             last.clip == wanted.clip && last.blur == wanted.blur && last.part == wanted.part;
        const bool samePicture = last.texture == wanted.texture && last.target == wanted.target;
        if (sameWay && (samePicture || (mixes(last) && mixes(wanted) && (plain(last) || plain(wanted))))) {
            // A fill, a sprite of one texture and another fill thus end up in one batch; a sprite
            // of a second texture starts the next.
            if (wanted.texture) last.texture = wanted.texture;
            last.shrunk |= wanted.shrunk;
            return last;
        }
    }
    batches.push_back(wanted);
    // The caller must add its indices after this call, since the batch begins at the present end
    // of the list.
    batches.back().firstIndex = static_cast<std::uint32_t>(indices.size());
    return batches.back();
}

// Takes a point before the transform. The source is stretched over `area` and the gradient over
// `whole`, so a quad that was cut, or one piece of a sliced sprite, shows just its share of both.
// If an area from 0 to 100 is cut at 25, a source from 0.2 to 0.6 starts at 0.3.
Vertex Painter::VertexAt(const Source& source, const Rect& area, const Rect& whole, const Paint& paint, float x,
                         float y) const {
    const float across = area.width != 0 ? (x - area.x) / area.width : 0;
    const float down = area.height != 0 ? (area.Top() - y) / area.height : 0;
    const Vec2 at = state.toWorld({x, y});
    Vertex v{at.x, at.y, Lerp(source.left, source.right, across), Lerp(source.top, source.bottom, down), 0, 0, 0};
    if (paint.second) {
        v.u2 = (x - paint.secondArea.x) / paint.secondArea.width;
        v.v2 = (paint.secondArea.Top() - y) / paint.secondArea.height;
    } else if (!source.texture && !source.target) {
        // Marks corners without a picture, which may share a batch with textured ones.
        v.u2 = 1;
    }
    // Without a second colour the vertex keeps 0, and Add puts in the colour that it has packed
    // once for all four.
    if (paint.bottom) {
        const float length = paint.sideways ? whole.width : whole.height;
        const float passed = paint.sideways ? x - whole.x : whole.Top() - y;
        const float t = length > 0 ? std::clamp(passed / length, 0.f, 1.f) : 0;
        v.color = Packed(Lerp(paint.color, *paint.bottom, t), paint.additive);
    }
    return v;
}

void Painter::Add(const Source& source, const Rect& area, const Rect& whole, const Paint& paint) {
    if (area.width <= 0 || area.height <= 0 || state.alpha <= 0) return;
    const Affine& m = state.toWorld;
    Rect seen = area;
    Batch wanted = Describe(source, area, paint);
    wanted.clip = world;
    // Neither turned, slanted nor mirrored, so the clip can be brought back into the quad's own
    // units. With a scale of 2 and a shift of 100, a clip that starts at 150 cuts at 25.
    if (m.b == 0 && m.c == 0 && m.a > 0 && m.d > 0) {
        // Upright quads are cut here, so that what lies under different clips can share a batch.
        const Rect& c = state.clip;
        const float left = std::max(area.x, (c.x - m.tx) / m.a),
                    right = std::min(area.Right(), (c.Right() - m.tx) / m.a);
        const float bottom = std::max(area.y, (c.y - m.ty) / m.d), top = std::min(area.Top(), (c.Top() - m.ty) / m.d);
        if (left >= right || bottom >= top) return;
        seen = {left, bottom, right - left, top - bottom};
        // Measured after the cut: in a world of 800 by 400, a quad of 200 by 200 is just large
        // enough.
        wanted.alone = seen.width * m.a * seen.height * m.d >= kLarge * world.width * world.height;
        // With a gradient, the fainter end decides whether the quad can cover what is below.
        const float alpha = std::min(paint.color.a, paint.bottom ? paint.bottom->a : 1) * state.alpha;
        if (wanted.alone && alpha >= 1 && paint.program == Program::Sprite && !paint.additive)
            wanted.covers = Around(m, seen);
    } else {
        // A turned quad cannot be cut to an upright clip and stay a quad. It is dropped if its box
        // misses the clip, and gets a batch with that clip only if it sticks out.
        const Rect box = BoxAround(
            {m({area.x, area.y}), m({area.Right(), area.y}), m({area.x, area.Top()}), m({area.Right(), area.Top()})});
        if (!state.clip.Overlaps(box)) return;
        if (!Inside(box, state.clip)) wanted.clip = state.clip;
    }
    Batch& batch = BatchFor(wanted);
    const std::uint32_t first = static_cast<std::uint32_t>(vertices.size());
    const std::uint32_t color = paint.bottom ? 0 : Packed(paint.color, paint.additive);
    // Clockwise from the top left; the two triangles share the diagonal from corner 0 to corner 2.
    const float xs[] = {seen.x, seen.Right(), seen.Right(), seen.x}, ys[] = {seen.Top(), seen.Top(), seen.y, seen.y};
    for (int i = 0; i < 4; ++i) {
        vertices.push_back(VertexAt(source, area, whole, paint, xs[i], ys[i]));
        if (!paint.bottom) vertices.back().color = color;
    }
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(first + i);
    batch.indexCount += 6;
}

void Painter::Fill(const Rect& area, const Paint& paint) { Add({}, area, area, paint); }

// The source is in texels with rows from the top, so its `y` is the upper edge and Top() the lower
// one.
void Painter::Quad(Texture& texture, const Rect& source, const Rect& area, const Paint& paint) {
    const float w = static_cast<float>(texture.width), h = static_cast<float>(texture.height);
    Add({&texture, nullptr, source.x / w, source.y / h, source.Right() / w, source.Top() / h}, area, area, paint);
}

void Painter::Quad(RenderTarget& target, const Rect& area, const Paint& paint) {
    Add({nullptr, &target, 0, 0, 1, 1}, area, area, paint);
}

void Painter::Draw(const Sprite& sprite, const Rect& area, const Paint& paint) {
    if (!sprite.texture || area.width <= 0 || area.height <= 0) return;
    const Edges& slice = sprite.slice;
    const Edges& outset = sprite.outset;
    const Rect& px = sprite.pixels;
    const float w = static_cast<float>(sprite.texture->width), h = static_cast<float>(sprite.texture->height);

    if (!sprite.Sliced()) {
        // The outset grows with the sprite: at twice its size, an outset of 10 reaches 20 beyond
        // the area. The gradient still runs over the area alone and keeps its end colours outside.
        const Vec2 size = sprite.Size();
        const float x = size.x > 0 ? area.width / size.x : 1, y = size.y > 0 ? area.height / size.y : 1;
        const Rect all{area.x - outset.left * x, area.y - outset.bottom * y,
                       area.width + (outset.left + outset.right) * x, area.height + (outset.top + outset.bottom) * y};
        Add({sprite.texture.get(), nullptr, px.x / w, px.y / h, px.Right() / w, px.Top() / h}, all, area, paint);
        return;
    }

    // Only what lies inside the block has to fit into it.
    const auto fit = [](float room, float a, float b) { return a + b > room ? room / (a + b) : 1.f; };
    // If borders of 20 and 20 meet in a room of 30, they shrink to 0.75. The smaller factor serves
    // both directions, so that corners keep their shape.
    const float shrink =
        std::min(fit(area.width, std::max(0.f, slice.left - outset.left), std::max(0.f, slice.right - outset.right)),
                 fit(area.height, std::max(0.f, slice.top - outset.top), std::max(0.f, slice.bottom - outset.bottom)));

    const float left = area.x - outset.left * shrink, right = area.Right() + outset.right * shrink;
    const float top = area.Top() + outset.top * shrink, bottom = area.y - outset.bottom * shrink;
    const float xs[] = {left, left + slice.left * shrink, right - slice.right * shrink, right};
    const float ys[] = {top, top - slice.top * shrink, bottom + slice.bottom * shrink, bottom};
    const float s = sprite.scale;
    // Slices are in units and `scale` turns them into texels: 8 units at a scale of 2 are 16
    // texels. The shrinking is left out here, so that a narrow block shows its whole border, only
    // smaller.
    const float us[] = {px.x / w, (px.x + slice.left * s) / w, (px.Right() - slice.right * s) / w, px.Right() / w};
    const float vs[] = {px.y / h, (px.y + slice.top * s) / h, (px.Top() - slice.bottom * s) / h, px.Top() / h};
    // Pieces without width or height, as when a side has no slice, are dropped by Add.
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            Add({sprite.texture.get(), nullptr, us[column], vs[row], us[column + 1], vs[row + 1]},
                {xs[column], ys[row + 1], xs[column + 1] - xs[column], ys[row] - ys[row + 1]}, area, paint);
        }
    }
}

void Painter::Triangles(Texture* texture, const Corner* corners, std::size_t count, const Paint& paint) {
    if (count < 3 || state.alpha <= 0) return;
    // Triangles are not cut, so the batch carries the clip itself and is shared only with others
    // under the same one.
    Batch& batch = BatchFor({paint.program, texture, paint.second, nullptr, state.clip, texture != nullptr});
    // Corners that do not fill a triangle are left out: of 8, the first 6 are used.
    for (std::size_t i = 0; i < count / 3 * 3; ++i) {
        const Vec2 at = state.toWorld(corners[i].at);
        Vertex v{at.x, at.y, 0, 0, texture ? 0.f : 1.f, 0, Packed(corners[i].color * paint.color, paint.additive)};
        if (texture) {
            v.u = corners[i].source.x / texture->width;
            v.v = corners[i].source.y / texture->height;
        }
        // Laid out by the corner's place before the transform, as for quads, so the second picture
        // moves along with the shape.
        if (paint.second) {
            v.u2 = (corners[i].at.x - paint.secondArea.x) / paint.secondArea.width;
            v.v2 = (paint.secondArea.Top() - corners[i].at.y) / paint.secondArea.height;
        }
        indices.push_back(static_cast<std::uint32_t>(vertices.size()));
        vertices.push_back(v);
        ++batch.indexCount;
    }
}

}  // namespace engine
