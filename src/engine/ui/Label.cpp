/*
 * Keeps a text with its format, lays it out only when asked, and draws it at the top, middle or
 * bottom of its rectangle. Setters that alter the text or its format end in Changed, which drops
 * the parsed text, the lines and the natural width and marks the layout groups around the label.
 * Parsed and LinesFor build these again when next needed. The place and the number of visible
 * characters leave the lines alone and only ask for a redraw.
 */
#include "engine/ui/Label.h"

#include "engine/ui/LayoutGroup.h"

namespace engine {

CLASS_MEMBERS(Label, Graphic, SetLiteral, Append, CharacterCount, ACCESSOR(text, Text, SetText),
              ACCESSOR(rich, Rich, SetRich), ACCESSOR(style, StyleName, SetStyleName),
              ACCESSOR(family, Family, SetFamily), ACCESSOR(fontSize, FontSize, SetFontSize),
              ACCESSOR(lineHeight, LineHeight, SetLineHeight), ACCESSOR(bold, Bold, SetBold),
              ACCESSOR(italic, Italic, SetItalic), ACCESSOR(letterSpacing, LetterSpacing, SetLetterSpacing),
              ACCESSOR(wordSpacing, WordSpacing, SetWordSpacing), ACCESSOR(align, Align, SetAlign),
              ACCESSOR(place, Place, SetPlace), ACCESSOR(wrap, Wrap, SetWrap),
              ACCESSOR(maxLines, MaxLines, SetMaxLines),
              ACCESSOR(visibleCharacters, VisibleCharacters, SetVisibleCharacters))

namespace {

// Bytes of the first `count` characters.
std::uint32_t BytesOf(std::string_view text, int count) {
    // Steps over one lead byte and then its UTF-8 continuation bytes, so no character is cut in
    // two: 2 characters of "aéb" give 1 + 2 = 3 bytes. A count beyond the end gives the whole
    // text.
    std::size_t at = 0;
    for (; at < text.size() && count > 0; --count) {
        ++at;
        while (at < text.size() && (text[at] & 0xc0) == 0x80) ++at;
    }
    return static_cast<std::uint32_t>(at);
}

}  // namespace

// --- What is shown

void Label::Changed() {
    lines.reset();
    naturalWidth = -1;
    // Must be cleared before PlainText is called below, or the bytes would be counted in the old
    // text.
    parsedKnown = false;
    visibleBytes = visibleCharacters < 0 ? ~0u : BytesOf(PlainText(), visibleCharacters);
    LayoutGroup::MarkDirty(Owner());
    Redraw();
}

template <class T>
void Label::Change(T& field, T value) {
    if (field == value) return;
    field = std::move(value);
    Changed();
}

void Label::OnCopied(const Component& original) {
    Graphic::OnCopied(original);
    const auto& from = static_cast<const Label&>(original);
    text = from.text;
    literal = from.literal;
    styleName = from.styleName;
    format = from.format;
    Changed();
}

void Label::SetText(std::string value) {
    // An equal text still counts as a change after SetLiteral, since its tags may now be obeyed.
    if (!literal && value == text) return;
    literal = false;
    text = std::move(value);
    Changed();
}

void Label::SetLiteral(std::string value) {
    if (literal && value == text) return;
    literal = true;
    text = std::move(value);
    Changed();
}

void Label::Append(std::string_view more) {
    if (more.empty()) return;
    text += more;
    Changed();
}

void Label::SetRich(bool value) { Change(rich, value); }
void Label::SetFormat(const TextFormat& value) { Change(format, value); }
void Label::SetStyleName(std::string_view name) {
    styleName = name;
    // Replaces the whole style, so a family, size, line height, bold or italic set earlier is
    // lost; spacing, alignment and wrapping lie outside the style and stay.
    Change(format.style, Fonts::Style(name));
}
void Label::SetFamily(std::string value) { Change(format.style.family, std::move(value)); }
void Label::SetFontSize(float value) { Change(format.style.size, std::clamp(value, 1.f, 1000.f)); }
void Label::SetLineHeight(float value) { Change(format.style.lineHeight, std::clamp(value, 0.f, 2000.f)); }
void Label::SetBold(bool value) { Change(format.style.bold, value); }
void Label::SetItalic(bool value) { Change(format.style.italic, value); }
void Label::SetLetterSpacing(float value) { Change(format.letterSpacing, value); }
void Label::SetWordSpacing(float value) { Change(format.wordSpacing, value); }
void Label::SetAlign(TextAlign value) { Change(format.align, static_cast<int>(value)); }
void Label::SetWrap(bool value) { Change(format.wrap, value); }
void Label::SetMaxLines(int value) { Change(format.maxLines, value); }

void Label::SetPlace(TextPlace value) {
    if (place == value) return;
    place = value;
    Redraw();
}

void Label::SetVisibleCharacters(int count) {
    if (visibleCharacters == count) return;
    visibleCharacters = count;
    visibleBytes = count < 0 ? ~0u : BytesOf(PlainText(), count);
    Redraw();
}

int Label::CharacterCount() const {
    const std::string& plain = PlainText();
    return static_cast<int>(std::count_if(plain.begin(), plain.end(), [](char c) { return (c & 0xc0) != 0x80; }));
}

const RichText& Label::Parsed() const {
    // Literal wins over rich: the text is then taken over unparsed, and its tags stay ordinary
    // characters.
    if (!parsedKnown) parsed = rich && !literal ? ParseTags(text) : RichText{text, {}};
    parsedKnown = true;
    return parsed;
}

const std::string& Label::PlainText() const { return Parsed().plain; }

// --- Measuring

const TextLayout& Label::LinesFor(float width) const {
    // A layout that can take the new width is kept, otherwise a new one replaces it. A reference
    // from Lines may therefore end with a question for another width, as it does with the next
    // change.
    if (!lines || !lines->SetWidth(width)) lines = std::make_unique<TextLayout>(Parsed(), format, width);
    return *lines;
}

const TextLayout& Label::Lines() const { return LinesFor(Transform().Width()); }

float Label::PreferredWidth() {
    if (naturalWidth < 0) {
        if (!lines) lines = std::make_unique<TextLayout>(Parsed(), format, -1);
        naturalWidth = lines->NaturalWidth();
    }
    return naturalWidth;
}

float Label::PreferredHeight(float width) { return LinesFor(width).Size().y; }

Vec2 Label::LinesOrigin() const {
    const Rect area = Transform().LocalRect();
    if (place == TextPlace::Top) return {area.x, area.Top()};
    const float height = Lines().Size().y;
    // In the middle, a text 40 high in an area from 0 to 100 has its top at (100 + 40) / 2 = 70,
    // with 30 free above and below.
    return {area.x, place == TextPlace::Middle ? area.y + (area.height + height) / 2 : area.y + height};
}

const std::string* Label::LinkAt(Vec2 world) const {
    const Vec2 origin = LinesOrigin(), at = Transform().ToLocal(world);
    // The layout counts y downwards from its top, the label upwards, hence the swapped
    // subtraction.
    return Lines().LinkAt({at.x - origin.x, origin.y - at.y});
}

// --- Drawing

Rect Label::DrawnArea() const {
    const Rect area = Transform().LocalRect();
    const Vec2 origin = LinesOrigin(), size = Lines().Size();
    // Slanted letters and marks reach a little out of their line; an unwrapped text runs out on the side away from its
    // start.
    const float around = format.style.size;
    // Covers either direction of running out: a text 160 wide in an area from 0 to 100 may reach
    // back to -60 or on to 160, before the margin is added.
    const float left = std::min(area.x, area.Right() - size.x) - around,
                right = std::max(area.Right(), area.x + size.x) + around;
    const float top = std::max(area.Top(), origin.y) + around, bottom = std::min(area.y, origin.y - size.y) - around;
    return {left, bottom, right - left, top - bottom};
}

void Label::Paint(Painter& painter) {
    if (text.empty()) return;
    const Painter::Paint paint = BeginPaint(painter, Transform().LocalRect());
    Lines().Paint(painter, LinesOrigin(), paint.color, visibleBytes, paint.bottom);
    painter.Pop();
}

}  // namespace engine
