#include "net/transport/IoThread.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <cmath>

#include "core/Log.h"
#include "net/transport/IoLoop.h"

thread_local IoThread::Loop* IoThread::Loop::here = nullptr;

namespace {

// Without a word, for a question that costs little to ask again, and in the middle of an answer, where even a good line
// may pause.
constexpr std::chrono::seconds kUnanswered{3}, kSilence{6};

// At this end.
int PortOf(curl_socket_t socket) {
    sockaddr_in6 address{};  // one of IPv4 has its port at the same place
    socklen_t size = sizeof address;
    return ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size) == 0 ? ntohs(address.sin6_port) : 0;
}

}  // namespace

void IoThread::Loop::Inbox::Add(std::function<void()> job) {
    const std::lock_guard lock(mutex);
    if (!wake) return;
    jobs.push_back(std::move(job));
    curl_multi_wakeup(wake);
}

IoThread::Loop::Loop() : http((curl_global_init(CURL_GLOBAL_DEFAULT), curl_multi_init())) {
    curl_multi_setopt(http, CURLMOPT_MAX_HOST_CONNECTIONS, kConnections);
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
        DoubtSilence();
        const double wait = TurnTasks();

        sockets.clear();
        for (const auto& task : tasks) task->AddTo(sockets);
        curl_multi_poll(http, sockets.data(), static_cast<unsigned>(sockets.size()),
                        static_cast<int>(std::ceil(wait * 1000)), nullptr);
    }
    // Their last owners are on the main thread, with what they hold of it.
    for (const auto& request : std::map(requests)) {
        request.second->Free();
        ended.push_back(request.second);
    }
    for (const auto& task : tasks) task->Stop();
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

// A connection can die while new ones work: a firewall has forgotten it, or its server was replaced. Only an answer on
// a new one tells that from a slow line, on which there would be none either, or all would speak again.
void IoThread::Loop::DoubtSilence() {
    constexpr std::chrono::seconds kLastChance{1};
    const Clock::time_point now = Clock::now();
    if (sign.runs) return;
    if (sign.answered != Clock::time_point()) {
        if (now - sign.answered < kLastChance) return;
        sign.answered = {};
        return EndSilentConnections(Reason::OthersAnswer);
    }
    if (now - sign.asked < kUnanswered) return;  // it fails at once where there is no network
    for (const auto& [key, request] : requests) {
        if (request->port == 0 || !request->mayDoubt) continue;
        const bool isAnswered = request->lastPiece != Clock::time_point();
        const bool isLong = isAnswered ? now - request->lastPiece > kSilence : now - request->waitsSince > kUnanswered;
        if (isLong && request->CanGoOn()) return request->AskForSign();
    }
}

void IoThread::Loop::EndSilentConnections(Reason reason) {
    const bool isGone = reason == Reason::NetworkIsGone;
    std::set<int> spared, ended{0};  // also what is still connecting
    for (const auto& [key, request] : requests) {
        const bool speaks = Clock::now() - request->lastPiece < kSilence;
        if (speaks || !request->CanGoOn() || (!isGone && !request->mayDoubt)) spared.insert(request->port);
    }
    for (const auto& [socket, begun] : connections) {
        const int port = PortOf(socket);
        if (spared.contains(port) || (!isGone && begun > sign.asked)) continue;
        ended.insert(port);
        ::shutdown(socket, SHUT_RD);  // the library finds its end when it looks at it next
    }
    for (const auto& [key, request] : requests) {
        if (!ended.contains(request->port)) continue;
        request->isBrokenOff = true;
        request->mayDoubt = false;
    }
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
    if (!loop) {
        loop = std::make_unique<Loop>();
        thread = std::thread([this] { loop->Run(); });
    }
    loop->inbox->Add(std::move(job));
}

void IoThread::OnNetworkChange() {
    if (!loop) return;
    Run([] {
        Loop::Here().networkChange = std::chrono::steady_clock::now();
        Loop::Here().EndSilentConnections(Loop::Reason::NetworkIsGone);
    });
}

CLASS_MEMBERS(IoThread, core::Object, PROPERTY(instance))
