/*
 * Sends HTTP requests through libcurl on the I/O thread and hands each answer back on the main
 * thread. Send builds a State and queues Start, which sets up the curl handle; TakeHeader and
 * TakeBody then collect what arrives, and End either starts again without the resume position or
 * posts Answer. The loop's map of requests keeps the State alive until Free takes it out. While a
 * transfer runs, the main thread keeps to the owner, the callback, the outstanding mark and the
 * two atomic counts; the response is its to read once Answer runs.
 */
#include "net/transport/HttpClient.h"

#include <fmt/core.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <optional>

#include "core/Disk.h"
#include "core/Files.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "net/transport/IoLoop.h"
#include "net/transport/Proxy.h"

namespace {

constexpr long kPatience = 15;                   // seconds for a server
constexpr int kDead = 6;                         // seconds for a sign that it is there at all
constexpr std::int64_t kLargestError = 1 << 20;  // of a page that comes in place of what was asked for
constexpr int kPartial = 206, kNoSuchPart = 416;

// Names and values are both escaped, so that an & or = within them cannot split a field: a = "1&2"
// and b = "x" give "a=1%262&b=x".
std::string FormOf(const HttpRequest::Fields& fields) {
    std::string text;
    for (const auto& [name, value] : fields) {
        if (!text.empty()) text += '&';
        text += HttpClient::Escape(name) + '=' + HttpClient::Escape(value);
    }
    return text;
}

// Names of files come from servers as they are. The library encodes any letter, but refuses a space.
std::string WithoutSpaces(std::string_view url) {
    std::string text;
    for (const char c : url) text += c == ' ' ? std::string_view("%20") : std::string_view(&c, 1);
    return text;
}

}  // namespace

// The I/O thread works with it, and the main thread only reads the numbers, until the answer is handed over.
struct HttpTransfer::State : IoRequest, std::enable_shared_from_this<HttpTransfer::State> {
    explicit State(HttpRequest given) : request(std::move(given)) {}

    // --- Main thread
    core::Ref<core::Handled> owner;
    HttpClient::Done done;
    std::optional<engine::Outstanding> outstanding;
    void Answer();
    // An Answer that is already posted then finds no callback and calls nothing, and Running() is
    // false at once.
    void Forget() {
        done = nullptr;
        outstanding.reset();
    }

    // --- Both
    std::atomic<std::int64_t> received = 0, total = 0;

    // --- I/O thread
    void Start();
    void End(CURLcode result) override;
    void Free() override;

private:
    bool Try(const std::function<bool()>& step);  // false also when it throws; the response then says why
    std::size_t TakeHeader(std::string_view line);
    bool TakeBody(std::string_view piece);
    void BeginBody(int status);
    bool IsTheRest() const;
    bool IsRestRefused(CURLcode result) const;
    void CloseFile();
    // Reads errno, so it has to come directly after the call that failed.
    [[noreturn]] void FailFile() const { core::Disk::Fail(request.file, "written", errno); }
    int Status() const;
    std::int64_t Length() const;
    // Only the body of a 2xx answer goes to the file; an error page lands in response.body and
    // leaves the file alone.
    bool ToFile(int status) const { return !request.file.empty() && status >= 200 && status < 300; }

    HttpRequest request;
    HttpResponse response;
    // Curl does not copy the posted text, so it has to live here as long as the handle does.
    std::string form;
    CURL* handle = nullptr;
    curl_slist* headers = nullptr;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file{nullptr, &std::fclose};
    bool bodyBegan = false;
    // Curl writes its error text here during the transfer, so this too must outlive the handle.
    char problem[CURL_ERROR_SIZE] = "";
};

