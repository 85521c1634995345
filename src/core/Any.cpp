/*
 * Stores a value of a type known only at run time, using the operations its Type supplies. Room
 * picks the place, inside the object or on the heap; the caller then fills it and sets `type`
 * last, so a value that fails to construct has its memory freed but is not destroyed.
 */
#include "core/Any.h"

#include <cstring>
#include <stdexcept>

namespace core {

void* Any::Room(const Type& type) {
    Clear();
    // What can neither be copied as bytes nor moved goes to the heap even if it is small, because
    // moving the Any then just hands over the pointer.
    const bool fits = type.size <= sizeof small && (type.ops.bytes || type.ops.move);
    if (!fits) heap = ::operator new(type.size);
    return Data();
}

void* Any::Become(const Type& type) {
    if (!type.ops.bytes && !type.ops.make) {
        throw std::runtime_error("a " + std::string(type.name) + " has no default value");
    }
    void* room = Room(type);
    if (type.ops.bytes) {
        std::memset(room, 0, type.size);
    } else {
        type.ops.make(room);
    }
    this->type = &type;
    return room;
}

Any Any::Make(const Type& type) {
    Any made;
    made.Become(type);
    return made;
}

Any Any::Copy(const Type& type, const void* value) {
    if (!type.ops.bytes && !type.ops.copy) {
        throw std::runtime_error("a " + std::string(type.name) + " cannot be copied");
    }
    Any copy;
    void* room = copy.Room(type);
    if (type.ops.bytes) {
        std::memcpy(room, value, type.size);
    } else {
        type.ops.copy(room, value);
    }
    copy.type = &type;
    return copy;
}

Any& Any::operator=(const Any& other) {
    // The copy is finished before the old value goes, so a copy that throws leaves this one as it
    // was.
    if (this != &other) *this = other.type ? Copy(*other.type, other.Data()) : Any();
    return *this;
}

Any& Any::operator=(Any&& other) noexcept {
    if (this == &other) return *this;
    Clear();
    if (other.heap) {
        heap = std::exchange(other.heap, nullptr);
        type = std::exchange(other.type, nullptr);
    } else if (other.type) {
        if (other.type->ops.bytes) {
            std::memcpy(small, other.small, other.type->size);
        } else {
            other.type->ops.move(small, other.small);
        }
        type = other.type;
        // Destroys the value that was moved from and leaves the other empty, as in the heap case.
        other.Clear();
    }
    return *this;
}

Object* Any::Object() const {
    if (!type || type->kind != Kind::Reference || type->element->kind != Kind::Class) return nullptr;
    return static_cast<core::Object*>(type->Target(Data()));
}

void Any::Clear() {
    // Values copied as bytes need no destructor. Without a type there may still be memory from
    // Room to free.
    if (type && !type->ops.bytes) type->ops.destroy(Data());
    ::operator delete(heap);
    type = nullptr;
    heap = nullptr;
}

}  // namespace core
