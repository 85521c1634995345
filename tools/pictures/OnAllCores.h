#pragma once

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace pictures {

// Calls work(0) to work(count - 1) on all cores; the first error is thrown when all are done.
template <class Work>
void OnAllCores(std::size_t count, Work work) {
    std::atomic<std::size_t> next{0};
    std::exception_ptr error;
    std::mutex errorLock;
    std::vector<std::jthread> threads;
    while (threads.size() < std::min<std::size_t>(count, std::max(1u, std::thread::hardware_concurrency()))) {
        threads.emplace_back([&] {
            for (std::size_t i; (i = next++) < count;) {
                try {
                    work(i);
                } catch (...) {
                    const std::lock_guard lock(errorLock);
                    if (!error) error = std::current_exception();
                }
            }
        });
    }
    threads.clear();
    if (error) std::rethrow_exception(error);
}

}  // namespace pictures