void HttpTransfer::State::Start() {
    // Curl gets only raw pointers to this object; this entry is the owning one while the transfer
    // runs.
    IoThread::Loop::Here().requests[this] = shared_from_this();
    handle = curl_easy_init();
    const auto set = [this](CURLoption option, auto value) { curl_easy_setopt(handle, option, value); };
    set(CURLOPT_PRIVATE, static_cast<IoRequest*>(this));
    set(CURLOPT_URL, WithoutSpaces(request.url).c_str());
    // Holds for redirects as well, so a request that is onlySecure cannot be led on to plain http.
    const char* const protocols = request.onlySecure ? "https" : "http,https";
    set(CURLOPT_PROTOCOLS_STR, protocols);
    set(CURLOPT_REDIR_PROTOCOLS_STR, protocols);
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 5L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // who gives up waits for no name server
    // The library sends a request again when its connection ends without an answer, unless that was a new one, which
    // no other request has joined. Over HTTP/2 it might.
    if (request.isOnce || request.method == HttpRequest::Method::Post) {
        set(CURLOPT_FRESH_CONNECT, 1L);
        set(CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
    }
    // Only connections opened since the last timeout are used again: if that was 40 seconds ago,
    // one that is 50 seconds old is passed over. At least 1, because 0 would switch the limit off.
    const auto sinceDoubt = std::chrono::steady_clock::now() - IoThread::Loop::Here().doubt;
    set(CURLOPT_MAXLIFETIME_CONN, std::max(1L, static_cast<long>(sinceDoubt / std::chrono::seconds(1))));
    set(CURLOPT_NOPROXY, Proxy::DirectHosts().c_str());
    set(CURLOPT_BUFFERSIZE, 256L << 10);
    set(CURLOPT_ERRORBUFFER, problem);
    set(CURLOPT_CONNECTTIMEOUT, kPatience);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, kPatience);
    // Seconds become milliseconds, 20 giving 20000. Without a timeout the whole transfer has no
    // time limit, but it still ends when connecting takes 15 seconds or less than a byte a second
    // comes for that long.
    if (request.timeout > 0) set(CURLOPT_TIMEOUT_MS, static_cast<long>(request.timeout * 1000));
    if (!IoThread::authorities.empty()) set(CURLOPT_CAINFO, IoThread::authorities.c_str());
    if (request.method == HttpRequest::Method::Head) set(CURLOPT_NOBODY, 1L);
    if (request.method == HttpRequest::Method::Post) {
        form = FormOf(request.form);
        set(CURLOPT_POSTFIELDSIZE, static_cast<long>(form.size()));
        set(CURLOPT_POSTFIELDS, form.c_str());
    }
    for (const auto& [name, value] : request.headers)
        headers = curl_slist_append(headers, fmt::format("{}: {}", name, value).c_str());
    // With resumeAt 1000 this asks for "bytes=1000-". If-Range makes the server send the whole
    // file with status 200 when its tag has changed; for a weak tag, IsTheRest does the comparing
    // afterwards.
    if (request.resumeAt > 0) {
        headers = curl_slist_append(headers, fmt::format("Range: bytes={}-", request.resumeAt).c_str());
        if (request.tag.starts_with('"'))  // a weak one cannot be asked for
            headers = curl_slist_append(headers, ("If-Range: " + request.tag).c_str());
    }
    if (headers) set(CURLOPT_HTTPHEADER, headers);

    // What waits for an answer says nothing itself, so the system has to ask.
    set(CURLOPT_TCP_KEEPALIVE, 1L);
    set(CURLOPT_TCP_KEEPIDLE, 2L);
    set(CURLOPT_TCP_KEEPINTVL, 1L);
    set(
        CURLOPT_SOCKOPTFUNCTION, +[](void*, curl_socket_t opened, curlsocktype) -> int {
            IoThread::Loop::EndWhenDead(opened, kDead);
            return CURL_SOCKOPT_OK;
        });
    set(CURLOPT_HEADERDATA, this);
    set(
        CURLOPT_HEADERFUNCTION, +[](char* data, std::size_t, std::size_t size, void* self) {
            return static_cast<State*>(self)->TakeHeader({data, size});
        });
    set(CURLOPT_WRITEDATA, this);
    set(
        CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t, std::size_t size, void* self) -> std::size_t {
            // Errors cannot pass through the library.
            auto* const state = static_cast<State*>(self);
            // A count other than the size makes curl break off with a write error. The text that
            // Try has stored goes before curl's own in End.
            return state->Try([=] { return state->TakeBody({data, size}); }) ? size : 0;
        });
    curl_multi_add_handle(IoThread::Loop::Here().http, handle);
}

int HttpTransfer::State::Status() const {
    long status = 0;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    return static_cast<int>(status);
}

std::size_t HttpTransfer::State::TakeHeader(std::string_view line) {
    if (line.starts_with("HTTP/")) response.headers.clear();  // of a redirect
    // The first colon splits, so further ones stay in the value. Names are stored in lower case
    // and Header() compares exactly, so it has to be asked in lower case.
    if (const std::size_t colon = line.find(':'); colon != std::string_view::npos)
        response.headers.emplace_back(core::ToLower(line.substr(0, colon)), core::Trim(line.substr(colon + 1)));
    return line.size();
}

