#pragma once

// Checks and cleans what readers type.

#include <string>
#include <string_view>
#include <vector>

#include "core/Type.h"

class BlockedTextLogic : public core::Object {
    CLASS_TYPE(BlockedTextLogic)

public:
    static inline BlockedTextLogic* Instance = nullptr;
    // Where the word list lies, the name of a word in it, and what stands in place of each letter of one.
    static constexpr const char *AssetBundle = "const", *Asset = "blockedtext", *Key = "word", *Character = "*";

    void Init() {}
    // Reads the word list, later than this call.
    void Load();
    // Adds the words of a JSON text.
    void Load(const std::string& content);

    bool HaveBlockedText(const std::string& input) const;
    // The text with stars in place of blocked words.
    std::string DetectionOfBlockedText(const std::string& input) const;
    // True when the text has one of … — ；
    bool DetectionOfKeyWords(const std::string& input) const;
    // The text without what a name may not have: all but ASCII letters, digits, spaces and most signs.
    static std::string Typable(std::string_view input);
    std::string DetectionOfInput(const std::string& input) const { return Typable(input); }
    // Whether that would take letters out of a word: "Zoë" would be "Zo". Whoever wrote it is asked for another one.
    static bool LosesLetters(std::string_view input);

    const std::vector<std::u16string>& BlockedText() const { return _blockedText; }

private:
    std::vector<std::u16string> _blockedText;  // in lower case, the shortest first
};
