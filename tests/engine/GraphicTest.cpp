/*
 * Checks what images, labels, materials and views draw. Most tests collect the vertices of one
 * object in a Painter and compare their outline, texture coordinates or colours with numbers
 * worked out by hand. Labels are also measured without being painted. The last test draws real
 * pixels with a renderer that has no window and reads them back after a tick.
 */
#include "engine/EngineFixture.h"
#include "engine/render/View.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Material.h"

namespace engine {
namespace {

// An opaque white picture, all bytes 255, so that whatever colour appears comes from the object
// that shows it.
SpriteRef Plain(int width, int height) {
    Sprite sprite = *Sprite::Whole(
        std::make_shared<Texture>(width, height, std::vector<std::uint8_t>(width * height * 4, 255), "plain"));
    return std::make_shared<const Sprite>(sprite);
}

class GraphicTest : public EngineTest {
protected:
    static void SetUpTestSuite() { Fonts::Load(BINARY_DIR "/assets/fonts"); }
    // What an object paints, around its quads.
    Rect Painted(SceneObject& object) {
        // The painter is a member and keeps its vertices after the call, so a test can look at
        // single ones until the next Painted. An object that paints nothing gives an empty
        // rectangle.
        painter.Begin({-500, -500, 1000, 1000});
        Canvas::PaintTree(object, painter);
        if (painter.Vertices().empty()) return {};
        float left = 1e9, right = -1e9, bottom = 1e9, top = -1e9;
        for (const Vertex& v : painter.Vertices()) {
            left = std::min(left, v.x), right = std::max(right, v.x);
            bottom = std::min(bottom, v.y), top = std::max(top, v.y);
        }
        return {left, bottom, right - left, top - bottom};
    }
    Painter painter;
};

TEST_F(GraphicTest, AnImageFitsAndFillsItsRectangle) {
    SceneObject& object = Make("picture", nullptr, {}, {100, 200});
    Image& image = object.Add<Image>();
    EXPECT_EQ(Painted(object), (Rect{-50, -100, 100, 200})) << "plain colour without a sprite";
    image.SetSprite(Plain(40, 40));
    EXPECT_EQ(Painted(object), (Rect{-50, -100, 100, 200}));
    image.SetFit(ImageFit::Contain);
    // A square of 40 in 100 by 200 grows until it meets the nearer sides: 100 by 100, in the
    // middle.
    EXPECT_EQ(Painted(object), (Rect{-50, -50, 100, 100}));
    image.SetFit(ImageFit::Cover);
    EXPECT_EQ(Painted(object), (Rect{-50, -100, 100, 200}));
    // To cover the height the square grows to 200 by 200. Half of its width is too much, a quarter
    // on each side, so the picture starts at 0.25.
    EXPECT_FLOAT_EQ(painter.Vertices()[0].u, 0.25f) << "the sides are cut off";
    EXPECT_FLOAT_EQ(painter.Vertices()[0].v, 0);
    image.SetFit(ImageFit::Stretch);

    image.SetFillAmount(0.25f);
    image.SetFill(ImageFill::Horizontal);
    EXPECT_EQ(Painted(object), (Rect{-50, -100, 25, 200}));
    Sprite bar = *Plain(40, 40);
    bar.slice = {5, 10, 5, 10};
    const SpriteRef whole = image.GetSprite();
    image.SetSprite(std::make_shared<const Sprite>(bar));
    EXPECT_EQ(Painted(object), (Rect{-50, -100, 25, 200}));
    // 0.75 is pixel 30 of 40, where the border of 10 at the end begins. A bar that was simply cut
    // at a quarter of its width would not reach it.
    EXPECT_FLOAT_EQ(painter.Vertices().back().u, 0.75f) << "a sliced bar keeps its end";
    image.SetSprite(whole);
    image.SetFill(ImageFill::Vertical);
    EXPECT_EQ(Painted(object), (Rect{-50, -100, 100, 50}));
    image.SetFill(ImageFill::Radial);
    // A quarter turn starts at the top and runs clockwise, so it fills the upper right part: from
    // the centre to 50 and 100.
    const Rect quarter = Painted(object);  // of the clock
    EXPECT_NEAR(quarter.x, 0, 0.01f);
    EXPECT_NEAR(quarter.y, 0, 0.01f);
    EXPECT_FLOAT_EQ(quarter.Right(), 50);
    EXPECT_FLOAT_EQ(quarter.Top(), 100);
    image.SetFillAmount(0);
    EXPECT_EQ(Painted(object), Rect{});
    image.SetFill(ImageFill::None);
    image.SetNativeSize();
    EXPECT_EQ(object.Transform().Size(), (Vec2{40, 40}));
}

TEST_F(GraphicTest, AMaterialTintsAddsAndCuts) {
    SceneObject& object = Make("ray", nullptr, {}, {100, 100});
    Image& image = object.Add<Image>();
    image.SetMaterial(std::make_shared<Material>("effect"));
    const std::shared_ptr<Material> shared = image.GetMaterial();
    // The image gets a copy before any value is set, which leaves the shared material as it was
    // for the check at the end.
    image.SetMaterial(shared->Copy());
    image.GetMaterial()->Set("_TintColor", Color{0.5f, 0.5f, 0.5f, 1});
    image.GetMaterial()->Set("_Area", Color{-10, -20, 30, 40});
    image.GetMaterial()->Set("_Blur", 1.f);
    // The area gives left, bottom, right and top. It cuts the image, which reaches from -50 to 50,
    // down to -10 to 30 and -20 to 40.
    EXPECT_EQ(Painted(object), (Rect{-10, -20, 40, 60}));
    // Half of 255 rounds to 128, or 0x80, in the three colour bytes, while the highest byte is 0.
    EXPECT_EQ(painter.Vertices()[0].color, 0x00808080u);
    // A name that the material does not know is dropped without an error.
    EXPECT_FALSE(image.GetMaterial()->Has("_Blur"));
    image.SetMaterial(shared);
    EXPECT_EQ(Painted(object), (Rect{-50, -50, 100, 100})) << "the copy's values stay with the copy";
}

TEST_F(GraphicTest, ALabelMeasuresWhileHiddenAndStandsWhereItShould) {
    SceneObject& object = Make("text", nullptr, {}, {300, 400});
    Label& label = object.Add<Label>();
    object.SetActive(false);
    label.SetText("The canal keeps every light it is given.");
    EXPECT_GT(label.PreferredWidth(), 600);
    // At a width of 300 the sentence breaks into three lines of 52 each, 156 together. At its own
    // preferred width it fits on one.
    EXPECT_FLOAT_EQ(label.PreferredHeight(300), 52 * 3);
    EXPECT_FLOAT_EQ(label.PreferredHeight(label.PreferredWidth()), 52);
    EXPECT_EQ(label.LinesOrigin(), (Vec2{-150, 200}));
    label.SetPlace(TextPlace::Middle);
    // The origin is the top left corner of the lines. In the middle it lies at half their height,
    // 156 / 2 = 78; at the bottom at -200 + 156 = -44.
    EXPECT_EQ(label.LinesOrigin(), (Vec2{-150, 78}));
    label.SetPlace(TextPlace::Bottom);
    EXPECT_EQ(label.LinesOrigin(), (Vec2{-150, -44}));
}

TEST_F(GraphicTest, TextOfOthersIsShownAsItStands) {
    SceneObject& object = Make("comment");
    Label& label = object.Add<Label>();
    label.SetRich(true);
    label.SetText("<b>Ann</b>");
    EXPECT_EQ(label.PlainText(), "Ann");
    label.SetLiteral("<size=900>Ann</size>");
    EXPECT_EQ(label.PlainText(), "<size=900>Ann</size>");
    // If the size in the tag were obeyed, the text would be far higher than this.
    EXPECT_LT(label.PreferredHeight(), 400);
    label.SetVisibleCharacters(2);
    label.SetText("Ä<i>ö</i>ü");
    // Neither the tags nor the second bytes of the umlauts in UTF-8 count as characters. Two of
    // the three are visible, each a quad of four vertices.
    EXPECT_EQ(label.CharacterCount(), 3);
    Painted(object);
    EXPECT_EQ(painter.Vertices().size(), 2 * 4u);
}

// One view is drawn into a picture of its own, softened, and shown by an image in the scene.
TEST_F(GraphicTest, AViewIsDrawnOnlyIntoItsPicture) {
    engine.Resize({100, 100});
    engine.SetRenderer(Renderer::Create(nullptr, 100, 100));
    const Rect world = engine.scene.Root().Transform().WorldRect();
    SceneObject& stage = Make("stage", nullptr, {}, world.Size());
    SceneObject& half = Make("half", &stage, {-world.width / 4, 0}, {world.width / 2, world.height});
    half.Add<Image>().SetColor(Color{1, 0, 0, 1});
    // Optional, so that the test can end the view while its objects live on.
    std::optional<View> view(std::in_place, stage, 100, 100);
    // Gives the red part of one pixel, 0 to 255, after a tick has drawn the frame. Four bytes make
    // a pixel, rows are 100 pixels long and y counts from the top.
    const auto at = [&](int x, int y) {
        engine.Tick(1 / 60.f);
        return static_cast<int>(engine.GetRenderer()->Screenshot()[(y * 100 + x) * 4]);
    };
    EXPECT_EQ(at(20, 50), 0) << "the view's own objects are not on the screen";

    // Fills the upper half of the screen with the view's picture, so y 20 lies inside it and y 80
    // below it. The left half of the picture is red.
    Image& shown = Make("shown", nullptr, {0, world.height / 4}, {world.width, world.height / 2}).Add<Image>();
    shown.SetTarget(view->target);
    EXPECT_EQ(at(20, 20), 255);
    EXPECT_EQ(at(20, 80), 0);
    EXPECT_EQ(at(55, 20), 0);
    // A twentieth of the width is 5 pixels. On the edge at 50 red and nothing mix to about half of
    // 255, a little still reaches 55, and 95 is too far away.
    view->SetSoftening({.radius = world.width / 20});
    EXPECT_NEAR(at(50, 20), 128, 12);
    EXPECT_GT(at(55, 20), 20);
    EXPECT_EQ(at(95, 20), 0);

    view->SetOn(false);
    half.Get<Image>()->SetColor(Color{0.5f, 0, 0, 1});
    // The view is off, so the picture still shows the old full red until DrawNow renews it with
    // half of it.
    EXPECT_EQ(at(20, 20), 255);
    view->DrawNow();
    EXPECT_NEAR(view->target->Read().at((50 * 100 + 20) * 4), 128, 1) << "without waiting for a frame";

    view.reset();
    EXPECT_NEAR(at(20, 80), 128, 1) << "without a view they are on the screen again";
    stage.Destroy();
    EXPECT_NEAR(at(20, 20), 128, 1) << "the last picture outlives what it shows";
}

}  // namespace
}  // namespace engine
