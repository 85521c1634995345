/*
 * Tells a function that calls itself when to stop, by comparing the address of the current frame
 * with the lowest address of the thread's stack plus a reserve.
 */
#include "core/Stack.h"

#include <pthread.h>

#include <cstdint>

namespace core {

namespace {

constexpr std::uintptr_t kReserve = 256 * 1024;  // for whatever is called last, and for telling the error

// Stacks grow downwards.
std::uintptr_t LowestAddress() {
#ifdef __APPLE__
    // The address given here is the upper end of the stack.
    return reinterpret_cast<std::uintptr_t>(pthread_get_stackaddr_np(pthread_self())) -
           pthread_get_stacksize_np(pthread_self());
#else
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return 0;
    void* lowest = nullptr;
    std::size_t size = 0;
    pthread_attr_getstack(&attributes, &lowest, &size);
    pthread_attr_destroy(&attributes);
    return reinterpret_cast<std::uintptr_t>(lowest);
#endif
}

}  // namespace

bool StackEndsSoon() {
    // The bounds are looked up once per thread, at its first call; later calls just compare two
    // addresses.
    static thread_local const std::uintptr_t end = LowestAddress() + kReserve;
    return reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) < end;
}

}  // namespace core
