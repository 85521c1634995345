#pragma once

// Tells the local server what to do, for driven runs and tests: "drop", "delay 1002 0.5" … server/README.md lists the
// words. Waits for the answer; throws when the server refuses.

#include <string>

std::string TellServer(const std::string& controlAddress, const std::string& words);
