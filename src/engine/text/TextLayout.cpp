/*
 * Lays out a text with Pango and paints it with glyphs from the atlas. The constructor repairs and
 * bounds the text, works out the look of each stretch, breaks it into lines, places the glyphs and
 * aligns the lines; later steps read what earlier ones left, so their order is fixed. Positions
 * are kept in design units, y down, and turn into pixels only in Paint. Carets, hits and links go
 * back to the shaped Pango lines, which therefore live as long as the layout. Without any font a
 * single guessed line takes their place.
 */
#include "engine/text/TextLayout.h"

#include <pango/pango.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/Utf.h"
#include "engine/render/Painter.h"
#include "engine/text/Characters.h"
#include "engine/text/Faces.h"
#include "engine/text/GlyphAtlas.h"

namespace engine {

namespace {

// Pango counts in 1024ths of a unit; this turns its numbers into design units.
constexpr float kUnit = 1.f / PANGO_SCALE;
// In Pango's units this is 102,400,000, well within an int.
constexpr float kWidest = 100000;  // what the shaper's numbers hold, with room to spare

struct FreeLayout {
    void operator()(PangoLayout* layout) const { g_object_unref(layout); }
};
using LayoutPointer = std::unique_ptr<PangoLayout, FreeLayout>;

// `begin` and `end` count in the text of the layout that gets the list, `end` not included. The
// list takes over the attribute, so callers must not free it.
void AddAttribute(PangoAttrList* list, PangoAttribute* attribute, std::size_t begin, std::size_t end) {
    attribute->start_index = static_cast<guint>(begin);
    attribute->end_index = static_cast<guint>(end);
    pango_attr_list_insert(list, attribute);
}

// The shaper takes only UTF-8 and stops at a NUL. Byte for byte, so that spans and carets keep their places.
void MakeShapeable(std::string& text) {
    const char* const end = text.data() + text.size();
    // The check leaves `bad` at the first byte it refuses. That byte becomes "?" and the check
    // goes on from there, so one bad byte costs one "?" and the length stays the same.
    for (const char* bad = text.data(); !g_utf8_validate(bad, end - bad, &bad);) text[bad - text.data()] = '?';
}

// Texts come from outside, and the time to lay one out grows with the square of a paragraph's length and of the number
// of paragraphs. Of what stands behind the last line that is shown, only that it is there matters.
void EndEndlessText(std::string& text, int maxLines) {
    // The charge for each paragraph bounds their number as well as the bytes: empty ones cost 101
    // each, so the room is used up after 991 of them.
    constexpr std::size_t kLongestText = 100'000, kCostOfParagraph = 100, kMostOnLine = 2000;  // bytes
    // With three lines allowed, a paragraph keeps at most 6000 bytes, or fewer if
    // kLongestParagraph is smaller.
    const std::size_t longest =
        maxLines > 0 ? std::min(TextLayout::kLongestParagraph, maxLines * kMostOnLine) : TextLayout::kLongestParagraph;
    std::size_t begin = 0, room = kLongestText;
    for (int line = 1; begin < text.size(); ++line) {
        int length = 0, next = 0;
        // `length` leaves out the line break and `next` includes it.
        pango_find_paragraph_boundary(text.data() + begin, static_cast<int>(text.size() - begin), &length, &next);
        const std::size_t most = std::min(room, longest);
        const bool isEndless = static_cast<std::size_t>(length) > most;
        begin += isEndless ? most : static_cast<std::size_t>(next);
        room -= std::min(room, static_cast<std::size_t>(next) + kCostOfParagraph);
        // The break behind the last allowed paragraph is kept: "a\nb\nc" with two lines becomes
        // "a\nb\n", whose empty third line still tells Break that something was left out. With
        // `maxLines` 0 the count never stops the loop.
        if (isEndless || room == 0 || line == maxLines) break;
    }
    while (begin < text.size() && (text[begin] & 0xc0) == 0x80) --begin;
    // The step back above keeps the cut from splitting a character. Spans are not shortened here
    // and may reach past the new end, so their users have to clamp them.
    text.resize(begin);
}

// Chinese and Japanese share their characters, but draw many of them differently. A sentence with kana is Japanese.
void MarkJapanese(PangoAttrList* list, std::string_view text) {
    std::size_t begin = 0;
    bool kana = false;
    for (std::size_t at = 0; at < text.size();) {
        const char32_t character = core::NextCharacter(text, at);
        // This range holds both hiragana and katakana.
        kana |= character >= U'ぁ' && character <= U'ヺ';
        // `at` already stands behind the character, so the mark that ends a sentence belongs to
        // it. One kana is enough to mark the sentence; the next one starts afresh.
        const bool ends =
            at == text.size() || std::u32string_view(U"。！？\n ").find(character) != std::u32string_view::npos;
        if (!ends) continue;
        if (kana) AddAttribute(list, pango_attr_language_new(pango_language_from_string("ja")), begin, at);
        begin = at;
        kana = false;
    }
}

// For each line of a word that fills several, the rest of its run is shaped again. So the runs of such a word are
// short; and rows of signs need none of the forms that a sign takes beside others, which take longest.
void DivideEndlessWords(PangoAttrList* list, std::string_view text) {
    constexpr std::size_t kRun = 60;             // characters
    constexpr unsigned char kIdeographs = 0xe3;  // from this first byte on a line may end behind every character
    std::size_t begin = 0;
    // Goes one step past the end, where a pretended space closes the last word.
    for (std::size_t at = 0; at <= text.size(); ++at) {
        const auto byte = static_cast<unsigned char>(at < text.size() ? text[at] : ' ');
        if (byte > ' ' && byte < kIdeographs) continue;
        // Compares bytes, which is cheap; the characters are counted only for words that pass.
        if (at > begin + 2 * kRun) {
            const std::vector<std::uint32_t> starts = CharacterStarts(text.substr(begin, at - begin));
            const std::size_t end = starts.size() - 1;
            // Any attribute divides; this one says what holds anyway.
            for (std::size_t i = 0; i < end; i += 2 * kRun)
                AddAttribute(list, pango_attr_fallback_new(TRUE), begin + starts[i],
                             begin + starts[std::min(i + kRun, end)]);
            AddAttribute(list, pango_attr_font_features_new("calt=0"), begin, at);
        }
        while (at + 1 < text.size() && (text[at + 1] & 0xc0) == 0x80) ++at;
        // The next word starts behind the whole character, whose later bytes were skipped above.
        begin = at + 1;
    }
}

// Units from the left end of a line to where this byte begins.
float PlaceOf(const PangoLayoutLine& line, std::size_t byte) {
    int x = 0;
    // `byte` counts in the layout's own text. That is the same as the whole text only for lines of
    // `all`, whose offset is 0.
    pango_layout_line_index_to_x(const_cast<PangoLayoutLine*>(&line), static_cast<int>(byte), false, &x);
    return static_cast<float>(x) * kUnit;
}

// A relative size starts from the style, not from a span around it: 50% inside 200% of a 36 style
// is 18.
float SizeOf(const TextSpan& span, const TextFormat& format) {
    return span.relative ? span.size * format.style.size : span.size;
}

}  // namespace

// Everything a layout has worked out. Glyphs and strokes stand in line order, and a line's share
// ends where that of the next line begins, so lines must be placed in order.
struct TextLayout::Lines {
    // Glyphs that share a face and a size; `bold` and `italic` are what was asked for, and the
    // atlas decides whether the face already has it.
    struct Run {
        std::uint16_t face = 0;
        bool bold = false, italic = false;
        float size = 0;
    };
    struct Look {  // what the spans over a byte add up to
        Color color;
        float size = 0;
        bool colored = false, underlined = false, bold = false, italic = false;
        // 0, 1 and 2 are start, middle and end; AlignLines swaps the outer two for text that runs
        // from the right.
        int align = 0;
        int link = -1;  // number of its span
    };
    struct Placed {
        float x = 0, y = 0;  // of the pen, from the start of the line and its baseline, y down
        std::uint32_t glyph = 0, byte = 0;
        std::uint32_t run = 0, look = 0;
    };
    // A filled bar, used for underlines. `top` counts down from the baseline, so a negative one
    // begins above it.
    struct Stroke {
        float left = 0, right = 0, top = 0, thickness = 0;
        std::uint32_t byte = 0;
        std::uint32_t look = 0;
    };
    struct Line {
        // Borrowed from `all` or `last`; it must not be released here.
        PangoLayoutLine* shaped = nullptr;  // null without any font
        std::uint32_t offset = 0;           // of its layout in the text
        std::uint32_t begin = 0, end = 0;   // bytes of the text
        float left = 0, top = 0, width = 0, height = 0, baseline = 0;
        std::uint32_t firstGlyph = 0, firstStroke = 0;
    };

