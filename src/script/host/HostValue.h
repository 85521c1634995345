#pragma once

// What a script holds when it holds something of the host, the payload behind every wrapper:
//
// - an object that somebody else owns: a handle, which knows when the object is destroyed;
// - a record that is shared: with a share of its own;
// - a list, map, signal or record that is a part of something else: where it lies, so that scripts change it there;
// - one that scripts cannot reach there, or that a property makes for whoever asks: a copy that cannot be changed,
//   because the change would be lost;
// - anything else (vectors, colours, results): a value of its own.
//
// What lies in a list, map or JSON record moves when that grows, and may be taken out, so its place is found anew at
// each use. An element of a list follows when scripts insert or remove others. When the app does so, only the length
// tells, so a list of records that the app itself sorts or thins out holds them as std::shared_ptr.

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
    enum Use : bool { Own, Copy };

    // An object that the host owns.
    explicit HostValue(core::Object& object);
    // References are followed: what they point to is what scripts see.
    explicit HostValue(core::Any value, Use use = Own);
    HostValue(const core::Type& type, const Place& place);
    // Something that lives as long as the process.
    HostValue(const core::Type& type, void* target);
    ~HostValue() override;

    // As a value of tag 7, without a wrapper.
    ScriptValue View() { return ScriptValue(static_cast<HostObject*>(this)); }
    static ScriptValue View(core::Any value, Use use = Own) { return (new HostValue(std::move(value), use))->View(); }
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
    // The same for who is about to change what lies there. Fails for a copy.
    void* ToChange() const {
        if (isCopy) FailCopy();
        return Target();
    }
    bool IsGone() const { return !Seek(); }
    bool IsCopy() const { return isCopy; }
    core::Object* Object() const;  // null when it is none, or gone
    // A JSON record to be changed: it shares its content with its copies until then, and so do those around it.
    core::Json& OwnJson();

    // --- For who lets scripts change a list, so that the elements which they hold stay the same ones.
    // `added` elements take the place of `removed` ones, in a list that had `count` before.
    static void OnSpliced(const void* list, std::size_t count, std::size_t at, std::size_t removed, std::size_t added);
    // Another value takes the place of this one, with all lists in it.
    static void OnReplaced(const void* place, const core::Type& type);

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
    [[noreturn]] void FailCopy() const;
    void* Seek() const {  // null when it is gone
        if (moves) return SeekPart();
        return isGuarded && !guard ? nullptr : target;
    }
    void* SeekPart() const;

    const core::Type* type;
    void* target = nullptr;
    core::Ref<core::Handled> guard;
    bool isGuarded = false;
    bool isCopy = false;
    bool moves = false;  // it is found by what follows, and not by `target`
    HeapRef<HostValue> whole;
    const core::Member* field = nullptr;
    static constexpr std::size_t nowhere = -1;
    std::size_t index = nowhere, count = 0;
    std::size_t entry = nowhere;  // among all elements that scripts hold by their number
    core::Any held;               // also the key of a part
};

}  // namespace Quelba
