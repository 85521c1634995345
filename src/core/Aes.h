#pragma once

// AES-256 in CBC mode with PKCS#7 padding. It hides data and does not prove that they are unchanged.

#include <string>
#include <string_view>

namespace core {

// The key has 32 bytes and the start vector 16. Both throw std::runtime_error: for other lengths, and for data that
// were not made with this key, as far as their padding tells.
struct Aes {
    static std::string Encrypt(std::string_view data, std::string_view key, std::string_view start);
    static std::string Decrypt(std::string_view data, std::string_view key, std::string_view start);
};

}  // namespace core
