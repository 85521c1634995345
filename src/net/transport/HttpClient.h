#pragma once

// Requests over HTTP and HTTPS. They run on the I/O thread, and each is answered once, on the main thread.
//
//     HttpClient::Send(this, {.url = address}, [this](HttpResponse& response) {
//         if (response.Ok()) Read(response.body);
//     });
//     HttpTransfer transfer = HttpClient::Send(this, {.url = address, .file = path}, done);
//     bar->SetValue(transfer.Progress());
//
// Connections stay open for the next request to the same server. Certificates are checked.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/Ref.h"

struct HttpRequest {
    enum class Method { Get, Head, Post };
    using Fields = std::vector<std::pair<std::string, std::string>>;

    std::string url;
    Method method = Method::Get;
    Fields form{};            // the body of a Post
    Fields headers{};         // {{"If-None-Match", tag}}
    double timeout = 0;       // seconds for the whole request; 0: any, as long as something arrives every 15 s
    bool isOnce = false;      // it does something, as every Post: it is never sent again
    bool onlySecure = false;  // nothing is asked by plain HTTP, also not where the server sends it on

    // A successful body goes into this file as it arrives, and not into the response. What the file holds is replaced,
    // but for its first `resumeAt` bytes, which are asked for no more: when the server does not go on there, all of it
    // is fetched, and the file begins anew. It leaves the room that core::Disk keeps for the reader's own, and goes
    // when there is none for it.
    std::string file{};
    std::int64_t resumeAt = 0;  // without a file, the body of a 206 begins here
    std::string tag{};          // the ETag of what those bytes are of, if it has one: nothing else goes on with them
    // The request fails as soon as more bytes come than this, with those that the file had before.
    std::int64_t limit = 64 << 20;
    // For a file whose own beginning tells how long it may be: asked once that has come, if the limit does not do. On
    // the I/O thread.
    std::function<std::int64_t(const std::string& file)> limitOf{};
    // Or each piece of it is given to this function, on the I/O thread; false ends the request.
    std::function<bool(std::string_view piece)> onData{};
};

struct HttpResponse {
    int status = 0;          // 0: no answer
    std::string error{};     // why the request did not run to its end; else empty, whatever the status
    bool isTooLong = false;  // that more came than its limit was why
    bool hasNoRoom = false;  // on the disk, for the file
    std::string body{};
    HttpRequest::Fields headers{};  // names in lower case
    std::int64_t length = -1;       // what the server says of the body; -1: nothing

    bool Ok() const { return error.empty() && status >= 200 && status < 300; }
    std::string_view Header(std::string_view name) const;
};

// A request that was sent. Letting go of it changes nothing.
class HttpTransfer {
public:
    HttpTransfer() = default;

    // Ends it without an answer.
    void Abort();
    bool Running() const;
    std::int64_t Received() const;  // bytes, with those that the file had before
    std::int64_t Total() const;     // 0 until it is known
    float Progress() const;         // 0 to 1

private:
    friend class HttpClient;
    struct State;
    explicit HttpTransfer(std::shared_ptr<State> state) : state(std::move(state)) {}
    std::shared_ptr<State> state;
};

class HttpClient {
public:
    using Done = std::function<void(HttpResponse& response)>;

    // Without an answer when `owner` is gone by then; null: nobody in particular.
    static HttpTransfer Send(core::Ref<core::Handled> owner, HttpRequest request, Done done = nullptr);

    // "a b&c" as "a%20b%26c": a value that stands in a query.
    static std::string Escape(std::string_view value);
};
