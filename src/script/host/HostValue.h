#pragma once

// What a script holds when it holds something of the host, the payload behind every wrapper:
//
// - an object that somebody else owns: a handle, which knows when the object is destroyed;
// - a record that is shared: with a share of its own;
// - a list, map, signal or JSON record that is a field: the place where it lies, so that scripts change the field
// itself;
// - anything else (vectors, colours, results): a copy.

#include "core/Any.h"
#include "script/host/HostType.h"

namespace Quelba {

class HostValue final : public HostObject {
public:
    // An object that the host owns.
    explicit HostValue(core::Object& object);
    // A value of its own. References are followed: what they point to is what scripts see.
    explicit HostValue(core::Any value);
    // A value inside another one, or a static one when there is no owner.
    HostValue(const core::Type& type, void* place, HostValue* owner);

    // As a value of tag 7, without a wrapper.
    ScriptValue View() { return ScriptValue(static_cast<HostObject*>(this)); }
    static ScriptValue View(core::Any value) { return (new HostValue(std::move(value)))->View(); }
    // The value behind a host view, or null when it is something else.
    static HostValue* Of(const ScriptValue& hostView) {
        if ((hostView.word & 0xFFFF) != ScriptValue::HostObjectWord) return nullptr;
        HostObject& object = hostView.hostObject();
        return object.marks & Mark ? static_cast<HostValue*>(&object) : nullptr;
    }

    // The class of an object, else the type of the value.
    const core::Type& GetType() const { return *type; }
    // Its address, as members take it. Fails when the object is gone.
    void* Target() const {
        if (isGuarded && !guard) FailGone();
        return target;
    }
    bool IsGone() const { return isGuarded && !guard; }
    core::Object* Object() const;  // null when it is none, or gone

    // What it was made from: a value or a counted reference. Empty for handles and places.
    const core::Any& Held() const { return held; }
    // Keeps a shared record alive; null when nobody shares it with scripts.
    std::shared_ptr<void> Share() const;

    HostType Type() const override { return type; }
    std::string TypeName() const override;
    TextRef ToString() const override;
    bool Equals(const HostObject& other) const override;
    size_t GetHashCode() const override;

private:
    static constexpr uint16_t Mark = ClassMark::Userdata;

    [[noreturn]] void FailGone() const;

    const core::Type* type;
    void* target = nullptr;
    core::Ref<core::Handled> guard;
    bool isGuarded = false;
    HeapRef<HostValue> owner;
    core::Any held;
};

}  // namespace Quelba
