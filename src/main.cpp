// Reads the command line, opens the window and starts the app.

#include <fmt/core.h>
#ifdef __GLIBC__
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>
#endif

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <functional>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>

#include "app/Config.h"
#include "app/Platform.h"
#include "app/audio/AudioManager.h"
#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "app/start/ViewStartAppMono.h"
#include "core/Disk.h"
#include "core/FolderLock.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/platform/Driver.h"
#include "engine/platform/Window.h"
#include "engine/ui/Canvas.h"
#include "net/ServerControl.h"
#include "story/driving/ReadingSteps.h"
#include "ui/Situations.h"

namespace {

// Shown for --help and below each message about a wrong command line. Nothing ties it to the maps
// in Read, so a new option has to be entered in both.
constexpr std::string_view kUsage = R"(vorelle [options]
  --data DIR      where the app keeps what it remembers (default: ~/.local/share/vorelle)
  --books DIR     with ./run: adds the books in DIR to the library (docs/books.md)
  --size WxH      size of the window in pixels, 100 to 8000
  --platform NAME which content to ask for: android (the default), ios or win32
  --ports S,A,C   ports of the local server: socket, addresses, content
  --control URL   where the local server takes commands, for --drive
  --log           also writes, and shows, what is only of use to developers
  --gallery       every block of the interface, in every state
  --preview       the art preview: a book's characters and places, without reading it
  --headless      no window: draws off the screen
  --drive FILE    does what the file says and ends (docs/driving.md)
  --shots DIR     where the file's pictures go
)";

// An empty text means that the option was not given, since Read refuses empty values. --platform,
// --ports and --log are not kept here but go straight to Platform and Config.
struct Options {
    std::string data, drive, shots, control;
    int width = 498, height = 1080;
    bool gallery = false, preview = false, headless = false, help = false;
};

// The numbers land in Config::ports before they are checked, which is enough because a false makes
// Read throw and the program end. "8001,8002" fills two and is refused; "8001,8002,0" fills three
// but fails the range.
bool ReadPorts(const std::string& text) {
    int* const ports = Config::ports;
    return std::sscanf(text.c_str(), "%d,%d,%d", &ports[0], &ports[1], &ports[2]) == 3 &&
           std::all_of(ports, ports + 3, [](int port) { return port > 0 && port < 65536; });
}

bool ReadSize(const std::string& text, Options& options) {
    const auto fits = [](int pixels) { return pixels >= 100 && pixels <= 8000; };
    return std::sscanf(text.c_str(), "%dx%d", &options.width, &options.height) == 2 && fits(options.width) &&
           fits(options.height);
}

bool ReadPlatform(const std::string& name) {
    Platform::folder = name;
    return name == Platform::android || name == Platform::iOS || name == Platform::win32;
}

// Throws with what is wrong.
Options Read(int count, char** words) {
    Options options;
    // Both maps hold pointers or references into `options`, so they must not outlive this
    // function.
    const std::map<std::string, bool*> switches{
        {"--gallery", &options.gallery}, {"--preview", &options.preview}, {"--headless", &options.headless},
        {"--help", &options.help},       {"-h", &options.help},           {"--log", &Config::printLog}};
    // The inner lambda refers to the member of `options` that was passed in, not to the parameter,
    // so it stays valid after keepIn has returned.
    const auto keepIn = [](std::string& place) {
        return [&place](const std::string& value) { return !(place = value).empty(); };
    };
    // Each is false for a value that it cannot use.
    const std::map<std::string, std::function<bool(const std::string&)>> readers{
        {"--data", keepIn(options.data)},
        {"--drive", keepIn(options.drive)},
        {"--shots", keepIn(options.shots)},
        {"--control", keepIn(options.control)},
        {"--platform", ReadPlatform},
        {"--ports", ReadPorts},
        {"--size", [&options](const std::string& value) { return ReadSize(value, options); }}};

    for (int i = 1; i < count; ++i) {
        const std::string word = words[i];
        if (switches.contains(word)) {
            *switches.at(word) = true;
            continue;
        }
        if (!readers.contains(word)) throw std::invalid_argument(fmt::format("There is no option \"{}\".", word));
        // Steps on to the value, whatever it looks like. For "--size 800x600", i goes from 1 to 2
        // here, and the loop's own step then skips the value. An option at the very end reaches
        // `count` and is refused before words[i] is read.
        if (++i == count) throw std::invalid_argument(fmt::format("{} needs a value.", word));
        if (!readers.at(word)(words[i]))
            throw std::invalid_argument(fmt::format("{} cannot be \"{}\".", word, words[i]));
    }
    // Checked after the loop, so that the two options may come in either order.
    if (options.headless && options.drive.empty())
        throw std::invalid_argument("--headless has nobody to look at it: add --drive FILE.");
    return options;
}

// An empty XDG_DATA_HOME counts as unset. Without HOME, too, the folder lies below the working
// directory.
std::string DataFolder() {
    if (const char* set = std::getenv("XDG_DATA_HOME"); set && *set) return std::string(set) + "/vorelle";
    const char* home = std::getenv("HOME");
    return std::string(home ? home : ".") + "/.local/share/vorelle";
}

