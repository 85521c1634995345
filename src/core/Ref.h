#pragma once

// Ref<T>: a handle on an object that somebody else owns. It is null as soon as the object is destroyed, so a screen, a
// timer or a network reply may hold one for as long as it likes. Two words, no counting, no cycles.
//
//     Ref<Label> title = ...;
//     if (title) title->SetText("Lantern Quarter");
//
// Only for the main thread.

#include <cstdint>
#include <type_traits>

namespace core {

class Handled;

struct HandleSlot {
    Handled* object = nullptr;
    std::uint32_t generation = 0;
};

// Base of everything that a Ref can point to.
class Handled {
public:
    Handled() = default;
    Handled(const Handled&) = delete;
    Handled& operator=(const Handled&) = delete;
    virtual ~Handled() { ReleaseHandle(); }

    HandleSlot* Handle() {
        if (!slot) slot = TakeSlot(this);
        return slot;
    }

protected:
    // Makes every Ref to this object null now, and every later one too; its memory may live on until the end of the
    // frame.
    void ReleaseHandle();

private:
    static HandleSlot* TakeSlot(Handled* object);
    HandleSlot* slot = nullptr;
};

[[noreturn]] void FailEmptyRef(bool lost);

template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) {
        if (!object) return;
        slot = const_cast<std::remove_const_t<T>*>(object)->Handle();
        generation = slot->generation;
    }
    Ref(T& object) : Ref(&object) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Ref(const Ref<U>& other) : slot(other.slot), generation(other.generation) {}

    T* Get() const { return slot && slot->generation == generation ? static_cast<T*>(slot->object) : nullptr; }
    // Both throw when there is none: a script or a downloaded layout may have taken it away.
    T* operator->() const { return &**this; }
    T& operator*() const {
        T* const object = Get();
        if (!object) FailEmptyRef(Lost());
        return *object;
    }
    explicit operator bool() const { return Get() != nullptr; }
    // True when it once pointed to an object that is gone now.
    bool Lost() const { return slot && !Get(); }

    friend bool operator==(const Ref& a, const Ref& b) { return a.Get() == b.Get(); }
    friend bool operator==(const Ref& a, const T* b) { return a.Get() == b; }
    friend bool operator==(const Ref& a, std::nullptr_t) { return !a; }

private:
    template <class U>
    friend class Ref;
    HandleSlot* slot = nullptr;
    std::uint32_t generation = 0;
};

}  // namespace core
