#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// Memory of the language: texts, objects and their storage.
//
// Everything that a value can point to begins with a count of the references to it and is freed when the last one
// goes. The counts are not atomic: script values live on the main thread only. Objects that refer to each other in a
// circle keep their counts above zero; a cycle pass finds and empties them. It runs by itself (see Attention).
//
// Small blocks come from free lists per size, so making and freeing a small object costs a few nanoseconds. Under the
// address sanitizer freed blocks are fenced off.
#if defined(__SANITIZE_ADDRESS__)
#define QUELBA_POISON 1
#elif defined(__has_feature)
#if __has_feature(address_sanitizer)
#define QUELBA_POISON 1
#endif
#endif

namespace Quelba {

enum class CellKind : uint8_t {
    Free,       // a block on a free list
    Text,       // ScriptText
    Container,  // may hold references to others: objects and captured cells
};

// Head of everything that is counted. Eight bytes; in a class with virtual functions it lies behind their pointer.
struct HeapCell {
    explicit HeapCell(CellKind kind) : kind(kind) {}
    HeapCell(const HeapCell&) = delete;
    HeapCell& operator=(const HeapCell&) = delete;

    void Retain() { ++refs; }
    inline void Release();

    // A new cell has none: the first reference to it makes it one.
    uint32_t refs = 0;
    CellKind kind;
    uint8_t objectType = 0;  // ObjectType of a script object
    uint16_t marks = 0;      // texts: ScriptText::Mark; containers: ClassMark, so that class tests need no search
};

// A counted reference to a text, an object or a cell.
template <class T>
class HeapRef {
public:
    HeapRef() = default;
    HeapRef(std::nullptr_t) {}
    HeapRef(T* target) : target(target) {
        if (target) target->Retain();
    }
    HeapRef(const HeapRef& other) : HeapRef(other.target) {}
    HeapRef(HeapRef&& other) noexcept : target(std::exchange(other.target, nullptr)) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> HeapRef(const HeapRef<U>& other) : HeapRef(other.Get()) {}
    ~HeapRef() {
        if (target) target->Release();
    }
    HeapRef& operator=(HeapRef other) noexcept {
        std::swap(target, other.target);
        return *this;
    }

    T* Get() const { return target; }
    T* operator->() const { return target; }
    T& operator*() const { return *target; }
    explicit operator bool() const { return target != nullptr; }
    bool operator==(const HeapRef& other) const { return target == other.target; }

    // Gives the reference away without lowering the count.
    T* Detach() { return std::exchange(target, nullptr); }
    // Takes over a reference that is already counted.
    static HeapRef Adopt(T* counted) {
        HeapRef ref;
        ref.target = counted;
        return ref;
    }

private:
    T* target = nullptr;
};

class ScriptText;
class ScriptValue;
class Container;

// What a cycle pass needs to know of a container: each counted reference that it holds, once per reference.
class Tracer {
public:
    inline void Visit(const ScriptValue& value);
    void Visit(const Container* container) {
        if (container) VisitContainer(const_cast<Container&>(*container));
    }
    template <class T>
    void Visit(const HeapRef<T>& ref) {
        Visit(static_cast<const Container*>(ref.Get()));
    }
    inline void Visit(const ScriptValue* values, size_t count);

protected:
    ~Tracer() = default;
    virtual void VisitContainer(Container& container) = 0;
};

// Base of script objects and captured cells. Make one with `new` and hold it in a ScriptValue or a HeapRef; nobody
// calls `delete`.
class Container : public HeapCell {
public:
    Container() : HeapCell(CellKind::Container) {}
    virtual ~Container() = default;

    // Shows every counted reference that this object holds. A class that adds some overrides this and calls its base.
    virtual void Trace(Tracer&) const {}
    // Gives up all of them. Called on members of a dead circle, after which the object is only destroyed.
    virtual void DropReferences() {}

    static void* operator new(size_t size);
    static void operator delete(void* block, size_t size);

    uint32_t traceCount = 0;  // the cycle pass's own

protected:
    uint32_t slotCapacity = 0;  // ScriptInstance's; lies here because the space is free
};

class Heap {
public:
    // Plain memory for texts and storage. Free takes the size that Allocate was given. Raises an ExecutionException
    // when the byte limit is passed.
    static void* Allocate(size_t size) { return Take(plain, size); }
    static void Free(void* block, size_t size) { Give(plain, block, size); }

    // The same block with another size, its bytes kept; a large one usually grows in place. `block` may be null.
    static void* Resize(void* block, size_t size, size_t newSize);

