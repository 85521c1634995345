#pragma once

// The pictures of books in the form that the app gets. What was drawn once is kept in a folder under the digest of its
// source, so any number of books, runs and clones may share that folder, also at the same time.

#include <functional>
#include <string>
#include <vector>

#include "Publishing.h"
#include "pictures/Pages.h"

namespace pack {

class Drawings {
public:
    enum class Form {
        Photo,    // a JPEG
        Picture,  // a JPEG, or a PNG where it has transparent pixels
        Layer,    // a PNG, trimmed to what it covers
        Icon,     // a Picture for lists: a drawing is made no wider than they show it
    };

    explicit Drawings(fs::path folder) : folder(std::move(folder)) {}
    static constexpr const char* kKind = "picture (.svg, .png, .jpg)";
    static bool IsPicture(const fs::path& file);  // of that kind

    // Both throw with the reason when the file cannot be drawn.
    std::string File(const fs::path& source, Form form) const;
    pictures::Sprite Sprite(const fs::path& source) const;
    static std::vector<std::string> MistakesIn(const fs::path& source);  // which is drawn all the same

private:
    static std::string DrawnInTime(std::function<std::string()> draw);  // empty when it takes too long
    template <class Draw>
    std::string Kept(const std::string& source, std::string_view how, Draw draw) const;

    fs::path folder;
};

}  // namespace pack
