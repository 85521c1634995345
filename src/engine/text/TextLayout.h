#pragma once

// Text broken into lines and placed. Works without a graphics card and while hidden.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Math.h"
#include "engine/text/Font.h"

namespace engine {

class Painter;

struct TextFormat {
    TextStyle style;
    float letterSpacing = 0, wordSpacing = 0;
    int align = 0;  // 0 left, 1 centre, 2 right; a text that runs right to left starts on its own side
    bool wrap = true;
    int maxLines = 0;  // more end with "…"; 0: all
    friend bool operator==(const TextFormat&, const TextFormat&) = default;
};

// A part of a text with its own look, in bytes of the plain text.
struct TextSpan {
    std::uint32_t begin = 0, end = 0;
    enum Kind : std::uint8_t { Bold, Italic, ColorOf, SizeOf, Link, Align, Underline } kind = Bold;
    Color color;
    float size = 0;
    bool relative = false;  // `size` is a factor of the text's own
    std::string link;       // id of a link
    int align = 0;
};

struct RichText {
    std::string plain;
    std::vector<TextSpan> spans;
};
// Tags: b i u color=#RRGGBB[AA] size=N or N% align=left|center|right link=ID br, each closed by </tag>. Unclosed and
// unknown ones are shown as they stand, or end with the text. Names of colours work too (<color=red>).
RichText ParseTags(std::string_view text);
// The same text to the eye, in which nothing counts as a tag wherever it is put later: for what a reader typed, such as
// a name that becomes part of a story's lines. Doing it twice changes nothing more.
std::string AsLiteral(std::string_view text);

class TextLayout {
public:
    static constexpr std::size_t kLongestParagraph = 20000;  // bytes; what follows them is not shown

    TextLayout(RichText text, TextFormat format, float width);  // width < 0: one line as long as it gets
    ~TextLayout();

    // Takes another width where no line breaks elsewhere for it; false when the text has to be laid out anew.
    bool SetWidth(float width);

    Vec2 Size() const;           // of the text itself
    float NaturalWidth() const;  // unwrapped
    int LineCount() const;
    std::uint32_t VisibleBytes() const;      // what fits into maxLines
    Vec2 CaretAt(std::uint32_t byte) const;  // top of the caret, from the top left corner, y down
    float CaretHeight() const;
    std::uint32_t ByteAt(Vec2 fromTopLeft) const;
    const std::string* LinkAt(Vec2 fromTopLeft) const;

    // Draws the first `bytes` of the text; revealing more of a shown text lays nothing out again. `bottom`: a gradient
    // from `color` above to this below.
    void Paint(Painter& painter, Vec2 topLeft, const Color& color, std::uint32_t bytes = ~0u,
               const Color* bottom = nullptr) const;

private:
    struct Lines;
    std::unique_ptr<Lines> lines;
};

}  // namespace engine
