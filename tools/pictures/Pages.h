#pragma once

// An atlas: small pictures share pages, NAME_0.png and so on, and an index tells where each one lies.
//
//     "btn-main":   {"page": 0, "x": 8, "y": 8, "w": 252, "h": 228, "scale": 1.5,
//                    "slice": [75,82,75,82], "outset": [24,24,24,24]}
//     "covers/…":   {"file": "covers/….jpg", "w": 780, "h": 1040, "scale": 1.3, …}
//
// x, y, w, h are pixels; slice and outset are units of the source, as its comment gives them.

#include <string>
#include <vector>

#include "pictures/Image.h"

namespace pictures {

struct Sprite {
    std::string name;
    Image image{};
    double scale = 1;  // pixels a unit
    Sides slice{};     // nothing: stretched whole
    Sides outset{};
    std::string file{};  // of a picture that lies in no page; only the size of its image counts
};

struct Atlas {
    struct Page {
        std::string name;
        Image image;
    };
    std::vector<Page> pages;
    std::string index;

    Atlas(const std::string& name, const std::vector<Sprite>& sprites);
    static bool FitsAPage(const Image& image);
};

}  // namespace pictures
