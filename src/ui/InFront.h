#pragma once

#include <string>

namespace UI {

// The panel that the reader sees, apart from notices and boxes; empty when there is none. What comes late asks it,
// before it opens a screen over one that the reader has gone on to.
std::string InFront();

}  // namespace UI
