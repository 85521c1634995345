// Any bytes, as a picture: it comes out within its limits or not at all, and what is refused for its size took no
// memory (tools/fuzz sets the limit of one allocation).

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <stdexcept>

#include "engine/render/PictureFile.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr engine::PictureFile::Limits kLimits{.taken = 512, .kept = 24};
    try {
        const auto read = engine::PictureFile::Read({reinterpret_cast<const char*>(data), size}, kLimits);
        const std::size_t pixels = static_cast<std::size_t>(read.width) * static_cast<std::size_t>(read.height);
        if (std::max(read.width, read.height) > kLimits.kept || read.rgba.size() != 4 * pixels) std::abort();
    } catch (const std::runtime_error&) {
    }
    return 0;
}
