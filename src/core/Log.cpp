/*
 * Writes each log line to stderr and to a file of limited size, then hands it to a callback on one
 * chosen thread. While no file is open by name, before Open or after Close, lines gather in memory
 * as far as they fit, and the next Open writes them out. One mutex guards this state: OpenFile and
 * Keep expect it to be held, and the callback runs once it is released.
 */
#include "core/Log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <mutex>
#include <thread>

#include "core/Files.h"

namespace core {

namespace {

constexpr std::size_t longestFile = 2 << 20;
constexpr std::size_t longestEarly = 64 << 10;  // what is kept before the folder is known

std::mutex mutex;
std::string file, oldFile;
int descriptor = -1;
std::size_t fileSize = 0;
std::string early;
std::thread::id listeningThread;
bool listenersRun = false;

void OpenFile() {
    descriptor = ::open(file.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
    struct stat facts;
    // The file is appended to, so what it already holds counts toward the limit.
    fileSize = descriptor >= 0 && ::fstat(descriptor, &facts) == 0 ? static_cast<std::size_t>(facts.st_size) : 0;
    if (descriptor < 0) {
        // Goes straight to stderr, as Log::Write would lock the mutex that the caller already
        // holds.
        Files::WriteAll(STDERR_FILENO, fmt::format("warning: {} cannot be written: {}\n", file, std::strerror(errno)));
    }
}

void Keep(std::string_view line) {
    if (file.empty()) {
        // A line that does not fit is dropped whole; a shorter one after it may still fit.
        if (early.size() + line.size() <= longestEarly) early += line;
        return;
    }
    if (descriptor < 0) return;
    // An empty file takes a line of any length, since starting a new one would gain no room. The
    // rename replaces the previous old file, so at most one is kept.
    if (fileSize > 0 && fileSize + line.size() > longestFile) {
        ::close(descriptor);
        std::rename(file.c_str(), oldFile.c_str());
        OpenFile();
    }
    Files::WriteAll(descriptor, line);
    fileSize += line.size();
}

// Scripts and strangers write some of it, and may not steer the terminal.
std::string WithoutControls(std::string text) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        const auto byte = static_cast<unsigned char>(text[at]);
        // U+0080 to U+009F are controls too, in UTF-8 the byte C2 followed by 80 to 9F. After a C2
        // at the very end, text[at + 1] is the terminating null, which does not match.
        const bool isWide = byte == 0xC2 && (text[at + 1] & 0xE0) == 0x80;
        if ((byte < ' ' && byte != '\n' && byte != '\t') || byte == 0x7F || isWide) text[at] = '?';
        if (isWide) text[at + 1] = '?';
    }
    return text;
}

std::string TimeText() {
    const auto now = std::chrono::system_clock::now();
    const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
    // The last three digits of the milliseconds since the epoch: 1234567 gives 567.
    const auto parts = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000;
    std::tm time{};
    ::gmtime_r(&seconds, &time);
    char text[32];
    std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &time);
    return fmt::format("{}.{:03}Z ", text, parts);
}

}  // namespace

void Log::Open(const std::string& folder) {
    const std::lock_guard lock(mutex);
    if (descriptor >= 0) ::close(descriptor);
    listeningThread = std::this_thread::get_id();
    file = folder + "/log.txt";
    oldFile = folder + "/log.old.txt";
    OpenFile();
    Keep(early);
    early.clear();
}

void Log::Close() {
    const std::lock_guard lock(mutex);
    if (descriptor >= 0) ::close(descriptor);
    descriptor = -1;
    file.clear();
}

void Log::Format(LogKind kind, fmt::string_view format, fmt::format_args arguments) {
    Write(kind, fmt::vformat(format, arguments));
}

void Log::Write(LogKind kind, std::string_view line) {
    static constexpr const char* prefixes[] = {"", "warning: ", "error: "};
    const std::string text = WithoutControls(fmt::format("{}{}\n", prefixes[static_cast<int>(kind)], line));
    {
        const std::lock_guard lock(mutex);
        Files::WriteAll(STDERR_FILENO, text);
        Keep(TimeText() + text);
        // The first thread to log takes the role when none has it; Open gives it to its own
        // caller. Lines of other threads are written, but not told.
        if (listeningThread == std::thread::id()) listeningThread = std::this_thread::get_id();
        if (listeningThread != std::this_thread::get_id()) return;
    }
    // A line that a listener writes is not told to the listeners, which might never end.
    if (listenersRun) return;
    // The callback gets the line as it was passed in, without prefix or replaced characters.
    listenersRun = true;
    onLine(kind, std::string(line));
    listenersRun = false;
}

}  // namespace core