bool HttpTransfer::State::TakeBody(std::string_view piece) {
    const int status = Status();
    if (!bodyBegan) BeginBody(status);
    // The announced total counts from the first piece on: with 5000 bytes announced and a limit of
    // 4000, the transfer fails before anything is written. Without an announced length, the bytes
    // that have come decide.
    const std::int64_t expected = std::max(total.load(), received + std::ssize(piece));
    std::int64_t limit = status < 300 ? request.limit : kLargestError;
    // A file can set its own limit. Until 64 KiB of it are there any size passes; then limitOf is
    // given the file, once, and the larger of its answer and the old limit holds from there on. It
    // can read the beginning because the file is written without a buffer.
    if (expected > limit && request.limitOf && ToFile(status)) {
        constexpr std::int64_t kBeginning = 64 << 10;
        if (received < kBeginning)
            limit = expected;
        else
            limit = request.limit = std::max(limit, std::exchange(request.limitOf, {})(request.file));
    }
    // Stored before the throw, because IsRestRefused looks at it: a remainder that is too long
    // leads to a fresh request for the whole.
    response.isTooLong = expected > limit;
    if (response.isTooLong)
        throw std::runtime_error(fmt::format("more comes than the {} bytes that it may have", limit));
    if (ToFile(status)) {
        // Asks for all that is still to come, not just this piece: with 5000 expected and 1000
        // received, 4000.
        core::Disk::CheckRoom(request.file, static_cast<std::uint64_t>(expected - received));
        if (std::fwrite(piece.data(), 1, piece.size(), file.get()) != piece.size()) FailFile();
    } else if (request.onData && status < 300) {
        if (!request.onData(piece)) return false;
    } else {
        response.body += piece;
    }
    received += static_cast<std::int64_t>(piece.size());
    return true;
}

void HttpTransfer::State::BeginBody(int status) {
    // Set before the check that may throw. IsRestRefused regards only bodies that have begun, so a
    // wrong part still leads to a request for the whole.
    bodyBegan = true;
    const bool isPart = status == kPartial;
    if (isPart && !IsTheRest())
        throw std::runtime_error("the server sent another part than the one that was asked for");
    // Any status but 206 means that the body starts from its first byte, even if a part was asked
    // for, so nothing of the old file counts.
    const std::int64_t kept = isPart ? request.resumeAt : 0;
    if (ToFile(status)) {
        core::Files::AppendAt(request.file, static_cast<std::uint64_t>(kept), {});
        file.reset(std::fopen(request.file.c_str(), "ab"));
        if (!file) FailFile();
        std::setbuf(file.get(), nullptr);  // the pieces are large already
    }
    received = kept;
    // Content-Length covers only the part: resumed at 1000 with 4000 to come, the total is 5000.
    // An unknown length is -1 and counts as 0.
    total = std::max<std::int64_t>(0, Length()) + kept;
}

bool HttpTransfer::State::IsTheRest() const {
    // The dash matters: "bytes 10000-" must not pass for a request that resumes at 1000.
    return response.Header("content-range").starts_with(fmt::format("bytes {}-", request.resumeAt)) &&
           (request.tag.empty() || response.Header("etag") == request.tag);
}

// A line that breaks off says nothing of the next attempt, nor does a server that is in trouble.
bool HttpTransfer::State::IsRestRefused(CURLcode result) const {
    // This also ends the repetition: End sets resumeAt to 0 before it starts again, so a second
    // refusal is impossible.
    if (request.resumeAt == 0 || !bodyBegan) return false;
    // A part that adds no byte to what was there is taken as a refusal too.
    const bool isNothing = result == CURLE_OK && received == request.resumeAt;
    return response.status == kNoSuchPart ||
           (response.status == kPartial && (isNothing || response.isTooLong || !IsTheRest()));
}

// Some file systems only say now that the disk is full.
void HttpTransfer::State::CloseFile() {
    // Released first, because fclose gives up the stream even when it fails, and a second close by
    // the pointer would be undefined.
    if (file && std::fclose(file.release()) != 0) FailFile();
}

bool HttpTransfer::State::Try(const std::function<bool()>& step) {
    try {
        return step();
    } catch (const core::Disk::Full& error) {
        // Told apart from other errors because End then removes the file, whereas after those the
        // part that has arrived stays.
        response.hasNoRoom = true;
        response.error = error.what();
    } catch (const std::exception& error) {
        response.error = error.what();
    }
    return false;
}

