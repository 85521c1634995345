/*
 * Takes a line of story text apart without keeping any state: what ReadDialog remembers from line
 * to line lies in two strings that its caller owns. The chapter parser takes off the indentation
 * first, then the leading code, and only then asks whether the rest is narration or dialog. Text
 * is searched and cut by bytes, while the lengths and the index handed out come from
 * core::Utf16Length.
 */
#include "story/data/text/StoryLine.h"

#include "core/Utf.h"

namespace {

constexpr std::string_view kWideColon = "：", kQuote = "\"", kLeftQuote = "“", kRightQuote = "”";
constexpr std::size_t kNowhere = std::string_view::npos;

// The bytes that the colon at this place takes; 0 when there is none.
std::size_t ColonAt(std::string_view text, std::size_t at) {
    // A wide colon takes three bytes in UTF-8, so callers step on by this result and not by 1. A
    // place just behind the text is allowed and gives 0.
    return text.substr(at).starts_with(':') ? 1 : text.substr(at).starts_with(kWideColon) ? kWideColon.size() : 0;
}

// npos is the largest value, so the minimum is the colon that exists, and npos only when there is
// neither.
std::size_t FirstColon(std::string_view text) { return std::min(text.find(':'), text.find(kWideColon)); }

// An opening mark is enough: words may follow the closing one, as in “Who?” he asked.
bool IsThought(std::string_view spoken) {
    return (spoken.starts_with(kQuote) || spoken.starts_with(kLeftQuote) || spoken.starts_with(kRightQuote)) &&
           !spoken.ends_with(kLeftQuote);
}

// What stands in the quotation marks and behind them; nothing when they are not closed.
std::string WithoutQuotes(std::string_view spoken) {
    const bool straight = spoken.find(kQuote) != kNowhere;
    const std::string_view opening = straight ? kQuote : kLeftQuote, closing = straight ? kQuote : kRightQuote;
    // The opening mark must go first, or the search for a straight closing mark would find the
    // opening one again. “Who?” he asked becomes: Who? he asked.
    if (const std::size_t open = spoken.find(opening); open != kNowhere) spoken.remove_prefix(open + opening.size());
    const std::size_t close = spoken.find(closing);
    return close == kNowhere ? std::string() : std::string(spoken).erase(close, closing.size());
}

}  // namespace

int StoryLine::TakeIndentation(std::string_view& text) {
    int depth = 0;
    // Tabs and blanks may be mixed: a tab and four blanks make depth 2. Fewer than four blanks
    // count for nothing and stay in the text.
    for (; text.starts_with('\t') || text.starts_with("    "); ++depth) text.remove_prefix(text[0] == '\t' ? 1 : 4);
    return depth;
}

std::string StoryLine::FirstCode(std::string_view text, std::string& rest) {
    const std::size_t open = text.find('{'), close = text.find("}?");
    // No second brace may open before "}?": "{a}?{b}" has the code "a", but "{0}{1}?" has none.
    const bool found = close != kNowhere && open < close && text.find('{', open + 1) > close;
    // The chapter parser passes one string as both text and rest, so the code has to be copied out
    // before rest is overwritten.
    std::string code(found ? text.substr(open + 1, close - open - 1) : "");
    rest = std::string(found ? text.substr(close + 2) : text);
    return code;
}

bool StoryLine::IsNarrative(std::string_view text) {
    for (std::size_t at = 0; at < text.size(); ++at)
        if (ColonAt(text, at) && (at == 0 || text[at - 1] != '\\')) return false;
    return true;
}

int StoryLine::FirstDialogIndex(std::string_view text) {
    const std::size_t colon = FirstColon(text);
    // For "米拉:" this is 2, although the colon stands at byte 6.
    return colon == kNowhere ? -1 : static_cast<int>(core::Utf16Length(text.substr(0, colon)));
}

std::string StoryLine::Unescaped(std::string_view text) {
    std::string plain;
    for (std::size_t at = 0; at < text.size(); ++at) {
        // A backslash vanishes only before a colon, and a wide colon comes out as a plain one.
        // Adding the colon's bytes below, together with the loop's own step, passes both.
        const std::size_t colon = text[at] == '\\' ? ColonAt(text, at + 1) : 0;
        plain += colon ? ':' : text[at];
        at += colon;
    }
    return plain;
}

int StoryLine::ActualLength(std::string_view text) {
    std::size_t length = 0;
    // Each round counts what stands before a brace pair and drops the pair: "{0}Hi {1}you" gives 0
    // + 3, and the 3 of "you" are added at the end.
    for (std::size_t close; (close = text.find('}')) != kNowhere; text.remove_prefix(close + 1)) {
        const std::size_t open = text.find('{');
        // A closing brace without an opening one before it ends this, and all that remains is
        // counted, braces included.
        if (open > close) break;
        length += core::Utf16Length(text.substr(0, open));
    }
    return static_cast<int>(length + core::Utf16Length(text));
}

StoryLine::Dialog StoryLine::ReadDialog(std::string_view text, std::string& rememberedName,
                                        std::string& rememberedFace) {
    const std::size_t colon = FirstColon(text);
    const std::string_view head = colon == kNowhere ? "" : core::Trim(text.substr(0, colon));
    const std::string_view spoken = core::Trim(colon == kNowhere ? text : text.substr(colon + ColonAt(text, colon)));

    Dialog dialog;
    dialog.monologue = IsThought(spoken);
    dialog.spoken = dialog.monologue ? WithoutQuotes(spoken) : std::string(spoken);
    // "mira@calm" changes both remembered values, "@sad" only the face, and "mira@" makes the face
    // empty.
    if (const std::size_t at = head.find('@'); at != kNowhere) {
        if (const std::string_view name = core::Trim(head.substr(0, at)); !name.empty()) rememberedName = name;
        rememberedFace = core::Trim(head.substr(at + 1));
    } else if (!head.empty()) {
        // A name without '@' holds for this line alone: the remembered name and face stay, and the
        // dialog has no face.
        dialog.speaker = head;
        return dialog;
    }
    dialog.speaker = rememberedName;
    dialog.face = rememberedFace;
    return dialog;
}

std::vector<std::string> StoryLine::Pieces(std::string_view text, char divider) {
    std::vector<std::string> pieces;
    for (std::size_t begin; (begin = text.find_first_not_of(divider)) != kNowhere;) {
        text.remove_prefix(begin);
        // The size of the piece just stored moves the text past it; the next search then skips any
        // run of dividers, so "a||b" gives "a" and "b".
        text.remove_prefix(pieces.emplace_back(text.substr(0, text.find(divider))).size());
    }
    return pieces;
}

std::optional<core::Json> StoryLine::AsJson(std::string_view text) {
    try {
        return core::Json::Parse(text);
    } catch (const core::JsonError&) {
        return std::nullopt;
    }
}
