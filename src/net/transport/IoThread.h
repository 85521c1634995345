#pragma once

// The one thread on which HTTP and WebSocket run. HttpClient and WebSocket are its only users; what they have for the
// main thread goes through Engine::Post.

#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "core/Type.h"

class IoThread : public core::Object {
    CLASS_TYPE(IoThread)

public:
    static inline IoThread* instance = nullptr;

    IoThread();
    ~IoThread() override;  // ends everything that still runs

    // Jobs run in their order. The thread starts with the first one.
    void Run(std::function<void()> job);

    // The device has another network than before, so its connections may be dead, though they look open.
    void OnNetworkChange();

    // Authorities whose certificates count, as a PEM file; empty: those of the system. Set it before the first request.
    static inline std::string authorities;

    struct Loop;

private:
    std::unique_ptr<Loop> loop;
    std::thread thread;
};
