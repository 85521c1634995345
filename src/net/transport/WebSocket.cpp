/*
 * Carries text messages over a WebSocket, split between two threads. The WebSocket object sends
 * jobs from the main thread to its Connection, a task of the I/O loop; what happens there comes
 * back through Post and reaches the object if it still exists. A Connection finds the addresses or
 * opens a tunnel, on a helper thread where that can block, and tries the addresses in turn. From
 * then on it lives on the library's callbacks and on Turn, which watches for silence and asks for
 * pings. Its end is told at most once, guarded by `told`; afterwards it posts nothing more, so a
 * new Connection can take its place.
 */
#include "net/transport/WebSocket.h"

#include <fmt/core.h>
#include <libwebsockets.h>
#include <netdb.h>
#include <unistd.h>

#include <deque>
#include <optional>
#include <thread>
#include <utility>

#include "core/Log.h"
#include "engine/Engine.h"
#include "net/transport/IoLoop.h"
#include "net/transport/Proxy.h"

namespace {

using Clock = std::chrono::steady_clock;
double Since(Clock::time_point then, Clock::time_point now) {
    return std::chrono::duration<double>(now - then).count();
}

constexpr double kGoodbye = 2;  // seconds for a closed connection to end properly
constexpr double kMove = 3;     // seconds for a sign of life after the device has changed its network
constexpr int kDead = 8;  // seconds without an acknowledgement, which on a slow line waits behind files that arrive

struct Address {
    bool secure = false;
    std::string host, path;
    int port = 0;
};

std::optional<Address> ParseAddress(std::string url) {
    const char *scheme = nullptr, *host = nullptr, *path = nullptr;
    int port = 0;
    // The library cuts `url` up in place and points into it. So it is taken by value, and the
    // parts are copied before it goes.
    if (lws_parse_uri(url.data(), &scheme, &host, &port, &path) != 0) return std::nullopt;
    const std::string_view kind = scheme;
    if ((kind != "ws" && kind != "wss") || !*host) return std::nullopt;
    return Address{
        .secure = kind == "wss", .host = host, .path = *path == '/' ? path : std::string("/") + path, .port = port};
}

// A colon marks an IPv6 address, which needs brackets: "::1" and 443 give "[::1]:443".
std::string WithPort(const std::string& host, int port) {
    return host.find(':') == host.npos ? fmt::format("{}:{}", host, port) : fmt::format("[{}]:{}", host, port);
}

// Numeric addresses of a host, the best one first; looking up a name can take many seconds.
std::vector<std::string> Resolve(const std::string& host, bool isName) {
    addrinfo wish{};
    wish.ai_socktype = SOCK_STREAM;
    // With AI_NUMERICHOST nothing is looked up and a name fails at once, so Start can make that
    // call on the I/O thread.
    wish.ai_flags = isName ? AI_ADDRCONFIG : AI_NUMERICHOST;
    addrinfo* found = nullptr;
    std::vector<std::string> addresses;
    if (getaddrinfo(host.c_str(), nullptr, &wish, &found) != 0) return addresses;
    for (const addrinfo* each = found; each; each = each->ai_next) {
        char text[NI_MAXHOST];
        if (getnameinfo(each->ai_addr, each->ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST) == 0)
            addresses.emplace_back(text);
    }
    freeaddrinfo(found);
    return addresses;
}

// Where to connect to. Through a proxy, the connection then gives way to the tunnel, which HTTP's library has opened,
// since it knows how to log in.
struct Way {
    std::vector<std::string> hosts;  // numeric, those that were not tried yet
    int port = 0;
    // Shared, since a std::function can only capture what can be copied. It keeps the tunnel open
    // until Handle takes over its descriptor.
    std::shared_ptr<CURL> tunnel{};
};

// Blocks for up to 15 s, so it runs on the helper thread. CONNECT_ONLY stops once the tunnel
// stands. The URL says http even for wss, since TLS inside the tunnel is the WebSocket library's
// work. The empty NOPROXY keeps curl from deciding again what Proxy::For has decided.
Way ThroughProxy(const std::string& proxy, const Address& server) {
    const std::shared_ptr<CURL> tunnel(curl_easy_init(), &curl_easy_cleanup);
    const auto set = [&tunnel](CURLoption option, auto value) { curl_easy_setopt(tunnel.get(), option, value); };
    set(CURLOPT_URL, ("http://" + WithPort(server.host, server.port)).c_str());
    set(CURLOPT_PROXY, proxy.c_str());
    set(CURLOPT_NOPROXY, "");
    set(CURLOPT_HTTPPROXYTUNNEL, 1L);
    set(CURLOPT_CONNECT_ONLY, 1L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_TIMEOUT, 15L);
    const char* host = nullptr;
    long port = 0;
    if (curl_easy_perform(tunnel.get()) != CURLE_OK) return {};
    curl_easy_getinfo(tunnel.get(), CURLINFO_PRIMARY_IP, &host);
    curl_easy_getinfo(tunnel.get(), CURLINFO_PRIMARY_PORT, &port);
    // The proxy's own address: the library connects there itself, and its socket is then exchanged
    // for the tunnel's. `host` is curl's memory and is copied here.
    return {{host}, static_cast<int>(port), tunnel};
}

}  // namespace

