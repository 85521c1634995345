#pragma once

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"

namespace engine {

// Chapter files name these by their numbers. Corrected and Custom take any text; Password and Pin show dots.
ENUM_TYPE(InputKind, Any = 0, Corrected = 1, Integer = 2, Decimal = 3, Alphanumeric = 4, Name = 5, Email = 6,
          Password = 7, Pin = 8, Custom = 9)

// A text that a reader writes. The value is plain text, in which no tag is obeyed.
class InputField : public Selectable, public KeyHandler {
    CLASS_TYPE(InputField)

public:
    InputField() { pressMovement = false; }

    Ref<Label> text, hint, counter;  // the counter shows "8/25" when there is a limit
    const std::string& Value() const { return value; }
    // Cut to the limit, and without what the kind does not take.
    void SetValue(std::string value);
    void SetValueSilently(std::string value);
    int limit = 0;  // in characters as a reader counts them; 0: none
    InputKind kind = InputKind::Any;
    bool multiline = false;
    Color markColor = Color::Hex(0x6641E0);  // of the caret and, lighter, of what is selected
    std::string focusSprite, errorSprite;
    void ShowError(bool on);

    bool Focused() const { return focused; }
    void Focus();
    void StopEditing();
    // From byte to byte of the value; the caret stands at the second.
    void SelectRange(std::size_t from, std::size_t to);
    std::string SelectedText() const;
    std::size_t Caret() const { return caret; }

    core::Signal<const std::string&> onChange{"InputField.onChange"}, onSubmit{"InputField.onSubmit"};
    // However the typing ended; before onSubmit, which only the enter key gives.
    core::Signal<const std::string&> onEndEdit{"InputField.onEndEdit"};
    core::Signal<bool> onFocus{"InputField.onFocus"};

    void PointerClick(Pointer&) override;
    void Typed(const std::string& utf8) override;
    void Composed(const std::string& utf8) override;
    void KeyPressed(int key) override;
    void Deselected() override;

protected:
    void OnCreate() override;
    void OnDisable() override;
    void ShowState() override;

private:
    friend class FieldMarks;

    // --- The value
    bool Hidden() const { return kind == InputKind::Password || kind == InputKind::Pin; }
    // What the field takes of a text that is to stand between two others.
    std::string Accepted(std::string_view typed, std::string_view before = {}, std::string_view after = {}) const;
    bool Replace(std::size_t from, std::size_t to, std::string_view typed);  // false when it changed nothing
    void Insert(std::string_view typed);
    void Erase(bool forwards);

    // --- The caret
    std::size_t Neighbour(std::size_t at, bool forwards) const;
    std::size_t Beside(std::size_t at, int lines) const;  // the same place some lines further down
    void MoveCaret(std::size_t to, bool selecting);
    void SelectWord();
    Routine Blink();

    // --- What is shown: the value or dots, with the unfinished text of an input method at the caret
    void ShowText();
    void ShowCaret();
    std::string Shown() const;
    std::size_t ToShown(std::size_t byte) const;
    std::size_t FromShown(std::size_t byte) const;

    std::string value, composing;
    std::size_t caret = 0, anchor = 0;  // bytes; what is selected lies between them
    bool focused = false, error = false, caretSeen = false;
    double lastClick = -1, caretSince = 0;
    Ref<Component> marks;
};

}  // namespace engine
