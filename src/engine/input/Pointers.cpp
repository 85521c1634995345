/*
 * Turns queued raw input into calls on the components under the finger. Feed only stores; once a
 * frame Handle passes the events in order to Take, which sends text and keys to the selected
 * component and the wheel to what lies under the pointer, and leads touches through Down, Move and
 * Lift. Those share one Pointer, which says who holds the press and the drag, and HandlerFor finds
 * these holders by walking up from the graphic that was hit. The record of the last tap decides in
 * IsMeant whether a new press is accepted or came too soon.
 */
#include "engine/input/Pointers.h"

#include <algorithm>

#include "engine/Engine.h"
#include "engine/scene/SceneState.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

namespace engine {

namespace {
// A finger that rests trembles; only beyond this many units does it drag.
constexpr float kDragThreshold = 24;

// The second of two taps lies so near to the first, in units.
constexpr float kSameSpot = 120;
// Seconds: what came under the finger takes no tap; a price can be read; a tapped spot is watched.
constexpr double kComing = 0.5, kReadingPrice = 1, kWatching = 2;

PointerHandler* AsHandler(Component& component, unsigned kinds) {
    if (!component.ActiveAndEnabled()) return nullptr;
    auto* handler = core::As<PointerHandler>(&component);
    return handler && (handler->Handles() & kinds) ? handler : nullptr;
}

// Tells all components of an object that handle this kind.
template <class Call>
void Tell(SceneObject* object, unsigned kind, const char* name, Call call) {
    if (!object) return;
    const auto& components = object->Components();
    // Each component is checked again just before its turn, so one that an earlier call has
    // disabled is passed over.
    for (std::size_t i = 0; i < components.size(); ++i) {
        Component& each = *components[i];
        if (PointerHandler* handler = AsHandler(each, kind)) SceneState::Guard(each, name, [&] { call(*handler); });
    }
}

// Runs one call of the component that gets typed text.
template <class Call>
void TellTyping(Component* selected, Call call) {
    auto* handler = core::As<KeyHandler>(selected);
    if (handler) SceneState::Guard(*selected, "typing", [&] { call(*handler); });
}
}  // namespace

std::pair<SceneObject*, PointerHandler*> HandlerFor(SceneObject* from, unsigned kinds) {
    for (; from; from = from->Parent()) {
        for (auto& component : from->Components()) {
            // One shared bit is enough: asking for Press | Click, which is 3, also finds a handler
            // of Click alone, which is 2.
            if (PointerHandler* handler = AsHandler(*component, kinds)) return {from, handler};
        }
    }
    return {};
}

// --- Places

Vec2 Pointers::ToWorld(Vec2 pixels) const {
    const Rect root = Engine::Get().scene.Root().Transform().WorldRect();
    const Vec2 screen = Engine::Get().ScreenPixels();
    // Pixels count downwards from the top and world units upwards, hence the subtraction. With a
    // root from -500 to 500 and a screen 2000 pixels wide, pixel 500 lies at -500 + 500 / 2000 *
    // 1000 = -250.
    return {root.x + pixels.x / screen.x * root.width, root.Top() - pixels.y / screen.y * root.height};
}

Vec2 Pointers::ToPixels(Vec2 world) const {
    const Rect root = Engine::Get().scene.Root().Transform().WorldRect();
    const Vec2 screen = Engine::Get().ScreenPixels();
    return {(world.x - root.x) / root.width * screen.x, (root.Top() - world.y) / root.height * screen.y};
}

Graphic* Pointers::GraphicAt(Vec2 pixels) const { return Canvas::At(Engine::Get().scene.Root(), ToWorld(pixels)); }

SceneObject* Pointers::Under() const {
    Graphic* graphic = GraphicAt(pointer.pixels);
    return graphic ? &graphic->Owner() : nullptr;
}

// --- Taps that were meant for something else

SceneObject* Pointers::TakerAt(Vec2 pixels) const {
    Graphic* const graphic = GraphicAt(pixels);
    return graphic ? HandlerFor(&graphic->Owner(), PointerHandler::Press | PointerHandler::Click).first : nullptr;
}

void Pointers::WatchTapped() {
    const double now = Engine::Get().time.app;
    // The watch lasts two seconds after the last press; the initial time of -1e9 keeps it from
    // running before the first one.
    if (now > tapped.time + kWatching) return;
    SceneObject* const next = TakerAt(tapped.pixels);
    if (tapped.next == next) return;
    tapped.next = next;
    tapped.changed = now;
}

bool Pointers::TakesTap(Vec2 pixels) {
    WatchTapped();
    return IsMeant(TakerAt(pixels), pixels);
}

void Pointers::Changed(const SceneObject& panel) {
    const SceneObject* taker = tapped.taker.Get();
    while (taker && taker != &panel) taker = taker->Parent();
    if (!taker) return;
    // With the taker forgotten, the very object that took the last tap counts as new in IsMeant,
    // since it may now stand for something else.
    tapped.taker = nullptr;
    tapped.changed = Engine::Get().time.app;
    tapped.panelChanged = true;
}

bool Pointers::IsMeant(const SceneObject* taker, Vec2 pixels) const {
    const double now = Engine::Get().time.app;
    const bool again = (ToWorld(pixels) - ToWorld(tapped.pixels)).Length() < kSameSpot;
    // Where nothing takes touches a story is read, and its choices come and go without slowing the reader down.
    const bool matters = taker ? taker != tapped.taker : tapped.panelChanged;
    // If another object came under the spot at 10.2, a tap on it at 10.6 is refused and one at
    // 10.8 passes. A tap on the object that took the last one is not held up here.
    if (again && matters && now < tapped.changed + kComing) return false;
    if (!taker) return true;
    for (const auto& component : taker->Components()) {
        const PointerHandler* const handler = AsHandler(*component, PointerHandler::Click);
        const std::optional<double> priced = handler ? handler->PricedSince() : std::nullopt;
        // A price seen since 10.0 refuses taps before 11.0, and later still one that follows the
        // last press in this spot by less than half a second.
        if (priced && (now < *priced + kReadingPrice || (again && now < tapped.time + kComing))) return false;
    }
    return true;
}

// --- Input

void Pointers::Feed(RawInput input) { queue.push_back(std::move(input)); }

bool Pointers::KeyDown(int key) const { return std::find(keys.begin(), keys.end(), key) != keys.end(); }

void Pointers::Handle(double now) {
    pressedNow = releasedNow = false;
    pointer.delta = {};
    keys.clear();
    WatchTapped();
    if (queue.empty()) return;
    // Swapped, so that input fed by a handler during the loop waits for the next frame and does
    // not disturb the vector being walked.
    taken.swap(queue);
    for (const RawInput& input : taken) Take(input, now);
    taken.clear();
}

void Pointers::Take(const RawInput& input, double now) {
    switch (input.kind) {
        case RawInput::Text:
            return TellTyping(selected.Get(), [&](KeyHandler& to) { to.Typed(input.text); });
        case RawInput::Compose:
            return TellTyping(selected.Get(), [&](KeyHandler& to) { to.Composed(input.text); });
        case RawInput::Key:
            // Going back while typing ends the typing and nothing else.
            if (!selected || input.key != Keys::Back) keys.push_back(input.key);
            return TellTyping(selected.Get(), [&](KeyHandler& to) { to.KeyPressed(input.key); });
        case RawInput::Wheel:
            return Tell(HandlerFor(Under(), PointerHandler::Wheel).first, PointerHandler::Wheel, "Wheeled",
                        [&](PointerHandler& to) { to.Wheeled(pointer, input.pixels); });
        default:
            break;
    }
    if (input.kind == RawInput::Down && pointer.down) return;  // another finger
    const Vec2 before = pointer.position;
    pointer.pixels = input.pixels;
    pointer.position = ToWorld(input.pixels);
    pointer.delta = pointer.down ? pointer.position - before : Vec2{};
    if (input.kind == RawInput::Down) Down(now);
    if (input.kind == RawInput::Move) Move();
    if (input.kind == RawInput::Up) Lift(true);
}

void Pointers::Down(double now) {
    pointer.down = pressedNow = true;
    pointer.delta = {};
    pointer.pressPosition = pointer.position;
    pointer.pressTime = now;
    SceneObject* const hit = Under();
    touched = hit;
    overUi = hit;
    onPress.Emit(pointer);

    // Looked for only after onPress, so that what its listeners enabled or disabled already
    // counts.
    SceneObject* const taker = HandlerFor(touched.Get(), PointerHandler::Press | PointerHandler::Click).first;
    const bool isMeant = IsMeant(taker, pointer.pixels);
    // A refused press is reported as one on the interface, even where it hit nothing.
    overUi |= !isMeant;
    if (isMeant) tapped = {pointer.pixels, taker, taker};
    // The time moves on for refused presses too: hurried tapping in one spot keeps putting off a
    // priced button, and the watch of the spot goes on.
    tapped.time = now;
    lastPressed = pointer.pressed = isMeant ? taker : nullptr;
    if (pointer.pressed) touchedSpot = pointer.pressed->Transform().ToLocal(pointer.position);
    if (selected && pointer.pressed != &selected->Owner()) Select(nullptr);
    Hover(touched.Get());
    Tell(pointer.pressed.Get(), PointerHandler::Press, "PointerDown",
         [&](PointerHandler& to) { to.PointerDown(pointer); });
}

void Pointers::Move() {
    Hover(Under());
    if (!pointer.down) return;
    // Measured from where the press began, so slow movement adds up to a drag as well.
    if (!pointer.dragging && touched && (pointer.position - pointer.pressPosition).Length() > kDragThreshold) {
        SceneObject* const dragged = HandlerFor(touched.Get(), PointerHandler::Drag).first;
        touched = nullptr;  // looked for once
        if (!dragged) return;
        pointer.dragging = dragged;
        tapped = {};
        // An object that has both press and drag keeps its press and can still get a click when
        // the finger lifts on it.
        if (pointer.pressed != dragged) Release(false);
        Tell(dragged, PointerHandler::Drag, "BeginDrag", [&](PointerHandler& to) { to.BeginDrag(pointer); });
    }
    Tell(pointer.dragging.Get(), PointerHandler::Drag, "Dragged", [&](PointerHandler& to) { to.Dragged(pointer); });
}

// What is held may shrink or move, and its edge go from under a finger that rests: then the spot that was touched
// counts.
bool Pointers::LiftsOn(const SceneObject& object) const {
    const auto hits = [&](Vec2 pixels) {
        Graphic* const graphic = GraphicAt(pixels);
        return graphic && HandlerFor(&graphic->Owner(), PointerHandler::Press | PointerHandler::Click).first == &object;
    };
    const bool rests = (pointer.position - pointer.pressPosition).Length() <= kDragThreshold;
    // The spot is kept in the object's own units and turned back through its present transform, so
    // it follows an object that has moved or shrunk.
    return hits(pointer.pixels) || (rests && hits(ToPixels(object.Transform().ToWorld()(touchedSpot))));
}

void Pointers::Release(bool click) {
    SceneObject* const object = pointer.pressed.Get();
    Tell(object, PointerHandler::Press, "PointerUp", [&](PointerHandler& to) { to.PointerUp(pointer); });
    // PointerUp still sees who was pressed, PointerClick no longer does. LiftsOn searches anew
    // after PointerUp, so an object that this call disabled gets no click.
    const Ref<SceneObject> pressed = std::exchange(pointer.pressed, nullptr);
    if (!click || !pressed || !LiftsOn(*pressed)) return;
    Tell(pressed.Get(), PointerHandler::Click, "PointerClick", [&](PointerHandler& to) { to.PointerClick(pointer); });
}

void Pointers::Lift(bool click) {
    // An Up that still comes after Cancel ends here, so nobody is released twice.
    if (!pointer.down) return;
    pointer.down = false;
    releasedNow = true;
    onRelease.Emit(pointer);
    const Ref<SceneObject> dragged = pointer.dragging;
    Release(click);
    Tell(dragged.Get(), PointerHandler::Drag, "EndDrag", [&](PointerHandler& to) { to.EndDrag(pointer); });
    pointer.dragging = nullptr;
    touched = nullptr;
    Hover(nullptr);
}

void Pointers::Cancel() { Lift(false); }

void Pointers::HandOver(SceneObject& to) {
    SceneObject* const from = pointer.dragging.Get();
    if (!from || from == &to) return;
    // Set before both calls, so the former handler's EndDrag already sees the new holder.
    pointer.dragging = to;
    Tell(from, PointerHandler::Drag, "EndDrag", [&](PointerHandler& each) { each.EndDrag(pointer); });
    Tell(&to, PointerHandler::Drag, "BeginDrag", [&](PointerHandler& each) { each.BeginDrag(pointer); });
}

void Pointers::Hover(SceneObject* over) {
    SceneObject* const now = HandlerFor(over, PointerHandler::Hover).first;
    if (hovered == now) return;
    SceneObject* const before = hovered.Get();
    // Stored before anybody is told, so a handler that leads back here finds the new state.
    hovered = now;
    Tell(before, PointerHandler::Hover, "PointerExit", [&](PointerHandler& to) { to.PointerExit(pointer); });
    Tell(now, PointerHandler::Hover, "PointerEnter", [&](PointerHandler& to) { to.PointerEnter(pointer); });
}

void Pointers::Select(Component* component) {
    if (selected == component) return;
    Component* const before = selected.Get();
    // Changed first, so that when typing ends, a Deselected which itself calls Select(nullptr)
    // finds nothing left to do.
    selected = component;
    TellTyping(before, [](KeyHandler& each) { each.Deselected(); });
}

}  // namespace engine
