#pragma once

// What there is to read while something loads.

#include <string>
#include <vector>

namespace Tips {

std::vector<std::string> OfServer();
// Takes one out of a list that has some, so that none comes twice.
std::string Draw(std::vector<std::string>& tips);

}  // namespace Tips
