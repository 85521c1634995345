#pragma once

// The folders below layouts/ are for people. The app knows a layout by its name alone, and a block too, in whichever
// folder called `blocks` it lies:
//
//     KnownPath("layouts/user/mail/UIMail.xml")             "layouts/UIMail.xml"
//     KnownPath("layouts/stage/blocks/stage-option.xml")    "layouts/blocks/stage-option.xml"
//
// Every other path is known as it is.

#include <string>
#include <string_view>

namespace engine {

inline std::string KnownPath(std::string_view path) {
    if (!path.starts_with("layouts/") || path.find("..") != path.npos) return std::string(path);
    const std::size_t last = path.rfind('/');
    return (path.substr(0, last).ends_with("/blocks") ? "layouts/blocks" : "layouts") + std::string(path.substr(last));
}

}  // namespace engine