    RichText text;
    TextFormat format;
    // Negative means that no width was given.
    float width = -1;
    LayoutPointer all, last;  // the last line has one of its own when it ends with "…"
    std::vector<Line> lines;
    std::vector<Placed> glyphs;
    std::vector<Stroke> strokes;
    std::vector<Run> runs;
    std::vector<Look> looks;
    // Sorted, without repeats and beginning with 0; entry i says where `looks[i]` starts.
    std::vector<std::uint32_t> lookFrom;  // first byte of each look
    Vec2 size;
    // The text behind this byte is hidden by the "…".
    std::uint32_t visible = 0;
    // Found on the first call of NaturalWidth; negative until then.
    mutable float natural = -1;
    // Pixels a unit at the last painting, as asked for and as drawn.
    mutable float askedScale = 0, drawnScale = 0;

    LayoutPointer Shape(std::string_view part, std::uint32_t offset) const;
    void Break();
    void AccompanyLastWords();
    std::optional<std::uint32_t> CompanyOf(const PangoLayoutLine& last, const PangoLayoutLine& before) const;
    std::size_t WholeWordsOf(const Line& line) const;
    void ShortenLastLine();
    void FindLooks();
    std::uint32_t LookAt(std::uint32_t byte) const;
    void Place(Line& line);
    void PlaceRun(Line& line, const PangoGlyphItem& item, float& pen, float& tallest);
    void AlignLines();
    void GuessWithoutFonts();
    float ScaleFor(float asked, Painter& painter) const;
    const Line& LineAt(std::uint32_t byte) const;
    // Whether every paragraph stands on one line of its own, whole.
    bool Unbroken() const {
        // "a\nb" has one break and needs two lines; any more means that a paragraph was wrapped.
        return !last && std::count(text.plain.begin(), text.plain.end(), '\n') + 1 == std::ssize(lines);
    }
};

// `offset` is where the part starts in the whole text, by which the spans count.
LayoutPointer TextLayout::Lines::Shape(std::string_view part, std::uint32_t offset) const {
    LayoutPointer layout(pango_layout_new(Faces::Context()));
    PangoFontDescription* description = Faces::Description(format.style);
    pango_layout_set_font_description(layout.get(), description);
    pango_font_description_free(description);
    // Breaks between words, and inside a word only when it doesn't fit on a line.
    pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
    if (part.find('\t') != part.npos) {  // an indent of one em
        PangoTabArray* const tabs =
            pango_tab_array_new_with_positions(1, FALSE, PANGO_TAB_LEFT, static_cast<int>(format.style.size / kUnit));
        // The layout keeps its own copy, as it does of the font description, so both are freed
        // here.
        pango_layout_set_tabs(layout.get(), tabs);
        pango_tab_array_free(tabs);
    }
    // One unit more than asked, so that a text fits into the width that it was measured to need.
    if (width >= 0)
        pango_layout_set_width(layout.get(), static_cast<int>(std::ceil(std::min(width, kWidest) / kUnit)) + 1);
    pango_layout_set_text(layout.get(), part.data(), static_cast<int>(part.size()));

    PangoAttrList* attributes = pango_attr_list_new();
    // Keeps Pango from adding a hyphen where it breaks a word, as the text has none there.
    AddAttribute(attributes, pango_attr_insert_hyphens_new(FALSE), 0, part.size());
    MarkJapanese(attributes, part);
    DivideEndlessWords(attributes, part);
    if (format.letterSpacing != 0)
        AddAttribute(attributes, pango_attr_letter_spacing_new(std::lround(format.letterSpacing / kUnit)), 0,
                     part.size());
    // On a space this value replaces the letter spacing instead of adding to it, so it holds both:
    // 1 and 3 give 4.
    if (format.wordSpacing != 0) {
        const int spacing = static_cast<int>(std::lround((format.letterSpacing + format.wordSpacing) / kUnit));
        for (std::size_t i = part.find(' '); i != std::string_view::npos; i = part.find(' ', i + 1))
            AddAttribute(attributes, pango_attr_letter_spacing_new(spacing), i, i + 1);
    }
    for (const TextSpan& span : text.spans) {
        // The part may be a single shortened line, so spans outside it are skipped and the others
        // cut to its bounds.
        if (span.end <= offset || span.begin >= offset + part.size()) continue;
        // Only what changes the shapes or widths goes to Pango. Colours, underlines, links and
        // alignment stay null here and are taken from the looks.
        PangoAttribute* attribute = nullptr;
        if (span.kind == TextSpan::Bold) attribute = pango_attr_weight_new(PANGO_WEIGHT_SEMIBOLD);
        if (span.kind == TextSpan::Italic) attribute = pango_attr_style_new(PANGO_STYLE_ITALIC);
        if (span.kind == TextSpan::SizeOf)
            attribute = pango_attr_size_new_absolute(static_cast<int>(std::lround(SizeOf(span, format) / kUnit)));
        if (attribute)
            AddAttribute(attributes, attribute, std::max(span.begin, offset) - offset,
                         std::min<std::size_t>(span.end - offset, part.size()));
    }
    pango_layout_set_attributes(layout.get(), attributes);
    pango_attr_list_unref(attributes);
    return layout;
}

// Fills `lines` and `visible`. It needs the looks, because AccompanyLastWords asks how a line is
// aligned.
void TextLayout::Lines::Break() {
    all = Shape(text.plain, 0);
    const bool oneLine = !format.wrap && format.maxLines > 0 && width >= 0;
    // Shape has set the width for wrapping; without wrapping it must not apply.
    if (!format.wrap) pango_layout_set_width(all.get(), -1);
    // Before the lines are read, since new attributes make Pango break the text again and drop its
    // old lines.
    if (format.wrap && width >= 0) AccompanyLastWords();
    for (GSList* each = pango_layout_get_lines_readonly(all.get()); each; each = each->next) {
        PangoLayoutLine* line = static_cast<PangoLayoutLine*>(each->data);
        lines.push_back({line, 0, static_cast<std::uint32_t>(line->start_index),
                         static_cast<std::uint32_t>(line->start_index + line->length)});
    }
    // Right as long as nothing is shortened; ShortenLastLine lowers it.
    visible = static_cast<std::uint32_t>(text.plain.size());
    if (format.maxLines <= 0 || width < 0) return;
    bool tooLong = lines.size() > static_cast<std::size_t>(format.maxLines);
    // Without wrapping a single line can be too wide although the number of lines is right, so its
    // extent is measured as well.
    if (!tooLong && oneLine) {
        PangoRectangle extents;
        pango_layout_line_get_extents(lines.back().shaped, nullptr, &extents);
        tooLong = extents.width * kUnit > width + 0.01f;
    }
    if (tooLong) ShortenLastLine();
}

// A centred paragraph that ends in one short word looks as if that had been forgotten. Words of the line before join
// it; never so that there are more lines.
void TextLayout::Lines::AccompanyLastWords() {
    // Borrowed from the layout, which would drop it when other attributes are set; hence the extra
    // reference further down.
    PangoAttrList* const given = pango_layout_get_attributes(all.get());
    PangoAttrList* together = nullptr;
    // Looks at neighbouring pairs. The changes are only collected here, because setting them would
    // free the very lines that are being walked.
    for (GSList* each = pango_layout_get_lines_readonly(all.get()); each->next; each = each->next) {
        const auto* const last = static_cast<PangoLayoutLine*>(each->next->data);
        const GSList* const after = each->next->next;
        // Goes on only if `last` ends its paragraph and is not also its first line.
        if (last->is_paragraph_start || (after && !static_cast<PangoLayoutLine*>(after->data)->is_paragraph_start))
            continue;
        const auto from = CompanyOf(*last, *static_cast<PangoLayoutLine*>(each->data));
        if (!from) continue;
        if (!together) together = pango_attr_list_copy(given);
        // Forbids breaks from the first joining word to the end, so that the whole group moves to
        // the last line together.
        AddAttribute(together, pango_attr_allow_breaks_new(FALSE), *from, last->start_index + last->length);
    }
    if (!together) return;
    const int count = pango_layout_get_line_count(all.get());
    pango_attr_list_ref(given);
    pango_layout_set_attributes(all.get(), together);
    // All or nothing: if the text as a whole needs more lines, each paragraph goes back to how it
    // was.
    if (pango_layout_get_line_count(all.get()) > count) pango_layout_set_attributes(all.get(), given);
    pango_attr_list_unref(given);
    pango_attr_list_unref(together);
}

// Where the words begin that are to stand on the last line; nothing when it is well as it is.
std::optional<std::uint32_t> TextLayout::Lines::CompanyOf(const PangoLayoutLine& last,
                                                          const PangoLayoutLine& before) const {
    const std::string_view plain = text.plain;
    // Without the spaces at its end, which would otherwise pass for a gap between two words.
    const auto wordsOf = [&](const PangoLayoutLine& line) {
        const std::string_view words = plain.substr(line.start_index, line.length);
        return words.substr(0, words.find_last_not_of(' ') + 1);
    };
    // Only a centred line with a single word needs company.
    if (looks[LookAt(last.start_index)].align != 1 || wordsOf(last).find(' ') != plain.npos) return {};
    // A last line that fills a quarter of the width counts as long enough.
    const float least = width / 4;
    const float length = std::abs(PlaceOf(last, last.start_index + last.length) - PlaceOf(last, last.start_index));
    if (length >= least) return {};
    const std::string_view words = wordsOf(before);
    const float end = PlaceOf(before, before.start_index + words.size());
    // Takes words from the right until the quarter is reached. With a width of 400, a last word of
    // 40 and words of 30 and 50 before it, the first gives about 70, the second more than 100, so
    // both move. A space at byte 0 ends the search, as `space - 1` would wrap around. Distances
    // are absolute because text may run from the right.
    for (std::size_t space = words.rfind(' '); space != plain.npos && space > 0; space = words.rfind(' ', space - 1))
        if (length + std::abs(end - PlaceOf(before, before.start_index + space)) >= least)
            return before.start_index + space + 1;
    return {};
}

// The bytes of a line that leave room for "…" and end with a word; 0 when those would fill less than half of it.
std::size_t TextLayout::Lines::WholeWordsOf(const Line& line) const {
    const std::string_view shown = std::string_view(text.plain).substr(line.begin, line.end - line.begin);
    // Tries shorter and shorter beginnings, each ending before a space.
    for (std::size_t space = shown.rfind(' '); space != shown.npos; space = shown.rfind(' ', space)) {
        // Also drops punctuation before the gap, so that "one, two" is cut to "one…" and not
        // "one,…". `space` is then the last byte that is kept.
        space = shown.find_last_not_of(" .,;:", space);
        if (space == shown.npos) break;
        // Arabic and Hebrew begin at the right end.
        const float reached =
            std::abs(PlaceOf(*line.shaped, line.begin + space + 1) - PlaceOf(*line.shaped, line.begin));
        // One em is reserved for the "…". With a width of 300 and a size of 36, words that reach
        // 250 are taken; if the first that fit reach only 140, the answer is 0 and the shaper cuts
        // inside the next word instead.
        if (reached + format.style.size <= width) return reached * 2 >= width ? space + 1 : 0;
    }
    return 0;
}

// Shapes the last permitted line again in a layout of its own. `all` stays alive, since the lines
// before it still point there.
void TextLayout::Lines::ShortenLastLine() {
    lines.resize(std::min(lines.size(), static_cast<std::size_t>(format.maxLines)));
    Line& line = lines.back();
    const std::size_t paragraphEnd = std::min(text.plain.find_first_of("\r\n", line.begin), text.plain.size());
    // Up to the end of the paragraph, more than the line held, so that the shaper sees there is
    // too much and can fill the line.
    std::string rest = text.plain.substr(line.begin, paragraphEnd - line.begin);
    // The shaper shortens what is too long by itself; a line that fits only has to say that others follow.
    const std::size_t words = line.end < paragraphEnd || !format.wrap ? WholeWordsOf(line) : 0;
    if (words > 0) rest.resize(words);
    // If the shaper has to cut anyway, this "…" falls into the part it hides, so two don't show.
    if (words > 0 || paragraphEnd < text.plain.size()) rest += "…";
    // The new layout counts its bytes from 0, so the line's start goes along to find the right
    // spans.
    last = Shape(rest, line.begin);
    pango_layout_set_width(last.get(), static_cast<int>(std::min(width, kWidest) / kUnit) + 1);
    // For Pango, height 0 means exactly one line for the whole layout.
    pango_layout_set_height(last.get(), 0);
    pango_layout_set_ellipsize(last.get(), PANGO_ELLIPSIZE_END);
    line.shaped = pango_layout_get_line_readonly(last.get(), 0);
    line.offset = line.begin;
    line.end = static_cast<std::uint32_t>(words > 0 ? line.begin + words : paragraphEnd);
    visible = line.end;
    // If the shaper put in a "…" of its own, its run starts at the first hidden byte, and
    // `visible` goes back to there.
    for (GSList* each = line.shaped->runs; each; each = each->next) {
        const PangoItem* item = static_cast<PangoGlyphItem*>(each->data)->item;
        if (item->analysis.flags & PANGO_ANALYSIS_FLAG_IS_ELLIPSIS)
            visible = std::min(visible, line.offset + static_cast<std::uint32_t>(item->offset));
    }
}

// The look changes where a span begins or ends. Of two that say different things, the one that was opened later holds.
void TextLayout::Lines::FindLooks() {
    // For "ab<b>cd</b>e" the starts become 0, 2 and 4, and the look from 2 is bold.
    lookFrom = {0};
    for (const TextSpan& span : text.spans) lookFrom.insert(lookFrom.end(), {span.begin, span.end});
    std::sort(lookFrom.begin(), lookFrom.end());
    lookFrom.erase(std::unique(lookFrom.begin(), lookFrom.end()), lookFrom.end());
    const TextStyle& style = format.style;
    looks.assign(lookFrom.size(),
                 {.color = {}, .size = style.size, .bold = style.bold, .italic = style.italic, .align = format.align});
    for (const TextSpan& span : text.spans) {
        // Stops without a check of the index, because the end of each span is itself among the
        // starts.
        for (std::uint32_t i = LookAt(span.begin); lookFrom[i] < span.end; ++i) {
            Look& look = looks[i];
            // Bold, italic and underline only add up, while colour, size, alignment and link are
            // overwritten by later spans.
            look.bold |= span.kind == TextSpan::Bold;
            look.italic |= span.kind == TextSpan::Italic;
            look.underlined |= span.kind == TextSpan::Underline;
            look.colored |= span.kind == TextSpan::ColorOf;
            if (span.kind == TextSpan::ColorOf) look.color = span.color;
            if (span.kind == TextSpan::SizeOf) look.size = SizeOf(span, format);
            if (span.kind == TextSpan::Align) look.align = span.align;
            if (span.kind == TextSpan::Link) look.link = static_cast<int>(&span - text.spans.data());
        }
    }
}

// Since the first start is 0, the subtraction can't go below zero. With starts 0, 2 and 4, byte 3
// gives look 1.
std::uint32_t TextLayout::Lines::LookAt(std::uint32_t byte) const {
    return static_cast<std::uint32_t>(std::upper_bound(lookFrom.begin(), lookFrom.end(), byte) - lookFrom.begin() - 1);
}

// Adds one run and its glyphs, moving `pen` on by their advances. A run without a font is left out
// and takes no room.
void TextLayout::Lines::PlaceRun(Line& line, const PangoGlyphItem& item, float& pen, float& tallest) {
    PangoFont* font = item.item->analysis.font;
    if (!font) return;
    const std::uint32_t start = line.offset + static_cast<std::uint32_t>(item.item->offset);
    Run run;
    run.face = Faces::Number(font);
    // The first byte speaks for the run: size, weight and slant were given to Pango as attributes,
    // and it splits runs where they change.
    const Look& first = looks[LookAt(start)];
    run.size = first.size;
    run.bold = first.bold;
    run.italic = first.italic;
    tallest = std::max(tallest, run.size);
    runs.push_back(run);

    const Face& face = Faces::At(run.face);
    for (int i = 0; i < item.glyphs->num_glyphs; ++i) {
        const PangoGlyphInfo& info = item.glyphs->glyphs[i];
        // Clusters count from the start of the run's item, hence the sum.
        const std::uint32_t byte = start + static_cast<std::uint32_t>(item.glyphs->log_clusters[i]);
        // Looked up for each glyph, because a colour, a link or an underline may change within a
        // run.
        const std::uint32_t look = LookAt(byte);
        const float advance = info.geometry.width * kUnit;
        // An empty glyph still moves the pen and is still underlined; it just isn't drawn.
        if (info.glyph != PANGO_GLYPH_EMPTY) {
            // A character that no face has comes as its code; glyph 0 is the box that stands for it.
            const std::uint32_t glyph = info.glyph & PANGO_GLYPH_UNKNOWN_FLAG ? 0 : info.glyph;
            glyphs.push_back({pen + info.geometry.x_offset * kUnit, info.geometry.y_offset * kUnit, glyph, byte,
                              static_cast<std::uint32_t>(runs.size() - 1), look});
        }
        if (looks[look].underlined) {
            // Joins strokes that touch and have the same look, so that an underline is one bar
            // instead of a piece for each glyph. The first condition keeps it from growing out of
            // the line before.
            const bool goesOn = strokes.size() > line.firstStroke && strokes.back().look == look &&
                                std::abs(strokes.back().right - pen) < 0.01f;
            if (goesOn)
                strokes.back().right = pen + advance;
            else
                strokes.push_back(
                    {pen, pen + advance, face.underlineTop * run.size, face.underlineThickness * run.size, byte, look});
        }
        pen += advance;
    }
}

void TextLayout::Lines::Place(Line& line) {
    line.firstGlyph = static_cast<std::uint32_t>(glyphs.size());
    line.firstStroke = static_cast<std::uint32_t>(strokes.size());
    float tallest = 0;
    // The line's width serves as the pen, so it ends up as the sum of the advances.
    for (GSList* each = line.shaped->runs; each; each = each->next)
        PlaceRun(line, *static_cast<PangoGlyphItem*>(each->data), line.width, tallest);
    // An empty line has no runs and gets the height of the style.
    if (tallest == 0) tallest = format.style.size;

    // Lines are as high as the style says, whatever faces stand in them; only larger letters make one higher.
    line.height = format.style.lineHeight * std::max(1.f, tallest / format.style.size);
    // The face of the style, not those of the runs, so that a character from another face doesn't
    // shift the baseline.
    const Face& face = Faces::For(format.style);
    const float ascent = std::round(face.ascent * tallest), descent = std::round(face.descent * tallest);
    line.top = size.y;
    // Centres the letters in the line: with a height of 52, an ascent of 35 and a descent of 9,
    // the baseline lies 4 + 35 = 39 below the top.
    line.baseline = line.top + (line.height - ascent - descent) / 2 + ascent;
    size.y += line.height;
    size.x = std::max(size.x, line.width);
}

// Changes nothing but `left`, so SetWidth can call it again without new shaping.
void TextLayout::Lines::AlignLines() {
    // Without a width the widest line sets the room, which is known only after all lines are
    // placed.
    const float room = width >= 0 ? width : size.x;
    for (Line& line : lines) {
        // A tab may stand before the tag that aligns the paragraph, so the look is taken from
        // behind it.
        const bool indented = line.begin + 1 < text.plain.size() && text.plain[line.begin] == '\t';
        int align = looks[LookAt(line.begin + (indented ? 1 : 0))].align;
        const bool fromRight =
            line.shaped && pango_layout_line_get_resolved_direction(line.shaped) == PANGO_DIRECTION_RTL;
        // For text that runs from the right, 0 becomes 2 and 2 becomes 0; the middle stays.
        if (fromRight && align != 1) align = 2 - align;
        // With 200 units to spare the line starts at 0, 100 or 200. A line wider than the room
        // gets a negative start when centred.
        line.left = (room - line.width) * align / 2;
    }
}

// Half an em a character, so that logic which only measures can run; a bar shows where the text would stand.
void TextLayout::Lines::GuessWithoutFonts() {
    // Counts the bytes that begin a character. Ten of them at size 36 give a width of 180, all on
    // one line even if the text has breaks.
    const auto characters =
        std::count_if(text.plain.begin(), text.plain.end(), [](char c) { return (c & 0xc0) != 0x80; });
    Line line;
    line.end = visible = static_cast<std::uint32_t>(text.plain.size());
    line.width = size.x = characters * format.style.size / 2;
    line.height = size.y = format.style.lineHeight;
    line.baseline = line.height / 2;
    lines.push_back(line);
    // The bar is half an em thick and lies centred on the baseline, which is the middle of the
    // line here.
    strokes.push_back({0, line.width, -format.style.size / 4, format.style.size / 2, 0, 0});
}

// The search starts at the second line, so there is always one to step back to. The byte of a line
// break belongs to the line before it. There must be at least one line.
const TextLayout::Lines::Line& TextLayout::Lines::LineAt(std::uint32_t byte) const {
    const auto after = std::upper_bound(lines.begin() + 1, lines.end(), byte,
                                        [](std::uint32_t b, const Line& line) { return b < line.begin; });
    return *std::prev(after);
}

TextLayout::TextLayout(RichText text, TextFormat format, float width) : lines(std::make_unique<Lines>()) {
    lines->text = std::move(text);
    lines->format = std::move(format);
    lines->width = width;
    // First, because the search for paragraphs and the shaper both need valid UTF-8.
    MakeShapeable(lines->text.plain);
    EndEndlessText(lines->text.plain, lines->format.maxLines);
    // Before Break, which reads the looks.
    lines->FindLooks();
    if (Faces::Any()) {
        lines->Break();
        for (Lines::Line& line : lines->lines) lines->Place(line);
    } else {
        lines->GuessWithoutFonts();
    }
    lines->AlignLines();
}

TextLayout::~TextLayout() = default;

// Tries to keep the shaped lines. On false nothing has changed and the caller needs a new layout
// for this width.
bool TextLayout::SetWidth(float width) {
    if (width == lines->width) return true;
    // Such a text has the same lines at any width, even a smaller one than it needs.
    const bool cannotBreak = !lines->format.wrap && lines->format.maxLines <= 0;
    // Otherwise each paragraph must stand whole on one line and still fit.
    if (!cannotBreak && (!lines->Unbroken() || (width >= 0 && lines->size.x > width))) return false;
    lines->width = width;
    lines->AlignLines();
    return true;
}

Vec2 TextLayout::Size() const { return lines->size; }

// The width the text would take if nothing were wrapped or cut. If the lines are broken, a second
// layout without limits is made to measure it, and the result is kept.
float TextLayout::NaturalWidth() const {
    if (lines->natural < 0) {
        TextFormat format = lines->format;
        format.maxLines = 0;
        lines->natural = lines->Unbroken() ? lines->size.x : TextLayout(lines->text, format, -1).Size().x;
    }
    return lines->natural;
}

int TextLayout::LineCount() const { return static_cast<int>(lines->lines.size()); }

std::uint32_t TextLayout::VisibleBytes() const { return lines->visible; }

Vec2 TextLayout::CaretAt(std::uint32_t byte) const {
    // A byte past the end gives the place behind the last character.
    byte = std::min(byte, static_cast<std::uint32_t>(lines->text.plain.size()));
    const Lines::Line& line = lines->LineAt(byte);
    int x = 0;
    if (line.shaped)
        pango_layout_line_index_to_x(line.shaped, static_cast<int>(std::min(byte, line.end) - line.offset), FALSE, &x);
    // `y` counts down from the top of the layout, and the caret is centred in the line even if
    // larger letters make that line higher.
    return {line.left + x * kUnit, line.top + (line.height - CaretHeight()) / 2};
}

float TextLayout::CaretHeight() const { return std::round(lines->format.style.size * 1.2f); }

std::uint32_t TextLayout::ByteAt(Vec2 point) const {
    // Above the text the first line counts, below it the last, so a click anywhere finds a place.
    const Lines::Line* line = &lines->lines.front();
    for (const Lines::Line& each : lines->lines)
        if (point.y >= each.top) line = &each;
    if (!line->shaped) return line->begin;
    int byte = 0, trailing = 0;
    // Gives the character at this place and, in `trailing`, how far to move on if the point is
    // nearer to its far edge.
    pango_layout_line_x_to_index(line->shaped, static_cast<int>((point.x - line->left) / kUnit), &byte, &trailing);
    std::size_t found = line->offset + static_cast<std::size_t>(byte);
    const std::string& text = lines->text.plain;
    // `trailing` counts characters from the start of the one that was hit to its end.
    for (; trailing > 0 && found < text.size(); --trailing) core::NextCharacter(text, found);
    // Never behind the "…", where the caret would stand in hidden text.
    return std::min(static_cast<std::uint32_t>(found), lines->visible);
}

// Unlike ByteAt, the point has to lie within a line's own width. The string belongs to the layout
// and lives no longer than it.
const std::string* TextLayout::LinkAt(Vec2 point) const {
    for (const Lines::Line& line : lines->lines) {
        const bool inside = point.y >= line.top && point.y < line.top + line.height && point.x >= line.left &&
                            point.x < line.left + line.width;
        if (!inside || !line.shaped) continue;
        int byte = 0;
        if (!pango_layout_line_x_to_index(line.shaped, static_cast<int>((point.x - line.left) / kUnit), &byte, nullptr))
            return nullptr;
        const int link = lines->looks[lines->LookAt(line.offset + static_cast<std::uint32_t>(byte))].link;
        // `link` is a position in the list of spans, -1 where there is none.
        return link < 0 ? nullptr : &lines->text.spans[link].link;
    }
    return nullptr;
}

// Glyphs drawn anew for each frame of a growing pop-up would fill the atlas for nothing.
float TextLayout::Lines::ScaleFor(float asked, Painter& painter) const {
    // Nothing may be stretched for an exact painter, and the remembered scales stay as they are.
    if (painter.exact) return asked;
    const bool near = drawnScale > 0 && asked > drawnScale * 0.7f && asked < drawnScale * 1.3f;
    // A scale asked for twice in a row has come to rest and is drawn exactly. While it still moves
    // within about 30 percent, the old glyphs are stretched.
    if (asked == askedScale || !near) drawnScale = asked;
    askedScale = asked;
    // Without another frame the text would stay stretched after the movement ends. Going from 1 to
    // 1.1 and staying there, this frame stretches and the next is exact.
    if (drawnScale != asked) painter.AskForAnother();
    return drawnScale;
}

// Paints what begins before `bytes`, so a text can appear bit by bit without moving. With
// `bottom`, the colour runs from `color` at the top of the layout to `bottom` at its end.
void TextLayout::Paint(Painter& painter, Vec2 topLeft, const Color& color, std::uint32_t bytes,
                       const Color* bottom) const {
    const Affine toWorld = painter.ToWorld();
    const Vec2 pixels = painter.PixelScale();
    const float across = toWorld.a * pixels.x, up = toWorld.d * pixels.y;
    // Upright means neither turned nor mirrored, and scaled alike both ways to within 0.2 percent;
    // only then can glyphs be matched to whole pixels.
    const bool upright = toWorld.b == 0 && toWorld.c == 0 && up > 0 && std::abs(across - up) < up * 0.002f;
    // For turned or uneven text, the root of the area's growth serves as a middle scale.
    const float asked = upright ? up : std::sqrt(std::abs(toWorld.Determinant())) * pixels.y;
    // Written this way round so that NaN leaves too.
    if (!(asked > 0)) return;
    const float scale = lines->ScaleFor(asked, painter);
    const Affine fromPixels{1 / pixels.x, 0, 0, 1 / pixels.y, painter.World().x, painter.World().y};
    const auto shade = [&](const Color& own, float y) {
        return bottom ? Lerp(own, *bottom, std::clamp(y / std::max(1.f, lines->size.y), 0.f, 1.f)) : own;
    };

    painter.Push();
    bool movedToPixels = false;
    // Strokes are drawn in the text's own units and sharp glyphs in pixels; the transform changes
    // only when the kind does.
    const auto move = [&](bool toPixels) {
        if (toPixels != movedToPixels) painter.Move(toPixels ? fromPixels : toWorld);
        movedToPixels = toPixels;
    };
    for (std::size_t n = 0; n < lines->lines.size(); ++n) {
        const Lines::Line& line = lines->lines[n];
        // Lines are in the order of the text, so all later ones begin behind the limit too.
        if (line.begin >= bytes) break;
        // Letters may reach out of their line, but not by more than its height.
        const Vec2 low = toWorld({topLeft.x + line.left - line.height, topLeft.y - line.top - line.height * 2});
        const Vec2 high =
            toWorld({topLeft.x + line.left + line.width + line.height, topLeft.y - line.top + line.height});
        // Two corners bound the line only while it is upright, so turned text is not tested.
        if (upright && !painter.Visible({low.x, low.y, high.x - low.x, high.y - low.y})) continue;

        const bool isLast = n + 1 == lines->lines.size();
        const std::size_t endStroke = isLast ? lines->strokes.size() : lines->lines[n + 1].firstStroke;
        const std::size_t endGlyph = isLast ? lines->glyphs.size() : lines->lines[n + 1].firstGlyph;
        // Strokes come before the glyphs of the line, so letters lie over their underline.
        for (std::size_t i = line.firstStroke; i < endStroke; ++i) {
            const Lines::Stroke& stroke = lines->strokes[i];
            if (stroke.byte >= bytes) continue;
            const Lines::Look& look = lines->looks[stroke.look];
            move(false);
            // The world's y goes up and the layout's down, so this is the lower edge of the bar.
            const float y = topLeft.y - line.baseline - stroke.top - stroke.thickness;
            painter.Fill({topLeft.x + line.left + stroke.left, y, stroke.right - stroke.left, stroke.thickness},
                         look.colored ? look.color.WithAlpha(look.color.a * color.a) : shade(color, line.baseline));
        }

        const Vec2 start = painter.ToPixels(toWorld({topLeft.x + line.left, topLeft.y - line.baseline}));
        // Rounded once for the whole line, so that its letters stand level and their horizontal
        // edges stay crisp.
        const float baseline = std::round(start.y);
        for (std::size_t i = line.firstGlyph; i < endGlyph; ++i) {
            const Lines::Placed& placed = lines->glyphs[i];
            if (placed.byte >= bytes) continue;
            const Lines::Run& run = lines->runs[placed.run];
            const float size = std::min(run.size * scale, GlyphAtlas::kLargest);
            // False when the glyph is larger than the atlas allows or the scale is still moving;
            // it is then stretched.
            const bool sharp = upright && size == run.size * asked;
            const float pen = start.x + placed.x * asked;
            // Rounds to the nearest quarter of a pixel. A pen at 10.3 gives column 10 and phase 1,
            // one at 10.9 gives column 11 and phase 0.
            const float column = std::floor(pen + 0.5f / GlyphAtlas::kPhases);
            const int phase =
                sharp ? static_cast<int>((pen + 0.5f / GlyphAtlas::kPhases - column) * GlyphAtlas::kPhases) : 0;
            const Glyph& glyph = GlyphAtlas::Get(run.face, placed.glyph, size, phase, run.bold, run.italic);
            if (!glyph.page) continue;

            Rect area{column + glyph.left, baseline - std::round(placed.y * asked) + glyph.top - glyph.height,
                      static_cast<float>(glyph.width), static_cast<float>(glyph.height)};
            // In design units from the top of the layout, as `shade` expects.
            float top = line.baseline - glyph.top / scale, height = glyph.height / scale;
            if (!sharp) {
                // Design units for one pixel of the atlas: a size of 36 drawn at 72 gives 0.5. The
                // area is then in the text's units, so it goes with the other transform.
                const float unit = run.size / size;
                area = {topLeft.x + line.left + placed.x + glyph.left * unit,
                        topLeft.y - line.baseline - placed.y + (glyph.top - glyph.height) * unit, glyph.width * unit,
                        glyph.height * unit};
            }
            move(sharp);
            const Lines::Look& look = lines->looks[placed.look];
            Painter::Paint paint;
            paint.program = glyph.colored ? Program::Sprite : Program::Text;
            // Declared out here because `paint` keeps a pointer to it until the quad is drawn.
            Color below;
            if (glyph.colored) {
                // White leaves the picture's own colours as they are; only the transparency of the
                // text applies.
                paint.color = Color{1, 1, 1, look.colored ? look.color.a * color.a : color.a};
            } else if (look.colored) {
                // A colour from a tag takes no part in the gradient, but fades with the text.
                paint.color = look.color.WithAlpha(look.color.a * color.a);
            } else {
                paint.color = shade(color, top);
                if (bottom) paint.bottom = &(below = shade(color, top + height));
            }
            painter.Quad(*glyph.page,
                         {static_cast<float>(glyph.x), static_cast<float>(glyph.y), static_cast<float>(glyph.width),
                          static_cast<float>(glyph.height)},
                         area, paint);
        }
    }
    painter.Pop();
}

}  // namespace engine
