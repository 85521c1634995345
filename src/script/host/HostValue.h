#pragma once

// What a script holds when it holds something of the host, the payload behind every wrapper:
//
// - an object that somebody else owns: a handle, which knows when the object is destroyed;
// - a record that is shared: with a share of its own;
// - a list, map, signal or record that is a part of something else: where it lies, so that scripts change it there;
// - anything else (vectors, colours, results): a copy.
//
// What lies in a list, map or JSON record moves when that grows, and may be taken out, so its place is found anew at
// each use.

#include "core/Any.h"
#include "script/host/HostType.h"

namespace core {
class Json;
}

namespace Quelba {

class HostValue;

// Where a part lies in its whole.
struct Place {
    HostValue* whole;                     // null for a static field
    const core::Member* field = nullptr;  // of an object or record
    const void* key = nullptr;            // in a map; a std::string in a JSON record
    std::size_t index = 0, count = 0;     // in a list of so many
};

class HostValue final : public HostObject {
public:
    // An object that the host owns.
    explicit HostValue(core::Object& object);
    // A value of its own. References are followed: what they point to is what scripts see.
    explicit HostValue(core::Any value);
    HostValue(const core::Type& type, const Place& place);
    // Something that lives as long as the process.
    HostValue(const core::Type& type, void* target);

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
    // Its address, as members take it, until anything else runs. Fails when the object is gone, or when the list or map
    // has lost the part.
    void* Target() const {
        void* const found = Seek();
        if (!found) FailGone();
        return found;
    }
    bool IsGone() const { return !Seek(); }
    core::Object* Object() const;  // null when it is none, or gone
    // A JSON record to be changed: it shares its content with its copies until then, and so do those around it.
    core::Json& OwnJson();

    // What it was made from: a value or a counted reference. Empty for handles and parts.
    const core::Any& Held() const;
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
    void* Seek() const {  // null when it is gone
        if (moves) return SeekPart();
        return isGuarded && !guard ? nullptr : target;
    }
    void* SeekPart() const;

    const core::Type* type;
    void* target = nullptr;
    core::Ref<core::Handled> guard;
    bool isGuarded = false;
    bool moves = false;  // it is found by what follows, and not by `target`
    HeapRef<HostValue> whole;
    const core::Member* field = nullptr;
    std::size_t index = 0, count = 0;
    core::Any held;  // also the key of a part
};

}  // namespace Quelba
