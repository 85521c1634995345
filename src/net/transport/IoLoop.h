#pragma once

// The inner side of the I/O thread, for HttpClient and WebSocket. Everything here runs on that thread only.

#include <curl/curl.h>

#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <set>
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
    // Asks its server for a sign of life, on a new connection. An answer ends the silent ones.
    virtual void AskForSign() = 0;
    // Whether another connection can take over without anything having to come twice.
    virtual bool CanGoOn() const = 0;

    int port = 0;  // of its connection, at this end; 0 while it has none
    std::chrono::steady_clock::time_point waitsSince{}, lastPiece{};
    bool mayDoubt = true;  // that its connection lives: not twice without a piece of the answer in between

    // Its connection was ended here, and not by the other side: it may begin again.
    bool isBrokenOff = false;
};

struct IoThread::Loop {
    using Clock = std::chrono::steady_clock;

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

    // Ends every connection of HTTP on which nothing arrives. One whose network is gone looks open for minutes, and
    // takes request after request. What waits on one goes on with another; what would have to come twice stays.
    // `OthersAnswer`: only those from before the sign of life, and none that was ended before for the same request.
    enum class Reason { NetworkIsGone, OthersAnswer };
    void EndSilentConnections(Reason reason);

    const std::shared_ptr<Inbox> inbox = std::make_shared<Inbox>();
    CURLM* const http;
    static constexpr long kConnections = 8;  // to one server; a phone gains nothing from more of them at once
    std::map<curl_socket_t, Clock::time_point> connections;  // of HTTP, and when each was begun
    // Whether the server answers on a new connection.
    struct {
        Clock::time_point asked{}, answered{};
        bool runs = false;
    } sign;
    std::chrono::steady_clock::time_point networkChange{};
    std::map<IoRequest*, std::shared_ptr<IoRequest>> requests;
    std::vector<std::shared_ptr<IoTask>> tasks;
    std::map<bool, std::shared_ptr<void>> webSockets;  // the contexts of their library, by whether they are secure

private:
    static thread_local Loop* here;
    std::vector<std::shared_ptr<IoRequest>> ended;
    void RunJobs();
    void EndRequests();
    void DoubtSilence();
    double TurnTasks();
};
