#pragma once

#include <string>

namespace Quelba {

// The bytes of a file or an answer, in the signature that scripts have of a member. They get a byte[], and may give
// that or a text.
struct Bytes : std::string {
    Bytes() = default;
    Bytes(std::string bytes) : std::string(std::move(bytes)) {}
};

}  // namespace Quelba
