#pragma once

// Screens in prepared states, for driven runs (`show reward`) and for the check that nothing is cut off. Each feature
// lists its own in a file beside its screens:
//
//     const Situations kMailSituations = {
//         {"mail", [] { ShowMail(3); }},
//         {"mail-empty", [] { ShowMail(0); }},
//     };

#include <initializer_list>
#include <span>

namespace UI {

struct Situation {
    const char* name;
    void (*show)();
    // DrivenOnly: it needs the running app or its server, so the check of all situations leaves it out.
    enum Use { Anywhere, DrivenOnly } use = Anywhere;
};

class Situations {
public:
    Situations(std::initializer_list<Situation> more);
    static std::span<const Situation> All();
};

// Makes the texts that are shown a third longer, as other languages will; not those around which code sizes a panel.
void LengthenTexts();

// Lets a driven run name panels and situations.
void AddSituations();

}  // namespace UI
