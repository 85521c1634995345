/*
 * Runs the app's engine frame by frame beside a server in a child process. The server is started
 * once per suite and told to reset before each test; its first output line gives the addresses
 * that the rest relies on. Wait is the heart of it: it ticks the engine, and with it the manual
 * clock, until a condition holds. AppTest adds the started app, notes its events and answers the
 * version check as if the resources were there.
 */
#include "net/NetFixture.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "app/Config.h"
#include "app/start/StartAppMono.h"
#include "core/Files.h"
#include "core/Log.h"
#include "net/NetManager.h"
#include "net/Questions.h"
#include "net/ServerControl.h"
#include "net/account/LoginLogic.h"
#include "net/account/PlayerLogic.h"
#include "screens/start/UIInitDownLoad.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"

namespace {

// A run leaves hundreds of warnings about pictures that this server does not have, so what failed is said once more at
// its end.
class FailuresAgain : public testing::EmptyTestEventListener {
    void OnTestProgramEnd(const testing::UnitTest& all) override {
        for (int suite = 0; suite < all.total_test_suite_count(); ++suite) {
            const testing::TestSuite& tests = *all.GetTestSuite(suite);
            // Failures outside a single test, such as in SetUpTestSuite, are kept with the suite
            // and not with a test.
            Print(tests.name(), tests.ad_hoc_test_result());
            for (int test = 0; test < tests.total_test_count(); ++test)
                Print(fmt::format("{}.{}", tests.name(), tests.GetTestInfo(test)->name()),
                      *tests.GetTestInfo(test)->result());
        }
    }

    static void Print(const std::string& name, const testing::TestResult& result) {
        for (int part = 0; part < result.total_part_count(); ++part) {
            const testing::TestPartResult& each = result.GetTestPartResult(part);
            if (!each.failed()) continue;
            const char* const file = each.file_name() ? each.file_name() : "?";
            fmt::print("\n{}\n{}:{}\n{}\n", name, file, each.line_number(), each.message());
        }
    }
};
// Runs before main, as the initialiser of a constant; the pointer itself is not needed afterwards.
const auto* const failuresAgain = [] {
    auto* const listener = new FailuresAgain;
    testing::UnitTest::GetInstance()->listeners().Append(listener);  // which deletes it
    return listener;
}();

}  // namespace

LocalServer::LocalServer(const std::vector<std::string>& options, const std::string& program) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("there is no pipe for its first line");
    std::vector<std::string> words{"/usr/bin/python3", SOURCE_DIR "/" + program};
    words.insert(words.end(), options.begin(), options.end());
    // execv wants a list of pointers that ends in null. They point into words, which must not
    // change from here on. All of this is built before the fork, so that the child has no memory
    // to allocate.
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    process = fork();
    if (process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);  // also when the tests crash
        dup2(ends[1], STDOUT_FILENO);
        execv(arguments[0], arguments.data());
        // Reached only when execv fails. _exit skips the exit handlers and buffered output that
        // the child has copied from the tests.
        _exit(1);
    }
    // While this end stays open here, the read below would never see the end of the output if the
    // child died.
    close(ends[1]);
    output = ends[0];
    std::string line;
    // Blocks until the server has written its line, so nobody can ask for an address before it is
    // known.
    for (char c; read(output, &c, 1) == 1 && c != '\n';) line += c;
    addresses = core::Json::Parse(line);
}

LocalServer::~LocalServer() {
    // The wait after the signal leaves no zombie and makes sure that the process is gone when the
    // destructor returns.
    kill(process, SIGTERM);
    waitpid(process, nullptr, 0);
    close(output);
}

core::Json LocalServer::Tell(const std::string& commands) const {
    const std::string answer = TellServer(addresses.GetText("control"), commands);
    try {
        return core::Json::Parse(answer);
    } catch (const core::JsonError&) {
        // An answer that is not JSON is handed on as a text value.
        return answer;
    }
}

LogLines::LogLines() {
    core::Log::onLine.Add(this, [this](core::LogKind, const std::string& line) { text += line + "\n"; });
}

int LogLines::Count(std::string_view part) const {
    int count = 0;
    for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; at += part.size()) ++count;
    return count;
}

void NetTest::TearDownTestSuite() {
    // The server goes first, so that it no longer runs when its folder is removed.
    server.reset();
    core::Files::Remove(Folder());
}

std::string NetTest::Folder() { return testing::TempDir() + "vorelle_net_" + std::to_string(getpid()); }

