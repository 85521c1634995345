/*
 * Encrypts and decrypts whole buffers through OpenSSL's EVP calls. Both directions share Run,
 * which checks the lengths, passes the data through one context and trims the result to the bytes
 * written.
 */
#include "core/Aes.h"

#include <openssl/evp.h>

#include <memory>
#include <stdexcept>

#include "core/Numbers.h"

namespace core {

namespace {

constexpr std::size_t keyLength = 32, blockLength = 16;

const unsigned char* Bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

std::string Run(bool encrypt, std::string_view data, std::string_view key, std::string_view start) {
    // OpenSSL gets plain pointers and reads 32 and 16 bytes from them, so shorter texts must be
    // stopped here.
    if (key.size() != keyLength || start.size() != blockLength) {
        throw std::runtime_error("the cipher needs a key of 32 bytes and a start vector of 16");
    }
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    // Padding adds 1 to 16 bytes, so 16 bytes become 32; one block more than the data is room
    // enough in both directions.
    std::string result(data.size() + blockLength, '\0');
    auto* const out = reinterpret_cast<unsigned char*>(result.data());
    int length = 0, rest = 0;
    // The order counts: the context must exist, and the final call writes behind the bytes of the
    // update. With 5 bytes to encrypt, the update writes 0 and the final call 16. When decrypting,
    // the final call also checks the padding.
    if (!context ||
        EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, Bytes(key), Bytes(start), encrypt) != 1 ||
        EVP_CipherUpdate(context.get(), out, &length, Bytes(data), ToInteger<int>(data.size())) != 1 ||
        EVP_CipherFinal_ex(context.get(), out + length, &rest) != 1) {
        throw std::runtime_error(encrypt ? "the data could not be encrypted"
                                         : "the data are damaged, or were made with another key");
    }
    result.resize(static_cast<std::size_t>(length) + static_cast<std::size_t>(rest));
    return result;
}

}  // namespace

std::string Aes::Encrypt(std::string_view data, std::string_view key, std::string_view start) {
    return Run(true, data, key, start);
}
std::string Aes::Decrypt(std::string_view data, std::string_view key, std::string_view start) {
    return Run(false, data, key, start);
}

}  // namespace core
