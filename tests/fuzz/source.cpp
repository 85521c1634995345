// Fuzz target: any text as a script. Half of the changes keep to whole words, so that many texts still compile and
// reach the machines.

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <cstring>
#include <random>
#include <vector>

#include "Run.h"

// Compiled forms are left to their own fuzzer, so this one spends its time on the compiler and on
// what it makes.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(bytes), size);
    if (!Quelba::SerializeData::IsCompiledForm(text)) RunOnBothMachines(text);
    return 0;
}

extern "C" size_t LLVMFuzzerMutate(uint8_t* bytes, size_t size, size_t capacity);

namespace {

using Words = std::vector<std::string>;

// A byte with the high bit set belongs to a longer UTF-8 character, and keeping it in the word
// keeps that character whole. The cast is needed because isalnum is undefined for negative values.
bool IsWordPart(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || (c & 0x80); }

// Names, numbers, texts in quotes and single signs, each with the white space behind it.
Words Split(std::string_view text) {
    // Every byte lands in exactly one word, so joining the words gives the text back. For example,
    // a = "b c"; becomes four words: a and = with the space behind them, then "b c" and the
    // semicolon.
    Words words;
    for (size_t at = 0; at < text.size();) {
        size_t end = at + 1;
        if (IsWordPart(text[at])) {
            while (end < text.size() && IsWordPart(text[end])) ++end;
        } else if (text[at] == '"' || text[at] == '\'') {
            while (end < text.size() && text[end - 1] != '\n' && text[end] != text[at]) ++end;
            // Takes the closing quote along, and stops at the end of a text that has none.
            end = std::min(end + 1, text.size());
        }
        while (end < text.size() && std::isspace(static_cast<unsigned char>(text[end]))) ++end;
        words.emplace_back(text.substr(at, end - at));
        at = end;
    }
    return words;
}

// Takes the words by value, since it changes them in place. The replacements end in a space so
// that they do not run into the next word.
std::string Change(Words words, std::minstd_rand& random) {
    static const char* const others[] = {"null ",      "true ",
                                         "false ",     "0 ",
                                         "1 ",         "-1 ",
                                         "2L ",        "0.5 ",
                                         "1000000 ",   "0x7FFFFFFFFFFFFFFF ",
                                         "\"\" ",      "\"a\" ",
                                         "[] ",        "{} ",
                                         "[1, 2, 3] ", "this ",
                                         "+ ",         "- ",
                                         "* ",         "/ ",
                                         "% ",         "< ",
                                         ">= ",        "== ",
                                         "&& ",        "|| ",
                                         "= ",         "+= ",
                                         "return ",    "break ",
                                         "continue ",  "var ",
                                         "... ",       "() => { return 1 } "};
    const auto below = [&](size_t end) { return end ? random() % end : 0; };
    for (size_t changes = 1 + below(4); changes > 0 && !words.empty(); --changes) {
        const size_t at = below(words.size());
        // One to three words in three cases of four, otherwise up to 40, and never past the end:
        // with ten words and at 8, no more than two.
        const size_t count = std::min(1 + below(below(4) ? 3 : 40), words.size() - at);
        const size_t to = below(words.size());
        // A copy, because inserting a vector's own elements into itself is not allowed.
        const Words range(words.begin() + at, words.begin() + at + count);
        switch (below(5)) {
            case 0:
                words.erase(words.begin() + at, words.begin() + at + count);
                break;
            case 1:
                words.insert(words.begin() + to, range.begin(), range.end());
                break;
            case 2:
                // Overwrites in place and is cut at the end, so the number of words stays the
                // same.
                std::copy_n(range.begin(), std::min(count, words.size() - to), words.begin() + to);
                break;
            case 3:
                words[at] = words[to];
                break;
            default:
                words[at] = others[below(std::size(others))];
        }
    }
    std::string text;
    for (const std::string& word : words) text += word;
    return text;
}

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* bytes, size_t size, size_t capacity, unsigned int seed) {
    std::minstd_rand random(seed);
    if (random() % 2) return LLVMFuzzerMutate(bytes, size, capacity);
    const std::string text = Change(Split({reinterpret_cast<const char*>(bytes), size}), random);
    // Deleting can leave nothing and inserting can outgrow the buffer. The bytes are still
    // untouched then, so libFuzzer can change them instead.
    if (text.empty() || text.size() > capacity) return LLVMFuzzerMutate(bytes, size, capacity);
    std::memcpy(bytes, text.data(), text.size());
    return text.size();
}
