#pragma once

// Whole files. Paths are UTF-8. What fails throws std::runtime_error with the file and the reason.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace core {

class Files {
public:
    // Nothing when there is no such file.
    static std::optional<std::string> Read(const std::string& path);

    // Replaces the file in one step: a crash leaves the old or the new one. Missing folders are made. A private file
    // can be read by its owner only. Flushed later, the file is written much faster, but a power cut within some
    // seconds may leave neither.
    enum class Access { Normal, Private };
    enum class Flush { Now, Later };
    static void Write(const std::string& path, std::string_view data, Access access = Access::Normal,
                      Flush flush = Flush::Now);

    static void Append(const std::string& path, std::string_view data);
    // Into an open descriptor; false when it could not take all.
    static bool WriteAll(int descriptor, std::string_view data);
    // Cuts the file, which must be that long, to `size` and adds the data there: an interrupted download goes on.
    static void AppendAt(const std::string& path, std::uint64_t size, std::string_view data);

    static bool Exists(const std::string& path);  // a file or a folder
    static std::uint64_t Size(const std::string& path);
    static void Move(const std::string& from, const std::string& to);  // replaces what is there
    // A file, or a folder with all that is in it. False when there was none.
    static bool Remove(const std::string& path);
    static void MakeFolders(const std::string& path);

    struct Entry {
        std::string name;
        bool isFolder;
        std::uint64_t size;
    };
    static std::vector<Entry> List(const std::string& folder);  // by name; empty when there is no such folder

    // The path of a file in this folder whose name came from outside: a server, a script, a download, a reader. Throws
    // std::invalid_argument when the name would lead elsewhere.
    static std::string Join(std::string_view folder, std::string_view name);
    // The same for a name that may stand in sub-folders, divided by '/'.
    static std::string JoinPath(std::string_view folder, std::string_view path);
};

}  // namespace core
