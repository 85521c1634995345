/*
 * Checks the path of a text from tags to glyphs: ParseTags splits it into plain text and spans,
 * TextLayout breaks and measures it, and Painter receives its vertices. Fonts is shared by the
 * whole program and is loaded once before the first test; two tests at the end add to it or load
 * again. Positions in a text are bytes of UTF-8, not characters, and a width of -1 means no limit.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <fstream>
#include <iterator>

#include "core/TemporaryFolder.h"
#include "engine/render/Painter.h"
#include "engine/text/TextLayout.h"

namespace engine {
namespace {

class Text : public testing::Test {
protected:
    static void SetUpTestSuite() { Fonts::Load(BINARY_DIR "/assets/fonts"); }
    static TextFormat Format(const char* style) {
        TextFormat format;
        format.style = Fonts::Style(style);
        return format;
    }
};

// "bold 0-4" for each span, in the order of their opening.
std::string Described(const RichText& text) {
    // Indexed by the span's kind, so the order must be that of the enumeration.
    constexpr const char* names[] = {"bold", "italic", "color", "size", "link", "align", "underline"};
    std::string result = text.plain;
    for (const TextSpan& span : text.spans) {
        result +=
            std::string(" | ") + names[span.kind] + " " + std::to_string(span.begin) + "-" + std::to_string(span.end);
        if (span.kind == TextSpan::Link) result += " " + span.link;
        if (span.kind == TextSpan::Align) result += " " + std::to_string(span.align);
        // A relative size is kept as a factor and an absolute one in units, and both are
        // multiplied by 100: "150%" is 1.5 and gives "150%", while 20 gives "2000".
        if (span.kind == TextSpan::SizeOf)
            result += " " + std::to_string(std::lround(span.size * 100)) + (span.relative ? "%" : "");
        if (span.kind == TextSpan::ColorOf) result += " " + std::to_string(std::lround(span.color.r * 255));
    }
    return result;
}

TEST_F(Text, TagsAreObeyedOrShownAsTheyStand) {
    // A closing tag ends its own kind only, so tags may overlap: in the second case bold covers
    // 0-2 and italic 1-3. An opened tag without an end runs to the end of the text, whereas a
    // closing tag without a beginning, an unknown name or a bad value stays visible as text. A tag
    // around nothing leaves no span.
    const std::pair<const char*, const char*> cases[] = {
        {"a <b>bold</b> word", "a bold word | bold 2-6"},
        {"<b>x<i>y</b>z</i>", "xyz | bold 0-2 | italic 1-3"},
        {"<b>never closed", "never closed | bold 0-12"},
        {"never opened</b>", "never opened</b>"},
        {"<color=#FF000080>r</color><color=red>r</color><COLOR=\"#0a0000\">k</COLOR>",
         "rrk | color 0-1 255 | color 1-2 255 | color 2-3 10"},
        {"<color=#12>no</color>", "<color=#12>no</color>"},
        {"<size=20>a</size><size=150%>b</size><size=x>c",
         "a"
         "b"
         "<size=x>c | size 0-1 2000 | size 1-2 150%"},
        {"<align=\"right\">r</align>one<br>two", "rone\ntwo | align 0-1 2"},
        {"<link=terms of use>t</link>", "t | link 0-1 terms of use"},
        {"1 < 2 and <3 <b>yes</b>", "1 < 2 and <3 yes | bold 13-16"},
        {"<b></b>empty", "empty"},
        {"a <unknown> tag and a lone <", "a <unknown> tag and a lone <"},
    };
    for (const auto& [text, wanted] : cases) EXPECT_EQ(Described(ParseTags(text)), wanted) << text;
}

TEST_F(Text, LinesAreAsHighAsTheirStyleWhateverScriptStandsInThem) {
    const char* texts[] = {"Latin", "Кириллица", "运河保留着", "もらった灯り", "القناة تحتفظ", "🏮🌊", "a 河 ض 🏮 ф"};
    for (const char* text : texts) {
        // The scripts need different fonts, yet the height must come from the style alone;
        // otherwise lines would jump apart as soon as a foreign letter or an emoji stood in them.
        const TextLayout layout({text, {}}, Format("body"), -1);
        EXPECT_EQ(layout.LineCount(), 1) << text;
        EXPECT_FLOAT_EQ(layout.Size().y, 52) << text;
        EXPECT_GT(layout.Size().x, 50) << text;
    }
    // The largest size in a line decides its height: 2 * 52 = 104.
    EXPECT_FLOAT_EQ(TextLayout(ParseTags("a<size=200%>b"), Format("body"), -1).Size().y, 104);
}

TEST_F(Text, FitsIntoExactlyTheWidthThatItMeasured) {
    for (const char* text : {"Read on", "Орден фонарей", "The canal keeps every light it is given."}) {
        const float width = TextLayout({text, {}}, Format("strong"), -1).Size().x;
        // A box is often made exactly as wide as the measured text. If measuring and breaking
        // rounded differently, the last word would fall onto a second line.
        EXPECT_EQ(TextLayout({text, {}}, Format("strong"), width).LineCount(), 1) << text;
        const TextLayout narrow({text, {}}, Format("strong"), width - 1);
        EXPECT_EQ(narrow.LineCount(), 2) << text;
        // The natural width is that of the unbroken text, even when the layout had to wrap.
        EXPECT_NEAR(narrow.NaturalWidth(), width, 0.01f) << text;
    }
}

TEST_F(Text, EndsWithDotsAfterItsLastLine) {
    struct Case {
        const char* what;
        std::string text;
        int maxLines;
        bool wrap;
        int lines;
        bool whole;
    };
    const std::string sentence =
        "The canal keeps every light it is given, and gives back only the ones that were lies.";
    // A limit of 0 lines means none. The text counts as whole when VisibleBytes reaches its end;
    // where it was cut, the dots must still fit into the 500 units.
    const Case cases[] = {
        {"fits", "Second Row", 2, true, 1, true},
        {"too long", sentence, 2, true, 2, false},
        {"too many paragraphs", "One\nTwo\nThree", 2, true, 2, false},
        {"a first paragraph of many lines", sentence + "\nMore", 3, true, 3, false},
        {"one line that does not wrap", sentence, 1, false, 1, false},
        {"no limit", sentence, 0, true, 4, true},
    };
    for (const Case& c : cases) {
        TextFormat format = Format("title");
        format.maxLines = c.maxLines;
        format.wrap = c.wrap;
        const TextLayout layout({c.text, {}}, format, 500);
        EXPECT_EQ(layout.LineCount(), c.lines) << c.what;
        EXPECT_EQ(layout.VisibleBytes() == c.text.size(), c.whole) << c.what;
        EXPECT_LE(layout.Size().x, 500.1f) << c.what;
    }
    TextFormat line = Format("title");
    line.maxLines = 1;
    line.wrap = false;
    for (const std::string& text :
         {sentence, std::string("القناة تحتفظ بكل ضوء يعطى لها ولا تعيد إلا الأضواء الكاذبة")})
        EXPECT_EQ(text[TextLayout({text, {}}, line, 500).VisibleBytes()], ' ') << text;
}

TEST_F(Text, StartsOnItsOwnSide) {
    // The caret before the first byte shows where reading starts. Alignment 0 is the side where
    // the script begins, so it gives 0 for Latin and the full 600 for Arabic; 2 is the opposite
    // side.
    const auto firstCaret = [&](const char* text, int align) {
        TextFormat format = Format("body");
        format.align = align;
        return TextLayout({text, {}}, format, 600).CaretAt(0).x;
    };
    EXPECT_FLOAT_EQ(firstCaret("Lantern", 0), 0);
    EXPECT_GT(firstCaret("Lantern", 2), 300);
    EXPECT_NEAR(firstCaret("القناة", 0), 600, 0.01f);
    EXPECT_LT(firstCaret("القناة", 2), 300);
}

TEST_F(Text, CaretsAndTouchesAgree) {
    const std::string text = "Ann fährt\nнад 运河 🏮.";
    const TextLayout layout({text, {}}, Format("body"), 600);
    for (std::uint32_t byte = 0; byte <= text.size(); ++byte) {
        // Skips the bytes of the form 10xxxxxx, which continue a character in UTF-8: a caret
        // stands only before a whole one. The end of the text is tried too, hence the <= in the
        // loop.
        if (byte < text.size() && (text[byte] & 0xc0) == 0x80) continue;
        const Vec2 caret = layout.CaretAt(byte);
        // Half a unit to the right and 10 down from the caret is inside the line and still nearest
        // to the same caret.
        EXPECT_EQ(layout.ByteAt({caret.x + 0.5f, caret.y + 10}), byte);
    }
    const TextLayout linked(ParseTags("See the <link=terms>terms</link>."), Format("body"), 600);
    // In the plain text "See the terms." the link covers bytes 8 to 12, so 10 is in its middle.
    // The two points below miss it, one on the first word and one under the only line, which is 52
    // high.
    const Vec2 inside = linked.CaretAt(10);
    ASSERT_NE(linked.LinkAt(inside), nullptr);
    EXPECT_EQ(*linked.LinkAt(inside), "terms");
    EXPECT_EQ(linked.LinkAt({5, 10}), nullptr);
    EXPECT_EQ(linked.LinkAt({5, 100}), nullptr);
}

TEST_F(Text, ShowsMoreWithoutMovingWhatIsShown) {
    const std::string text = "He still holds it by the wrong corner.";
    const TextLayout layout({text, {}}, Format("thought"), 400);
    Painter part, all;
    part.Begin({0, 0, 996, 2160});
    all.Begin({0, 0, 996, 2160});
    // Shows the first 14 bytes, "He still holds". The two spaces draw nothing, which leaves 12
    // letters of 4 vertices each.
    layout.Paint(part, {20, 500}, Color{}, 14);
    layout.Paint(all, {20, 500}, Color{});
    ASSERT_EQ(part.Vertices().size(), 12 * 4u) << "letters of \"He still holds\"";
    ASSERT_GT(all.Vertices().size(), part.Vertices().size());
    for (std::size_t i = 0; i < part.Vertices().size(); ++i) {
        // The layout is made for the full text whatever part is shown, so letters that appear one
        // after another do not shift those before them.
        EXPECT_EQ(part.Vertices()[i].x, all.Vertices()[i].x);
        EXPECT_EQ(part.Vertices()[i].y, std::round(part.Vertices()[i].y)) << "letters stand on whole pixels";
    }
}

TEST_F(Text, BytesThatAreNoTextHideNothingAfterThem) {
    const auto width = [&](std::string text) { return TextLayout({std::move(text), {}}, Format("body"), -1).Size().x; };
    // The length is passed because the zero byte would otherwise end the string. Each byte that is
    // no text takes the width of one question mark, also both bytes of the character that breaks
    // off at the end, and the letters between them stay.
    EXPECT_EQ(width(std::string("a\0b\xff\xe6\x9c", 6)), width("a?b???"));
}

TEST_F(Text, AParagraphWithoutEndIsCut) {
    const std::string page = std::string(9000, 'a') + "\n", pages = page + page + page;
    EXPECT_EQ(TextLayout({pages, {}}, Format("body"), 800).VisibleBytes(), pages.size());
    // The limit holds for a paragraph, not for the text: three of 9000 letters are shown whole
    // above, and here the first page counts in full before the long one is cut.
    EXPECT_EQ(TextLayout({page + std::string(1 << 20, 'a'), {}}, Format("body"), 800).VisibleBytes(),
              page.size() + TextLayout::kLongestParagraph);
}

TEST_F(Text, LinesAndTagsWithoutEndAreCut) {
    const auto times = [](int count, std::string_view unit) {
        std::string text;
        while (count-- > 0) text += unit;
        return text;
    };
    // A line may also end with a carriage return or the paragraph separator. A break at the end
    // opens one more, empty line, so 500 units make 501 lines; the cap takes effect only far above
    // that.
    for (const char* unit : {"\n", "a\n", "a\r", "a\u2029"}) {
        EXPECT_LE(TextLayout({times(100'000, unit), {}}, Format("body"), 800).LineCount(), 1000) << unit;
        EXPECT_EQ(TextLayout({times(500, unit), {}}, Format("body"), 800).LineCount(), 501) << unit;
    }
    TextFormat title = Format("body");
    title.maxLines = 2;
    const TextLayout twoLines({times(100'000, "a\n"), {}}, title, 800);
    EXPECT_EQ(twoLines.LineCount(), 2);
    // Two lines show "a", the break and "a": 3 bytes.
    EXPECT_EQ(twoLines.VisibleBytes(), 3u);
    // The closing tags match none of the open ones, so this loads the parser with both tags that
    // stay open and tags that find no partner.
    EXPECT_LE(ParseTags(times(100'000, "<b>a") + times(100'000, "</i>")).spans.size(), 1000u);
}

TEST_F(Text, AShortLastWordHasCompanyWhereTheTextIsCentred) {
    // With alignment 1 a lone short word at the end takes the word before it along: "serves two."
    // instead of "two.". Left-aligned text is left as it breaks, and each paragraph is treated by
    // itself. "lemonade." is long enough to stand alone, and "again." stays alone because the only
    // other word would leave the first line empty.
    const std::tuple<const char*, int, int, const char*> cases[] = {
        {"The rice serves forty. The crust serves two.", 1, 2, "serves two."},
        {"The rice serves forty. The crust serves two.", 0, 2, "two."},
        {"The rice serves forty. The crust serves two.\nServes the whole beach. Serves her right.", 1, 4,
         "Serves her right."},
        {"Find your note about the drinks. Sell lemonade.", 1, 2, "lemonade."},
        {"Supercalifragilisticexpialidocious again.", 1, 2, "again."},
    };
    for (const auto& [text, align, lines, lastLine] : cases) {
        TextFormat format = Format("story");
        format.align = align;
        const TextLayout layout({text, {}}, format, 716);
        EXPECT_EQ(layout.LineCount(), lines) << text;
        const auto end = static_cast<std::uint32_t>(std::string_view(text).size());
        // Walks back from the end for as long as the caret stays at the same height, which finds
        // where the last line begins.
        std::uint32_t begin = end;
        while (begin > 0 && layout.CaretAt(begin - 1).y == layout.CaretAt(end).y) --begin;
        EXPECT_STREQ(text + begin, lastLine) << text;
    }
}

TEST_F(Text, AnEndlessWordIsLaidOutAboutAsFastAsAPage) {
    // Repeats the unit up to 10,000 bytes and takes the fastest of three runs, as a disturbance
    // can only make a run slower.
    const auto time = [&](const std::string& unit) {
        std::string text;
        while (text.size() < 10'000) text += unit;
        double best = 1e9;  // of the processor's, so that a busy machine changes little
        for (int i = 0; i < 3; ++i) {
            const std::clock_t start = std::clock();
            const TextLayout layout({text, {}}, Format("body"), 800);
            best = std::min(best, static_cast<double>(std::clock() - start));
        }
        return best;
    };
    const double page = time("ab ");
    // None of these texts has a space to break at. The limit is relative to ordinary words on the
    // same machine, so its speed cancels out, and 20 leaves room for noise while a cost that grows
    // with the square of the length would exceed it.
    for (const char* unit : {"-", "<", "a"}) EXPECT_LT(time(unit), 20 * page) << unit;
}

TEST_F(Text, GlyphsFollowTheirLanguageAndTags) {
    // Where the first glyph lies on its page tells it from others; the last number is its alpha.
    const auto first = [&](const char* text) {
        Painter painter;
        painter.Begin({0, 0, 996, 2160});
        TextLayout(ParseTags(text), Format("body"), -1).Paint(painter, {20, 500}, Color{});
        const Vertex corner = painter.Vertices().at(0);
        return std::tuple(corner.u, corner.v, corner.color >> 24);
    };
    EXPECT_NE(first("直す"), first("直接")) << "Japanese and Chinese write this character differently";
    // The kana in the second sentence must not change the character in the first, while in "直す" it
    // stands in the same sentence and does.
    EXPECT_EQ(first("直接。直す"), first("直接"));
    EXPECT_NE(first("<i>直接</i>"), first("直接")) << "a face without italics is slanted";
    // The alpha of a colour tag applies to an emoji too, although it brings its own colours.
    EXPECT_EQ(std::get<2>(first("<color=#FFFFFF00>🏮</color>")), 0u);
    // The sign drawn for a missing character. A script whose font was not loaded would show this
    // same glyph, so each letter below has to differ from it.
    const auto box = first("\uE0FF");  // of a character that no face has
    for (const char* letter : {"Ω", "Ж", "ش", "ש", "Ա", "ক", "क", "አ", "ა", "ક", "ਕ",  "ಕ",  "ក",
                               "ກ", "ക", "က", "ଓ", "ක", "க", "క", "ހ", "ก", "ཀ", "한", "あ", "🏮"})
        EXPECT_NE(first(letter), box) << letter;
}

TEST_F(Text, TheWidestLettersAreDrawnAtAnySize) {
    TextFormat format = Format("body");
    format.style.size = 1000;
    Painter painter;
    painter.Begin({0, 0, 20000, 2160});
    TextLayout({"﷽🙂a", {}}, format, -1).Paint(painter, {20, 2000}, Color{});
    // One quad for each of the three characters; a glyph that was left out for its size would make
    // the number smaller than 12.
    EXPECT_EQ(painter.Vertices().size(), 3 * 4u);
}

TEST_F(Text, ADownloadedFontIsFoundByTheNameThatItWasGiven) {
    std::ifstream file(BINARY_DIR "/assets/fonts/EBGaramond-Regular.otf", std::ios::binary);
    // Hands over the bytes of the whole file under a name that is not the font's own.
    Fonts::Add("Harbour Hand", {std::istreambuf_iterator<char>(file), {}});
    EXPECT_TRUE(Fonts::Has("Harbour Hand"));
    const auto width = [&](const char* family) {
        TextFormat format = Format("body");
        format.style.family = family;
        return TextLayout({"He still holds it", {}}, format, -1).Size().x;
    };
    EXPECT_FLOAT_EQ(width("Harbour Hand"), width("EB Garamond"));
    // A family that is not found is still drawn in some font, so a width alone proves little: it
    // must match the font that was added and differ from another.
    EXPECT_NE(width("Harbour Hand"), width("Inter"));
}

TEST_F(Text, DamagedAndMissingFontsAreRefused) {
    const TemporaryFolder folder;
    // The temporary streams close at the end of their statements, so both files are complete
    // before Load reads them. One listed font does not exist and the other has only four bytes.
    std::ofstream(folder.path + "/fonts.txt") << "# name, source\nGone.otf from\nCut.otf from\n";
    std::ofstream(folder.path + "/Cut.otf") << "OTTO";
    testing::internal::CaptureStderr();
    // Load reports each bad font and goes on, whereas Add throws and leaves the name unknown.
    Fonts::Load(folder.path);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(testing::HasSubstr("Gone.otf is missing"), testing::HasSubstr("Cut.otf is damaged")));

    EXPECT_THROW(Fonts::Add("Broken", "this is no font"), std::runtime_error);
    EXPECT_FALSE(Fonts::Has("Broken"));
    // Still there from the first Load: loading another folder does not drop the earlier fonts.
    EXPECT_TRUE(Fonts::Has("Linux Libertine"));
    EXPECT_TRUE(Fonts::Has("Inter", U'Ж'));
    // With a character given, Has asks about that very face and does not count the fonts that
    // would step in for it.
    EXPECT_FALSE(Fonts::Has("Inter", U'河'));
    TextFormat format = Format("body");
    format.style.family = "Nobody's";
    EXPECT_GT(TextLayout({"Shown all the same", {}}, format, -1).Size().x, 100);
    EXPECT_EQ(Fonts::Style("no such style"), Fonts::Style("body"));
}

}  // namespace
}  // namespace engine
