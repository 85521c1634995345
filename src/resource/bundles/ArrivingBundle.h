#pragma once

// A bundle that is being downloaded, or has just come. It may be as large as all the music of a book, so it is looked
// at piece by piece; and not mapped, for a transfer that begins anew may cut the file short meanwhile. Any thread may
// ask.

#include <cstdint>
#include <string>

namespace Resource {

struct ArrivingBundle {
    // That a device makes room for: a dozen songs as WAV files. The packer takes no more.
    static constexpr std::uint64_t kLargest = 512 << 20;

    // How many bytes the publisher has signed for, as the beginning of the file says; 0 when it is no bundle for that
    // place. Whatever else a server announces or sends, a device has no room for it.
    static std::int64_t MayHave(const std::string& path);
    // Throws unless it is whole, and the publisher's for that place.
    static void Check(const std::string& path);
};

}  // namespace Resource
