#pragma once

// Turns bytes into other bytes away from the main thread: inflate, parse, decode a picture or a sound.

#include <functional>
#include <memory>
#include <string>

#include "core/Ref.h"

namespace engine {

class Workers {
public:
    explicit Workers(int threads);
    ~Workers();  // waits for the jobs that run

    // What other readers have sent may be made to take long. So it waits for everything else, and has one worker.
    enum class From { App, Readers };

    // `job` runs on a worker and touches nothing but its own data; `done` runs on the main thread with its result, in
    // the order in which jobs finish, unless `owner` is gone by then. A job that has not begun ends with its owner. An
    // error in `job` reaches `failed` as its message, or the log.
    template <class T>
    void Run(core::Ref<core::Handled> owner, std::function<T()> job, std::function<void(T)> done,
             std::function<void(const std::string&)> failed = nullptr, From from = From::App) {
        auto result = std::make_shared<T>();
        Add(
            owner, [result, job = std::move(job)] { *result = job(); },
            [result, done = std::move(done)] { done(std::move(*result)); }, std::move(failed), from);
    }
    int Pending() const;
    // Called in each frame.
    void Tick(double realSeconds);

private:
    void Add(core::Ref<core::Handled> owner, std::function<void()> job, std::function<void()> done,
             std::function<void(const std::string&)> failed, From from);
    void DropWhatNobodyWaitsFor();
    // The heap keeps what pictures were decoded in, for the next ones. A second after the last it goes back to the
    // system.
    void GiveMemoryBack(double realSeconds);
    struct State;
    std::unique_ptr<State> state;
};

}  // namespace engine
