#pragma once

// Keeps a folder to one program at a time. It is free again when the lock ends, and also when its program dies.

#include <chrono>
#include <stdexcept>
#include <string>

namespace core {

class FolderLock {
public:
    struct InUse : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    // Makes the folder if it is missing. Throws InUse when another one still has it after so much patience.
    explicit FolderLock(const std::string& folder, std::chrono::milliseconds patience = std::chrono::hours(1));
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    int descriptor;
};

}  // namespace core