// The I/O thread's end. `socket` is only handed back to the main thread.
struct WebSocket::Connection : IoTask, std::enable_shared_from_this<WebSocket::Connection> {
    Connection(core::Ref<WebSocket> socket, Setup setup) : socket(socket), setup(std::move(setup)) {}

    void Start();
    void Send(const std::string& text);
    // Tells of it, unless nobody listens any more.
    void Close(bool tell);
    void Fail(const std::string& reason);

    double Turn(Clock::time_point now) override;
    void AddTo(std::vector<curl_waitfd>& sockets) override;
    // Callbacks that come while the contexts are destroyed find `told` set and post nothing.
    void Stop() override { told = true; }

private:
    void Connect();
    void Tell(bool isError, const std::string& reason, int status = 0);
    void Post(std::function<void(WebSocket&)> action);
    void LetGo();
    bool HasToWrite() const { return pingDue || closing || !outgoing.empty(); }
    int Write();
    void Receive(std::string_view piece);

    static lws_context* Context(bool secure);
    static int OnEvent(lws* wsi, lws_callback_reasons reason, void* user, void* in, std::size_t length);
    int Handle(lws_callback_reasons reason, std::string_view in);

    const core::Ref<WebSocket> socket;
    const Setup setup;
    const Patience patience = WebSocket::patience;
    Address address;
    Way way;
    bool resolving = false;
    // Told when no address is left; a failed attempt replaces it.
    std::string lastProblem = "the server's address cannot be found";

    lws_context* context = nullptr;
    lws* wsi = nullptr;
    bool isOpen = false, closing = false, closedByServer = false;
    bool told = false;  // of its end
    // Counted from construction, so the patience covers the lookup and the attempts together, not
    // each one anew.
    Clock::time_point lastSign = Clock::now(), lastPing = lastSign;
    bool pingDue = false;
    std::deque<std::string> outgoing;
    std::string incoming;
};

void WebSocket::Connection::Start() {
    IoThread::Loop& loop = IoThread::Loop::Here();
    // Before anything can fail: the loop holds the connection from here on, and drops it once Turn
    // gives -1.
    loop.tasks.push_back(shared_from_this());
    const std::optional<Address> parsed = ParseAddress(setup.url);
    if (!parsed) return Tell(true, fmt::format("\"{}\" is no address of a server", setup.url));
    address = *parsed;
    // Where only a proxy leads out, nobody but the proxy may know the server's name.
    const std::optional<std::string> proxy = Proxy::For(address.host, address.secure);
    if (proxy)
        lastProblem = "the proxy does not lead to the server";
    else
        way = {Resolve(address.host, false), address.port};
    if (!way.hosts.empty()) return Connect();

    resolving = true;
    // Holds the connection weakly, so a late lookup keeps nothing alive. The inbox is shared as it
    // may outlast the loop; it then ignores the job.
    std::thread([inbox = loop.inbox, self = weak_from_this(), proxy, server = address] {
        // `found` is worked out on the helper thread; the body is a job of the I/O thread, where
        // the next Turn connects.
        inbox->Add([self, found = proxy ? ThroughProxy(*proxy, server) : Way{Resolve(server.host, true), server.port}] {
            const auto connection = self.lock();
            if (!connection) return;
            connection->resolving = false;
            connection->way = found;
        });
    }).detach();
}

