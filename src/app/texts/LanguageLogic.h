#pragma once

// Texts by their key, in the reader's language. They stand in assets/texts/language.json, one column for each language;
// those of message boxes are "title|message|ok|cancel".

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Any.h"
#include "core/Json.h"
#include "hotfix/ScriptBase.h"

class LanguageLogic : public HotFix::ScriptBase {
    CLASS_TYPE(LanguageLogic)

public:
    static inline LanguageLogic* instance = nullptr;
    static constexpr const char* key = "key";  // the column with the texts' keys

    CLASS_ENUM(LanguageEnum, Default = 0, Zh_Cn = 1, En = 2, Fr = 3, Ja = 4)
    static inline LanguageEnum currentLe = LanguageEnum::En;

    void Init() { currentLe = LanguageEnum::En; }
    // Reads the table, at the start and whenever the server's data is refreshed.
    static void ReadData();
    // Replaces the table; a text that is none leaves the old one.
    static void ParseText(const std::string& text);

    // What the table lacks, because it was downloaded for another version of the app, comes from the one that is built
    // in. Nothing for a key that neither has in that language. Default: the current one.
    static std::optional<std::string> GetText(std::string_view key, LanguageEnum language = LanguageEnum::Default);
    // With values in place of {0}, {1} …
    static std::optional<std::string> GetTextParams(std::string_view key, const std::vector<core::Any>& args = {});
    // Puts such values into a text, or a part of one; the log names a mistake by the key.
    static void Fill(std::string& text, std::string_view key, const std::vector<core::Any>& args);

private:
    using Texts = std::map<std::string, std::string>;  // by the name of a LanguageEnum
    using Table = std::map<std::string, Texts, std::less<>>;
    static std::optional<Table> Parsed(const std::string& text);
    static void ParseLanguageText(const core::Json& entry, Texts& texts);
    static inline Table languageDict;
};
