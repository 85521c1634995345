/*
 * Lists the numeric addresses of the device's running interfaces, and measures how long a TCP
 * connection to a numeric address takes to be accepted or refused. The measurement blocks, so a
 * worker makes it from copies of the arguments. The result returns to the main thread, where
 * frames can ask for it.
 */
#include "engine/io/Network.h"

#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <memory>

#include "engine/Engine.h"
#include "engine/io/Workers.h"

namespace engine {

std::string Network::Addresses() {
    ifaddrs* first = nullptr;
    if (::getifaddrs(&first) != 0) return "unknown";  // a request will tell
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> list(first, ::freeifaddrs);
    std::string addresses;
    for (const ifaddrs* each = first; each; each = each->ifa_next) {
        const int family = each->ifa_addr ? each->ifa_addr->sa_family : AF_UNSPEC;
        // Masking with both flags tests two things at once: a running loopback yields both bits,
        // which differs from IFF_RUNNING alone, and so is left out.
        const bool connected = (each->ifa_flags & (IFF_RUNNING | IFF_LOOPBACK)) == IFF_RUNNING;
        if (!connected || (family != AF_INET && family != AF_INET6)) continue;
        char text[NI_MAXHOST] = "";
        const socklen_t size = family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
        ::getnameinfo(each->ifa_addr, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
        addresses += std::string(text) + ' ';
    }
    return addresses;
}

namespace {

// Whether the other side accepted or refused in time.
bool Answers(int socket, const addrinfo& to, double timeoutSeconds) {
    ::fcntl(socket, F_SETFL, O_NONBLOCK);
    // The socket does not block, so connect usually returns at once with EINPROGRESS. After a
    // timeout that value stays in `error` and counts as no answer.
    int error = ::connect(socket, to.ai_addr, to.ai_addrlen) == 0 ? 0 : errno;
    pollfd waiting{socket, POLLOUT, 0};
    if (error == EINPROGRESS && ::poll(&waiting, 1, static_cast<int>(timeoutSeconds * 1000)) == 1) {
        // Being writable only means that the attempt has ended. SO_ERROR replaces EINPROGRESS with
        // how it ended, 0 for accepted.
        socklen_t size = sizeof error;
        ::getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size);
    }
    return error == 0 || error == ECONNREFUSED;
}

float RoundTrip(const std::string& address, int port, double timeoutSeconds) {
    addrinfo wanted{}, *found = nullptr;
    // Numeric only: a host name fails here with -1 instead of starting a lookup.
    wanted.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV;
    wanted.ai_socktype = SOCK_STREAM;
    if (::getaddrinfo(address.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) return -1;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> to(found, ::freeaddrinfo);
    const int socket = ::socket(to->ai_family, SOCK_STREAM, 0);
    if (socket < 0) return -1;
    const auto start = std::chrono::steady_clock::now();
    const bool answered = Answers(socket, *to, timeoutSeconds);
    const std::chrono::duration<float, std::milli> took = std::chrono::steady_clock::now() - start;
    ::close(socket);
    return answered ? took.count() : -1;
}

}  // namespace

Ping::Ping(std::string address, int port, double timeoutSeconds) {
    // Only the second function touches `this`, and it is skipped once the Ping is gone. A failure
    // arrives as -1, so Done() becomes true then too.
    Engine::Get().workers->Run<float>(
        this, [=] { return RoundTrip(address, port, timeoutSeconds); }, [this](float took) { result = took; });
}

}  // namespace engine