// The folder "assets" beside the program.
std::string AssetFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path().string() + "/assets"; }

// Pictures are decoded into large blocks that are free again soon. The process keeps them for the next picture, because
// fetching memory from the system anew takes longer than decoding. In large pages the start needs an eighth of the page
// faults.
void KeepLargeBlocks() {
#ifdef __GLIBC__
    constexpr int kHeap = 192 << 20;  // only addresses, until they are used
    // With one arena, all threads share the heap that is prepared below; memory from arenas of
    // their own would not lie in it.
    mallopt(M_ARENA_MAX, 1);
    // Blocks below 32 MiB now come from the heap instead of a mapping of their own, which each
    // free would give back to the system.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    // These two work together: the heap grows by 192 MiB more than is asked for, and free memory
    // at its top is given back only beyond that size.
    mallopt(M_TRIM_THRESHOLD, kHeap);
    mallopt(M_TOP_PAD, kHeap);
    char* const oldEnd = static_cast<char*>(sbrk(0));
    // 1 MiB is below the mapping threshold, so it has to come from the heap and makes it grow at
    // once, padding included. The volatile keeps the compiler from dropping a malloc that is freed
    // unused.
    void* const volatile growsTheHeap = std::malloc(1 << 20);
    std::free(growsTheHeap);
    // Covers just what the heap has grown by. The result is ignored because this is only advice:
    // without large pages the program still works.
    madvise(oldEnd, static_cast<std::size_t>(static_cast<char*>(sbrk(0)) - oldEnd), MADV_HUGEPAGE);
#endif
}

// The order of the locals matters, as they are destroyed in reverse: services, window, engine and,
// last of all, the lock, so the data folder stays reserved until the engine is gone.
int Run(const Options& options) {
    engine::EngineSetup setup;
    setup.dataFolder = options.data.empty() ? DataFolder() : options.data;
    setup.assetFolder = AssetFolder();
    setup.sound = !options.headless;
    // Must come before RemoveUnfinished, which would otherwise clear up in a folder where another
    // process may still be writing. If the folder is taken, InUse goes up to main.
    const core::FolderLock lock(setup.dataFolder, std::chrono::seconds(1));
    core::Disk::RemoveUnfinished(setup.dataFolder);
    // `setup` is moved from here and must not be read afterwards.
    engine::Engine engine(std::move(setup));
    if (options.gallery || Config::printLog) engine.assets->ShowPlaceholders();
    if (!options.gallery) engine.assets->Prepare("pictures/start");  // ready by the time that the window is open
    engine::Window window(engine, {.width = options.width, .height = options.height, .headless = options.headless});
    engine.scene.Root().GetOrAdd<engine::CanvasScaler>();

    const auto showGallery = [&engine] {
        if (const auto layout = engine.assets->GetLayout("Gallery")) layout->Make(&engine.scene.Root());
    };
    // Registered in every mode, not just with --gallery. The function refers to this engine, so it
    // must not be called once Run has returned.
    engine::Driver::AddSituation("gallery", showGallery);
    UI::AddSituations();
    AddReadingSteps();

    Services services;
    if (options.gallery)
        showGallery();
    else if (options.preview)
        ViewStartAppMono::Start(engine.scene.Root());
    else
        StartAppMono::Start(engine.scene.Root());

    engine::Driver::music = [](const engine::SoundRef& piece) { AudioManager::PlayMusicVal(piece, 2); };
    // Set only with --control. The reference to `options` holds because main owns them for longer
    // than Run lasts.
    if (!options.control.empty())
        engine::Driver::server = [&options](const std::string& words) { return TellServer(options.control, words); };
    // With a file to play, the driver takes the place of the window's loop, and its result becomes
    // the exit code of the process.
    if (!options.drive.empty()) return engine::Driver(engine, window, options.shots).Run(options.drive);
    window.Loop();
    return 0;
}

}  // namespace

int main(int count, char** words) {
    // Comes first because the settings affect only later allocations, and the engine's large
    // blocks must find the heap prepared.
    KeepLargeBlocks();
    // setvbuf is allowed only before any other use of the stream, so this has to stay ahead of all
    // output.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);  // a pipe, too, has each printf of a script at once
    Options options;
    try {
        options = Read(count, words);
    } catch (const std::invalid_argument& error) {
        fmt::print(stderr, "{}\n\n{}", error.what(), kUsage);
        return 2;
    }
    // Looked at only once the whole command line was accepted: --help beside an unknown option
    // still ends with 2.
    if (options.help) {
        fmt::print("{}", kUsage);
        return 0;
    }
    // From here on a failure gives 1, while 2 is for a wrong command line. Handlers are tried in
    // order, so the one for InUse has to stand before the general one.
    try {
        return Run(options);
    } catch (const core::FolderLock::InUse& error) {
        fmt::print(stderr, "Vorelle is running already: {}. Close it, or give this one its own: --data DIR.\n",
                   error.what());
        return 1;
    } catch (const std::exception& error) {
        fmt::print(stderr, "Vorelle cannot go on: {}\n", error.what());
        return 1;
    }
}
