#pragma once

// Some readers want little to move. For them, what a clip slides while it fades only fades, at the place where it is
// seen best.

namespace engine {

// The app's answer, from its settings. Without one, things glide.
inline bool (*glidesWanted)() = nullptr;
inline bool Glides() { return !glidesWanted || glidesWanted(); }

}  // namespace engine