NetTest::NetTest() : engine({.assetFolder = BINARY_DIR "/assets", .clock = clock}) {
    // Starts at the real time, but from here on only Tick and the tests move it.
    clock->now = std::chrono::time_point_cast<std::chrono::microseconds>(std::chrono::system_clock::now());
    server->Tell("reset\nstart");
    Questions::patience = std::chrono::seconds(10);
}
NetTest::~NetTest() = default;

void NetTest::Tick() {
    clock->Advance(1 / 60.);
    engine.Tick(1 / 60.f);
}

void NetTest::Pass(double appSeconds) {
    // Rounds up to whole frames: 0.02 seconds take two. There is no sleep, so hardly any real time
    // passes for the server.
    for (double left = appSeconds; left > 0; left -= 1 / 60.) Tick();
}

bool NetTest::Wait(const std::function<bool()>& holds, double seconds) {
    using Clock = std::chrono::steady_clock;
    // The limit is in real time, while each round moves the app by 1/60 second and sleeps only 0.2
    // milliseconds. App time can thus run up to about 83 times faster, and timers in the app may
    // fire long before the server has answered.
    const auto end = Clock::now() + std::chrono::duration<double>(seconds);
    while (!holds()) {
        if (Clock::now() > end) return false;
        Tick();
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

int NetTest::Received(int message) {
    return static_cast<int>(server->Tell("received " + std::to_string(message)).Count());
}

struct AppTest::Listener : core::Handled {
    explicit Listener(AppTest& test) : test(test) {}
    void OnEvent(int event, const EventArgs& args) { test.OnEvent(event, args); }
    AppTest& test;
};

AppTest::AppTest() : listener(std::make_unique<Listener>(*this)) {
    std::fill(Config::ports, Config::ports + 3, server->Port());
    StartAppMono& app = StartAppMono::Start(engine.scene.Root());
    // Start does this screen's work when a test asks for it.
    if (app.initDownLoad) app.initDownLoad->Owner().Destroy();
    EventManager::AddStaticHandler({listener.get(), &Listener::OnEvent},
                                   {EEvent::Net_Connect_Ret, EEvent::Net_Close_Ret, EEvent::Net_ReConnect_Success,
                                    EEvent::Version_CheckOk, EEvent::RefreshUserData, EEvent::RefreshUserPositon});
    Tick();  // the texts are read in the first frame
}

// Defined here because the unique_ptr needs the complete Listener, which the header only declares.
AppTest::~AppTest() = default;

void AppTest::OnEvent(int event, const EventArgs& args) {
    // Connection attempts that failed are not noted, so counting this event counts opened
    // connections.
    if (event == static_cast<int>(EEvent::Net_Connect_Ret) && args[0].Get<int>() != 1) return;
    events.push_back(event);
    if (event != static_cast<int>(EEvent::Version_CheckOk)) return;
    // Set before the event goes out, so that its handlers already find the version accepted.
    LoginLogic::instance->checkVersionOk = true;
    EventManager::SendEvent(EEvent::Res_IsReady);
}

UI::UIMessageBox* AppTest::Box() {
    auto* const box = UI::UIManager::instance->GetController<UI::CtrlMessageBox>(UI::EUIPanel::UIMessageBox);
    return box && box->IsShow() ? box->ui.Get() : nullptr;
}
bool AppTest::IsWaiting() {
    UI::UICtrlBase* const overlay = UI::UIManager::instance->GetController(UI::EUIPanel::UIWaitting);
    return overlay && overlay->IsShow();
}

bool AppTest::Shows(const std::string& boxKey) {
    UI::MessageInfomation wanted;
    wanted.Parse(boxKey);
    // A box with the server's own text has the key for its title.
    return Box() && (Box()->txt_title->Text() == wanted.title || Box()->txt_title->Text() == boxKey);
}

bool AppTest::Confirm(const std::string& boxKey) {
    // Without the box nothing is clicked, and the caller learns it from the result.
    if (!Wait([&] { return Shows(boxKey); })) return false;
    Box()->OnClickConfirm();
    return true;
}

void AppTest::Start() { NetManager::ChoiceServerAddress(); }

void AppTest::StartAndLogIn() {
    Start();
    ASSERT_TRUE(Wait([] { return LoginLogic::instance->loginSuccess; }));
    ASSERT_TRUE(Wait([] { return PlayerLogic::instance->readChapterCount > 0; }));
}
