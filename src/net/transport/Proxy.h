#pragma once

// Which connections go through a proxy. The environment says it, as for other programs: http_proxy, https_proxy,
// all_proxy and no_proxy. HTTP's library reads them itself; this is the same rule for the socket.

#include <optional>
#include <string>

struct Proxy {
    // Its address, as that library takes it. Nothing where the host is reached directly, also past a proxy that is none
    // for HTTP.
    static std::optional<std::string> For(const std::string& host, bool secure);
    // Hosts that are reached without one: those that the environment names, and this machine, which a proxy would take
    // for itself.
    static std::string DirectHosts();
};
