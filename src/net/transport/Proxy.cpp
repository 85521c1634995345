/*
 * Decides from the environment whether a connection takes a proxy, and which. For picks the
 * variable by the connection's kind, falls back to the one for all, and drops the choice when
 * IsDirect finds the host in the list of DirectHosts. Numeric hosts are compared bit by bit with
 * addresses and networks, other hosts by name. Nothing is kept between calls, so each one reads
 * the environment anew.
 */
#include "net/transport/Proxy.h"

#include <arpa/inet.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>

#include "core/Numbers.h"
#include "core/Utf.h"

namespace {

std::string FirstOf(std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (const char* value = std::getenv(name); value && *value) return value;
    return {};
}

struct NumericAddress {
    std::array<unsigned char, 16> bytes{};
    int bits = 0;  // 0: it is a name
};

NumericAddress Numeric(const std::string& host) {
    NumericAddress address;
    if (inet_pton(AF_INET, host.c_str(), address.bytes.data()) == 1) address.bits = 32;
    if (inet_pton(AF_INET6, host.c_str(), address.bytes.data()) == 1) address.bits = 128;
    return address;
}

// `network` is an address, or the beginning of one: "10.0.0.0/8".
bool LiesIn(const NumericAddress& address, const std::string& network) {
    const std::size_t slash = std::min(network.find('/'), network.size());
    const NumericAddress begin = Numeric(network.substr(0, slash));
    const int bits =
        slash == network.size() ? begin.bits : core::TryParseInteger<int>(network.substr(slash + 1)).value_or(-1);
    if (begin.bits != address.bits || bits < 0 || bits > begin.bits) return false;
    for (int bit = 0; bit < bits; ++bit)
        if ((address.bytes[bit / 8] ^ begin.bytes[bit / 8]) & (0x80 >> bit % 8)) return false;
    return true;
}

// Its own name, or one of which it is a part.
bool BelongsTo(std::string_view host, std::string_view domain) {
    if (domain.starts_with('.')) domain.remove_prefix(1);
    if (domain.empty() || !host.ends_with(domain)) return false;
    return host.size() == domain.size() || host[host.size() - domain.size() - 1] == '.';
}

bool IsDirect(const std::string& host) {
    const std::string direct = core::ToLower(Proxy::DirectHosts()), name = core::ToLower(host);
    if (direct == "*") return true;
    const NumericAddress address = Numeric(host);
    for (std::size_t begin = 0; (begin = direct.find_first_not_of(", ", begin)) != direct.npos;) {
        const std::size_t end = std::min(direct.find_first_of(", ", begin), direct.size());
        const std::string each = direct.substr(begin, end - begin);
        if (address.bits ? LiesIn(address, each) : BelongsTo(name, each)) return true;
        begin = end;
    }
    return false;
}

}  // namespace

std::string Proxy::DirectHosts() {
    const std::string named = FirstOf({"no_proxy", "NO_PROXY"});
    // "*" stays alone, as it counts only when it is the whole list.
    return named == "*" ? named : "localhost,127.0.0.1,::1," + named;
}

std::optional<std::string> Proxy::For(const std::string& host, bool secure) {
    // HTTP_PROXY in capitals is not read, as in curl.
    std::string named = secure ? FirstOf({"https_proxy", "HTTPS_PROXY"}) : FirstOf({"http_proxy"});
    if (named.empty()) named = FirstOf({"all_proxy", "ALL_PROXY"});
    const bool isOfHttp = core::ToLower(named).starts_with("http://") || named.find("://") == named.npos;
    if (named.empty() || !isOfHttp || IsDirect(host)) return std::nullopt;
    return named;
}
