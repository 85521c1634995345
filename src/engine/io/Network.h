#pragma once

// What the device can tell of its network.

#include <optional>
#include <string>

#include "core/Ref.h"

namespace engine {

struct Network {
    // The device's addresses, which are others in another network. Empty while it is connected to none; loopback does
    // not count. That promises no way to a server.
    static std::string Addresses();
};

// One round trip to an address, begun at once and asked for frame by frame. An app may not send echo requests on every
// system, so it is the time in which a connection is accepted or refused.
class Ping : public core::Handled {
public:
    explicit Ping(std::string numericAddress, int port = 443, double timeoutSeconds = 2);
    bool Done() const { return result.has_value(); }
    float Milliseconds() const { return result.value_or(-1); }  // -1 without an answer

private:
    std::optional<float> result;
};

}  // namespace engine
