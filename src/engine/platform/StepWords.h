#pragma once

// One line of a driven session, taken word by word. Words stand between spaces and # begins a comment; "…" keeps both,
// with \" for a quotation mark and \n for a new line. What is missing or cannot be read throws with the reason.

#include <string>
#include <string_view>
#include <vector>

namespace engine {

class StepWords {
public:
    explicit StepWords(std::string_view line);

    bool AtEnd() const { return next == words.size(); }
    bool AtNumber() const;

    // Takes the next word if it is this one, and not in quotation marks.
    bool Take(std::string_view keyword);
    std::string Text();
    float Number();
    float Seconds();

private:
    struct Word {
        std::string text;
        bool quoted = false;
    };
    std::vector<Word> words;
    std::size_t next = 0;
};

}  // namespace engine
