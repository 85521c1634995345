/*
 * Drives curl's transfers and the sockets' tasks on one background thread, with a single wait for
 * both. Others reach it through the inbox: Add queues a job under the mutex and wakes the poll,
 * while requests and tasks belong to the thread and need no lock. A turn runs the jobs, lets curl
 * work, ends finished requests, turns the tasks, then sleeps until a socket, a wakeup or the
 * nearest deadline. At the end the thread lets go of its tasks and is joined, and curl's handle
 * goes with the Loop.
 */
#include "net/transport/IoThread.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <cmath>

#include "core/Log.h"
#include "net/transport/IoLoop.h"

thread_local IoThread::Loop* IoThread::Loop::here = nullptr;

void IoThread::Loop::Inbox::Add(std::function<void()> job) {
    const std::lock_guard lock(mutex);
    if (!wake) return;
    jobs.push_back(std::move(job));
    // Still under the lock, as Run clears `wake` under it before the handle is freed. A wakeup
    // between RunJobs and the poll makes that poll return at once.
    curl_multi_wakeup(wake);
}

IoThread::Loop::Loop() : http((curl_global_init(CURL_GLOBAL_DEFAULT), curl_multi_init())) {
    curl_multi_setopt(http, CURLMOPT_MAX_HOST_CONNECTIONS, 8L);  // a phone gains nothing from more
    inbox->wake = http;
}

IoThread::Loop::~Loop() { curl_multi_cleanup(http); }

void IoThread::Loop::Run() {
    here = this;
    std::vector<curl_waitfd> sockets;
    while (true) {
        {
            const std::lock_guard lock(inbox->mutex);
            if (inbox->ending) break;
        }
        RunJobs();
        int running = 0;
        curl_multi_perform(http, &running);
        EndRequests();
        const double wait = TurnTasks();

        sockets.clear();
        for (const auto& task : tasks) task->AddTo(sockets);
        // Rounded up: 0.0004 s become 1 ms, where 0 ms would let the loop spin until the deadline.
        curl_multi_poll(http, sockets.data(), static_cast<unsigned>(sockets.size()),
                        static_cast<int>(std::ceil(wait * 1000)), nullptr);
    }
    // Their last owners are on the main thread, with what they hold of it.
    for (const auto& request : std::map(requests)) {
        // The walk goes over a copy, so Free may alter `requests`. `ended` is destroyed with the
        // Loop, after the join.
        request.second->Free();
        ended.push_back(request.second);
    }
    for (const auto& task : tasks) task->Stop();
    // Destroying a context still calls back into its connections, so the tasks have to outlive it.
    webSockets.clear();
    tasks.clear();
    const std::lock_guard lock(inbox->mutex);
    inbox->wake = nullptr;
}

void IoThread::Loop::RunJobs() {
    std::vector<std::function<void()>> jobs;
    {
        const std::lock_guard lock(inbox->mutex);
        jobs.swap(inbox->jobs);
    }
    for (const auto& job : jobs) {
        try {
            job();
        } catch (const std::exception& error) {
            core::Log::Error("A job of the I/O thread failed: {}", error.what());
        }
    }
}

void IoThread::Loop::EndRequests() {
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(http, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        IoRequest* request = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &request);
        request->End(message->data.result);
    }
}

void IoThread::Loop::EndWhenDead(int socket, int seconds) {
#ifdef __APPLE__
    ::setsockopt(socket, IPPROTO_TCP, TCP_RXT_CONNDROPTIME, &seconds, sizeof seconds);
#else
    // This option counts in milliseconds, Apple's in seconds: 8 become 8000.
    const int milliseconds = seconds * 1000;
    ::setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &milliseconds, sizeof milliseconds);
#endif
}

double IoThread::Loop::TurnTasks() {
    double wait = 60;
    const auto now = std::chrono::steady_clock::now();
    // A task may add another one.
    for (std::size_t i = 0; i < tasks.size();) {
        const double next = tasks[i]->Turn(now);
        if (next < 0) {
            tasks.erase(tasks.begin() + static_cast<std::ptrdiff_t>(i));
        } else {
            wait = std::min(wait, next);
            ++i;
        }
    }
    return wait;
}

IoThread::IoThread() = default;

IoThread::~IoThread() {
    if (!loop) return;
    {
        const std::lock_guard lock(loop->inbox->mutex);
        loop->inbox->ending = true;
        curl_multi_wakeup(loop->http);
    }
    thread.join();
}

void IoThread::Run(std::function<void()> job) {
    // No lock guards `loop`, so Run belongs to one thread; helper threads hold the inbox instead.
    if (!loop) {
        loop = std::make_unique<Loop>();
        thread = std::thread([this] { loop->Run(); });
    }
    loop->inbox->Add(std::move(job));
}

void IoThread::OnNetworkChange() {
    if (!loop) return;
    Run([] { Loop::Here().networkChange = Loop::Here().doubt = std::chrono::steady_clock::now(); });
}

CLASS_MEMBERS(IoThread, core::Object, PROPERTY(instance))
