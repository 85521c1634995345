#include "script/values/Heap.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <new>
#include <string>
#include <vector>

#include "script/Error.h"
#include "script/values/Function.h"

#ifdef QUELBA_POISON
#include <sanitizer/asan_interface.h>
#endif

namespace Quelba {

namespace {

constexpr size_t ChunkSize = 64 * 1024;
// Between two cycle passes, in bytes
constexpr size_t LeastGrowth = 4 * 1024 * 1024;        // of containers
constexpr size_t LeastPlainGrowth = 64 * 1024 * 1024;  // of everything

size_t limit = size_t{1} << 30;
size_t held = 0;
size_t heldAtLastPass = 0;
size_t heldBeforeShare = 0;

// Blocks of each size that were free after the last pass. When all of them are in use again, that many bytes of new
// containers exist.
size_t freeAtLastPass[64] = {};
size_t containersAtLastPass = 0;  // bytes in use
size_t newContainerBytes = 0;     // taken from the system since then

// Objects that wait for their turn to be destroyed. The lists never end: static values are freed after `main`.
union Waiting {
    struct {
        std::vector<Container*> deep;       // a long chain must not recurse once per link
        std::vector<Container*> hosts;      // see HostObjectsWait
        std::vector<Container*> functions;  // see FunctionsWait
    } lists;

    constexpr Waiting() : lists() {}
    ~Waiting() {}
};
constinit Waiting waitingRoom;
auto& waiting = waitingRoom.lists;

int destroyDepth = 0;
constexpr int DeepestDestroy = 32;
size_t manyFunctions = 64;

}  // namespace

// 64 KB of blocks of one size. Those behind `carved` were never used.
struct Heap::Chunk {
    Chunk* next;
    size_t blockSize;
    size_t count;
    size_t carved;

