// The renderer draws only what has changed, keeps blurs and flattened figures, and none of it may be seen.

#include <SDL2/SDL.h>

#include "EngineFixture.h"
#include "core/Files.h"
#include "engine/anim/Emitter.h"
#include "engine/render/Card.h"
#include "engine/render/SleepingPictures.h"
#include "engine/render/View.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Flattened.h"
#include "engine/ui/Image.h"

namespace engine {
namespace {

// Draws without a window on a screen of 166 by 360 pixels. The scene is 996 by 2160 units, so one
// pixel covers 6 units each way. Most tests draw one scene in two ways and compare the pixels.
class RedrawTest : public EngineTest {
protected:
    RedrawTest() {
        engine.SetRenderer(Renderer::Create(nullptr, 1, 1));
        engine.Resize({166, 360});
    }

    // Black on the left, `right` on the right.
    static SpriteRef Halves(std::uint8_t right, std::uint8_t alpha = 255) {
        // The colour is stored already multiplied by alpha: 200 at alpha 128 becomes 200 * 128 /
        // 255 = 100.
        std::vector<std::uint8_t> pixels;
        for (int i = 0; i < 64 * 64; ++i) {
            const std::uint8_t value = i % 64 < 32 ? 0 : right * alpha / 255;
            pixels.insert(pixels.end(), {value, value, value, alpha});
        }
        auto texture = std::make_shared<Texture>(64, 64, std::move(pixels));
        // Must agree with the alpha above, or a see-through picture would pass for one that hides
        // what is behind it.
        texture->opaque = alpha == 255;
        return Sprite::Whole(std::move(texture));
    }
    // A null sprite gives a plain rectangle, white until it is coloured.
    Image& Picture(SceneObject* parent, Vec2 at, Vec2 size, SpriteRef sprite) {
        Image& image = Make("picture", parent, at, size).Add<Image>();
        image.SetSprite(std::move(sprite));
        return image;
    }
    static SpriteRef Shipped(const std::string& path) {
        return Sprite::Whole(Texture::Decode(core::Files::Read(BINARY_DIR "/assets/" + path).value(), path));
    }
    std::vector<std::uint8_t> Shown() {
        engine.DrawNow();
        return engine.GetRenderer()->Screenshot();
    }
    // Takes scene units from the middle: on 166 pixels, x = 60 is 10 pixels right of it. Pixels
    // lie row by row from the top, four bytes each with red first. Each call draws anew, so it
    // sees changes made just before.
    int RedAt(float x, float y = 0) {
        const Vec2 at = engine.pointers->ToPixels({x, y});
        return Shown()[(static_cast<int>(at.y) * static_cast<int>(engine.ScreenPixels().x) + static_cast<int>(at.x)) *
                       4];
    }
};

TEST_F(RedrawTest, APageIsSharpAgainWhenTheScreenHasGrown) {
    // Decodes its own texture each time, so nothing kept from one run can help the other.
    const auto shownLarge = [&](bool smallFirst) {
        const auto bytes = core::Files::Read(BINARY_DIR "/assets/ui_0.png");
        Image& image =
            Picture(nullptr, {}, {996, 996}, Sprite::Whole(Texture::Decode(bytes.value(), "page", Texture::Use::Page)));
        if (smallFirst) Shown();
        engine.Resize({996, 2160});
        const std::vector<std::uint8_t> pixels = Shown();
        // Otherwise the next run would draw its picture over this one.
        image.Owner().Destroy();
        return pixels;
    };
    // This run has to come first, while the screen is still small; it leaves it at 996 by 2160, so
    // the second run never draws small.
    const std::vector<std::uint8_t> grown = shownLarge(true);
    EXPECT_TRUE(grown == shownLarge(false));
}

TEST_F(RedrawTest, APictureThatHasSleptLooksAsBefore) {
    const auto bytes = core::Files::Read(BINARY_DIR "/assets/pictures/start.jpg");
    const TextureRef texture = Texture::Decode(bytes.value(), "start", Texture::Use::Picture, {.kept = 1000});
    Image& image = Picture(nullptr, {}, {996, 2160}, Sprite::Whole(texture));
    const std::vector<std::uint8_t> before = Shown();
    // A picture in use must stay awake, so this call may not take its texture off the card.
    SleepingPictures::PutToSleep();
    EXPECT_TRUE(texture->card) << "it is on the screen";
    // The first round lets the drawing itself wake the picture, the second asks for it ahead while
    // it is still hidden. Both must give the same pixels as before the sleep.
    for (const bool ahead : {false, true}) {
        image.Owner().SetActive(false);
        SleepingPictures::PutToSleep();
        engine.GetRenderer()->Prepare();
        EXPECT_NE(Shown(), before);
        // Neither the pixels nor the card's copy is left, so what is shown next has really been
        // brought back.
        EXPECT_TRUE(texture->Pixels().empty() && !texture->card);
        if (ahead) SleepingPictures::WakeSoon();
        image.Owner().SetActive(true);
        EXPECT_EQ(Shown(), before);
    }
}

TEST_F(RedrawTest, APictureIsWholeHoweverFarItsUploadHasCome) {
    const std::string bytes = core::Files::Read(BINARY_DIR "/assets/pictures/start.jpg").value();
    Image& image = Picture(nullptr, {}, {996, 2160}, Sprite::Whole(Texture::DecodeAside(bytes, "at once")));
    const std::vector<std::uint8_t> whole = Shown();
    // The number of frames drawn between handing the texture over and first showing it: with 0 it
    // is needed at once, with 30 the upload has had time to go on.
    for (const int pauses : {0, 1, 3, 30}) {
        TextureRef neverShown = Texture::Decode(bytes, "never shown");
        const TextureRef ahead = Texture::Decode(bytes, "ahead");
        engine.GetRenderer()->Prepare();
        EXPECT_TRUE(ahead->Pixels().empty());
        // Lets go of a texture that was handed over just before, without its ever being shown; the
        // one queued after it must still arrive whole.
        neverShown.reset();
        for (int i = 0; i < pauses; ++i) Shown();
        image.SetSprite(Sprite::Whole(ahead));
        EXPECT_EQ(Shown(), whole) << pauses;
    }
}

TEST_F(RedrawTest, ManySmallChangesGiveThePictureOfAWholeDrawing) {
    // A fixed seed, so a failing round comes again in the next run.
    core::Random random(7);
    const auto between = [&](double low, double high) { return static_cast<float>(random.Between(low, high)); };
    const SpriteRef sprites[] = {nullptr, Halves(255), Halves(200, 128)};
    SceneObject* const parents[] = {nullptr, &Make("clipped", nullptr, {100, 0}, {500, 900}), &Make("flat")};
    parents[1]->Add<ClipMask>();
    parents[2]->Add<Flattened>();
    std::vector<Image*> images;
    for (int i = 0; i < 24; ++i) {
        // Images 0, 8 and 16 are larger than the screen's 996 by 2160 units; the others are small.
        const float side = i % 8 == 0 ? 2400 : between(20, 400);
        images.push_back(
            &Picture(parents[i % 3], {between(-500, 500), between(-999, 999)}, {side, side}, sprites[i / 3 % 3]));
    }
    const std::function<void(Image&)> changes[] = {
        [&](Image& it) {
            it.Transform().SetAnchoredPosition({between(-500, 500), between(-999, 999)});
        },
        [&](Image& it) {
            // Half of the turns go back to 0, so upright rectangles keep turning up among the
            // slanted ones.
            it.Transform().SetLocalEuler({0, 0, between(0, 1) < 0.5f ? 0 : between(0, 90)});
        },
        [&](Image& it) {
            it.SetColor({between(0, 1), between(0, 1), 1, between(0, 1) < 0.5f ? 1 : 0.5f});
        },
        [&](Image& it) { it.Owner().SetActive(!it.Owner().Active()); },
        [&](Image& it) { it.Owner().SetSiblingIndex(0); },
        [&](Image& it) { it.SetSprite(Halves(static_cast<std::uint8_t>(between(0, 255)))); },
        [&](Image& it) { it.SetBlur(it.Blur() > 0 ? 0 : 30); },
    };
    for (int round = 0; round < 40; ++round) {
        for (int step = 0; step < 6; ++step) {
            changes[random() % std::size(changes)](*images[random() % images.size()]);
            // Drawn after each single change, so errors of the partial drawing can pile up until
            // the round is compared.
            engine.DrawNow();
        }
        const std::vector<std::uint8_t> bitByBit = Shown();
        // Switching the flattened parent off and on, and the screen to a width of 1 and back,
        // makes the renderer start over; the scene itself ends as it was.
        for (const bool active : {false, true}) parents[2]->SetActive(active);
        for (const float width : {1, 166}) engine.Resize({width, 360});
        const std::vector<std::uint8_t> whole = Shown();
        // One step of rounding is allowed. The bytes come in as int, so a - b can go below zero
        // and does not wrap.
        ASSERT_TRUE(std::ranges::equal(bitByBit, whole, [](int a, int b) { return std::abs(a - b) <= 1; })) << round;
    }
}

// Weather changes many small places in each frame.
TEST_F(RedrawTest, ASecondOfWeatherIsTheSameBitByBitAndDrawnWhole) {
    constexpr int kWidth = 498, kHeight = 1080;
    // The windowless renderer goes before the one for the window is made.
    engine.SetRenderer(nullptr);
    ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0);
    SDL_Window* const window = SDL_CreateWindow("", 0, 0, kWidth, kHeight, SDL_WINDOW_OPENGL);
    engine.SetRenderer(Renderer::Create(window, kWidth, kHeight));
    engine.Resize({kWidth, kHeight});
    const auto inWindow = [] {
        std::vector<std::uint8_t> pixels(kWidth * kHeight * 4), turned;
        // The read runs on the card's own thread and writes into a local vector, so Finish has to
        // wait for it before the pixels are used or go out of scope.
        Card::Current()->thread.Do([&pixels] {
            glBindFramebuffer(GL_FRAMEBUFFER, 0);
            glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        });
        Card::Current()->thread.Finish();
        // OpenGL gives the bottom row first and Screenshot the top one, so the rows are copied
        // from the last to the first.
        for (auto row = pixels.end(); row != pixels.begin(); row -= kWidth * 4)
            turned.insert(turned.end(), row - kWidth * 4, row);
        return turned;
    };

