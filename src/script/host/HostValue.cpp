/*
 * Finds what a script holds of the host and tells whether it is still there. A value either keeps
 * a fixed address, with a guard where an object can be destroyed, or it moves and is found anew by
 * SeekPart, which walks outward through `whole` first and then takes one step in by field, key or
 * index. List elements also stand in one shared register, through which OnSpliced and OnReplaced
 * correct or drop them when a list changes. Texts, equality and hashes follow from the same two
 * cases.
 */
#include "script/host/HostValue.h"

#include "core/CompositeFormat.h"
#include "core/Json.h"
#include "core/Stack.h"
#include "core/Utf.h"
#include "script/Error.h"
#include "script/host/HostCollection.h"
#include "script/host/TypeManager.h"

namespace Quelba {

HostValue::HostValue(core::Object& object) : type(&object.GetType()), target(&object), guard(object), isGuarded(true) {
    marks = (marks | Mark) & ~ClassMark::HostOwner;  // frees nothing of the host's
}

// A reference is followed to its target, so type and address come from what it points to, while
// `held` keeps the reference itself. `type` is overwritten here, which is why the next steps ask
// `held.GetType()` again. An object behind a reference gets a guard as well, because another owner
// may destroy it.
HostValue::HostValue(core::Any value, Use use) : type(value.GetType()), isCopy(use == Copy), held(std::move(value)) {
    marks |= Mark;
    target = held.Data();
    if (type->kind != core::Kind::Reference) return;
    type = &held.GetType()->TargetType(held.Data());
    target = held.GetType()->Target(held.Data());
    if (!target) throw HostException("Scripts cannot use a " + std::string(type->fullName));
    if (type->kind != core::Kind::Class) return;
    guard = static_cast<core::Object*>(target);  // only a std::shared_ptr keeps it
    isGuarded = true;
}

HostValue::HostValue(const core::Type& type, void* target) : type(&type), target(target) { marks |= Mark; }

// Those that scripts hold by their number.
static std::vector<HostValue*>& Elements() {
    // Allocated once and not freed, so values destroyed while the process ends can still take
    // themselves out.
    static auto& elements = *new std::vector<HostValue*>;
    return elements;
}

HostValue::HostValue(const core::Type& type, const Place& place)
    : type(&type),
      isCopy(place.whole && place.whole->isCopy),
      whole(place.whole),
      field(place.field),
      index(place.index),
      count(place.count) {
    marks |= Mark;
    // Without a field it is an element of a list, map or JSON record. A field of kind Root holds a
    // value that can be exchanged for one of another type, and a part of something that moves has
    // to move with it.
    moves = !field || field->type().kind == core::Kind::Root || (whole && whole->moves);
    if (!moves) {
        // This address stays right as long as the object around it lives, so the part takes over
        // the guard of its whole and is gone together with it. A static field has no whole and
        // needs no guard.
        target = field->address(whole ? whole->Target() : nullptr);
        if (!whole) return;
        guard = whole->guard;
        isGuarded = whole->isGuarded;
    } else if (place.key) {
        // The caller's key may be gone after this call, so a copy is kept. Contents is asked for
        // nothing but the type of the key, which is why its place can be null.
        held = core::Any::Copy(Contents{*whole->type, nullptr}.Key(), place.key);
    } else if (!field) {
        entry = Elements().size();
        Elements().push_back(this);
    }
}

HostValue::~HostValue() {
    // Takes itself out in constant time: the last one moves into its slot and learns its new
    // number. If it is the last one itself, both steps change nothing and it is just popped.
    if (entry == nowhere) return;
    HostValue* const last = Elements().back();
    Elements()[entry] = last;
    last->entry = entry;
    Elements().pop_back();
}

void HostValue::OnSpliced(const void* list, std::size_t count, std::size_t at, std::size_t removed, std::size_t added) {
    for (HostValue* const each : Elements()) {
        if (each->index == nowhere || each->whole->Seek() != list) continue;
        // Another length than expected means that the list changed without a call of this, so the
        // number can no longer be relied on.
        if (each->count != count || (each->index >= at && each->index < at + removed)) {
            each->index = nowhere;
        } else if (each->index >= at) {
            // The unsigned difference may wrap, and the sum still comes out right. With 5
            // elements, at 1, 2 removed and 1 added, element 0 stays, 1 and 2 are lost, 3 becomes
            // 2, 4 becomes 3, and the count is 4.
            each->index += added - removed;
        }
        each->count = count + added - removed;
    }
}

void HostValue::OnReplaced(const void* place, const core::Type& type) {
    const auto* const begin = static_cast<const std::byte*>(place);
    // What counts is whether something around the element lies in the replaced bytes. An element
    // whose own place is overwritten keeps its number and shows the new value.
    for (HostValue* const each : Elements()) {
        for (const HostValue* around = each->whole.Get(); around && each->index != nowhere;
             around = around->whole.Get()) {
            const void* const found = around->Seek();
            if (found >= begin && found < begin + type.size) each->index = nowhere;
        }
    }
}

// --- Where it is

void* HostValue::SeekPart() const {
    // Every level of nesting calls this again through `whole`, so a deep chain must fail here
    // before the stack runs out.
    if (core::StackEndsSoon()) throw HostException("Too many values lie inside each other");
    void* const around = whole ? whole->Seek() : nullptr;
    if (whole && !around) return nullptr;
    void* found = nullptr;
    const core::Type* declared = nullptr;
    if (field) {
        declared = &field->type();
        found = field->address(around);
    } else {
        const Contents contents{*whole->type, around};
        declared = &contents.Element();
        if (held) {
            // For a part of a map or JSON record `held` is the key; an entry taken out gives null.
            found = contents.Find(held.Data());
        } else if (index != nowhere && contents.Count() == count) {
            found = contents.At(index);
        }
    }
    if (!found || declared->kind != core::Kind::Root) return found;
    auto& any = *static_cast<core::Any*>(found);  // it may hold something else by now
    // The part was made for the type that lay there then. Its members would misread another one,
    // so a change of type counts as gone.
    return any.GetType() == type ? any.Data() : nullptr;
}

void HostValue::FailGone() const {
    if (!moves) throw HostException("This " + TypeName() + " was destroyed");
    // The outermost part that is gone gets named, since taking that one again is what helps the
    // script.
    if (whole && whole->IsGone()) whole->FailGone();
    throw HostException("The list or map that this " + TypeName() + " was in has changed: take it from there again");
}

void HostValue::FailCopy() const {
    throw HostException("This " + TypeName() + " is only a copy, and a change to it would be lost");
}

// Goes in from the outermost JSON record, making each one its own before stepping further. The
// address from Target may lie in content that copies still share, so it serves just for the
// outermost record; the inner ones are looked up again in what their whole returns.
core::Json& HostValue::OwnJson() {
    auto& json = *static_cast<core::Json*>(Target());
    if (!moves || field || whole->type != type) return json;
    core::Json& around = whole->OwnJson();
    return held ? around.At(*held.As<std::string>()) : around.At(index);
}

// --- What it is

core::Object* HostValue::Object() const {
    return type->kind == core::Kind::Class ? static_cast<core::Object*>(Seek()) : nullptr;
}

const core::Any& HostValue::Held() const {
    static const core::Any nothing{};
    // In a moving part `held` is the key or empty, which must not pass for its value.
    return moves ? nothing : held;
}

std::shared_ptr<void> HostValue::Share() const {
    if (!Held() || held.GetType()->kind != core::Kind::Reference) return nullptr;
    // The new Any holds the counted reference too, so the record lives as long as this share.
    return std::make_shared<core::Any>(held);
}

std::string HostValue::TypeName() const { return TypeManager::NameOf(*type); }

// The name of its type, where nothing says more.
static std::string Shown(const core::Type& type, const void* value) {
    if (type.ops.toText || type.kind == core::Kind::Enum) return type.ToText(value);
    if (&type == &core::TypeOf<core::Time>()) return core::FormatTime(*static_cast<const core::Time*>(value), {});
    if (type.kind != core::Kind::Char) return TypeManager::NameOf(type);
    std::string letter;
    core::AppendUtf8(letter, static_cast<char32_t>(type.ReadInteger(value)));
    return letter;
}

TextRef HostValue::ToString() const {
    // A guest may have been handed a list or a map with this in it, and turn all of that into a text.
    if (ScriptObject::maker) return ScriptText::FromUtf8(TypeName());
    // Seek and not Target: something that is gone shows as "null" instead of failing.
    const void* const found = Seek();
    if (!found) return ScriptText::FromUtf8("null");
    if (type->kind == core::Kind::TypeObject) {
        return ScriptText::FromUtf8(TypeManager::NameOf(**static_cast<const core::Type* const*>(found)));
    }
    return ScriptText::FromUtf8(Shown(*type, found));
}

bool HostValue::Equals(const HostObject& other) const {
    if (this == &other) return true;
    if (!(other.marks & Mark)) return false;
    const auto& value = static_cast<const HostValue&>(other);
    // A record lies where its first member does. An object that is gone is still the same one.
    const void* const place = moves ? SeekPart() : target;
    if (guard.Lost() != value.guard.Lost()) return false;  // another one lies in its place now
    // Two wrappers of one part are equal as long as both find the same place with the same type.
    if (place && type == value.type && place == (value.moves ? value.SeekPart() : value.target)) return true;
    // Values of their own are equal by content, objects and parts only to themselves.
    const bool compares = Held() && value.Held() && held.GetType() == value.held.GetType();
    return compares && held.GetType()->Equals(held.Data(), value.held.Data());
}

size_t HostValue::GetHashCode() const {
    // The place of a moving part can change while it serves as a key. Its type does not, so that
    // alone is hashed, and moving parts of one type differ just by Equals.
    if (moves) return std::hash<const void*>()(type);
    return held ? held.GetType()->Hash(held.Data()) : std::hash<const void*>()(target);
}

}  // namespace Quelba
