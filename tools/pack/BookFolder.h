#pragma once

// A book's folder, as its writer left it, and all that is wrong with it: a fault is left out, and a mistake is packed,
// but does not do what its writer wants. Any thread may work on the files.

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "Publishing.h"
#include "core/Json.h"

namespace pack {

class BookFolder {
public:
    using Work = std::function<void()>;
    using Mistakes = std::vector<std::string>;

    explicit BookFolder(fs::path folder) : path(std::move(folder)) {}
    fs::path operator/(std::string_view file) const { return path / file; }

    // Every work on the book is done in here. What fails becomes a fault of this file, and false; so does a file that
    // is not the book's own.
    bool Try(const fs::path& file, const Work& work);
    // The same, as a job for later. Beside this folder and BookFiles, which have locks, it may change only what no
    // other job touches: the texts of its own chapter, or the places of the map.
    void Plan(const fs::path& file, const Work& work);
    std::vector<Work> TakeJobs() { return std::move(jobs); }
    // The files that `fits` takes. All others are faults, and so is a second one that differs only in case or ending.
    std::vector<fs::path> FilesIn(const fs::path& from, bool (*fits)(const fs::path&), const char* kind);

    void Note(const fs::path& file, const Mistakes& found);
    core::Json AllMistakes() const;  // null when there are none

    void Fail(const fs::path& file, const std::string& reason);     // a fault of this file
    void Blame(const fs::path& file);                               // its mistakes are faults, too
    const std::set<std::string>& Faults() const { return faults; }  // what is left out, and why

    const fs::path path;

private:
    std::vector<Work> jobs;
    std::mutex lock;  // of what follows
    std::set<std::string> faults;
    std::map<fs::path, Mistakes> mistakes;
};

bool IsThere(const fs::path& path);                             // whatever it is, also a link to itself
bool HasFile(const fs::path& folder, const std::string& name);  // with any ending but an editor's, whole or not
core::Json ParseObject(const std::string& text);
// Throws when this cannot be part of an address, of a file's name and of an element's.
void CheckName(std::string_view name, std::string_view what = "name");

}  // namespace pack
