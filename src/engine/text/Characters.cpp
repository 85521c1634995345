/*
 * Finds where the characters of a text begin and reduces single letters to a plain spelling. Both
 * functions answer ASCII by a short way of their own; beyond it, Pango decides on the boundaries,
 * while a table and then GLib supply the spelling.
 */
#include "engine/text/Characters.h"

#include <pango/pango.h>

#include <algorithm>
#include <memory>

#include "core/Utf.h"

namespace engine {

namespace {

// Of the letters from which no decomposition takes what makes them special, as the stroke of ø.
struct PlainForm {
    char32_t letter;
    std::string_view text;
};

#include "engine/text/PlainLetters.inc"

}  // namespace

std::vector<std::uint32_t> CharacterStarts(std::string_view utf8) {
    std::vector<std::uint32_t> starts;
    bool plain = true;
    // Control characters take the long way too: a carriage return with its line feed is one
    // character.
    for (const char each : utf8) plain &= each >= ' ' && each < 127;
    if (plain) {  // one byte each
        // The end is included: "ab" gives 0, 1, 2 and an empty text gives 0.
        for (std::uint32_t i = 0; i <= utf8.size(); ++i) starts.push_back(i);
        return starts;
    }
    const int size = static_cast<int>(utf8.size());
    // One entry for each code point and one for the end, as Pango demands.
    std::vector<PangoLogAttr> breaks(static_cast<std::size_t>(g_utf8_strlen(utf8.data(), size)) + 1);
    pango_get_log_attrs(utf8.data(), size, -1, pango_language_get_default(), breaks.data(),
                        static_cast<int>(breaks.size()));
    const char* at = utf8.data();
    for (const PangoLogAttr& each : breaks) {
        const auto offset = static_cast<std::uint32_t>(at - utf8.data());
        // An "e" followed by a combining accent of two bytes has entries at 0, 1 and 3; no cursor
        // may stand at 1, so 0 and 3 remain.
        if (each.is_cursor_position || offset == utf8.size()) starts.push_back(offset);
        if (offset >= utf8.size()) break;
        at = g_utf8_next_char(at);
    }
    return starts;
}

std::string PlainLetter(char32_t letter) {
    std::string own;
    core::AppendUtf8(own, letter);
    if (letter < 128) return own;
    const char32_t small = core::ToLower(letter);
    // The search needs the table sorted by letter. It is asked for the small letter, so a capital
    // found here gets the same text as its small form.
    const auto* const form = std::ranges::lower_bound(plainForms, small, {}, &PlainForm::letter);
    if (form != std::end(plainForms) && form->letter == small) return std::string(form->text);
    const std::unique_ptr<char, decltype(&g_free)> plain(g_str_to_ascii(own.c_str(), "C"), &g_free);
    // GLib writes a question mark for what it cannot convert; the letter itself is returned then.
    return *plain && *plain != '?' ? plain.get() : own;
}

}  // namespace engine
