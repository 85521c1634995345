#pragma once

// What books' scripts find in the language.

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>

namespace pack {

inline std::mutex language;  // books are packed side by side, and the language has one table of names

struct Globals {
    std::set<std::string, std::less<>> functions;            // that books and chapters may call
    std::set<std::string, std::less<>> ofApp{"GameObject"};  // its own scripts' alone; the language lacks this one
    std::set<std::string, std::less<>> classes;
    std::map<std::string, std::set<std::string>, std::less<>> libraries;  // with what books find in each

    static const Globals& Known();
};

}  // namespace pack
