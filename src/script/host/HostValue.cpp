#include "script/host/HostValue.h"

#include "script/Error.h"
#include "script/host/TypeManager.h"

namespace Quelba {

HostValue::HostValue(core::Object& object) : type(&object.GetType()), target(&object), guard(object), isGuarded(true) {
    marks = (marks | Mark) & ~ClassMark::HostOwner;  // frees nothing of the host's
}

HostValue::HostValue(core::Any value) : type(value.GetType()), held(std::move(value)) {
    marks |= Mark;
    target = held.Data();
    if (type->kind != core::Kind::Reference) return;
    type = &held.GetType()->TargetType(held.Data());
    target = held.GetType()->Target(held.Data());
    if (!target) throw HostException("Scripts cannot use a " + std::string(type->fullName));
}

HostValue::HostValue(const core::Type& type, void* place, HostValue* owner) : type(&type), target(place), owner(owner) {
    marks |= Mark;
    if (!owner) return;
    guard = owner->guard;
    isGuarded = owner->isGuarded;
}

core::Object* HostValue::Object() const {
    return type->kind == core::Kind::Class && !IsGone() ? static_cast<core::Object*>(target) : nullptr;
}

std::shared_ptr<void> HostValue::Share() const {
    if (!held || held.GetType()->kind != core::Kind::Reference) return nullptr;
    return std::make_shared<core::Any>(held);
}

std::string HostValue::TypeName() const { return TypeManager::NameOf(*type); }

TextRef HostValue::ToString() const {
    if (IsGone()) return ScriptText::FromUtf8("null");
    if (type->kind == core::Kind::TypeObject) {
        return ScriptText::FromUtf8(TypeManager::NameOf(**static_cast<const core::Type* const*>(target)));
    }
    const bool hasText = type->ops.toText || type->kind == core::Kind::Enum;
    return ScriptText::FromUtf8(hasText ? type->ToText(target) : TypeName());
}

bool HostValue::Equals(const HostObject& other) const {
    if (this == &other) return true;
    if (!(other.marks & Mark)) return false;
    const auto& value = static_cast<const HostValue&>(other);
    if (target == value.target) return true;
    // Values of their own are equal by content, objects and places only to themselves.
    const bool compares = held && value.held && held.GetType() == value.held.GetType();
    return compares && held.GetType()->Equals(held.Data(), value.held.Data());
}

size_t HostValue::GetHashCode() const {
    return held ? held.GetType()->Hash(held.Data()) : std::hash<const void*>()(target);
}

void HostValue::FailGone() const { throw HostException("This " + TypeName() + " was destroyed"); }

}  // namespace Quelba
