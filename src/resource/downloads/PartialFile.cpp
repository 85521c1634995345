#include "resource/downloads/PartialFile.h"

#include <fmt/core.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <vector>

#include "core/Files.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/ArrivingBundle.h"

namespace fs = std::filesystem;
using core::Files;

namespace Resource {

namespace {

constexpr std::string_view kFolder = "_parts", kTemp = "_temp";
constexpr std::string_view kNote = "_origin";  // behind a part's name: the file that names its content
constexpr std::uintmax_t kRoom = 2 * ArrivingBundle::kLargest;

std::string NoteOf(const std::string& part) { return part + std::string(kNote); }
bool IsNote(const std::string& file) { return file.ends_with(kNote); }

std::vector<std::string> AllBelow(const std::string& folder) {
    std::vector<std::string> found;
    std::error_code gone;  // a worker may be moving it
    for (fs::recursive_directory_iterator each(folder, gone), end; !gone && each != end; each.increment(gone))
        found.push_back(each->path());
    return found;
}

// Below the folder of parts they lie as their places do.
std::string PathOf(const std::string& place) {
    const std::string root = ResourceManager::PersistentPath();
    return fmt::format("{}/{}{}", root, kFolder, place.substr(root.size()));
}

// A server may begin any number of files and end none: the parts that have waited longest go.
void MakeRoom() {
    std::multimap<fs::file_time_type, std::string, std::greater<>> newestFirst;
    std::error_code gone;
    for (const std::string& each : AllBelow(ResourceManager::PersistentPath(kFolder)))
        if (const auto time = fs::last_write_time(each, gone); !gone && fs::exists(NoteOf(each), gone))
            newestFirst.emplace(time, each);
    std::uintmax_t kept = 0;
    for (const auto& [time, part] : newestFirst) {
        const std::uintmax_t size = fs::file_size(part, gone);
        if (gone || (kept += size) <= kRoom) continue;
        fs::remove(part, gone);
        fs::remove(NoteOf(part), gone);
    }
}

}  // namespace

PartialFile::PartialFile(std::string place) : file(std::move(place)), path(PathOf(file) + std::string(kTemp)) {}

bool PartialFile::CanGoOn() const {
    std::error_code unknown;
    return fs::exists(NoteOf(path), unknown);
}

std::int64_t PartialFile::Arrived() const {
    std::error_code none;
    const std::uintmax_t size = fs::file_size(path, none);
    return none ? 0 : static_cast<std::int64_t>(size);
}

std::int64_t PartialFile::Begin(const std::string& content) const {
    if (!content.empty() && Files::Read(NoteOf(path)) == content) return Arrived();
    // Removed and not written over, because the check of an earlier attempt may still have it mapped.
    Remove();
    Files::MakeFolders(fs::path(path).parent_path());
    if (content.empty()) return 0;
    MakeRoom();
    Files::Append(NoteOf(path), content);
    return 0;
}

void PartialFile::TakePlace() const {
    Files::MakeFolders(fs::path(file).parent_path());
    Files::Move(path, file);
}

void PartialFile::Remove() const {
    std::error_code stays;  // then the next transfer of the file says why
    fs::remove(path, stays);
    fs::remove(NoteOf(path), stays);
}

void PartialFile::RemoveBelow(const std::string& folder) { Files::Remove(PathOf(folder)); }

void PartialFile::TidyUp() {
    const std::string root = ResourceManager::PersistentPath(), parts = ResourceManager::PersistentPath(kFolder);
    std::error_code stays;
    if (!fs::exists(parts, stays)) {
        // Earlier versions of the app kept each beside its place.
        for (const std::string& each : AllBelow(root)) {
            if (!each.ends_with(kTemp) && !each.ends_with(NoteOf(std::string(kTemp)))) continue;
            if (!fs::is_regular_file(each, stays)) continue;  // a book may have such a name
            const fs::path part = parts + each.substr(root.size());
            fs::create_directories(part.parent_path(), stays);
            fs::rename(each, part, stays);
        }
        fs::create_directories(parts, stays);
    }
    std::vector<std::string> contentsFirst = AllBelow(parts);
    std::ranges::reverse(contentsFirst);
    for (const std::string& each : contentsFirst) {
        const std::string other = IsNote(each) ? each.substr(0, each.size() - kNote.size()) : NoteOf(each);
        if (!fs::exists(other, stays)) fs::remove(each, stays);  // but a folder that has something in it
    }
}

}  // namespace Resource
