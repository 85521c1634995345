#pragma once

// What the packer and the app agree on for the pictures and the music of the library.

#include <fmt/core.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "core/Digest.h"

// In bytes. A song as a WAV file has some 10 MB a minute.
constexpr std::int64_t kLargestRenewed = 16 << 20, kLargestRenewedSound = 64 << 20;

// What the content server's list of renewed files says of a file: the MD5 of its bytes, each byte without a leading
// zero. Empty for no bytes.
inline std::string RenewalDigest(std::string_view bytes) {
    if (bytes.empty()) return {};
    core::Digest digest(core::Digest::Kind::Md5);
    digest.Add(bytes);
    std::string text;
    for (const unsigned char each : digest.Finish()) text += fmt::format("{:x}", each);
    return text;
}
