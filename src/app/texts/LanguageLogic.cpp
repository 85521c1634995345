/*
 * Loads a table of texts from JSON and looks texts up by key and language. ReadData fetches the
 * resource and hands it to ParseText, which swaps in a new table only after Parsed has built it
 * completely, so lookups do not meet a half-filled one. GetText asks that table first and the
 * built-in one second; GetTextParams adds the values through Fill.
 */
#include "app/texts/LanguageLogic.h"

#include "app/DL.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "hotfix/ForScripts.h"
#include "resource/ResourceManager.h"
#include "services/ScheduleLogic.h"

extern const char builtInTexts[];

void LanguageLogic::ReadData() {
    if (const Resource::TextRef asset = Resource::ResourceManager::LoadTextRes("const", "language")) {
        ParseText(asset->text);
        // This follows even when ParseText has kept the old table, since it reports nothing back.
        ScheduleLogic::Instance->ScheduleUpdate(Schedule::Language, 1);
    } else {
        core::Log::Error("The texts of the app are missing.");
        Resource::ResourceManager::RemoveObjectRes("const", "language");
    }
}

// Only text that is no JSON list keeps the old table. A list with a bad entry replaces it by the
// entries before that one: with the fourth of ten broken, three remain.
void LanguageLogic::ParseText(const std::string& text) {
    if (std::optional<Table> table = Parsed(text)) languageDict = std::move(*table);
}

auto LanguageLogic::Parsed(const std::string& text) -> std::optional<Table> {
    core::Json entries;
    try {
        entries = core::Json::Parse(text);
        if (!entries.IsArray()) throw std::runtime_error("it is no list");
    } catch (const std::exception& error) {
        core::Log::Error("The texts of the app cannot be read: {}", error.what());
        return std::nullopt;
    }
    Table table;
    for (const core::Json& entry : entries.Items()) {
        const std::string name = entry.GetText(key);
        try {
            // Of two entries with one key the first stays, and reading ends at the second.
            if (table.contains(name)) throw std::runtime_error("it is there a second time");
            Texts texts;
            ParseLanguageText(entry, texts);
            table.emplace(name, std::move(texts));
        } catch (const std::exception& error) {
            core::Log::Warning("The texts of the app end before \"{}\": {}", name, error.what());
            break;
        }
    }
    return table;
}

// Columns are sought in lower case but stored by the enum's own name, "zh_cn" as "Zh_Cn", because
// GetText looks for that. A missing column is no error, a null one is. After a throw the caller
// drops the half-filled texts.
void LanguageLogic::ParseLanguageText(const core::Json& entry, Texts& texts) {
    if (!entry.IsObject()) throw std::runtime_error("an entry has no members");
    for (const core::EnumMember& language : core::TypeOf<LanguageEnum>().EnumMembers()) {
        const core::Json* text = entry.Find(core::ToLower(language.name));
        if (!text) continue;
        if (text->IsNull()) throw std::runtime_error("a text is null");
        texts[std::string(language.name)] = text->ToText();
    }
}

std::optional<std::string> LanguageLogic::GetText(std::string_view key, LanguageEnum language) {
    // Parsed once, at the first call; value() throws if the built-in texts cannot be read.
    static const Table builtIn = Parsed(builtInTexts).value();
    if (language == LanguageEnum::Default) language = currentLe;
    const std::string column(core::EnumName(language));
    // The as_const gives both pointers one type, which the braced list needs.
    for (const Table* const table : {&std::as_const(languageDict), &builtIn}) {
        const auto found = table->find(key);
        if (found == table->end()) continue;
        // A key without this language goes on to the built-in table. An empty text counts as
        // found.
        if (const auto text = found->second.find(column); text != found->second.end()) return text->second;
    }
    return std::nullopt;
}

std::optional<std::string> LanguageLogic::GetTextParams(std::string_view key, const std::vector<core::Any>& args) {
    std::optional<std::string> text = GetText(key);
    if (text) Fill(*text, key, args);
    return text;
}

// Without values the text is not formatted at all, so its braces stay. When formatting throws, the
// assignment has not happened yet and the text keeps its placeholders.
void LanguageLogic::Fill(std::string& text, std::string_view key, const std::vector<core::Any>& args) {
    if (args.empty()) return;
    try {
        text = FormatText(text, args);
    } catch (const std::exception&) {
        core::Log::Error("格式化字符错误: {}", key);
    }
}

CLASS_MEMBERS(LanguageLogic, HotFix::ScriptBase, PROPERTY(instance), key, currentLe, Init, ReadData, ParseText, GetText,
              GetTextParams, languageDict, ADAPTED(ParseLanguageText))