    void* At(size_t index) { return reinterpret_cast<char*>(this) + sizeof(Chunk) + index * blockSize; }
};

void Heap::SetLimit(size_t bytes) { limit = bytes; }
size_t Heap::Limit() { return limit; }
size_t Heap::BytesHeld() { return held; }
void Heap::CountOut(size_t bytes) { held -= bytes; }
void Heap::BeginShare() { heldBeforeShare = held; }

void Heap::Reserve(size_t bytes) {
    const size_t most = attention & GuestCall ? std::min(heldBeforeShare, limit / 2) + limit / 4 : limit;
    // A script may be about to begin that gives up what fills the memory: it must not fail before.
    const size_t spare = running ? 0 : size_t{1} << 20;
    const auto fits = [bytes, end = most + spare] { return bytes <= end && held <= end - bytes; };
    if (!fits()) Trim();
    if (!fits()) {
        attention |= CyclePassDue;
        throw ExecutionException("Out of memory: scripts may use " + std::to_string(most >> 20) + " MB");
    }
    held += bytes;
    // Plain memory grows without containers in most programs, but a few of them in a circle can hold much of it.
    const size_t room = (limit - std::min(limit, heldAtLastPass)) / 2;
    if (held > heldAtLastPass + std::min(room, heldAtLastPass + LeastPlainGrowth)) attention |= CyclePassDue;
}

void* Heap::TakeNew(Pool& pool, size_t size) {
    const size_t sizeClass = (size + 15) / 16;
    if (sizeClass >= SizeClasses) {
        if (pool.holdsContainers) throw std::bad_alloc();
        Reserve(size);
        if (void* block = std::malloc(size)) return block;
        held -= size;
        throw ExecutionException("Out of memory");
    }

#ifdef QUELBA_POISON
    if (!pool.holdsContainers) {  // one by one, so that the sanitizer knows where each ends
        Reserve(sizeClass * 16);
        return std::malloc(std::max<size_t>(sizeClass, 1) * 16);
    }
#endif
    Chunk*& chunk = pool.current[sizeClass];
    if (!chunk || chunk->carved == chunk->count) {
        Reserve(ChunkSize);
        void* memory = std::malloc(ChunkSize);
        if (!memory) throw ExecutionException("Out of memory");
        const size_t blockSize = std::max<size_t>(sizeClass, 1) * 16;
        chunk = new (memory) Chunk{pool.chunks, blockSize, (ChunkSize - sizeof(Chunk)) / blockSize, 0};
        pool.chunks = chunk;
        if (pool.holdsContainers) {
            newContainerBytes += ChunkSize;
            if (newContainerBytes + freeAtLastPass[sizeClass] > std::max(containersAtLastPass, LeastGrowth)) {
                attention |= CyclePassDue;
            }
        }
    }
    // A page at a time: memory that nobody uses is not touched.
    const size_t end = std::min(chunk->count, chunk->carved + std::max<size_t>(1, 4096 / chunk->blockSize));
    for (size_t i = end; i-- > chunk->carved + 1;) {
        if (pool.holdsContainers) static_cast<Container*>(chunk->At(i))->kind = CellKind::Free;
        Give(pool, chunk->At(i), chunk->blockSize);
    }
    void* block = chunk->At(chunk->carved);
    chunk->carved = end;
    if (pool.holdsContainers) static_cast<Container*>(block)->kind = CellKind::Free;  // until its constructor runs
    return block;
}

// Blocks of one size serve no other: what a script once filled with them would be lost to all later ones.
void Heap::ReleaseEmptyChunks(Pool& pool) {
    if (!pool.chunks) return;
    std::map<const void*, size_t> inUse;  // blocks, by chunk
    for (Chunk* chunk = pool.chunks; chunk; chunk = chunk->next) inUse[chunk] = chunk->carved;
    const auto inUseAround = [&](const Block* block) -> size_t& { return std::prev(inUse.upper_bound(block))->second; };
    for (Block*& first : pool.free) {
        for (Block* block = first; block; block = block->next) --inUseAround(block);
        for (Block** link = &first; *link;) {
            if (inUseAround(*link)) {
                link = &(*link)->next;
            } else {
                *link = (*link)->next;
            }
        }
    }
    for (Chunk** link = &pool.chunks; Chunk* const chunk = *link;) {
        if (inUse[chunk]) {
            link = &chunk->next;
            continue;
        }
        *link = chunk->next;
        std::replace(pool.current, pool.current + SizeClasses, chunk, static_cast<Chunk*>(nullptr));
        held -= ChunkSize;
        std::free(chunk);
    }
}

void Heap::Trim() {
    ReleaseEmptyChunks(containers);
    ReleaseEmptyChunks(plain);
    heldAtLastPass = std::min(heldAtLastPass, held);
}

void Heap::GiveLarge(void* block, size_t size) {
    held -= size;
    std::free(block);
}

void* Heap::Resize(void* block, size_t size, size_t newSize) {
    constexpr size_t large = SizeClasses * 16;
    if (size < large || newSize < large) {
        void* moved = Allocate(newSize);
        if (block) {
            std::memcpy(moved, block, std::min(size, newSize));
            Free(block, size);
        }
        return moved;
    }
    Reserve(newSize);
    void* resized = std::realloc(block, newSize);
    held -= resized ? size : newSize;
    if (!resized) throw ExecutionException("Out of memory");
    return resized;
}

#ifdef QUELBA_POISON
// The head stays readable: it holds the link of the free list and tells the cycle pass that the block is free.
void Heap::Poison(void* block, size_t size) {
    constexpr size_t head = sizeof(void*) + sizeof(HeapCell);
    if (size > head) ASAN_POISON_MEMORY_REGION(static_cast<char*>(block) + head, size - head);
}
void Heap::Unpoison(void* block, size_t size) { ASAN_UNPOISON_MEMORY_REGION(block, size); }
#endif

void Heap::Destroy(HeapCell& cell) {
    if (cell.kind == CellKind::Text) return DestroyText(static_cast<ScriptText&>(cell));
    auto& container = static_cast<Container&>(cell);
    const bool mustWait = container.marks & (ClassMark::HostOwner | ClassMark::ScriptFunction) && running;
    if (mustWait || destroyDepth >= DeepestDestroy) return Postpone(container);
    DestroyContainer(container);
}

[[gnu::noinline]] void Heap::DestroyText(ScriptText& text) {
    if (text.IsInterned()) text.Forget();
    Free(&text, text.BlockSize());
}

[[gnu::noinline]] void Heap::Postpone(Container& container) {
    if (container.marks & ClassMark::HostOwner && running) {
        waiting.hosts.push_back(&container);
        attention |= HostObjectsWait;
    } else if (container.marks & ClassMark::ScriptFunction && running) {
        waiting.functions.push_back(&container);
        if (++waitingFunctions >= manyFunctions) attention |= FunctionsWait;
    } else {
        waiting.deep.push_back(&container);
    }
}

void Heap::DestroyContainer(Container& container) {
    ++destroyDepth;
    delete &container;
    while (destroyDepth == 1 && !waiting.deep.empty()) {
        Container* next = waiting.deep.back();
        waiting.deep.pop_back();
        delete next;
    }
    --destroyDepth;
}

// The machines do not count a reference to the function that they run. One that is not running now never will again.
// Of functions that share code and have no variables of their own, one is enough to keep the code.
void Heap::DestroyFunctions() {
    attention &= ~FunctionsWait;
    std::vector<Container*> now, kept;
    now.swap(waiting.functions);
    waitingFunctions = 0;
    for (Container* container : now) {
        auto& function = static_cast<ScriptScriptFunction&>(*container);
        const auto sameCode = [&](Container* other) {
            auto& second = static_cast<ScriptScriptFunction&>(*other);
            return second.linked == function.linked && second.cells == function.cells;
        };
        if (running && function.IsRunning() && std::none_of(kept.begin(), kept.end(), sameCode)) {
            kept.push_back(container);
        } else {
            DestroyContainer(*container);
        }
    }
    // Destructors may have added some. The larger list serves again.
    kept.insert(kept.end(), waiting.functions.begin(), waiting.functions.end());
    now.assign(kept.begin(), kept.end());
    now.swap(waiting.functions);
    waitingFunctions = waiting.functions.size();
    manyFunctions = 2 * waitingFunctions + 64;
}

void Heap::Attend() {
    if (waitingFunctions) DestroyFunctions();
    if (attention & HostObjectsWait) {
        attention &= ~HostObjectsWait;
        // Destructors may run scripts, which let go of further host objects.
        std::vector<Container*> now;
        now.swap(waiting.hosts);
        for (Container* container : now) DestroyContainer(*container);
    }
    if (attention & CyclePassDue) CollectCycles();
}

// Copies each container's count and subtracts one for every reference that another container holds. What stays above
// zero is held from outside; everything that can be reached from there is alive, and the rest is emptied.
class Heap::CyclePass final : public Tracer {
public:
    void Run() {
        // One without references waits to be destroyed and still needs what it holds.
        ForEach([](Container& container) { container.traceCount = std::max(container.refs, 1u); });
        counting = true;
        ForEach([this](Container& container) { container.Trace(*this); });
        counting = false;
        ForEach([this](Container& container) {
            if (container.traceCount == Alive || (container.traceCount == 0 && !LendsItsCells(container))) return;
            VisitContainer(container);
            while (!open.empty()) {
                Container* next = open.back();
                open.pop_back();
                next->Trace(*this);
            }
        });

        std::vector<HeapRef<Container>> dead;  // held until all are empty: clearing one frees others
        ForEach([&](Container& container) {
            if (container.traceCount != Alive && container.refs > 0) dead.push_back(&container);
        });
        for (const HeapRef<Container>& container : dead) container->DropReferences();
    }

