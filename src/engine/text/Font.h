#pragma once

// Faces that ship with the app, loaded from its own files, never from the system's.

#include <memory>
#include <string>
#include <string_view>

namespace engine {

// A text style of the design ("title", "body" …): face, size and line height in design units.
struct TextStyle {
    std::string family = "Inter";  // "Linux Libertine", "Inter", "EB Garamond"
    bool bold = false;             // the SemiBold face
    bool italic = false;
    float size = 36, lineHeight = 52;
    friend bool operator==(const TextStyle&, const TextStyle&) = default;
};

class Fonts {
public:
    // All faces in a folder; loading the same folder again costs nothing. A face that is broken, or is listed in the
    // folder's fonts.txt and missing, is logged once and another stands in for it.
    static void Load(const std::string& folder);
    // Throws when the bytes are no font. Downloaded story fonts come this way.
    static void Add(const std::string& family, std::string bytes);
    static bool Has(std::string_view family);
    // Whether the family itself, not a fallback, has this character.
    static bool Has(std::string_view family, char32_t character);
    // By the design's name; an unknown one gives "body" and is logged once.
    static const TextStyle& Style(std::string_view name);
    static bool HasStyle(std::string_view name);
};

}  // namespace engine
