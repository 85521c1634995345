#pragma once

// One connection to a WebSocket server. It runs on the I/O thread; this is the main thread's end of it.
//
//     socket = std::make_unique<WebSocket>(WebSocket::Setup{.url = "wss://…/ws", .protocol = "…", .read = &Read});
//     socket->onOpen = {this, &Chat::OnOpen};
//     socket->Open();
//
// A connection that was opened ends with exactly one of onClosed and onError. One that is replaced or destroyed says
// nothing more.

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "core/Delegate.h"
#include "engine/Engine.h"

class WebSocket : public core::Handled {
public:
    struct Setup {
        std::string url;       // ws:// or wss://
        std::string protocol;  // the one sub-protocol that is offered
        // Both run on the I/O thread. `read` makes of a text frame what the main thread has to do, in the order in
        // which frames arrived; `pack` makes a frame of a text to send.
        using Task = std::function<void()>;
        std::function<Task(std::string frame)> read;
        std::function<std::string(std::string text)> pack{};
    };
    // Bytes. What is longer ends the connection; `read` holds what it unpacks to the same measure.
    static constexpr std::size_t kLargestMessage = 16 << 20;
    // Seconds of real time. A test shortens them.
    struct Patience {
        double ping;     // between two signs of life that the server is asked for
        double silence;  // without one, or without an end of the handshake: an error
    };
    static inline Patience patience{1, 15};

    explicit WebSocket(Setup setup);
    ~WebSocket() override;

    void Open();
    bool IsOpen() const { return isOpen; }
    // Dropped when it is not open.
    void Send(std::string text);
    // onClosed follows.
    void Close();
    // Breaks it without a goodbye; onError follows.
    void Abandon(const std::string& reason);

    core::Delegate<void()> onOpen, onClosed;
    // The status is that of an HTTP answer in place of a connection; else 0.
    core::Delegate<void(const std::string& reason, int status)> onError;

private:
    struct Connection;
    void Opened();
    void Ended(bool isError, const std::string& reason, int status);

    Setup setup;
    std::shared_ptr<Connection> connection;
    std::optional<engine::Outstanding> opening;
    bool isOpen = false;
};