std::int64_t HttpTransfer::State::Length() const {
    curl_off_t length = -1;
    curl_easy_getinfo(handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    return length;
}

void HttpTransfer::State::End(CURLcode result) {
    // Start measures the age of reusable connections against this moment, so later requests avoid
    // those that may have died with this one.
    if (result == CURLE_OPERATION_TIMEDOUT) IoThread::Loop::Here().doubt = std::chrono::steady_clock::now();
    // Status and length come from the handle, so they have to be read before Free destroys it.
    response.status = Status();
    response.length = Length();
    // An answer without a body has not called TakeBody, so BeginBody runs here and creates the
    // empty file. It also marks an empty 416 answer as begun, which IsRestRefused needs. HEAD is
    // left out, as it brings no body.
    const auto finish = [&] {
        // Also a file without a byte is one.
        if (result == CURLE_OK && request.method != HttpRequest::Method::Head && !bodyBegan) BeginBody(response.status);
        CloseFile();
        return true;
    };
    if (!Try(finish)) file.reset();
    // Free drops the loop's owning pointer; without this one the object could be gone before Start
    // or the rest of this method runs.
    const auto self = shared_from_this();
    if (IsRestRefused(result)) {  // all of it may still come, and what is there stays until then
        request.resumeAt = received = 0;
        request.tag.clear();
        response = {};
        bodyBegan = false;
        Free();
        return Start();
    }
    if (result != CURLE_OK && response.error.empty()) response.error = *problem ? problem : curl_easy_strerror(result);
    if (response.hasNoRoom) std::remove(request.file.c_str());
    // The response belongs to the main thread from here on; Free touches only the handle, the
    // headers and the loop.
    engine::Engine::Get().Post([self] { self->Answer(); });
    Free();
}

void HttpTransfer::State::Free() {
    // Abort can queue this after End has already freed everything; the empty handle then makes it
    // do nothing.
    if (!handle) return;
    IoThread::Loop& loop = IoThread::Loop::Here();
    // The handle leaves the loop before it is destroyed, and the header list goes last, because
    // curl uses it without a copy.
    curl_multi_remove_handle(loop.http, handle);
    curl_easy_cleanup(std::exchange(handle, nullptr));
    curl_slist_free_all(std::exchange(headers, nullptr));
    // The extracted entry lives until the function returns, so the object is not destroyed while
    // the map is still being changed.
    const auto last = loop.requests.extract(this);
}

void HttpTransfer::State::Answer() {
    // Taken out before Forget clears it, so that Running() is already false when the callback
    // runs. An aborted transfer or a lost owner gets no call.
    const HttpClient::Done answer = std::exchange(done, nullptr);
    Forget();
    if (answer && !owner.Lost()) answer(response);
}

std::string_view HttpResponse::Header(std::string_view name) const {
    for (const auto& [key, value] : headers)
        if (key == name) return value;
    return {};
}

void HttpTransfer::Abort() {
    if (!Running()) return;
    state->Forget();
    // The curl handle belongs to the I/O thread, so it is freed there. The copied pointer keeps
    // the State alive until then, even if this HttpTransfer is gone.
    IoThread::instance->Run([state = state] { state->Free(); });
}
bool HttpTransfer::Running() const { return state && state->outstanding; }
std::int64_t HttpTransfer::Received() const { return state ? state->received.load() : 0; }
std::int64_t HttpTransfer::Total() const { return state ? state->total.load() : 0; }
float HttpTransfer::Progress() const {
    const std::int64_t total = Total();
    // Without a known total this gives 0, and more bytes than announced still give no more than 1.
    return total > 0 ? std::min(1.f, static_cast<float>(static_cast<double>(Received()) / static_cast<double>(total)))
                     : 0;
}

HttpTransfer HttpClient::Send(core::Ref<core::Handled> owner, HttpRequest request, Done done) {
    auto state = std::make_shared<HttpTransfer::State>(std::move(request));
    state->owner = owner;
    state->done = std::move(done);
    // Set before the I/O thread has begun, so Running() is true as soon as Send returns.
    state->outstanding.emplace();
    IoThread::instance->Run([state] { state->Start(); });
    return HttpTransfer(std::move(state));
}

std::string HttpClient::Escape(std::string_view value) {
    std::string text;
    for (const char c : value) {
        // The test of c itself is needed because strchr also finds the closing zero, which would
        // let a zero byte through unescaped. Other bytes are escaped one by one, so "é" in UTF-8
        // becomes "%C3%A9"; the unsigned cast keeps such bytes from being negative.
        if ((c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c && std::strchr("-._~", c)))
            text += c;
        else
            text += fmt::format("%{:02X}", static_cast<unsigned char>(c));
    }
    return text;
}
