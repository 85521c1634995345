/*
 * Runs both ends of an update on one machine: Publisher starts the Python server as a child
 * process and signs bundles and lists into the folder it serves, while Device runs the engine and
 * services against it. A test calls Put for each bundle, then Publish, then Update on a device,
 * which ticks frames until the update has ended. Put changes the list only in memory, so devices
 * learn of a bundle with the next Publish or WriteList. A Publisher has to outlive the requests of
 * its devices, since its end kills the server and removes the folder.
 */
#pragma once

// A publisher with a real content server on loopback, and a device that brings its bundles up to date from there. For
// the tests and the benchmarks.

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/start/MainLogic.h"
#include "app/start/Services.h"
#include "app/time/CoroutineManager.h"
#include "app/time/TimerManager.h"
#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/Json.h"
#include "engine/Engine.h"
#include "net/ServerControl.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/BundleFile.h"
#include "resource/downloads/DownloadManager.h"
#include "resource/downloads/ImageDownload.h"

// Ends with the test, and all that is in it.
struct Folder {
    std::string path = MakeOne();
    ~Folder() { std::filesystem::remove_all(path); }
    static std::string MakeOne() {
        std::string name = "/tmp/vorelle-XXXXXX";
        // mkdtemp writes the final letters over the X's in place, so `name` holds the real path
        // afterwards.
        if (!mkdtemp(name.data())) throw std::runtime_error("no folder for the test");
        return name;
    }
};

// The same size and seed give the same bytes, as the standard fixes the numbers of mt19937_64.
inline std::string Noise(std::size_t size, unsigned seed) {
    std::mt19937_64 random(seed);
    // Rounded up to whole words of eight bytes, so 10 becomes 16. The surplus is cut off after the
    // loop.
    std::string bytes((size + 7) / 8 * 8, '\0');
    for (std::size_t i = 0; i < bytes.size(); i += 8) {
        const std::uint64_t word = random();
        std::memcpy(bytes.data() + i, &word, 8);
    }
    bytes.resize(size);
    return bytes;
}

class Publisher {
public:
    // The server tells its addresses as one line of JSON on its standard output, which is a pipe
    // here. Reading that line also waits until the server is up.
    Publisher() {
        int ends[2];
        if (pipe(ends) != 0) throw std::runtime_error("no pipe for the server's first line");
        process = fork();
        if (process == 0) {
            dup2(ends[1], STDOUT_FILENO);
            execl("/usr/bin/python3", "python3", SOURCE_DIR "/server", "--with-parent", "--content",
                  folder.path.c_str(), nullptr);
            // Reached only when Python could not be started. `_exit` leaves the parent's buffers
            // and destructors alone.
            _exit(1);
        }
        // The writing end must be closed here: while it is open, reading would wait for ever if
        // the server ended without a line.
        close(ends[1]);
        std::string line;
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) line += c;
        close(ends[0]);
        addresses = core::Json::Parse(line);
        // An app that starts quickly: it has no pictures. It knows this server by its ports alone.
        core::Files::Write(App() + "/config.json", R"({"servers": [{"key": "live", "address": "play.example.com",
            "socket": "wss://play.example.com/ws", "content": "https://files.example.com/tales/"}]})");
        core::Files::Write(App() + "/sprites.json", R"({"pages": [], "sprites": {}})");
        std::filesystem::create_directory_symlink(BINARY_DIR "/assets/fonts", App() + "/fonts");
        core::Files::Write(App() + "/publisher.key", core::ToBase64(keys.publicKey));
    }
    std::string App() const { return folder.path + "/app"; }
    ~Publisher() {
        // The server is stopped and waited for in the body. The members go after it, so the folder
        // is removed when nobody serves from it any more.
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }

    // Commands as server/README.md tells them.
    std::string Tell(const std::string& commands) const { return TellServer(addresses.GetText("control"), commands); }

    std::string Path(const std::string& name) const { return folder.path + "/android/UI_10013/" + name; }

    // A bundle with one asset, "text"; noise is not packed.
    void Put(const std::string& name, const std::string& content,
             Resource::AssetData::EState state = Resource::AssetData::EState::VersionCompare) {
        using enum Resource::AssetType;
        // The type goes by the length: below 10,000 bytes it is a text, from there on Audio.
        const std::string bytes = Resource::BundleWriter{
            .name = name,
            .assets = {{"text", content.size() < 10000 ? Text : Audio,
                        content}}}.Write(keys.privateKey);
        core::Files::Write(Path(name), bytes, core::Files::Access::Normal, core::Files::Flush::Later);
        // Size and MD5 are those of the finished bundle, as it goes over the line, and not of
        // `content`.
        auto entry = std::make_shared<Resource::AssetData>(name, 0, name, "", static_cast<double>(bytes.size()));
        entry->md5 = core::Md5Text(bytes);
        entry->state = state;
        // Takes out an earlier entry first, so that a name stands in the list once.
        list.RemoveAssetDataByName(name);
        list.AddAssetData(entry);
    }
    // Raises the version, so that devices see a new edition. WriteList alone changes the list
    // under the version it has.
    void Publish() {
        ++list.version;
        WriteList();
    }
    void WriteList() const { core::Files::Write(Path("wwwResourceS.xml"), list.ToSignedText(keys.privateKey)); }

    Folder folder;
    core::Json addresses;
    core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();
    Resource::ResourceXmlData list;

private:
    int process = 0;
};

// The app's services with a data folder; app time is the test's own.
class Device {
public:
    // The comma makes the folder before the engine is given its path.
    explicit Device(const std::string& data, const std::string& app = {})
        : engine({.dataFolder = (core::Files::MakeFolders(data), data), .assetFolder = app}) {
        core::Disk::RemoveUnfinished(data);  // as the program does
        CoroutineManager::Init(engine::SceneObject::Create("Main").Transform());
        Resource::ResourceManager::instance->Init();
        Resource::ImageDownload::Init();
    }
    Device(const Publisher& publisher, const std::string& data) : Device(data, publisher.App()) {
        // The server's first port stands in for all three, and Config::Init has to come after that
        // to take them up.
        std::fill(Config::ports, Config::ports + 3, publisher.addresses["ports"][0].ToInt());
        Config::Init();
    }

    // Timers and downloads move on only when a frame is run, so a test that stops calling this
    // stops the app.
    void Frame(float dt = 1 / 60.f) {
        engine.Tick(dt);
        TimerManager::instance->OnUpdate();
        Resource::DownloadManager::Breathe();
    }
    // False when it does not hold within a minute. App time runs `speed` times as fast.
    bool Wait(const std::function<bool()>& holds, double speed = 1) {
        using Clock = std::chrono::steady_clock;
        const auto start = Clock::now();
        // The condition is asked before the first frame, so what already holds costs no app time.
        for (auto last = start; !holds();) {
            const auto now = Clock::now();
            if (now - start > std::chrono::minutes(1)) return false;
            // App time follows real time: 2 ms at a speed of 100 count as 0.2 s. The minute's
            // limit is real time whatever the speed.
            Frame(static_cast<float>(std::chrono::duration<double>(now - last).count() * speed));
            last = now;
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        return true;
    }
    bool Update(double speed = 1) {
        // The flag is static and still set from an earlier update, and Wait would return at once.
        // It says that the update has ended, not that every file has come.
        Resource::ResourceManager::isDownloadXmlRes = false;
        Resource::ResourceManager::StartDonwload();
        return Wait([] { return Resource::ResourceManager::isDownloadXmlRes; }, speed);
    }

    // Declared before the services, so it is built before them and outlives them.
    engine::Engine engine;
    Services services;
};