// Null when the library does not start.
lws_context* WebSocket::Connection::Context(bool secure) {
    // Reading the system's certificates takes a tenth of a second, so plain connections have a context of their own.
    std::shared_ptr<void>& kept = IoThread::Loop::Here().webSockets[secure];
    if (kept) return static_cast<lws_context*>(kept.get());
    // Static, since the library goes on using the list after this call. The empty entry ends it.
    static const lws_protocols protocols[] = {{"app", &OnEvent, 0, 64 << 10, 0, nullptr, 0}, {}};
    lws_set_log_level(0, nullptr);
    lws_context_creation_info info{};
    info.port = CONTEXT_PORT_NO_LISTEN;
    info.protocols = protocols;
    if (secure) info.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT;
    info.http_proxy_address = "";  // else it reads the environment
    info.timeout_secs = 60;        // Turn decides when a handshake has taken too long
    info.gid = info.uid = -1;
    info.fd_limit_per_thread = 16;
    info.pt_serv_buf_size = 64 << 10;
    if (!IoThread::authorities.empty()) info.client_ssl_ca_filepath = IoThread::authorities.c_str();
    lws_context* const made = lws_create_context(&info);
    // The map knows only void pointers, so the way to destroy the context is bound here. A failed
    // start is not kept, and the next connection tries again.
    if (made) kept = {made, [](void* gone) { lws_context_destroy(static_cast<lws_context*>(gone)); }};
    return made;
}

void WebSocket::Connection::Connect() {
    // Taken off the list first, so that after a failure Turn goes on with the next address.
    const std::string host = std::exchange(way.hosts.front(), {});
    way.hosts.erase(way.hosts.begin());
    const std::string name = WithPort(address.host, address.port);
    context = Context(address.secure);
    if (!context) return Tell(true, "the WebSocket library does not start");
    lws_client_connect_info info{};
    info.context = context;
    info.address = host.c_str();
    info.port = way.port;
    // A login page's name would be looked up on this very thread, and nothing that we need is reached in such a way.
    info.ssl_connection = LCCSCF_HTTP_NO_FOLLOW_REDIRECT | (address.secure ? LCCSCF_USE_SSL : 0);
    info.path = address.path.c_str();
    // `address` is numeric, or the proxy's, so the server's own name has to be given here.
    info.host = name.c_str();
    info.origin = "";
    info.protocol = setup.protocol.c_str();
    info.local_protocol_name = "app";
    info.alpn = "http/1.1";
    // OnEvent gets this raw pointer back as `user`. It stays valid because the loop keeps the task
    // while `wsi` is set.
    info.userdata = this;
    wsi = lws_client_connect_via_info(&info);
}

void WebSocket::Connection::Post(std::function<void(WebSocket&)> action) {
    engine::Engine::Get().Post([socket = socket, action = std::move(action)] {
        if (socket) action(*socket);
    });
}

void WebSocket::Connection::Tell(bool isError, const std::string& reason, int status) {
    // The first report wins: after a Close, the loss of the connection is not told as well.
    if (std::exchange(told, true)) return;
    Post([=](WebSocket& socket) { socket.Ended(isError, reason, status); });
}

// The library frees a connection soon after it has first spoken of its end, and does not always say when.
void WebSocket::Connection::LetGo() {
    // Without a user pointer, OnEvent ignores what the library still says of this connection.
    if (wsi) lws_set_wsi_user(std::exchange(wsi, nullptr), nullptr);
    isOpen = false;
}

void WebSocket::Connection::Fail(const std::string& reason) {
    Tell(true, reason);
    // This only asks for the end. The library closes later, while it is serviced, and its callback
    // leads to LetGo; until then `wsi` keeps the task in the loop.
    if (wsi) lws_set_timeout(wsi, PENDING_TIMEOUT_USER_REASON_BASE, LWS_TO_KILL_ASYNC);
}

void WebSocket::Connection::Send(const std::string& text) {
    if (!isOpen || closing) return;
    // The library writes the frame's header into the LWS_PRE bytes before the text.
    outgoing.push_back(std::string(LWS_PRE, '\0') + (setup.pack ? setup.pack(text) : text));
    lws_callback_on_writable(wsi);
}

void WebSocket::Connection::Close(bool tell) {
    if (tell)
        Tell(false, {});
    else
        told = true;
    // Without a finished handshake there is no farewell, and the attempt is cut off. The empty
    // reason reaches nobody, as `told` is set by now.
    if (!isOpen) return Fail({});
    closing = true;
    // kGoodbye counts from here.
    lastSign = Clock::now();
    lws_callback_on_writable(wsi);
}

