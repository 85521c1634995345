#pragma once

// The kind of device, as the servers name it.

#include <string>

#include "core/Type.h"

class Platform : public core::Object {
    CLASS_TYPE(Platform)

public:
    static constexpr std::string_view iOS = "ios", android = "android", win32 = "win32";

    // The platform's folder on the content server, and its number in requests: 1 Android, 2 iOS, 0 others.
    static std::string GetPlatFormPath() { return folder; }
    static int GetPlatFormPathIndex() { return folder == android ? 1 : folder == iOS ? 2 : 0; }

    // Content exists for phones only, so a desktop asks for Android's; --platform sets another.
#ifdef __APPLE__
    static inline std::string folder{iOS};
#else
    static inline std::string folder{android};
#endif
};
