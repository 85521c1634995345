#pragma once

// The inner side of the I/O thread, for HttpClient and WebSocket. Everything here runs on that thread only.

#include <curl/curl.h>

#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "net/transport/IoThread.h"

// What takes part in the loop as long as it has something to do.
class IoTask {
public:
    virtual ~IoTask() = default;
    // Called whenever the loop turns; gives the seconds after which it has to at the latest. Below 0: it is over.
    virtual double Turn(std::chrono::steady_clock::time_point now) = 0;
    // Ends at once, with the thread.
    virtual void Stop() = 0;
    // Adds what the loop waits for.
    virtual void AddTo(std::vector<curl_waitfd>& sockets) {}
};

// A request's handle carries one of these as its private pointer.
class IoRequest {
public:
    virtual ~IoRequest() = default;
    virtual void End(CURLcode result) = 0;
    // Takes it back from the loop.
    virtual void Free() = 0;
};

struct IoThread::Loop {
    // Jobs may come in while the thread ends, and then stay undone.
    struct Inbox {
        std::mutex mutex;
        std::vector<std::function<void()>> jobs;
        CURLM* wake = nullptr;  // null once the thread has ended
        bool ending = false;
        void Add(std::function<void()> job);
    };

    Loop();
    ~Loop();
    void Run();  // until the inbox says that it ends

    // The one that runs on this thread.
    static Loop& Here() { return *here; }

    // A connection whose network is gone, or that a firewall has forgotten, looks open for minutes. The system ends it
    // when the other side acknowledges nothing for so long. A slow server's system acknowledges at once, so it is
    // waited for. So does a proxy whose own line is dead, and that costs a request all its patience.
    static void EndWhenDead(int socket, int seconds);

    const std::shared_ptr<Inbox> inbox = std::make_shared<Inbox>();
    CURLM* const http;
    std::chrono::steady_clock::time_point networkChange{};
    std::chrono::steady_clock::time_point doubt{};  // no request takes a connection of HTTP from before
    std::map<IoRequest*, std::shared_ptr<IoRequest>> requests;
    std::vector<std::shared_ptr<IoTask>> tasks;
    std::map<bool, std::shared_ptr<void>> webSockets;  // the contexts of their library, by whether they are secure

private:
    static thread_local Loop* here;
    std::vector<std::shared_ptr<IoRequest>> ended;
    void RunJobs();
    void EndRequests();
    double TurnTasks();
};
