#pragma once

#include <string>

namespace Quelba {

// The bytes of a file or an answer, in the signature that scripts have of a member. They get a text where they are one,
// as of a list or a page, and a byte[] where letters would be lost, as of a picture; and they may give either.
struct Bytes : std::string {
    Bytes() = default;
    Bytes(std::string bytes) : std::string(std::move(bytes)) {}
};

}  // namespace Quelba
