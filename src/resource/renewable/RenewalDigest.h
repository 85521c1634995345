#pragma once

// What the content server's list of renewed files says of a file's bytes: their MD5, each byte without a leading zero.
// The packer writes it, and the app compares.

#include <fmt/core.h>

#include <string>
#include <string_view>

#include "core/Digest.h"

// Empty for no bytes.
inline std::string RenewalDigest(std::string_view bytes) {
    if (bytes.empty()) return {};
    core::Digest digest(core::Digest::Kind::Md5);
    digest.Add(bytes);
    std::string text;
    for (const unsigned char each : digest.Finish()) text += fmt::format("{:x}", each);
    return text;
}
