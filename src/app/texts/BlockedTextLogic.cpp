/*
 * Keeps a list of blocked words and checks typed text against it, and separately reduces text to
 * the characters a name may have. The list is loaded from a resource, stored in lower case as
 * UTF-16 and sorted by length. Searches run on a lower-case copy of the input, and the stars found
 * there are carried over to the original by position. Typable and LosesLetters do not use the
 * list.
 */
#include "app/texts/BlockedTextLogic.h"

#include <algorithm>

#include "core/Json.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "hotfix/ForScripts.h"
#include "net/NetManager.h"
#include "resource/ResourceManager.h"
#include "services/ScheduleLogic.h"

namespace {

// Has as many 16-bit units as the text itself, so that a place in one is the same place in the other.
std::u16string Lower(const std::string& text) { return core::ToUtf16(core::ToLower(text)); }

// Phones make the quotes of a printed book out of those that are typed.
char32_t AsTyped(char32_t sign) {
    if (sign == U'‘' || sign == U'’') return U'\'';
    return sign == U'“' || sign == U'”' ? U'"' : sign;
}

}  // namespace

void BlockedTextLogic::Load() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadBlackText, true);
    // The callback uses this object, which must still exist when the resource arrives. A missing
    // resource ends with the log entry, without the closing report or the schedule update.
    Resource::ResourceManager::LoadTextRes(AssetBundle, Asset, true, [this](const Resource::TextRef& asset) {
        if (!asset) return core::Log::Error("The list of blocked words is missing.");
        Load(asset->text);
        NetManager::SendStaticLoadMain(ELoadMainProcess::LoadBlackText, false);
        ScheduleLogic::Instance->ScheduleUpdate(Schedule::BlockedText, 1);
    });
}

void BlockedTextLogic::Load(const std::string& content) {
    core::Json list;
    try {
        list = core::Json::Parse(content);
        if (!list.IsArray()) throw std::runtime_error("it is no list");
    } catch (const std::exception& error) {
        core::Log::Error("The list of blocked words cannot be read: {}", error.what());
    }
    // Words are added to those already there, and duplicates stay. An entry without the key is
    // logged and skipped.
    for (const core::Json& each : list.Items()) {
        if (each.Find(Key))
            _blockedText.push_back(Lower(each.GetText(Key)));
        else
            core::Log::Warning("The list of blocked words has an entry without \"word\": {}", each.ToJson());
    }
    // The whole list is sorted again after each load, because DetectionOfBlockedText stops at the
    // first word that is too long. Words of equal length keep their order.
    std::stable_sort(_blockedText.begin(), _blockedText.end(),
                     [](const auto& a, const auto& b) { return a.size() < b.size(); });
}

bool BlockedTextLogic::HaveBlockedText(const std::string& input) const {
    const std::u16string text = Lower(input);
    return std::any_of(_blockedText.begin(), _blockedText.end(), [&](const std::u16string& word) {
        // An empty word would be found in every text. Matches inside longer words count too: "cat"
        // is found in "Concatenate".
        return !word.empty() && text.find(word) != std::u16string::npos;
    });
}

// With "cat" in the list, "My CAT" is searched as "my cat", which becomes "my ***", and the result
// is "My ***".
std::string BlockedTextLogic::DetectionOfBlockedText(const std::string& input) const {
    std::u16string copy = Lower(input), text = core::ToUtf16(input);
    for (const std::u16string& word : _blockedText) {
        // The words that follow are at least as long, so none of them can fit either.
        if (word.size() > copy.size()) break;
        // An empty word would match without moving the position on, and the loop below would never
        // end.
        if (word.empty()) continue;
        for (std::size_t at = 0; (at = copy.find(word, at)) != std::u16string::npos; at += word.size())
            std::fill_n(copy.begin() + static_cast<std::ptrdiff_t>(at), word.size(), u'*');
    }
    for (std::size_t i = 0; i < text.size(); ++i)
        if (copy[i] == u'*') text[i] = u'*';
    return core::ToUtf8(text);
}

bool BlockedTextLogic::DetectionOfKeyWords(const std::string& input) const {
    static constexpr std::string_view signs[] = {"…", "—", "；"};
    // Compares bytes of UTF-8, so the wide semicolon counts but the ASCII one does not.
    return std::any_of(std::begin(signs), std::end(signs),
                       [&](std::string_view sign) { return input.find(sign) != std::string::npos; });
}

std::string BlockedTextLogic::Typable(std::string_view input) {
    static constexpr std::string_view allowed =
        "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 _[]{}|+:;~!@#$%^&*()-=?<>,.\"'";
    std::string kept;
    for (std::size_t at = 0; at < input.size();) {
        // NextCharacter moves the position on, so the loop needs no step. Curly quotes turn
        // straight before the check and are therefore kept.
        const char32_t sign = AsTyped(core::NextCharacter(input, at));
        // The range check has to come before the cast: U+0141 cut down to one byte would pass as
        // "A".
        if (sign < 128 && allowed.find(static_cast<char>(sign)) != std::string_view::npos)
            kept += static_cast<char>(sign);
    }
    return kept;
}

// Digits, signs and emoji do not count, although Typable may drop them. An "e" followed by a
// separate accent does count, even though the "e" itself would stay.
bool BlockedTextLogic::LosesLetters(std::string_view input) {
    const auto isAccent = [](char32_t sign) { return sign >= 0x300 && sign < 0x370; };  // that follows its letter
    for (std::size_t at = 0; at < input.size();)
        if (const char32_t sign = core::NextCharacter(input, at);
            sign > 127 && (core::IsLetter(sign) || isAccent(sign)))
            return true;
    return false;
}

// Gives scripts a fresh UTF-8 copy; changing it does not touch the list.
static std::vector<std::string> BlockedWords(BlockedTextLogic& logic) {
    std::vector<std::string> words;
    for (const std::u16string& each : logic.BlockedText()) words.push_back(core::ToUtf8(each));
    return words;
}

CLASS_MEMBERS(BlockedTextLogic, core::Object, PROPERTY(Instance), AssetBundle, Asset, Key, Character, Init,
              OVERLOAD(Load, void()), OVERLOAD(Load, void(const std::string&)), HaveBlockedText, DetectionOfBlockedText,
              DetectionOfKeyWords, DetectionOfInput, EXTENSION_PROPERTY(BlockedText, &BlockedWords))
