#pragma once

// The place to which the reader returns, and what the story has counted since.
//
// Only some nodes are saved as the place, while every variable is saved at once. A reader who leaves behind
// `trust += 1` and before the next such node would count it a second time. So the device notes what those variables
// were at the place, and the next entry puts them back: only those that still are as this device has left them, since
// the reader may have been there with another one.

#include <string>

#include "core/Json.h"

class SavedPlace {
public:
    static const std::string& Key();
    // Whether the statements of that node have run.
    static bool WasShown();

    // The server has named the place and the variables.
    static void Restore(const std::string& key);
    static void MoveTo(const std::string& key, bool shown);
    static void OnChange(const std::string& variable, const std::string& before, const std::string& after);

    // The reader chooses here. Should the server refuse the choice, they come back to the place as it is now.
    static void KeepFor(const std::string& choice);
    static void ReturnFor(const std::string& choice);
    static void ForgetFor(const std::string& choice);  // it is stored

    // What is said there, by key, when its own statements have since changed the variables that it names.
    static const core::Json& Texts();
    static void KeepTexts(const core::Json& texts);
};
