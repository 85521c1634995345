#pragma once

// Touches, keys and typed text, and who gets them.
//
// A press goes to the nearest handler at or above the topmost touchable graphic under the finger; that handler also
// gets the release, wherever the finger lifts, and the click only if it lifts on the same handler. Nobody further up
// gets the same click. A drag goes to the nearest handler of drags, so a list scrolls when the finger starts on one of
// its buttons; the button then gets its release and no click. Only the first finger counts.
//
// A finger that taps twice means the same thing twice. What has come under it since the first tap, or come into sight
// there, takes none in that spot for half a second; and what costs something must have been seen for a second, and the
// finger must have paused.

#include <optional>
#include <string>
#include <utility>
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

// A component overrides what it handles and says so, because a handler stops the search upwards. All handlers of one
// object are told: a button and the component that moves it.
class PointerHandler {
public:
    enum Kind : unsigned { Press = 1, Click = 2, Drag = 4, Hover = 8, Wheel = 16 };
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
    virtual void Wheeled(Pointer&, Vec2 /*steps*/) {}
    // App time at which its price came into sight; nothing when it costs nothing.
    virtual std::optional<double> PricedSince() const { return {}; }
};

// The component that gets typed text; see InputField.
class KeyHandler {
public:
    virtual ~KeyHandler() = default;
    virtual void Typed(const std::string& utf8) {}
    virtual void Composed(const std::string& utf8) {}  // unfinished text of an input method
    virtual void KeyPressed(int key) {}                // see Keys
    virtual void Deselected() {}                       // somebody else types now, or nobody
};

struct Keys {
    enum : int { Backspace = 8, Enter = 13, Back = 27, Delete = 127 };
    enum : int { Left = 1001, Right, Up, Down, Home, End, SelectAll, Copy, Paste, Cut };
    static constexpr int Shift = 1 << 16;  // added to a key that moves: selects on the way
};

struct RawInput {
    enum Kind { Down, Move, Up, Text, Compose, Key, Wheel } kind = Move;
    Vec2 pixels{};  // from the top left corner of the screen; Wheel: amount
    std::string text{};
    int key = 0;
};

class Pointers {
public:
    // From the window, a driver or a test; handled at the start of the next frame, in order.
    void Feed(RawInput input);
    void Handle(double now);  // the engine's step

    const Pointer& First() const { return pointer; }
    bool PressedNow() const { return pressedNow; }  // in this frame
    bool ReleasedNow() const { return releasedNow; }
    bool OverUi() const { return overUi; }  // the press hit something touchable
    bool KeyDown(int key) const;            // in this frame
    Vec2 ToWorld(Vec2 pixels) const;
    Vec2 ToPixels(Vec2 world) const;

    // Who types; null ends it.
    void Select(Component* component);
    Ref<Component> selected;
    // The object in which somebody types, else the one that took the last press.
    SceneObject* SelectedObject() const { return selected ? &selected->Owner() : lastPressed.Get(); }

    // Gives a running drag to another handler (an outer list); the former one gets its EndDrag.
    void HandOver(SceneObject& to);
    // The finger is gone without having lifted: releases, and no click.
    void Cancel();
    // The topmost touchable graphic at a point of the screen.
    Graphic* GraphicAt(Vec2 pixels) const;
    // A tap there counts now.
    bool TakesTap(Vec2 pixels);
    // This panel came or went, perhaps to show something else with the same objects.
    void Changed(const SceneObject& panel);

    core::Signal<const Pointer&> onPress, onRelease;  // anywhere

private:
    void Take(const RawInput& input, double now);
    SceneObject* TakerAt(Vec2 pixels) const;
    bool IsMeant(const SceneObject* taker, Vec2 pixels) const;
    void WatchTapped();
    void Down(double now);
    void Move();
    void Lift(bool click);
    void Release(bool click);
    bool LiftsOn(const SceneObject& object) const;
    void Hover(SceneObject* over);
    SceneObject* Under() const;  // the object of the graphic under the finger
    std::vector<RawInput> queue, taken;
    std::vector<int> keys;
    Pointer pointer;
    Ref<SceneObject> lastPressed, hovered, touched;  // touched: what the press hit, before anybody handled it
    Vec2 touchedSpot;                                // of what has the press, in its own units
    bool pressedNow = false, releasedNow = false, overUi = false;

    struct Tap {
        Vec2 pixels;
        Ref<SceneObject> taker, next;  // who took it, and who would take one there now
        double time = -1e9, changed = -1e9;
        bool panelChanged = false;
    } tapped;
};

// The nearest component at or above `from` that handles one of these kinds.
std::pair<SceneObject*, PointerHandler*> HandlerFor(SceneObject* from, unsigned kinds);

}  // namespace engine
