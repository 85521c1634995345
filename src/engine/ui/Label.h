#pragma once

// A text in its rectangle, plain or with tags.

#include "engine/text/TextLayout.h"
#include "engine/ui/Graphic.h"

namespace engine {

ENUM_TYPE(TextAlign, Left = 0, Center = 1, Right = 2)
ENUM_TYPE(TextPlace, Top = 0, Middle = 1, Bottom = 2)

class Label : public Graphic {
    CLASS_TYPE(Label)

public:
    // What is shown, tags included. Setting an equal text costs nothing.
    const std::string& Text() const { return text; }
    void SetText(std::string value);
    // Text from readers and servers: no tag in it is obeyed, whatever `rich` says.
    void SetLiteral(std::string value);
    // Adds to the end. A text that appears bit by bit is better set whole and shown by SetVisibleCharacters: its lines
    // then stay as they are.
    void Append(std::string_view more);
    const std::string& PlainText() const;  // without tags

    bool Rich() const { return rich; }
    void SetRich(bool value);

    const TextFormat& Format() const { return format; }
    void SetFormat(const TextFormat& value);
    std::string StyleName() const { return styleName; }
    void SetStyleName(std::string_view name);  // a style of the design
    std::string Family() const { return format.style.family; }
    void SetFamily(std::string value);
    float FontSize() const { return format.style.size; }
    void SetFontSize(float value);
    float LineHeight() const { return format.style.lineHeight; }
    void SetLineHeight(float value);
    bool Bold() const { return format.style.bold; }
    void SetBold(bool value);
    bool Italic() const { return format.style.italic; }
    void SetItalic(bool value);
    float LetterSpacing() const { return format.letterSpacing; }
    void SetLetterSpacing(float value);
    float WordSpacing() const { return format.wordSpacing; }
    void SetWordSpacing(float value);
    TextAlign Align() const { return static_cast<TextAlign>(format.align); }
    void SetAlign(TextAlign value);
    TextPlace Place() const { return place; }
    void SetPlace(TextPlace value);
    bool Wrap() const { return format.wrap; }
    void SetWrap(bool value);
    int MaxLines() const { return format.maxLines; }
    void SetMaxLines(int value);

    // How much is shown, in characters of the plain text (typewriter); negative: all.
    void SetVisibleCharacters(int count);
    int VisibleCharacters() const { return visibleCharacters; }
    int CharacterCount() const;

    float PreferredWidth() override;              // on one line
    float PreferredHeight(float width) override;  // wrapped to this width
    float PreferredHeight() { return PreferredHeight(Transform().Width()); }
    const TextLayout& Lines() const;  // laid out for the present rectangle
    Vec2 LinesOrigin() const;         // its top left corner, from the pivot, y up
    // Id of the link under a point of the world.
    const std::string* LinkAt(Vec2 world) const;

    void Paint(Painter& painter) override;

protected:
    void OnCopied(const Component& original) override;
    Rect DrawnArea() const override;

private:
    template <class T>
    void Change(T& field, T value);
    void Changed();
    const RichText& Parsed() const;
    const TextLayout& LinesFor(float width) const;

    std::string text, styleName = "body";
    bool rich = false, literal = false;
    TextFormat format;
    TextPlace place = TextPlace::Top;
    int visibleCharacters = -1;
    std::uint32_t visibleBytes = ~0u;
    mutable std::unique_ptr<TextLayout> lines;
    mutable RichText parsed;
    mutable bool parsedKnown = false;
    mutable float naturalWidth = -1;
};

}  // namespace engine
