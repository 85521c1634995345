/*
 * Reads, writes, lists and moves files through POSIX calls and std::filesystem, and turns their
 * failures into exceptions by way of Disk::Fail. Write fills a temporary file and renames it over
 * the old one; Append and AppendAt change the file in place. Join and JoinPath check names that
 * came from outside before they become paths. Nothing is kept between calls but the counter for
 * temporary names.
 */
#include "core/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <utility>

#include "core/Disk.h"

namespace core {

namespace {

[[noreturn]] void Fail(const std::string& path, const char* what, int reason) { Disk::Fail(path, what, reason); }

// Owns an open file. Close can be called early to learn whether closing worked; the destructor
// then finds -1 and does nothing.
class Descriptor {
public:
    Descriptor(const std::string& path, int flags, int mode = 0644)
        : number(::open(path.c_str(), flags | O_CLOEXEC, mode)) {}
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() { Close(); }
    operator int() const { return number; }
    // The number is given up before closing, so a second Close cannot hit another file that has
    // got the same number since.
    int Close() { return number < 0 ? 0 : ::close(std::exchange(number, -1)); }

private:
    int number;
};

// Checks one part of a name; the whole name is there for the message.
void CheckPart(std::string_view name, std::string_view part) {
    const char* fault = part.empty()                                          ? "it is empty or has an empty part"
                        : part == "." || part == ".."                         ? "it leads to another folder"
                        : part.find('\0') != part.npos                        ? "it has a zero byte in it"
                        : part.find_first_of("/\\") != std::string_view::npos ? "it has a separator in it"
                                                                              : nullptr;
    if (!fault) return;
    std::string shown(name.substr(0, 100));
    // A zero byte would end the message early for whoever reads it through what().
    std::replace(shown.begin(), shown.end(), '\0', '?');
    throw std::invalid_argument("\"" + shown + "\" is no name for a file here: " + fault);
}

std::string Joined(std::string_view folder, std::string_view name) {
    std::string path(folder);
    if (!path.empty() && path.back() != '/') path += '/';
    return path.append(name);
}

}  // namespace

std::optional<std::string> Files::Read(const std::string& path) {
    const Descriptor file(path, O_RDONLY);
    // ENOTDIR means that a part of the path is a file, so nothing can lie below it.
    if (file < 0 && (errno == ENOENT || errno == ENOTDIR)) return std::nullopt;
    if (file < 0) Fail(path, "read", errno);
    struct stat facts;
    const bool sized = ::fstat(file, &facts) == 0 && facts.st_size > 0;
    // For a file of 10 bytes the buffer has 11: the first read gives 10, the second has one byte
    // of room and gives 0, and nothing had to grow. The size is a first guess; files that tell
    // none, as in /proc, start with 4096.
    std::string data(sized ? static_cast<std::size_t>(facts.st_size) + 1 : 4096, '\0');  // room to see the end
    std::size_t length = 0;
    for (;;) {
        // It must grow before reading: a read into no room gives 0 too, and would look like the
        // end.
        if (length == data.size()) data.resize(2 * length);
        const ssize_t count = ::read(file, data.data() + length, data.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) Fail(path, "read", errno);
        if (count == 0) break;
        length += static_cast<std::size_t>(count);
    }
    data.resize(length);
    return data;
}

void Files::Write(const std::string& path, std::string_view data, Access access, Flush flush) {
    // Two threads or programs may write one file; each needs its own temporary one.
    static std::atomic<unsigned> counter = 0;
    // It lies beside the file, because a rename works within one file system.
    const std::string temporary = path + "." + std::to_string(::getpid()) + "-" + std::to_string(counter++) + ".new";
    const int mode = access == Access::Private ? 0600 : 0644;
    const int flags = O_WRONLY | O_CREAT | O_TRUNC;
    // The order matters: the data is flushed before the rename, so that the new name does not
    // stand for data that is not on the disk yet. Closing is checked as well, since some file
    // systems report a failed write only then. The first step that fails skips the others and
    // leaves its errno.
    const auto fill = [&](Descriptor& file) {
        if (file >= 0 && WriteAll(file, data) && (flush == Flush::Later || ::fsync(file) == 0) && file.Close() == 0 &&
            std::rename(temporary.c_str(), path.c_str()) == 0) {
            return;
        }
        // Kept now, because unlink may change errno.
        const int reason = errno;
        ::unlink(temporary.c_str());
        Fail(path, "written", reason);
    };
    // Folders are made after a first try has failed for want of them, so the usual write does not
    // look for them.
    if (Descriptor file(temporary, flags, mode); file >= 0 || errno != ENOENT) return fill(file);
    MakeFolders(std::filesystem::path(path).parent_path());
    Descriptor file(temporary, flags, mode);
    fill(file);
}

bool Files::WriteAll(int descriptor, std::string_view data) {
    while (!data.empty()) {
        const ssize_t written = ::write(descriptor, data.data(), data.size());
        if (written < 0 && errno == EINTR) continue;
        // Zero bytes written count as failure, or the loop might not end.
        if (written <= 0) return false;
        data.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

void Files::Append(const std::string& path, std::string_view data) {
    Descriptor file(path, O_WRONLY | O_CREAT | O_APPEND);
    if (file < 0 || !WriteAll(file, data) || file.Close() != 0) Fail(path, "written", errno);
}

void Files::AppendAt(const std::string& path, std::uint64_t size, std::string_view data) {
    Descriptor file(path, O_WRONLY | O_CREAT);
    struct stat facts;
    if (file < 0 || ::fstat(file, &facts) != 0) Fail(path, "written", errno);
    // Without this, ftruncate would lengthen the file with zero bytes. With a size of 100, a file
    // of 120 bytes loses its last 20 and the data follows at 100; one of 80 is refused.
    if (static_cast<std::uint64_t>(facts.st_size) < size) {
        throw std::runtime_error(path + " is shorter than the " + std::to_string(size) + " bytes that should be there");
    }
    const auto end = static_cast<off_t>(size);
    if (::ftruncate(file, end) != 0 || ::lseek(file, end, SEEK_SET) != end || !WriteAll(file, data) ||
        file.Close() != 0) {
        Fail(path, "written", errno);
    }
}

bool Files::Exists(const std::string& path) { return ::access(path.c_str(), F_OK) == 0; }

std::uint64_t Files::Size(const std::string& path) {
    struct stat facts;
    if (::stat(path.c_str(), &facts) != 0) Fail(path, "read", errno);
    return static_cast<std::uint64_t>(facts.st_size);
}

void Files::Move(const std::string& from, const std::string& to) {
    if (std::rename(from.c_str(), to.c_str()) != 0) Fail(from, ("moved to " + to).c_str(), errno);
}

bool Files::Remove(const std::string& path) {
    std::error_code error;
    const auto count = std::filesystem::remove_all(path, error);
    if (error) Fail(path, "removed", error.value());
    return count > 0;
}

void Files::MakeFolders(const std::string& path) {
    std::error_code error;
    std::filesystem::create_directories(path, error);
    if (error) Fail(path, "made", error.value());
}

std::vector<Files::Entry> Files::List(const std::string& folder) {
    std::vector<Entry> entries;
    std::error_code error;
    // After an error `each` may not be used, so the error is looked at first.
    for (std::filesystem::directory_iterator each(folder, error), end; !error && each != end; each.increment(error)) {
        std::error_code gone;  // a broken link has no size
        const bool isFolder = each->is_directory(gone);
        const auto size = isFolder ? 0 : each->file_size(gone);
        entries.push_back({each->path().filename(), isFolder, gone ? 0 : size});
    }
    if (error && error != std::errc::no_such_file_or_directory) Fail(folder, "listed", error.value());
    // The system gives the entries in no certain order.
    std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.name < b.name; });
    return entries;
}

std::string Files::Join(std::string_view folder, std::string_view name) {
    CheckPart(name, name);
    return Joined(folder, name);
}

// Checks part by part: "a/b" passes as "a" and "b", while "/a", "a/" and "a//b" have an empty part
// and are refused.
std::string Files::JoinPath(std::string_view folder, std::string_view path) {
    for (std::string_view rest = path;;) {
        const std::size_t end = rest.find('/');
        CheckPart(path, rest.substr(0, end));
        if (end == std::string_view::npos) return Joined(folder, path);
        rest.remove_prefix(end + 1);
    }
}

}  // namespace core