double WebSocket::Connection::Turn(Clock::time_point now) {
    // A negative timeout makes this return without waiting. Callbacks run inside it and may clear
    // `wsi`, hence the test that follows.
    if (wsi) lws_service(context, -1);
    if (!wsi && !resolving) {
        if (!told && !way.hosts.empty())
            Connect();
        else
            Tell(true, lastProblem);
    }
    if (told && !wsi) return -1;

    // What arrived while the app slept has been read by now, so the server's silence is its own.
    const double silent = Since(lastSign, now);
    IoThread::Loop& loop = IoThread::Loop::Here();
    // A sign after the change clears this. With the last sign at 10 s and the change at 12 s, it
    // holds from just after 15 s on.
    const bool hasMoved = lastSign < loop.networkChange && Since(loop.networkChange, now) > kMove;
    if (!told && (silent > patience.silence || hasMoved)) {
        // HTTP requests then avoid connections from before, which may be just as dead.
        if (isOpen) loop.doubt = now;
        Fail(isOpen ? "the server is silent" : "the server does not answer");
    } else if (closing && silent > kGoodbye) {
        Fail({});
    }
    // Looked at every 5 ms until it is open; during a lookup there is not even a socket to wait
    // for.
    if (!isOpen) return 0.005;
    if (Since(lastPing, now) >= patience.ping) {
        lastPing = now;
        pingDue = true;
        lws_callback_on_writable(wsi);
    }
    // What the library has already taken from the socket, such as decrypted data, would not wake
    // the poll, so the loop has to turn again at once.
    const bool hasUnread = lws_service_adjust_timeout(context, 1000, 0) == 0;
    return hasUnread ? 0 : std::max(0.0, patience.ping - Since(lastPing, now));
}

void WebSocket::Connection::AddTo(std::vector<curl_waitfd>& sockets) {
    const int number = wsi ? lws_get_socket_fd(wsi) : -1;
    if (number < 0) return;
    // A socket can nearly always be written to, so waiting for that with nothing to write would
    // make the loop spin.
    const bool writes = isOpen && (HasToWrite() || lws_partial_buffered(wsi));
    sockets.push_back({.fd = number,
                       .events = static_cast<short>(CURL_WAIT_POLLIN | (writes ? CURL_WAIT_POLLOUT : 0)),
                       .revents = 0});
}

int WebSocket::Connection::OnEvent(lws*, lws_callback_reasons reason, void* user, void* in, std::size_t length) {
    // With these two the library hands over an object of its own in the place of ours.
    const bool ofCertificates = reason == LWS_CALLBACK_OPENSSL_LOAD_EXTRA_CLIENT_VERIFY_CERTS ||
                                reason == LWS_CALLBACK_OPENSSL_PERFORM_SERVER_CERT_VERIFICATION;
    if (!user || ofCertificates) return 0;
    // Errors cannot pass through the library.
    try {
        return static_cast<Connection*>(user)->Handle(reason, {static_cast<const char*>(in), in ? length : 0});
    } catch (const std::exception& error) {
        core::Log::Warning("The connection to the server ends: {}", error.what());
        // Makes the library close the connection.
        return -1;
    }
}

int WebSocket::Connection::Handle(lws_callback_reasons reason, std::string_view in) {
    switch (reason) {
        case LWS_CALLBACK_WSI_CREATE:
            // dup2 puts the tunnel under the descriptor number that the library already uses,
            // which closes its own connection to the proxy. The duplicate keeps the tunnel open
            // when curl's handle is freed.
            if (way.tunnel && wsi) {
                curl_socket_t opened = CURL_SOCKET_BAD;
                curl_easy_getinfo(way.tunnel.get(), CURLINFO_ACTIVESOCKET, &opened);
                ::dup2(opened, lws_get_socket_fd(wsi));
                way.tunnel.reset();
            }
            return 0;
        case LWS_CALLBACK_CLIENT_ESTABLISHED:
            isOpen = true;
            IoThread::Loop::EndWhenDead(lws_get_socket_fd(wsi), kDead);
            lastSign = lastPing = Clock::now();
            if (!told) Post([](WebSocket& socket) { socket.Opened(); });
            // It was closed while the handshake ran, so it ends here.
            return told ? -1 : 0;
        case LWS_CALLBACK_CLIENT_CONNECTION_ERROR:
            lastProblem = in;
            // A status means that a server was reached and refused, so no other address is tried.
            // Without one, Turn goes on to the next.
            if (const int status = wsi ? static_cast<int>(lws_http_client_http_response(wsi)) : 0)
                Tell(true, lastProblem, status);
            LetGo();
            return 0;
        case LWS_CALLBACK_CLIENT_RECEIVE_PONG:
            lastSign = Clock::now();
            return 0;
        case LWS_CALLBACK_CLIENT_RECEIVE:
            lastSign = Clock::now();
            Receive(in);
            return 0;
        case LWS_CALLBACK_CLIENT_WRITEABLE:
            return Write();
        case LWS_CALLBACK_WS_PEER_INITIATED_CLOSE:
            closedByServer = true;
            return 0;
        case LWS_CALLBACK_CLIENT_CLOSED:
            // After a close frame from the server this is a proper closing, without one an error.
            Tell(!closedByServer, "the connection was lost");
            LetGo();
            return 0;
        case LWS_CALLBACK_WSI_DESTROY:
            LetGo();
            return 0;
        default:
            return 0;
    }
}

