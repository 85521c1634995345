#pragma once

// What the device can tell of its network.

#include <optional>
#include <string>

#include "core/Ref.h"

namespace engine {

struct Network {
    // Whether it is connected to any network at all; loopback is none. That promises no way to a server.
    static bool Reachable();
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
