#pragma once

namespace core {

// True when this thread has so little of its stack left that a function which calls itself must stop with an error.
bool StackEndsSoon();

}  // namespace core
