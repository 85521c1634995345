/*
 * Cuts a whole line into words at construction and then hands them out from the front through the
 * cursor `next`. A step tries keywords with Take and looks ahead with AtNumber, which both leave
 * the cursor alone when the answer is no. Text, Number and Seconds build on one another and move
 * on by one word or throw.
 */
#include "engine/platform/StepWords.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <stdexcept>

namespace engine {

namespace {

constexpr std::string_view kSpaces = " \t\r";
constexpr float kLongestWait = 1e7f;  // seconds

// Takes "…" from the start of `rest`.
std::string TakeQuoted(std::string_view& rest) {
    // `rest` must begin with the opening mark, which is why reading starts at 1. A backslash gives
    // way to the character after it: "a\"b" c yields a"b and leaves c with the space before it.
    std::string text;
    for (std::size_t i = 1; i < rest.size(); ++i) {
        if (rest[i] == '"') {
            rest.remove_prefix(i + 1);
            return text;
        }
        const bool escaped = rest[i] == '\\' && i + 1 < rest.size();
        i += escaped;
        text += escaped && rest[i] == 'n' ? '\n' : rest[i];
    }
    throw std::runtime_error("the closing quotation mark is missing");
}

// The whole word has to be the number: 12px stops at p and is refused. from_chars also reads inf
// and nan, so these are turned away separately.
std::optional<float> NumberOf(std::string_view word) {
    float value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(value)) return {};
    return value;
}

}  // namespace

StepWords::StepWords(std::string_view line) {
    for (;;) {
        // With nothing but spaces left the search gives npos, which min turns into the length, so
        // the line becomes empty.
        line.remove_prefix(std::min(line.find_first_not_of(kSpaces), line.size()));
        if (line.empty() || line.front() == '#') return;
        if (line.front() == '"') {
            words.push_back({TakeQuoted(line), true});
        } else {
            words.push_back({std::string(line.substr(0, line.find_first_of(kSpaces)))});
            line.remove_prefix(words.back().text.size());
        }
    }
}

bool StepWords::AtNumber() const { return !AtEnd() && !words[next].quoted && NumberOf(words[next].text); }

bool StepWords::Take(std::string_view keyword) {
    if (AtEnd() || words[next].quoted || words[next].text != keyword) return false;
    ++next;
    return true;
}

std::string StepWords::Text() {
    if (AtEnd()) throw std::runtime_error("the step is not complete");
    return words[next++].text;
}

float StepWords::Number() {
    if (AtEnd()) throw std::runtime_error("a number is missing at the end");
    const std::string word = Text();
    const std::optional<float> value = NumberOf(word);
    if (!value) throw std::runtime_error("\"" + word + "\" is no number");
    return *value;
}

float StepWords::Seconds() {
    const float value = Number();
    // Number has already moved on, so the word to blame is the one before `next`.
    if (value < 0 || value > kLongestWait) throw std::runtime_error(words[next - 1].text + " seconds cannot be waited");
    return value;
}

}  // namespace engine
