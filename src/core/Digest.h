#pragma once

// Checksums, and bytes as text.

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace core {

// Of data that comes in pieces: Digest digest(Digest::Kind::Sha256); digest.Add(piece); ... digest.Finish()
class Digest {
public:
    enum class Kind { Md5, Sha1, Sha256 };
    explicit Digest(Kind kind);
    ~Digest();
    Digest(const Digest&) = delete;
    Digest& operator=(const Digest&) = delete;

    void Add(std::string_view data);
    std::string Finish();  // the bytes; the next Add begins anew

private:
    struct State;
    std::unique_ptr<State> state;
};

// As lower-case hexadecimal digits.
std::string Md5Text(std::string_view data);
std::string Sha256Text(std::string_view data);

// Give the result of the pieces before to go on with it.
std::uint32_t Crc32(std::string_view data, std::uint32_t before = 0);

std::string ToHex(std::string_view bytes);                    // lower case
std::optional<std::string> FromHex(std::string_view digits);  // either case

std::string ToBase64(std::string_view bytes);  // padded, in one line
std::optional<std::string> FromBase64(std::string_view text);

}  // namespace core