    const auto stars = [](Emitter& sky) {
        sky.sprite = Shipped("effects/star.png");
        sky.area = {996, 900};
        sky.rate = 14;
        sky.life = {2, 4};
        sky.size = {18, 56};
        sky.fade = Curve::Parse("0:0 0.5:1 1:0");
    };
    const auto rain = [](Emitter& sky) {
        sky.sprite = Shipped("effects/rain.png");
        sky.area = {1400, 2};
        sky.rate = 150;
        sky.size = {110, 200};
        // Both ends are the same, so all streaks lean alike, close to their path: the middle of
        // the velocities, {-417, -2500}, leans about 9.5 degrees.
        sky.turn = {-10, -10};
        sky.velocityMin = {-467, -2800};
        sky.velocityMax = {-367, -2200};
        sky.SetAlpha(0.7f);
    };
    Picture(nullptr, {}, {996, 2160}, Shipped("pictures/start.jpg"));
    // The two lambdas have different types, so they are wrapped in std::function to stand in one
    // list.
    for (const auto& weather : {std::function<void(Emitter&)>(stars), std::function<void(Emitter&)>(rain)}) {
        const auto film = [&](bool whole) {
            // The same seed for both films, or their particles would differ and the comparison
            // would mean nothing.
            engine.random = core::Random(7);
            SceneObject& place = Make("place", nullptr, {0, 630}, {996, 900});
            Emitter& sky = Make("sky", &place).Add<Emitter>();
            weather(sky);
            Picture(&place, {0, -300}, {700, 500}, nullptr).SetColor({0.2f, 0.1f, 0.3f, 0.6f});
            std::vector<std::vector<std::uint8_t>> pictures;
            for (int frame = 0; frame < 120; ++frame) {
                engine.Tick(1 / 60.f);
                // The first second only fills the sky; the 60 frames after it are kept.
                if (frame < 60) continue;
                if (whole) {
                    // Going to a width of 1 and back forces a whole drawing of each frame.
                    for (const int width : {1, kWidth}) engine.Resize({static_cast<float>(width), kHeight});
                } else {
                    EXPECT_TRUE(inWindow() == engine.GetRenderer()->Screenshot()) << frame;
                }
                pictures.push_back(Shown());
            }
            place.Destroy();
            return pictures;
        };
        const auto bitByBit = film(false);
        // Were the sky standing still, two equal films would prove nothing.
        EXPECT_NE(bitByBit.front(), bitByBit.back());
        EXPECT_TRUE(bitByBit == film(true));
    }
    // The renderer draws into the window, so it has to go first.
    engine.SetRenderer(nullptr);
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

TEST(Changes, OnlyTheSurroundingsOfWhatMovedAreDrawn) {
    Changes changes;
    Painter list;
    // Paints a background and the dots, and gives the summed area of the boxes that differ from
    // the list taken before.
    const auto drawn = [&](std::initializer_list<Rect> dots) {
        list.Begin({0, 0, 1000, 2000});
        list.Fill({0, 0, 1000, 2000}, Color{});
        for (const Rect& dot : dots) list.Fill(dot, Color{1, 0, 0, 1});
        long pixels = 0;
        for (const PixelBox& box : changes.Take(list)) pixels += box.Area();
        return pixels;
    };
    const Rect wide{0, 900, 1000, 100};
    // Nothing was taken before, so all 1000 * 2000 pixels count.
    EXPECT_EQ(drawn({{10, 10, 8, 8}, wide}), 2'000'000);
    EXPECT_EQ(drawn({{10, 10, 8, 8}, wide}), 0);
    // The moved dot touches 10 by 8 pixels, old and new place together, and the new one 8 by 8:
    // 144 in all, with room for margins. One box around both would be far over 400, and so would
    // the unchanged wide bar.
    EXPECT_LT(drawn({{12, 10, 8, 8}, wide, {900, 1900, 8, 8}}), 400);
}

TEST_F(RedrawTest, ABlurIsAsWideOnEveryScreen) {
    SceneObject& place = Make("place", nullptr, {}, {996, 2160});
    Image& edge = Picture(&place, {}, {2160, 2160}, Halves(255));
    // One radius from an edge, 84 % of the bell curve lie on this side.
    const auto expectSoft = [&] {
        // 84 % of 255 is 214 and the other 16 % is 41. The radius of 60 units is 10 pixels on the
        // small screen and 30 on the large one.
        EXPECT_NEAR(RedAt(60), 214, 12);
        EXPECT_NEAR(RedAt(-60), 41, 12);
    };
    for (const Vec2 pixels : {Vec2{166, 360}, Vec2{498, 1080}}) {
        engine.Resize(pixels);
        edge.SetBlur(60);
        expectSoft();
        // The view draws the same picture, so its own blur has to go before the softening is
        // measured alone.
        edge.SetBlur(0);

        View view(place, static_cast<int>(pixels.x), static_cast<int>(pixels.y));
        view.SetSoftening({.radius = 60});
        Image& shown = Picture(nullptr, {}, {996, 2160}, nullptr);
        shown.SetTarget(view.target);
        expectSoft();
        view.SetSoftening({});
        EXPECT_EQ(RedAt(60), 255);
        // Uncovers the place for the next screen size, and goes before the view whose target it
        // shows.
        shown.Owner().Destroy();
    }
}

TEST_F(RedrawTest, AFlattenedFigureFadesAsOne) {
    SceneObject& figure = Make("figure");
    figure.Add<Flattened>();
    Picture(&figure, {}, {400, 400}, nullptr);
    Image& coat = Picture(&figure, {}, {200, 200}, nullptr);
    coat.SetColor({0, 0, 1, 1});
    figure.Add<CanvasGroup>().SetAlpha(0.5f);
    // Faded one by one, the white body would leave about 64 of red under the half-clear blue coat;
    // faded as one, the coat hides it fully.
    EXPECT_EQ(RedAt(0), 0) << "the white body shows through the coat";
    EXPECT_NEAR(RedAt(150), 128, 2);
    coat.SetColor({1, 0, 0, 1});
    figure.Transform().SetAnchoredPosition({0, 700});
    // Red here was 0 under the blue coat, so the kept figure has taken up the new colour as well
    // as the move. The old place must be black again.
    EXPECT_NEAR(RedAt(0, 700), 128, 2);
    EXPECT_EQ(RedAt(150), 0);
}

}  // namespace
}  // namespace engine
