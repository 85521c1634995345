/*
 * Tells what machine and system the app runs on, hands addresses to the system and keeps the
 * clipboard. Most answers come from SDL, the rest from POSIX calls and a system file. OpenUrl and
 * OpenMail each check their address, then share HandToSystem.
 */
#include <SDL2/SDL.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "core/Log.h"
#include "core/Utf.h"
#include "engine/platform/Window.h"

namespace engine {

// While set, it gets the addresses that passed the checks, of web and mail alike, and SDL is not
// called.
std::function<void(const std::string&)> Device::openUrlHook;

namespace {

// A file that cannot be read gives an empty line, which Model takes as unknown.
std::string FirstLine(const char* path) {
    std::ifstream file(path);
    std::string line;
    std::getline(file, line);
    return line;
}

// Without a window system there is no clipboard; copying inside the app works all the same.
std::string& OwnClipboard() {
    static std::string text;
    return text;
}

}  // namespace

std::string Device::Model() {
    std::string model = FirstLine("/sys/devices/virtual/dmi/id/product_name");
    return model.empty() ? SDL_GetPlatform() : model;
}

std::string Device::Name() {
    char name[256] = "";
    // The last byte stays zero, because a name that is cut off may come without its terminator. If
    // the call fails, the name is empty.
    gethostname(name, sizeof name - 1);
    return name;
}

std::string Device::System() {
    utsname system{};
    uname(&system);
    return std::string(system.sysname) + " " + system.release;
}

int Device::MemoryMegabytes() { return SDL_GetSystemRAM(); }

bool Device::IsPhone() {
    const std::string platform = SDL_GetPlatform();
    return platform == "Android" || platform == "iOS";
}

namespace {

bool IsOneWord(const std::string& url) {
    // Unsigned, so that the bytes of UTF-8 letters count as above 127 and pass; a signed char
    // would make them negative, and they would look like control characters.
    return std::none_of(url.begin(), url.end(), [](unsigned char c) { return c <= ' ' || c == 127; });
}

// As an argument, never through a shell.
bool HandToSystem(const std::string& url, std::string_view program) {
    if (Device::openUrlHook) {
        Device::openUrlHook(url);
        return true;
    }
    if (SDL_OpenURL(url.c_str()) == 0) return true;
    core::Log::Warning("The {} could not be opened: {}", program, SDL_GetError());
    return false;
}

}  // namespace

bool Device::OpenUrl(const std::string& url) {
    const std::string start = core::ToLower(url.substr(0, 8));
    const bool web = start.starts_with("http://") || start.starts_with("https://");
    if (web && IsOneWord(url)) return HandToSystem(url, "browser");
    core::Log::Warning("The address \"{}\" is not opened: only http and https are", url);
    return false;
}

bool Device::OpenMail(const std::string& link) {
    return link.starts_with("mailto:") && IsOneWord(link) && HandToSystem(link, "mail program");
}

std::string Device::Clipboard() {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return OwnClipboard();
    char* text = SDL_GetClipboardText();
    // SDL hands over a string that the caller must free, so it is copied first.
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

void Device::SetClipboard(const std::string& text) {
    // Kept even with a window system, though Clipboard reads it only without one.
    OwnClipboard() = text;
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}

}  // namespace engine
