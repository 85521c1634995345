/*
 * Runs work on the files of a book's folder and turns what it throws into faults that name the
 * file, so that one bad file does not stop the rest. Try does so at once, and Plan stores the same
 * for later. Mistakes are kept apart from faults: Note collects them by file, and they become
 * faults only when Blame is called for that file.
 */
#include "BookFolder.h"

#include <fmt/core.h>

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "core/Utf.h"

namespace pack {

using core::Json;

bool BookFolder::Try(const fs::path& file, const Work& work) {
    try {
        if (const std::string reason = WhyClosed(path, file); !reason.empty()) throw std::runtime_error(reason);
        work();
        return true;
    } catch (const std::exception& error) {
        Fail(file, error.what());
        return false;
    }
}

void BookFolder::Fail(const fs::path& file, const std::string& reason) {
    const std::lock_guard guard(lock);
    const std::string name = Shown(file) + ": ";
    // A reason that already begins with the file's name, as when it was passed on, does not get it
    // a second time.
    faults.insert(reason.starts_with(name) ? reason : name + reason);
}

void BookFolder::Plan(const fs::path& file, const Work& work) {
    // The job keeps its own copies of the path and the work, as it runs after this call has
    // returned, but it uses this object, which must outlive it. Whether it failed shows only in
    // the faults.
    jobs.push_back([=, this] { Try(file, work); });
}

std::vector<fs::path> BookFolder::FilesIn(const fs::path& from, bool (*fits)(const fs::path&), const char* kind) {
    std::vector<fs::path> found;
    std::map<std::string, std::string> names;
    const bool isFolder = Try(from, [&] {
        if (fs::exists(from) && !fs::is_directory(from)) throw std::runtime_error("it must be a folder");
    });
    if (!isFolder) return found;
    for (const fs::path& each : Inside(from)) {
        if (each.native().ends_with('~')) continue;  // an editor's
        Try(each, [&] {
            if (!fits(each)) throw std::runtime_error(fmt::format("it is no {}", kind));
            // Names are compared in lower case and without their ending: after "Pier.png", a
            // "pier.jpg" is a fault and is left out, while the first stays. A file that does not
            // fit has thrown before this and takes no name.
            const auto [first, isNew] = names.emplace(core::ToLower(each.stem().native()), Shown(each.filename()));
            if (!isNew) throw std::runtime_error("another file of the folder has the same name: " + first->second);
            found.push_back(each);
        });
    }
    return found;
}

void BookFolder::Note(const fs::path& file, const Mistakes& found) {
    const std::lock_guard guard(lock);
    if (!found.empty()) mistakes[file].insert(mistakes[file].end(), found.begin(), found.end());
}

void BookFolder::Blame(const fs::path& file) {
    // Fail takes the lock itself, so it must not be held here.
    for (const std::string& each : mistakes[file]) Fail(file, each);
}

Json BookFolder::AllMistakes() const {
    // Stays null, not an empty array, when there are no mistakes.
    Json all;
    for (const auto& [file, found] : mistakes)
        for (const std::string& each : found) all.Add(Shown(file) + ": " + each);
    return all;
}

bool IsThere(const fs::path& path) {
    std::error_code unknown;
    // Looks at a link itself and not at its target, so a link that leads nowhere is there too.
    return fs::exists(fs::symlink_status(path, unknown));
}

bool HasFile(const fs::path& folder, const std::string& name) {
    // Any ending will do, but unlike in FilesIn, upper and lower case differ.
    const auto isIts = [&name](const fs::path& each) { return each.stem() == name && !each.native().ends_with('~'); };
    return std::ranges::any_of(Inside(folder), isIts);
}

void CheckName(std::string_view name, std::string_view what) {
    // Bytes from 128 up are parts of UTF-8 letters, such as the two of "é". They come as unsigned
    // char because isalnum is not defined for negative values.
    const auto fits = [](unsigned char c) { return std::isalnum(c) || c >= 128 || c == '_' || c == '-' || c == '.'; };
    if (name.empty() || name[0] == '.' || !std::ranges::all_of(name, fits))
        throw std::runtime_error(fmt::format("the {} \"{}\" may only have letters, digits and _ - .", what, name));
}

Json ParseObject(const std::string& text) {
    Json read = Json::Parse(text);
    if (!read.IsObject()) throw std::runtime_error("it must be a JSON object, between { and }");
    return read;
}

}  // namespace pack
