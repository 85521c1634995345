/*
 * Checks pictures from their bytes to the screen. The first tests give PNG, JPEG and other data,
 * whole or broken, to Texture::Decode and compare the pixels or the error, and one lets SavePng
 * run out of room. The Screen fixture then draws a Painter's list with a real renderer, takes a
 * screenshot and looks at single pixels. Show has to run before At or ExpectAt, which read the
 * picture it leaves behind.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "engine/render/Renderer.h"
#include "engine/text/TextLayout.h"

namespace engine {
namespace {

using namespace std::literals;

// SavePng writes to a path, so the bytes take the way through a temporary file. The process id in
// its name keeps tests that run at the same time apart.
std::string PngOf(int width, int height, const std::vector<std::uint8_t>& rgba) {
    const std::string path =
        (std::filesystem::temp_directory_path() / ("picture" + std::to_string(getpid()) + ".png")).string();
    SavePng(path, width, height, rgba);
    std::ifstream file(path, std::ios::binary);
    std::string bytes{std::istreambuf_iterator<char>(file), {}};
    std::filesystem::remove(path);
    return bytes;
}

TEST(Pictures, ComeOutPremultiplied) {
    // Colours are multiplied by their alpha: 200 * 128 / 255 is about 100, and 100 * 128 / 255
    // about 50. The opaque pixel stays as it was.
    const TextureRef picture = Texture::Decode(PngOf(2, 1, {200, 100, 0, 128, 10, 20, 30, 255}), "half");
    EXPECT_EQ(picture->width, 2);
    EXPECT_EQ(picture->Pixels(), (std::vector<std::uint8_t>{100, 50, 0, 128, 10, 20, 30, 255}));
}

TEST(Pictures, KeepTheirColoursWhenTheseHave16Bits) {
    // The sv suffix counts the zero bytes in. Without it the view would end at the first of them.
    constexpr std::string_view kPixel =  // 0x6464, 0x3232, 0xc8c8
        "\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01\x10\x02\0\0\0\xc0\xe7\x8f\x9d\0\0\0\x0fIDAT"
        "\x78\xda\x63\x48\x49\x31\x32\x3a\x71\x02\0\x08\x09\x02\xbd\x70\x88\x07\x33\0\0\0\0IEND\xae\x42\x60\x82"sv;
    // Each 16-bit value comes down to its high byte, 0x64 to 100, and the missing alpha becomes
    // 255.
    EXPECT_EQ(Texture::Decode(kPixel, "deep")->Pixels(), (std::vector<std::uint8_t>{100, 50, 200, 255}));
}

TEST(Pictures, AreScaledDownWithTheirSizeKept) {
    std::vector<std::uint8_t> halves(300 * 100 * 4, 255);
    // Makes the left 150 columns transparent but leaves red and blue in them. Nothing of that
    // colour may show after scaling.
    for (std::size_t i = 0; i < halves.size(); i += 4)
        if (i / 4 % 300 < 150) halves[i + 1] = halves[i + 3] = 0;
    // The first number is the largest side accepted, as the refusal at 299 below shows, and the
    // second the side to scale down to. 300 x 100 becomes two pixels in one row.
    const TextureRef small = Texture::Decode(PngOf(300, 100, halves), "wide", Texture::Use::Picture, {300, 2});
    EXPECT_EQ(small->Pixels(), (std::vector<std::uint8_t>{0, 0, 0, 0, 255, 255, 255, 255}));
    // The sprite still reports the width from before the scaling, so a smaller texture does not
    // change a layout.
    EXPECT_EQ(Sprite::Whole(small)->Size().x, 300);
    EXPECT_THROW(Texture::Decode(PngOf(300, 100, halves), "wide", Texture::Use::Picture, {299, 2}), std::runtime_error);
}

TEST(Pictures, DamagedOnesAreRefusedWithTheirName) {
    const std::string good = PngOf(64, 64, std::vector<std::uint8_t>(64 * 64 * 4, 77));
    // Behind a marker that has no length, the frame claims to be 20,000 wide.
    constexpr std::string_view kWide =
        "\xff\xd8\xff\xd0\xff\xc0\0\x0b\x08\x4e\x20\x4e\x20\x01\x01\x11\0\xff\xda\0\x08\x01\x01\0\0\x3f\0\xff\xd9"sv;
    // Literals with zero bytes inside need the s suffix or a view of known length, or they would
    // be cut short at the first zero.
    const std::pair<std::string, const char*> cases[] = {
        {"", "it is no PNG"},
        {"<html>404</html>", "it is no PNG"},
        {good.substr(0, good.size() / 2), "it is damaged"},
        {good.substr(0, 20), "it is damaged"},
        {"\xff\xd8\xff\xe0", "it is damaged"},
        {"RIFF\x20\0\0\0WEBPVP8 "s, "it is damaged"},
        {PngOf(8193, 1, std::vector<std::uint8_t>(8193 * 4)), "it is larger than 8192"},
        {std::string(kWide), "it is larger than 8192"},
    };
    for (const auto& [bytes, reason] : cases) {
        try {
            Texture::Decode(bytes, "cover.png");
            ADD_FAILURE() << reason;
        } catch (const std::runtime_error& error) {
            // The message has to begin with the name and the reason, hence a find at 0.
            EXPECT_EQ(std::string(error.what()).find(std::string("cover.png: ") + reason), 0u) << error.what();
        }
    }
}

// Grey, 8 x 8, with a thumbnail's marks in a segment. Each scan after the first brings another bit of all waves.
std::string JpegOf(int scans) {
    // 0x52 is 82: two bytes for the length itself and 80 for the forty marks put in next. They
    // look like starts of scans, but lie inside a segment and must not be counted.
    std::string jpeg = "\xff\xd8\xff\xe1\0\x52"s;
    for (int i = 0; i < 40; ++i) jpeg += "\xff\xda";
    // A quantisation table of ones, then the header of a progressive frame with one component.
    jpeg += "\xff\xdb\0\x43\0"s + std::string(64, '\1') + "\xff\xc2\0\x0b\x08\0\x08\0\x08\1\1\x11\0"s;
    // Two Huffman tables, each with a single code of one bit that stands for 0.
    for (const char table : {'\0', '\x10'}) jpeg += "\xff\xc4\0\x14"s + table + '\1' + std::string(16, '\0');
    jpeg += "\xff\xda\0\x08\1\1\0\0\0\0\0"s;
    // The second scan brings the waves without their lowest bit, and those after it give that bit
    // again and again. A decoder would go over all pixels each time, however short the file is.
    for (int i = 1; i < scans; ++i) jpeg += "\xff\xda\0\x08\1\1\0\1\x3f"s + (i == 1 ? '\1' : '\x10') + '\0';
    return jpeg + "\xff\xd9";
}

TEST(Pictures, ThatGoOverTheirPixelsForEverAreRefused) {
    // With 32 scans the picture is still accepted, and with one more it is refused. All waves are
    // 0, so the grey is the middle one, 128.
    EXPECT_EQ(Texture::Decode(JpegOf(32), "usual")->Pixels()[0], 128);
    EXPECT_THROW(Texture::Decode(JpegOf(33), "endless"), std::runtime_error);
}

TEST(Pictures, AreSavedWholeOrNotAtAll) {
    // Stands for a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    // With the signal ignored, a write beyond the limit fails with an error and does not end the
    // process.
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // The hard limit is kept as it was, so that the soft one can be raised again below.
    const rlimit tiny{16, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tiny);
    const std::string path = testing::TempDir() + "full.png";
    // Removes what an earlier run may have left, or the last check would find that.
    std::filesystem::remove(path);
    EXPECT_THROW(SavePng(path, 2, 1, std::vector<std::uint8_t>(8)), std::runtime_error);
    // Put back before anything else is written, since the limit holds for the whole process and so
    // for the tests that follow.
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_FALSE(std::filesystem::exists(path));
}

struct Pixel {
    int r, g, b;
    friend std::ostream& operator<<(std::ostream& out, const Pixel& p) {
        return out << p.r << " " << p.g << " " << p.b;
    }
};

class Screen : public testing::Test {
protected:
    static constexpr int kSide = 100;
    void Show(const Painter& painter) {
        renderer->Draw(painter, {});
        picture = renderer->Screenshot();
        // At indexes the picture without checking, so its size is made sure of here: four bytes a
        // pixel.
        ASSERT_EQ(picture.size(), kSide * kSide * 4u);
    }
    // From the left top corner.
    Pixel At(int x, int y) const {
        const std::uint8_t* p = &picture[(y * kSide + x) * 4];
        return {p[0], p[1], p[2]};
    }
    // The tolerance allows for rounding when colours are blended.
    void ExpectAt(int x, int y, Pixel wanted, int tolerance = 2) const {
        const Pixel p = At(x, y);
        EXPECT_TRUE(std::abs(p.r - wanted.r) <= tolerance && std::abs(p.g - wanted.g) <= tolerance &&
                    std::abs(p.b - wanted.b) <= tolerance)
            << "at " << x << " " << y << ": " << p << " in place of " << wanted;
    }
    std::unique_ptr<Renderer> renderer = Renderer::Create(nullptr, kSide, kSide);
    std::vector<std::uint8_t> picture;
};

TEST_F(Screen, ShowsWhatWasPainted) {
    // Left half red, right half transparent; a mask that lets only its lower half through.
    std::vector<std::uint8_t> half(32 * 32 * 4), lower(32 * 32 * 4);
    for (int i = 0; i < 32 * 32; ++i) {
        if (i % 32 < 16) half[i * 4] = half[i * 4 + 3] = 255;
        if (i / 32 >= 16) lower[i * 4 + 3] = 255;
    }
    Texture red(32, 32, half), mask(32, 32, lower);

    Painter painter;
    // World y points up and the picture's rows run down, so pixel x, y shows the world at x - 50,
    // 50 - y.
    painter.Begin({-50, -50, 100, 100});  // the middle of the world is that of the picture
    painter.Fill({-50, -50, 100, 100}, Color::Hex(0x102030));
    // Covers pixels 0 to 32 in the upper left corner. At 4 the red half shows, and at 28 the
    // transparent half leaves the ground as it was.
    painter.Quad(red, {0, 0, 32, 32}, {-50, 18, 32, 32}, {});
    // Covers pixels 68 to 100 across and 0 to 32 down. In its red half, row 4 is held back by the
    // mask and row 28 comes through.
    painter.Quad(red, {0, 0, 32, 32}, {18, 18, 32, 32},
                 Painter::Paint{.program = Program::Mask, .second = &mask, .secondArea = {18, 18, 32, 32}});
    // Half of white is added to the ground, 128 in each channel.
    painter.Fill({-50, -50, 20, 20}, Painter::Paint{.color = Color{1, 1, 1, 0.5f}, .additive = true});
    painter.Push();
    // Leaves pixels 50 to 60 across and 80 to 100 down. The turned square is larger than that, so
    // green at 55 and none at 48 or 62 shows that the renderer did the cutting.
    painter.Clip({0, -50, 10, 20});
    const float s = std::sqrt(0.5f);
    painter.Move({s, s, -s, s, 5, -40});
    painter.Fill({-20, -20, 40, 40}, Color{0, 1, 0, 1});
    painter.Pop();
    Show(painter);

    ExpectAt(50, 50, {0x10, 0x20, 0x30});
    ExpectAt(4, 4, {255, 0, 0});
    ExpectAt(28, 4, {0x10, 0x20, 0x30});
    ExpectAt(72, 4, {0x10, 0x20, 0x30});
    ExpectAt(72, 28, {255, 0, 0});
    ExpectAt(10, 90, {0x10 + 128, 0x20 + 128, 0x30 + 128});
    ExpectAt(55, 90, {0, 255, 0});
    ExpectAt(62, 90, {0x10, 0x20, 0x30});
    ExpectAt(48, 90, {0x10, 0x20, 0x30});
}

TEST_F(Screen, ShowsNewPixelsInTheSamePlace) {
    Texture picture(1, 1, {255, 0, 0, 255}, "changing", Texture::Use::Drawing);
    Painter painter;
    painter.Begin({0, 0, 100, 100});
    painter.Quad(picture, {0, 0, 1, 1}, {0, 0, 100, 100}, {});
    Show(painter);
    // Drawn twice before the change, so that the texture is already in use when its pixels are
    // replaced.
    Show(painter);
    ExpectAt(50, 50, {255, 0, 0});
    const std::uint8_t green[] = {0, 255, 0, 255};
    // The painter's list is not built again: it refers to the texture, so the next drawing shows
    // the new pixels.
    picture.Update(0, 0, 1, 1, green);
    Show(painter);
    ExpectAt(50, 50, {0, 255, 0});
}

TEST_F(Screen, ShowsLettersInTheirColourAndEmojiInTheirOwn) {
    Fonts::Load(BINARY_DIR "/assets/fonts");
    TextFormat format;
    format.style.size = 60;
    format.style.lineHeight = 100;
    const auto show = [&](const char* text) {
        Painter painter;
        painter.Begin({0, 0, 100, 100});
        TextLayout({text, {}}, format, 100).Paint(painter, {0, 100}, Color{0, 0, 1, 1});
        Show(painter);
        // The highest value of each channel over the whole picture, so the check does not depend
        // on where the strokes fall.
        Pixel most{0, 0, 0};
        for (std::size_t i = 0; i < picture.size(); i += 4)
            most = {std::max<int>(most.r, picture[i]), std::max<int>(most.g, picture[i + 1]),
                    std::max<int>(most.b, picture[i + 2])};
        return most;
    };
    const Pixel letter = show("H");
    EXPECT_EQ(letter.r, 0);
    EXPECT_EQ(letter.b, 255);
    // The text is painted in pure blue, so this much red can come only from the emoji's own
    // colours.
    EXPECT_GT(show("❤️").r, 200);
}

}  // namespace
}  // namespace engine