    static void SetLimit(size_t bytes);
    static size_t Limit();
    static size_t BytesHeld();  // taken from the system, whether in use or on free lists
    // For memory that the language takes elsewhere.
    static void CountIn(size_t bytes) { Reserve(bytes); }
    static void CountOut(size_t bytes);
    // Guests may have a quarter more than was held at this moment, so that the app can go on.
    static void BeginShare();

    // Not zero when the machines must call Attend() at the next call or loop back-edge.
    enum : uint32_t {
        CyclePassDue = 1,
        HostObjectsWait = 2,  // for their destructors, which may run scripts
        FunctionsWait = 4,    // many script functions lost their last reference while scripts ran
        // Attend() leaves these alone.
        StepLimit = 8,   // set while a runtime counts steps
        GuestCall = 16,  // a guest has less time and memory
        LongRun = 32,    // set by another thread: a run does not seem to end
    };
    class Attention {
    public:
        operator uint32_t() const { return bits.load(std::memory_order_relaxed); }
        void operator|=(uint32_t more) { bits.fetch_or(more, std::memory_order_relaxed); }
        void operator&=(uint32_t kept) { bits.fetch_and(kept, std::memory_order_relaxed); }

    private:
        std::atomic<uint32_t> bits;
    };
    static inline Attention attention;
    static void Attend();

    // Frees all circles that nothing outside refers to. Allowed wherever every live object is held by a counted
    // reference, which is true between two instructions.
    static void CollectCycles();
    static size_t ContainerCount();
    static std::vector<HeapRef<Container>> Containers(uint16_t mark);  // all that carry it
    // Gives memory in which nothing lives back to the system.
    static void Trim();

    // The last reference is gone.
    static void Destroy(HeapCell& cell);

    // Held while a machine runs. Host objects and script functions are then destroyed by Attend(), else at once: the
    // former may run scripts, the latter may be running.
    class Running {
    public:
        Running() { ++running; }
        ~Running() {
            if (--running == 0 && (attention & ~(StepLimit | GuestCall | LongRun) || waitingFunctions)) Attend();
        }
        Running(const Running&) = delete;
    };

private:
    friend class Container;
    struct Block {
        Block* next;
    };
    // Free blocks of up to 512 bytes, by size in steps of 16. No container is larger.
    static constexpr size_t SizeClasses = 33;
    struct Chunk;
    struct Pool {
        bool holdsContainers;
        Block* free[SizeClasses];
        Chunk* current[SizeClasses];  // from which the next blocks of that size are cut
        Chunk* chunks;
    };
    static inline Pool plain{false, {}, {}, nullptr};
    static inline Pool containers{true, {}, {}, nullptr};
    static inline int running = 0;
    static inline size_t waitingFunctions = 0;

    static void* Take(Pool& pool, size_t size) {
        const size_t sizeClass = (size + 15) / 16;
        if (sizeClass < SizeClasses) {
            if (Block* block = pool.free[sizeClass]) {
                pool.free[sizeClass] = block->next;
#ifdef QUELBA_POISON
                Unpoison(block, size);
#endif
                return block;
            }
        }
        return TakeNew(pool, size);
    }
    static void Give(Pool& pool, void* block, size_t size) {
        const size_t sizeClass = (size + 15) / 16;
        if (sizeClass >= SizeClasses) return GiveLarge(block, size);
        auto* freed = static_cast<Block*>(block);
        freed->next = pool.free[sizeClass];
        pool.free[sizeClass] = freed;
#ifdef QUELBA_POISON
        Poison(block, sizeClass * 16);
#endif
    }
    static void* TakeNew(Pool& pool, size_t size);
    static void GiveLarge(void* block, size_t size);
    static void Reserve(size_t bytes);
    static void Poison(void* block, size_t size);
    static void Unpoison(void* block, size_t size);
    static void ReleaseEmptyChunks(Pool& pool);
    static void DestroyText(ScriptText& text);
    static void Postpone(Container& container);
    static void DestroyContainer(Container& container);
    static void DestroyFunctions();
    class CyclePass;
};

inline void* Container::operator new(size_t size) { return Heap::Take(Heap::containers, size); }

inline void Container::operator delete(void* block, size_t size) {
    static_cast<Container*>(block)->kind = CellKind::Free;
    Heap::Give(Heap::containers, block, size);
}

inline void HeapCell::Release() {
    if (--refs == 0) [[unlikely]]
        Heap::Destroy(*this);
}

}  // namespace Quelba
