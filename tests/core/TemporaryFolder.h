#pragma once

#include <stdlib.h>

#include <limits>
#include <string>
#include <utility>

#include "core/Disk.h"
#include "core/Files.h"

// A folder of its own for a test; gone with it.
struct TemporaryFolder {
    std::string path = "/tmp/vorelleXXXXXX";
    TemporaryFolder() { ::mkdtemp(path.data()); }
    ~TemporaryFolder() { core::Files::Remove(path); }
};

// For as long as it lives, only the reader's own files have room.
struct FullDisk {
    const std::uint64_t usual = std::exchange(core::Disk::readersRoom, std::numeric_limits<std::uint64_t>::max() / 2);
    ~FullDisk() { core::Disk::readersRoom = usual; }
};
