/*
 * Records rectangles and sprites with a Painter and checks the vertices and batches it would hand
 * to a renderer, so nothing is drawn here. Begin starts a fresh list with its outer clip; Push and
 * Pop enclose a narrower clip or a transform. The tests cover how a sprite's slices and shadow are
 * placed, how quads are cut, when batches are shared and how colours are packed.
 */
#include "engine/render/Painter.h"

#include <gtest/gtest.h>

#include <cmath>

namespace engine {
namespace {

// Opaque white, four bytes a pixel.
TextureRef Blank(int width, int height) {
    return std::make_shared<Texture>(width, height, std::vector<std::uint8_t>(width * height * 4, 255), "blank");
}

// The columns and rows at which the quads of a list start and end.
std::pair<std::vector<float>, std::vector<float>> Lines(const Painter& painter) {
    std::vector<float> xs, ys;
    for (const Vertex& v : painter.Vertices()) {
        xs.push_back(v.x);
        ys.push_back(v.y);
    }
    for (auto* list : {&xs, &ys}) {
        // Sorted first, since unique drops equal values only where they are neighbours. The
        // tolerance joins edges that differ by rounding.
        std::sort(list->begin(), list->end());
        list->erase(std::unique(list->begin(), list->end(), [](float a, float b) { return std::abs(a - b) < 0.01f; }),
                    list->end());
    }
    return {xs, ys};
}

void ExpectNear(const std::vector<float>& got, const std::vector<float>& wanted, const char* what) {
    // Returns from this helper when the counts differ, so that the loop does not read past the
    // shorter list.
    ASSERT_EQ(got.size(), wanted.size()) << what;
    for (std::size_t i = 0; i < got.size(); ++i) EXPECT_NEAR(got[i], wanted[i], 0.01f) << what << " " << i;
}

TEST(Painter, PlacesSlicesAndOutsetsAroundTheBlock) {
    struct Case {
        const char* what;
        // Both run top, right, bottom, left, while y points up: with a slice of {20, 30, 10, 40}
        // the rows of a 200 high block are cut at 10 and at 200 - 20 = 180. If corners need more
        // room than there is, one factor shrinks them all: 40 + 40 in a width of 40 gives a half,
        // so corners of 20 height become 10. An outset lies outside the area, so a slice of 40
        // with an outset of 10 needs just 30 inside.
        Edges slice, outset;
        Rect area;
        std::vector<float> xs, ys;
    };
    // The picture is 100 x 80 units at 2 pixels a unit.
    const Case cases[] = {
        {"stretched whole", {}, {}, {0, 0, 50, 200}, {0, 50}, {0, 200}},
        {"a whole picture's shadow grows with it", {}, {10, 10, 10, 10}, {0, 0, 160, 60}, {-20, 180}, {-10, 70}},
        {"corners keep their size", {20, 30, 10, 40}, {}, {0, 0, 300, 200}, {0, 40, 270, 300}, {0, 10, 180, 200}},
        {"the shadow lies outside",
         {20, 30, 20, 30},
         {5, 6, 7, 8},
         {0, 0, 300, 200},
         {-8, 22, 276, 306},
         {-7, 13, 185, 205}},
        {"corners that are too wide shrink, high ones with them",
         {20, 40, 20, 40},
         {},
         {0, 0, 40, 100},
         {0, 20, 40},
         {0, 10, 90, 100}},
        {"only what lies inside has to fit",
         {30, 40, 30, 40},
         {10, 10, 10, 10},
         {0, 0, 60, 100},
         {-10, 30, 70},
         {-10, 20, 80, 110}},
        {"and takes its shadow along",
         {30, 40, 30, 40},
         {10, 10, 10, 10},
         {0, 0, 30, 100},
         {-5, 15, 35},
         {-5, 10, 90, 105}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // The picture is a part of a larger page: 200 x 160 pixels from 20, 40, which at 2 pixels
        // a unit makes 100 x 80 units.
        const Sprite sprite{"test", Blank(400, 400), {20, 40, 200, 160}, 2, c.slice, c.outset};
        Painter painter;
        painter.Begin({-1000, -1000, 2000, 2000});
        painter.Draw(sprite, c.area, {});
        const auto [xs, ys] = Lines(painter);
        ExpectNear(xs, c.xs, "column");
        ExpectNear(ys, c.ys, "row");
        EXPECT_EQ(painter.Batches().size(), 1u);
        for (const Vertex& v : painter.Vertices()) {
            // The part's borders in the page: 20 / 400 = 0.05 to 220 / 400 = 0.55 across, and 40 /
            // 400 = 0.1 to 200 / 400 = 0.5 down.
            EXPECT_TRUE(v.u >= 0.05f - 1e-5f && v.u <= 0.55f + 1e-5f && v.v >= 0.1f - 1e-5f && v.v <= 0.5f + 1e-5f)
                << "shows a neighbour in its page";
        }
    }
}

TEST(Painter, CutsUprightQuadsAndKeepsTheirPicture) {
    const TextureRef texture = Blank(100, 100);
    Painter painter;
    painter.Begin({0, 0, 1000, 1000});
    painter.Push();
    painter.Clip({50, 0, 100, 25});
    painter.Quad(*texture, {0, 0, 100, 100}, {0, 0, 100, 100}, {});
    // The clip ends at 50 + 100 = 150, where this quad begins, so it adds no vertices.
    painter.Quad(*texture, {0, 0, 100, 100}, {150, 0, 100, 100}, {});  // only touches
    painter.Pop();
    painter.Quad(*texture, {0, 0, 100, 100}, {200, 0, 100, 100}, {});
    painter.Fill({300, 0, 10, 10}, Color{});

    ASSERT_EQ(painter.Batches().size(), 1u) << "different clips, one texture and plain colour share a batch";
    EXPECT_EQ(painter.Batches()[0].texture, texture.get());
    // Three quads of four corners: the cut one, the one after Pop and the plain fill.
    ASSERT_EQ(painter.Vertices().size(), 12u);
    const Vertex& leftTop = painter.Vertices()[0];
    EXPECT_FLOAT_EQ(leftTop.x, 50);
    EXPECT_FLOAT_EQ(leftTop.y, 25);
    EXPECT_FLOAT_EQ(leftTop.u, 0.5f);
    // The picture's top, v 0, lies at y 100. The cut at 25 is three quarters of the way down.
    EXPECT_FLOAT_EQ(leftTop.v, 0.75f);
}

TEST(Painter, LeavesTheCutOfTurnedQuadsToTheRenderer) {
    const TextureRef texture = Blank(10, 10);
    Painter painter;
    painter.Begin({0, 0, 1000, 1000});
    painter.Clip({0, 0, 100, 100});
    const float s = std::sqrt(0.5f);
    // Turns by 45 degrees about the point 50, 50.
    painter.Move({s, s, -s, s, 50, 50});
    painter.Quad(*texture, {0, 0, 10, 10}, {-20, -20, 40, 40}, {});  // wholly inside
    // Its corners reach 50 * 1.41, about 71, from the middle and so beyond the clip. It needs a
    // batch with that clip, while the smaller quad reaches about 28 and keeps the outer one.
    painter.Quad(*texture, {0, 0, 10, 10}, {-50, -50, 100, 100}, {});
    painter.Quad(*texture, {0, 0, 10, 10}, {200, 200, 10, 10}, {});  // outside
    ASSERT_EQ(painter.Batches().size(), 2u);
    EXPECT_EQ(painter.Batches()[0].clip, (Rect{0, 0, 1000, 1000}));
    EXPECT_EQ(painter.Batches()[1].clip, (Rect{0, 0, 100, 100}));
}

TEST(Painter, ColoursArePremultipliedAndRunAcrossTheWholeBlock) {
    Painter painter;
    painter.Begin({0, 0, 100, 100});
    painter.Fade(0.5f);
    painter.Fill({0, 0, 10, 10}, Color{1, 0.5f, 0, 1});
    // Alpha is in the highest byte and red in the lowest. Half faded, red 1 becomes 0x80 and green
    // 0.5 becomes 0x40.
    EXPECT_EQ(painter.Vertices()[0].color, 0x80004080u);

    // Starts over, which also drops the fade: the colours below are at full alpha.
    painter.Begin({0, 0, 100, 100});
    const Color black{0, 0, 0, 1};
    painter.Clip({0, 0, 100, 50});
    // Runs from white at the top to black at the bottom of the whole 100, not of the half that is
    // left, so the cut edge is middle grey.
    painter.Fill({0, 0, 100, 100}, Painter::Paint{.color = Color{}, .bottom = &black});
    EXPECT_EQ(painter.Vertices()[0].color, 0xff808080u) << "half way down, where the quad was cut";
    EXPECT_EQ(painter.Vertices()[2].color, 0xff000000u);

    painter.Begin({0, 0, 100, 100});
    painter.Fill({0, 0, 10, 10}, Painter::Paint{.color = Color{}, .additive = true});
    // With premultiplied colours an alpha of 0 covers nothing of what lies behind, while the
    // colour is still added.
    EXPECT_EQ(painter.Vertices()[0].color, 0x00ffffffu) << "adds its light and hides nothing";
}

}  // namespace
}  // namespace engine
