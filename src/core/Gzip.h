#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace core {

// One gzip stream at the highest level.
std::string Gzip(std::string_view data);

// Reads a gzip or zlib stream. Throws std::runtime_error when it is damaged, cut short, or gives more than `limit`
// bytes.
std::string Gunzip(std::string_view data, std::size_t limit = 64 << 20);

}  // namespace core
