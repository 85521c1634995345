// Reads the command line, opens the window and starts the app.

#include <fmt/core.h>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "app/Config.h"
#include "app/Platform.h"
#include "app/Services.h"
#include "app/StartAppMono.h"
#include "core/Files.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/platform/Driver.h"
#include "engine/platform/Window.h"
#include "engine/ui/Canvas.h"
#include "net/ServerControl.h"

namespace {

constexpr std::string_view kUsage = R"(vorelle [options]
  --data DIR      where the app keeps what it remembers (default: your data folder)
  --size WxH      size of the window in pixels
  --platform NAME which content to ask for: android (the default), ios or win32
  --ports S,A,C   ports of the local server: socket, addresses, content
  --control URL   where the local server takes commands, for --drive
  --log           also writes what is only of use to developers
  --gallery       every block of the interface, in every state
  --headless      no window: draws off the screen
  --drive FILE    does what the file says and ends (docs/driving.md)
  --shots DIR     where the file's pictures go
)";

struct Options {
    std::string data, drive, shots, control;
    int width = 498, height = 1080;
    bool gallery = false, headless = false, help = false;
};

bool ReadPorts(const std::string& text) {
    int* const ports = Config::ports;
    return std::sscanf(text.c_str(), "%d,%d,%d", &ports[0], &ports[1], &ports[2]) == 3 &&
           std::all_of(ports, ports + 3, [](int port) { return port > 0 && port < 65536; });
}

// Nothing when a word is wrong; that was told then.
std::optional<Options> Read(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view word = words[i];
        const auto value = [&](std::string& to) {
            if (i + 1 < count) to = words[++i];
            return !to.empty();
        };
        std::string size, ports;
        bool known = true;
        if (word == "--gallery")
            options.gallery = true;
        else if (word == "--headless")
            options.headless = true;
        else if (word == "--help" || word == "-h")
            options.help = true;
        else if (word == "--data")
            known = value(options.data);
        else if (word == "--drive")
            known = value(options.drive);
        else if (word == "--shots")
            known = value(options.shots);
        else if (word == "--platform")
            known =
                value(Platform::folder) && (Platform::folder == Platform::android ||
                                            Platform::folder == Platform::iOS || Platform::folder == Platform::win32);
        else if (word == "--control")
            known = value(options.control);
        else if (word == "--ports")
            known = value(ports) && ReadPorts(ports);
        else if (word == "--log")
            Config::printLog = true;
        else if (word == "--size")
            known = value(size) && std::sscanf(size.c_str(), "%dx%d", &options.width, &options.height) == 2 &&
                    options.width >= 100 && options.height >= 100 && options.width <= 8000 && options.height <= 8000;
        else
            known = false;
        if (known) continue;
        fmt::print(stderr, "\"{}\" cannot be understood here.\n{}", word, kUsage);
        return std::nullopt;
    }
    if (options.headless && options.drive.empty()) {
        fmt::print(stderr, "--headless has nobody to look at it: add --drive FILE.\n");
        return std::nullopt;
    }
    return options;
}

std::string DataFolder() {
    if (const char* set = std::getenv("XDG_DATA_HOME"); set && *set) return std::string(set) + "/vorelle";
    const char* home = std::getenv("HOME");
    return std::string(home ? home : ".") + "/.local/share/vorelle";
}

// The folder "assets" beside the program.
std::string AssetFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path().string() + "/assets"; }

// Pictures are decoded into large blocks that are free again soon. The process keeps them for the next picture, because
// fetching memory from the system anew takes longer than decoding; it makes the first frame a third faster.
void KeepLargeBlocks() {
#ifdef __GLIBC__
    mallopt(M_ARENA_MAX, 1);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 128 << 20);
#endif
}

int Run(const Options& options) {
    engine::EngineSetup setup;
    setup.dataFolder = options.data.empty() ? DataFolder() : options.data;
    setup.assetFolder = AssetFolder();
    setup.sound = !options.headless;
    core::Files::MakeFolders(setup.dataFolder);
    engine::Engine engine(std::move(setup));
    if (!options.gallery) engine.assets->Prepare("pictures/start");  // ready by the time that the window is open
    engine::Window window(engine, {.width = options.width, .height = options.height, .headless = options.headless});
    engine.scene.Root().GetOrAdd<engine::CanvasScaler>();

    const auto showGallery = [&engine] {
        if (const auto layout = engine.assets->GetLayout("Gallery")) layout->Make(&engine.scene.Root());
    };
    engine::Driver::AddSituation("gallery", showGallery);

    Services services;
    if (options.gallery)
        showGallery();
    else
        StartAppMono::Start(engine.scene.Root());

    if (!options.control.empty())
        engine::Driver::server = [&options](const std::string& words) { return TellServer(options.control, words); };
    if (!options.drive.empty()) return engine::Driver(engine, window, options.shots).Run(options.drive);
    window.Loop();
    return 0;
}

}  // namespace

int main(int count, char** words) {
    KeepLargeBlocks();
    const std::optional<Options> options = Read(count, words);
    if (!options) return 2;
    if (options->help) {
        fmt::print("{}", kUsage);
        return 0;
    }
    try {
        return Run(*options);
    } catch (const std::exception& error) {
        fmt::print(stderr, "Vorelle cannot go on: {}\n", error.what());
        return 1;
    }
}
