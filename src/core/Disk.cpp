#include "core/Disk.h"

#include <sys/statvfs.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "core/Files.h"

namespace core {

namespace {

constexpr std::uint64_t kReadersFiles = 64;

// "place.json.4711-3.new", as Files::Write names them.
bool IsUnfinished(std::string_view name) {
    constexpr std::string_view ending = ".new";
    if (!name.ends_with(ending)) return false;
    name.remove_suffix(ending.size());
    const std::size_t dot = name.rfind('.');
    return dot != name.npos && name.find('-', dot) != name.npos &&
           name.find_first_not_of("0123456789-", dot + 1) == name.npos;
}

}  // namespace

void Disk::WriteFetched(const std::string& path, std::string_view data) {
    CheckRoom(path, data.size());
    Files::Write(path, data, Files::Access::Normal, Files::Flush::Later);
}

void Disk::CheckRoom(const std::string& path, std::uint64_t bytes) {
    std::filesystem::path folder = std::filesystem::absolute(path);
    struct statvfs disk;
    do {
        folder = folder.parent_path();
        if (::statvfs(folder.c_str(), &disk) == 0) {
            // Some count no files, or no blocks.
            const bool hasFiles = disk.f_files == 0 || disk.f_favail > kReadersFiles;
            const bool hasRoom = disk.f_blocks == 0 || disk.f_bavail * disk.f_frsize >= readersRoom + bytes;
            if (hasFiles && hasRoom) return;
            throw Full(path + " is not kept: the disk is full, but for the room that the reader's own files need");
        }
    } while (errno == ENOENT && folder.has_relative_path());
}

void Disk::RemoveUnfinished(const std::string& folder) {
    namespace fs = std::filesystem;
    std::error_code error, stays;
    fs::recursive_directory_iterator each(folder, fs::directory_options::skip_permission_denied, error);
    for (; !error && each != fs::recursive_directory_iterator(); each.increment(error))
        if (IsUnfinished(each->path().filename().native())) fs::remove(each->path(), stays);
}

void Disk::Fail(const std::string& path, const std::string& what, int reason) {
    const std::string message = path + " cannot be " + what + ": " + std::strerror(reason);
    if (reason == ENOSPC || reason == EDQUOT) throw Full(message);
    throw std::runtime_error(message);
}

}  // namespace core
