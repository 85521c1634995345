#pragma once

namespace HotFix {

// Lets scripts leave out the arguments for which C++ has default values. Again does nothing.
void AddShorterCalls();

}  // namespace HotFix