void WebSocket::Connection::Receive(std::string_view piece) {
    if (told) return;
    // Checked before joining, over all pieces so far. OnEvent turns the exception into the end of
    // the connection.
    if (incoming.size() + piece.size() > kLargestMessage)
        throw std::runtime_error("it sent a message that is too long");
    incoming += piece;
    // The message is whole only with its last fragment, and when nothing of that one's payload is
    // outstanding.
    if (!lws_is_final_fragment(wsi) || lws_remaining_packet_payload(wsi)) return;
    // `read` runs here, on the I/O thread, and the task that it gives on the main thread; an empty
    // one is not posted.
    if (Setup::Task task = setup.read(std::exchange(incoming, {})))
        Post([task = std::move(task)](WebSocket&) { task(); });
}

// Writes one frame per callback and asks for another while something is left. A ping goes first,
// then the queue in its order, and the close last, so messages sent before Close still leave.
int WebSocket::Connection::Write() {
    if (pingDue) {
        pingDue = false;
        unsigned char frame[LWS_PRE + 1] = {};
        if (lws_write(wsi, frame + LWS_PRE, 0, LWS_WRITE_PING) < 0) return -1;
    } else if (!outgoing.empty()) {
        std::string frame = std::move(outgoing.front());
        outgoing.pop_front();
        const std::size_t length = frame.size() - LWS_PRE;
        auto* const text = reinterpret_cast<unsigned char*>(frame.data()) + LWS_PRE;
        if (lws_write(wsi, text, length, LWS_WRITE_TEXT) < static_cast<int>(length)) return -1;
    } else if (closing) {
        lws_close_reason(wsi, LWS_CLOSE_STATUS_NORMAL, nullptr, 0);
        return -1;
    }
    if (HasToWrite()) lws_callback_on_writable(wsi);
    return 0;
}

WebSocket::WebSocket(Setup setup) : setup(std::move(setup)) {}

WebSocket::~WebSocket() {
    // The job keeps the connection alive beyond this object, and Close(false) keeps it from
    // posting anything more.
    if (connection) IoThread::instance->Run([connection = connection] { connection->Close(false); });
}

void WebSocket::Open() {
    if (connection) return;
    opening.emplace();
    connection = std::make_shared<Connection>(this, setup);
    IoThread::instance->Run([connection = connection] { connection->Start(); });
}

void WebSocket::Send(std::string text) {
    // Text from before Opened or after Ended is dropped, not queued.
    if (!isOpen) return;
    IoThread::instance->Run([connection = connection, text = std::move(text)] { connection->Send(text); });
}

void WebSocket::Close() {
    if (connection) IoThread::instance->Run([connection = connection] { connection->Close(true); });
}

void WebSocket::Abandon(const std::string& reason) {
    // Unlike Close, this skips the farewell and reports `reason` as an error.
    if (connection) IoThread::instance->Run([connection = connection, reason] { connection->Fail(reason); });
}

void WebSocket::Opened() {
    isOpen = true;
    opening.reset();
    // A copy, as the handler may destroy this socket while it runs; no member is touched
    // afterwards.
    const auto tell = onOpen;
    tell();
}

void WebSocket::Ended(bool isError, const std::string& reason, int status) {
    isOpen = false;
    opening.reset();
    // Cleared before the listener runs, so that it can call Open again. The I/O thread may still
    // be ending the old connection.
    connection.reset();
    // The listener may replace this socket.
    const auto tellError = onError;
    const auto tellClosed = onClosed;
    isError ? tellError(reason, status) : tellClosed();
}
