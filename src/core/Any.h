#pragma once

// A value together with its type. Small ones lie inside it, so that reading a member into one allocates nothing.

#include "core/Type.h"

namespace core {

template <class T>
concept Boxable = !std::is_same_v<std::remove_cvref_t<T>, Any>;

class Any {
public:
    Any() = default;
    Any(std::nullptr_t) {}
    // Any text becomes a std::string.
    template <Boxable T>
    Any(T&& value) {
        using Bare = detail::Stored<std::decay_t<T>>;
        const Type& own = TypeOf<Bare>();
        new (Room(own)) Bare(std::forward<T>(value));
        type = &own;
    }
    Any(const Any& other) { *this = other; }
    Any(Any&& other) noexcept { *this = std::move(other); }
    Any& operator=(const Any& other);
    Any& operator=(Any&& other) noexcept;
    ~Any() { Clear(); }

    static Any Make(const Type& type);  // its default value
    static Any Copy(const Type& type, const void* value);

    explicit operator bool() const { return type != nullptr; }
    const Type* GetType() const { return type; }
    void* Data() { return heap ? heap : small; }
    const void* Data() const { return heap ? heap : small; }
    // The value when it is a T, else null.
    template <class T>
    const T* As() const {
        return type == &TypeOf<T>() ? static_cast<const T*>(Data()) : nullptr;
    }
    template <class T>
    T Get(T fallback = {}) const {
        const T* value = As<T>();
        return value ? *value : fallback;
    }
    // The object that a Ref, pointer or shared pointer in it refers to, else null.
    core::Object* Object() const;
    std::string ToText() const { return type ? type->ToText(Data()) : std::string(); }

    // Takes the default value of a type and returns its place.
    void* Become(const Type& type);
    void Clear();

private:
    void* Room(const Type& type);

    const Type* type = nullptr;
    void* heap = nullptr;
    alignas(std::max_align_t) std::byte small[32];
};

}  // namespace core
