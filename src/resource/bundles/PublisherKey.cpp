/*
 * Keeps one key for the whole process; it has no lock, so Trust must finish before other threads
 * call Fits.
 */
#include "resource/bundles/PublisherKey.h"

#include <utility>

#include "core/Ed25519.h"

namespace Resource {

static std::string trustedKey;

void PublisherKey::Trust(std::string key) { trustedKey = std::move(key); }
bool PublisherKey::Fits(std::string_view signature, std::string_view signedBytes) {
    return core::Ed25519::Fits(signature, signedBytes, trustedKey);
}

}  // namespace Resource
