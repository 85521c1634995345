#pragma once

// The app's services beside a real server on loopback. The time of timers is the test's own: it runs much faster than
// the server's.

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>

#include "app/EventManager.h"
#include "app/start/Services.h"
#include "core/Clock.h"
#include "core/Json.h"
#include "engine/Engine.h"

namespace UI {
class UIMessageBox;
}

// A process of server/, or of another program that names its ports, which ends with this object. There is one for all
// tests of a suite; each test begins with a server that has forgotten everything.
class LocalServer {
public:
    explicit LocalServer(const std::vector<std::string>& options = {"--content", BINARY_DIR "/library/content"},
                         const std::string& program = "server");
    ~LocalServer();
    LocalServer(const LocalServer&) = delete;

    // Commands, as server/README.md tells them.
    core::Json Tell(const std::string& commands) const;
    std::string Url(const std::string& path) const { return addresses.GetText("content") + path; }
    int Port() const { return addresses["ports"][0].ToInt(); }

private:
    core::Json addresses;
    int process = 0, output = -1;
};

// What is logged while it lives.
struct LogLines : core::Handled {
    LogLines();
    int Count(std::string_view part) const;
    std::string text;
};

class NetTest : public testing::Test {
protected:
    static void SetUpTestSuite() { server = std::make_unique<LocalServer>(); }
    static void TearDownTestSuite();
    // For the files of a suite; no other run of the tests has the same.
    static std::string Folder();

    NetTest();
    ~NetTest() override;

    // Frames until it holds; false after so much real time that no load of the machine explains it.
    bool Wait(const std::function<bool()>& holds, double seconds = 60);
    void Tick();
    void Pass(double appSeconds);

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
    void StartAndLogIn();  // until the last request that follows a login is answered
    void OnEvent(int event, const EventArgs& args);

    // What the reader sees now; null: no box.
    static UI::UIMessageBox* Box();
    static bool IsWaiting();
    static bool Shows(const std::string& boxKey);
    // Waits for the box and confirms it.
    bool Confirm(const std::string& boxKey);

    int Count(EEvent event) const { return static_cast<int>(std::ranges::count(events, static_cast<int>(event))); }
    std::vector<int> events;  // of the connection, when it opened, and of the account

private:
    struct Listener;
    std::unique_ptr<Listener> listener;
};
