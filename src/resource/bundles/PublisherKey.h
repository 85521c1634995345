#pragma once

// The publisher's public key: whatever it does not fit is not the app's, wherever it lies. Bundles and their list bear
// the signature.

#include <string>
#include <string_view>

namespace Resource {

struct PublisherKey {
    // Before anything is read that needs it; other threads ask, too.
    static void Trust(std::string key);
    static bool Fits(std::string_view signature, std::string_view signedBytes);
};

}  // namespace Resource
