#include "core/FolderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <thread>

#include "core/Files.h"

namespace core {

FolderLock::FolderLock(const std::string& folder, std::chrono::milliseconds patience) {
    Files::MakeFolders(folder);
    descriptor = ::open(folder.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) throw std::runtime_error(folder + " cannot be opened: " + std::strerror(errno));
    const auto end = std::chrono::steady_clock::now() + patience;
    // A file system that knows no locks fails in another way, and is used without one.
    while (::flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (std::chrono::steady_clock::now() >= end) {
            ::close(descriptor);
            throw InUse(folder + " is in use");
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

FolderLock::~FolderLock() { ::close(descriptor); }

}  // namespace core
