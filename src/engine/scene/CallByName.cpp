/*
 * Calls methods by name through the reflection data, and wires signals to them. CallByName feeds a
 * method from text; Connect subscribes a delegate that first offers the signal's own value when
 * the wire has no argument, and otherwise goes through CallByName. Methods are matched by number
 * and type of parameters, so overloads may share a name.
 */
#include "engine/scene/CallByName.h"

#include "core/Any.h"
#include "engine/scene/SceneObject.h"

namespace engine {

bool CallByName(core::Object& object, std::string_view method, std::string_view text) {
    const core::Member* plain = nullptr;
    for (const core::Member* member : object.GetType().Methods(method)) {
        if (member->parameters.empty()) {
            // Kept as a fallback: an overload that can read the text wins, wherever it stands in
            // the list.
            if (!plain) plain = member;
            continue;
        }
        if (member->parameters.size() != 1 || text.empty()) continue;
        const core::Type& type = member->parameters[0].type();
        core::Any value = core::Any::Make(type);
        if (!type.FromText(value.Data(), text)) continue;
        void* argument = value.Data();
        member->Call(&object, &argument);
        return true;
    }
    if (plain) plain->Call(&object, nullptr);
    return plain != nullptr;
}

namespace {

// False when no method of that name takes such a value.
bool CallWith(core::Object& object, std::string_view method, core::Any value) {
    for (const core::Member* member : object.GetType().Methods(method)) {
        // The type must be the very same; nothing is converted.
        if (member->parameters.size() != 1 || &member->parameters[0].type() != value.GetType()) continue;
        void* argument = value.Data();
        member->Call(&object, &argument);
        return true;
    }
    return false;
}

// False when the wire's signal is not a Signal<A...>.
template <class... A>
bool Listen(const SceneObject::Wire& wire) {
    // The cast below is valid only after this comparison.
    if (&wire.signal->type() != &core::TypeOf<core::Signal<A...>>()) return false;
    auto& signal = *static_cast<core::Signal<A...>*>(wire.signal->address(wire.sender.Get()));
    signal.AddWired(core::Delegate<void(A...)>(wire.view.Get(), [wire](A... value) {
        // Stops at the first value that is accepted. A Signal<> has none, so it goes straight to
        // CallByName.
        if (wire.argument.empty() && (CallWith(*wire.view, wire.method, value) || ...)) return;
        CallByName(*wire.view, wire.method, wire.argument);
    }));
    return true;
}

}  // namespace

bool SceneObject::Connect(Wire wire) {
    if (!wire.sender || !wire.view) return true;  // made under something that is destroyed
    // Tried in turn until one matches, so a wire listens once.
    const bool known = Listen<>(wire) || Listen<bool>(wire) || Listen<float>(wire) || Listen<Vec2>(wire) ||
                       Listen<const std::string&>(wire);
    if (known) wires.push_back(std::move(wire));
    return known;
}

}  // namespace engine
