/*
 * Puts OpenSSL's EVP calls for Ed25519 behind plain strings of raw bytes. Each function builds its
 * own key object and frees it on the way out, so nothing is shared between calls. Making keys and
 * signing throw through Need when a step fails, while PublicKeyOf and Fits tell of bad input by an
 * empty text or false.
 */
#include "core/Ed25519.h"

#include <openssl/evp.h>

#include <memory>
#include <stdexcept>

namespace core {

namespace {

constexpr std::size_t keyLength = 32, signatureLength = 64;

// One deleter with an overload for each type, so that both are freed on every way out, also when
// Need throws.
struct Free {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};
using Key = std::unique_ptr<EVP_PKEY, Free>;
using Context = std::unique_ptr<EVP_MD_CTX, Free>;

const unsigned char* Bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }
unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

void Need(bool done) {
    if (!done) throw std::runtime_error("the signature could not be made");
}

}  // namespace

Ed25519::KeyPair Ed25519::MakeKeys() {
    const Key key(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"));
    Need(key != nullptr);
    KeyPair pair{std::string(keyLength, '\0'), std::string(keyLength, '\0')};
    // Tells OpenSSL the room and comes back as the bytes written: 32 after the public key, which
    // is the room for the private one too.
    std::size_t length = keyLength;
    Need(EVP_PKEY_get_raw_public_key(key.get(), Bytes(pair.publicKey), &length) == 1);
    Need(EVP_PKEY_get_raw_private_key(key.get(), Bytes(pair.privateKey), &length) == 1);
    return pair;
}

std::string Ed25519::PublicKeyOf(std::string_view privateKey) {
    const Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Bytes(privateKey), privateKey.size()));
    std::string publicKey(keyLength, '\0');
    std::size_t length = keyLength;
    return key && EVP_PKEY_get_raw_public_key(key.get(), Bytes(publicKey), &length) == 1 ? publicKey : "";
}

std::string Ed25519::Sign(std::string_view data, std::string_view privateKey) {
    const Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Bytes(privateKey), privateKey.size()));
    const Context context(EVP_MD_CTX_new());
    std::string signature(signatureLength, '\0');
    std::size_t length = signatureLength;
    // No digest is named, because Ed25519 hashes the data itself.
    Need(key && context && EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1);
    Need(EVP_DigestSign(context.get(), Bytes(signature), &length, Bytes(data), data.size()) == 1);
    return signature;
}

bool Ed25519::Fits(std::string_view signature, std::string_view data, std::string_view publicKey) {
    if (signature.size() != signatureLength || publicKey.size() != keyLength) return false;
    const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, Bytes(publicKey), publicKey.size()));
    const Context context(EVP_MD_CTX_new());
    // A signature that does not fit gives 0 and an error may give a negative number, so the result
    // is compared with 1.
    return key && context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), Bytes(signature), signature.size(), Bytes(data), data.size()) == 1;
}

}  // namespace core
