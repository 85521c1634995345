#pragma once

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"

namespace engine {

ENUM_TYPE(InputKind, Any = 0, Integer = 1, Name = 2, Email = 3, Password = 4)

class InputField : public Selectable, public KeyHandler {
    CLASS_TYPE(InputField)

public:
    Ref<Label> text, hint, counter;  // the counter shows "8/25" when there is a limit
    const std::string& Value() const { return value; }
    void SetValue(std::string value);
    void SetValueSilently(std::string value);
    int limit = 0;  // in characters as a reader counts them; 0: none
    InputKind kind = InputKind::Any;
    bool multiline = false;
    std::string focusSprite, errorSprite;
    void ShowError(bool on);

    bool Focused() const { return focused; }
    void Focus();
    void StopEditing();

    core::Signal<const std::string&> onChange, onSubmit;
    core::Signal<bool> onFocus;

    void PointerDown(Pointer&) override;
    void PointerClick(Pointer&) override;
    void Typed(const std::string& utf8) override;
    void Composed(const std::string& utf8) override;
    void KeyPressed(int key) override;

protected:
    void OnCreate() override;
    void OnDisable() override;
    void OnFrame(float dt) override;  // the caret
    void ShowState() override;
    void ShowText();

    std::string value, composing;
    std::size_t caret = 0, anchor = 0;  // bytes; a selection lies between them
    bool focused = false, error = false;
    double caretSince = 0;
};

}  // namespace engine