    template <class F>
    static void ForEach(F visit) {
        for (Chunk* chunk = containers.chunks; chunk; chunk = chunk->next) {
            for (size_t i = 0; i < chunk->carved; ++i) {
                auto* container = static_cast<Container*>(chunk->At(i));
                if (container->kind != CellKind::Free) visit(*container);
            }
        }
    }

private:
    static constexpr uint32_t Alive = ~0u;

    // To an activation, which does not count them: a closure may be held by nothing but a variable that it captured.
    static bool LendsItsCells(const Container& container) {
        if (!running || !(container.marks & ClassMark::ScriptFunction)) return false;
        const auto& function = static_cast<const ScriptScriptFunction&>(container);
        return function.cells && function.IsRunning();
    }

    void VisitContainer(Container& container) override {
        if (counting) {
            --container.traceCount;
        } else if (container.traceCount != Alive) {
            container.traceCount = Alive;
            open.push_back(&container);
        }
    }

    bool counting = false;
    std::vector<Container*> open;
};

void Heap::CollectCycles() {
    attention &= ~CyclePassDue;
    CyclePass().Run();

    size_t inUse = 0;
    std::fill(std::begin(freeAtLastPass), std::end(freeAtLastPass), 0);
    for (Chunk* chunk = containers.chunks; chunk; chunk = chunk->next) {
        size_t freed = 0;
        for (size_t i = 0; i < chunk->carved; ++i) {
            freed += static_cast<Container*>(chunk->At(i))->kind == CellKind::Free;
        }
        freeAtLastPass[chunk->blockSize / 16] += freed * chunk->blockSize;
        inUse += (chunk->carved - freed) * chunk->blockSize;
    }
    containersAtLastPass = inUse;
    newContainerBytes = 0;
    heldAtLastPass = held;
}

std::vector<HeapRef<Container>> Heap::Containers(uint16_t mark) {
    std::vector<HeapRef<Container>> found;
    CyclePass::ForEach([&found, mark](Container& container) {
        if (container.refs > 0 && container.marks & mark) found.push_back(&container);
    });
    return found;
}

size_t Heap::ContainerCount() {
    size_t count = 0;
    CyclePass::ForEach([&count](Container&) { ++count; });
    return count;
}

}  // namespace Quelba
