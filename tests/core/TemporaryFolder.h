#pragma once

#include <stdlib.h>

#include <string>

#include "core/Files.h"

// A folder of its own for a test; gone with it.
struct TemporaryFolder {
    std::string path = "/tmp/vorelleXXXXXX";
    TemporaryFolder() { ::mkdtemp(path.data()); }
    ~TemporaryFolder() { core::Files::Remove(path); }
};
