#pragma once

// A request that gives or costs something goes out once, however often the reader taps while its reply is on the way.
// It never blocks for good: not when it could not be sent, not beyond a new connection, and not when the reply is lost.
//
//     claim.Send(ENetProtocolId::MailAward, body);      // the tap
//     claim.Answered();                                 // first line of the reply's handler

#include <optional>

#include "app/EventManager.h"
#include "core/Json.h"
#include "net/ENetProtocolId.h"

class SingleRequest : public core::Handled {
public:
    static constexpr double kPatience = 10;  // seconds

    SingleRequest();

    bool Send(ENetProtocolId id, const core::Json& body = {});  // false when nothing went out
    void Answered() { since.reset(); }
    bool Waiting() const;
    void SetWaiting(bool waiting);

private:
    void OnConnection(int, const EventArgs&) { Answered(); }

    std::optional<double> since;
};
