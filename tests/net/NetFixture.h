#pragma once

// The app's services beside a real server on loopback. The time of timers is the test's own: it runs much faster than
// the server's.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "app/EventManager.h"
#include "app/Services.h"
#include "core/Clock.h"
#include "core/Json.h"
#include "engine/Engine.h"

namespace UI {
class UIMessageBox;
}

// A Python program that tells in its first line, as JSON, where it can be reached. It ends with this object.
class Helper {
public:
    Helper(const std::string& program, const std::vector<std::string>& options);
    ~Helper();
    Helper(const Helper&) = delete;

    core::Json addresses;

private:
    int process = 0, output = -1;
};

// One for all tests of a suite; each test begins with a server that has forgotten everything.
class LocalServer : public Helper {
public:
    explicit LocalServer(const std::vector<std::string>& options = {}) : Helper("server", options) {}

    // Commands, as server/README.md tells them.
    core::Json Tell(const std::string& commands) const;
    std::string Url(const std::string& path) const { return addresses.GetText("content") + path; }
    int Port() const { return addresses["ports"][0].ToInt(); }
};

class NetTest : public testing::Test {
protected:
    static void SetUpTestSuite() { server = std::make_unique<LocalServer>(); }
    static void TearDownTestSuite() { server.reset(); }

    NetTest();
    ~NetTest() override;

    // Frames until it holds; false after `seconds` of real time.
    bool Wait(const std::function<bool()>& holds, double seconds = 10);
    void Tick();

    // How often the server got a message.
    static int Received(int message);

    static inline std::unique_ptr<LocalServer> server;
    std::shared_ptr<core::ManualClock> clock = std::make_shared<core::ManualClock>();
    engine::Engine engine;
    Services services;
};

// The whole start, up to the resources that somebody else would download.
class AppTest : public NetTest {
protected:
    AppTest();
    ~AppTest() override;
    // What the start-up screen does, at once.
    void Start();
    void StartAndLogIn();
    void OnEvent(int event, const EventArgs& args);

    // What the reader sees now; null: no box.
    static UI::UIMessageBox* Box();
    static bool IsWaiting();

    std::vector<int> events;  // of the connection, when it opened, and of the account

private:
    struct Listener;
    std::unique_ptr<Listener> listener;
};
