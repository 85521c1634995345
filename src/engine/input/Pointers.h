#pragma once

// Touches, keys and typed text, and who gets them.
//
// A press goes to the nearest handler at or above the topmost touchable graphic under the finger; that handler also gets
// the release, wherever the finger lifts, and the click only if it lifts on the same handler. Nobody further up gets the
// same click. A drag goes to the nearest handler of drags, so a list scrolls when the finger starts on one of its buttons;
// the button then gets its release and no click. Only the first finger counts.

#include <string>
#include <vector>

#include "core/Delegate.h"
#include "engine/scene/SceneObject.h"

namespace engine {

class Graphic;

struct Pointer {
    Vec2 position, delta, pressPosition;  // world units
    Vec2 pixels;                          // from the top left corner of the screen
    Ref<SceneObject> pressed, dragging;   // who has the press and the drag
    double pressTime = 0;
    bool down = false;
};

// A component overrides what it handles and says so, because a handler stops the search upwards.
class PointerHandler {
public:
    enum Kind : unsigned { Press = 1, Click = 2, Drag = 4, Hover = 8 };
    virtual ~PointerHandler() = default;
    virtual unsigned Handles() const { return Press | Click; }
    virtual void PointerDown(Pointer&) {}
    virtual void PointerUp(Pointer&) {}
    virtual void PointerClick(Pointer&) {}
    virtual void PointerEnter(Pointer&) {}
    virtual void PointerExit(Pointer&) {}
    virtual void BeginDrag(Pointer&) {}
    virtual void Dragged(Pointer&) {}
    virtual void EndDrag(Pointer&) {}
};

// The component that gets typed text; see InputField.
class KeyHandler {
public:
    virtual ~KeyHandler() = default;
    virtual void Typed(const std::string& utf8) {}
    virtual void Composed(const std::string& utf8) {}  // unfinished text of an input method
    virtual void KeyPressed(int key) {}                // see Keys
};

struct Keys {
    enum : int { Back = 27, Enter = 13, Backspace = 8, Delete = 127, Left = 1001, Right, Up, Down, Home, End, SelectAll, Copy, Paste, Cut };
};

struct RawInput {
    enum Kind { Down, Move, Up, Text, Compose, Key, Wheel } kind = Move;
    Vec2 pixels;  // from the top left corner of the screen; Wheel: amount
    std::string text;
    int key = 0;
};

class Pointers {
public:
    // From the window, a driver or a test; handled at the start of the next frame, in order.
    void Feed(RawInput input);
    void Handle(double now);  // the engine's step

    const Pointer& First() const { return pointer; }
    bool PressedNow() const { return pressedNow; }    // in this frame
    bool ReleasedNow() const { return releasedNow; }
    bool OverUi() const { return overUi; }            // the press hit something touchable
    bool KeyDown(int key) const;                      // in this frame
    Vec2 ToWorld(Vec2 pixels) const;
    Vec2 ToPixels(Vec2 world) const;

    // Who types; null ends it.
    void Select(Component* component);
    Ref<Component> selected;

    // Gives a running drag to another handler (an outer list).
    void HandOver(SceneObject& to);
    // The topmost touchable graphic at a point of the screen.
    Graphic* GraphicAt(Vec2 pixels) const;

    core::Signal<const Pointer&> onPress, onRelease;  // anywhere

private:
    void Down(Vec2 pixels, double now);
    void Move(Vec2 pixels);
    void Up(Vec2 pixels);
    std::vector<RawInput> queue;
    std::vector<int> keys;
    Pointer pointer;
    Ref<SceneObject> hovered;
    bool pressedNow = false, releasedNow = false, overUi = false;
};

// The nearest component at or above `from` that handles `kind`.
std::pair<SceneObject*, PointerHandler*> HandlerFor(SceneObject* from, PointerHandler::Kind kind);

}  // namespace engine
