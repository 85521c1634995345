#include "core/Digest.h"

#include <openssl/evp.h>
#include <zlib.h>

#include <stdexcept>

#include "core/Random.h"

namespace core {

struct Digest::State {
    const EVP_MD* method;
    EVP_MD_CTX* context = EVP_MD_CTX_new();
    ~State() { EVP_MD_CTX_free(context); }
    void Begin() {
        if (EVP_DigestInit_ex(context, method, nullptr) != 1)
            throw std::runtime_error("this checksum is not available");
    }
};

Digest::Digest(Kind kind)
    : state(new State{kind == Kind::Md5    ? EVP_md5()
                      : kind == Kind::Sha1 ? EVP_sha1()
                                           : EVP_sha256()}) {
    state->Begin();
}
Digest::~Digest() = default;

void Digest::Add(std::string_view data) { EVP_DigestUpdate(state->context, data.data(), data.size()); }

std::string Digest::Finish() {
    unsigned char bytes[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    EVP_DigestFinal_ex(state->context, bytes, &length);
    state->Begin();
    return std::string(bytes, bytes + length);
}

namespace {
std::string TextOf(Digest::Kind kind, std::string_view data) {
    Digest digest(kind);
    digest.Add(data);
    return ToHex(digest.Finish());
}
}  // namespace

std::string Md5Text(std::string_view data) { return TextOf(Digest::Kind::Md5, data); }
std::string Sha256Text(std::string_view data) { return TextOf(Digest::Kind::Sha256, data); }

std::uint32_t Crc32(std::string_view data, std::uint32_t before) {
    return static_cast<std::uint32_t>(::crc32_z(before, reinterpret_cast<const Bytef*>(data.data()), data.size()));
}

std::string ToHex(std::string_view bytes) {
    std::string text;
    text.reserve(2 * bytes.size());
    for (const unsigned char byte : bytes) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

std::optional<std::string> FromHex(std::string_view digits) {
    const auto value = [](char c) {
        return c >= '0' && c <= '9'   ? c - '0'
               : c >= 'a' && c <= 'f' ? c - 'a' + 10
               : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                      : -1;
    };
    if (digits.size() % 2) return std::nullopt;
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        const int high = value(digits[i]), low = value(digits[i + 1]);
        if (high < 0 || low < 0) return std::nullopt;
        bytes += static_cast<char>(high << 4 | low);
    }
    return bytes;
}

std::string ToBase64(std::string_view bytes) {
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // the encoder ends its text with a zero
    const int length =
        EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                        reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
    text.resize(static_cast<std::size_t>(length));
    return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
    const std::size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
    // The decoder takes padding anywhere, and white space at both ends.
    if (text.size() % 4 || text.substr(0, text.size() - padding).find_first_of("= \t\r\n-") != text.npos)
        return std::nullopt;
    std::string bytes(text.size() / 4 * 3, '\0');
    const int length =
        EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                        reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size()));
    if (length != static_cast<int>(bytes.size())) return std::nullopt;
    bytes.resize(bytes.size() - padding);
    return bytes;
}

std::string RandomId() {
    std::random_device source;
    std::string bytes;
    for (int i = 0; i < 16; ++i) bytes += static_cast<char>(source());
    return ToHex(bytes);
}

}  // namespace core
