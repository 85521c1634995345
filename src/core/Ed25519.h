#pragma once

// Ed25519 signatures: who has the public key can tell that whoever has the private one wrote these bytes. Keys and
// signatures are plain bytes (32 and 64); core/Digest.h makes them texts.

#include <string>
#include <string_view>

namespace core {

struct Ed25519 {
    struct KeyPair {
        std::string publicKey, privateKey;
    };
    static KeyPair MakeKeys();
    static std::string PublicKeyOf(std::string_view privateKey);  // empty when that is none
    static std::string Sign(std::string_view data, std::string_view privateKey);
    // False also for a key or signature that is none.
    static bool Fits(std::string_view signature, std::string_view data, std::string_view publicKey);
};

}  // namespace core
