/*
 * Splits text with tags into plain text and a list of spans that count in bytes of that plain
 * text. ParseTags walks the input once; an opening tag adds a span, and a closing one ends the
 * span of its kind that was opened last, so tags of different kinds may overlap. Whatever is not
 * understood stays visible as typed. AsLiteral prepares text so that ParseTags finds no tags in
 * it.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "core/Numbers.h"
#include "engine/scene/MathText.h"
#include "engine/text/TextLayout.h"

namespace engine {

namespace {

// Bounds the search for ">", so that a text full of "<" doesn't scan its whole rest for each of
// them.
constexpr std::size_t kLongestTag = 1024;
constexpr std::size_t kMostSpans = 1000;  // tags behind them are shown as they stand

// Changes ASCII letters only, whatever the locale, and leaves the bytes of longer UTF-8 characters
// alone.
std::string Lower(std::string_view text) {
    std::string lower(text);
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return lower;
}

// Fills the kind and look of an opening tag; false when it is none of ours.
bool ReadTag(std::string_view name, std::string_view value, TextSpan& span) {
    const std::string lower = Lower(value);
    if (value.empty()) {
        if (name == "b") return span.kind = TextSpan::Bold, true;
        if (name == "i") return span.kind = TextSpan::Italic, true;
        if (name == "u") return span.kind = TextSpan::Underline, true;
        return false;
    }
    if (name == "color") {
        const std::optional<Color> color = ReadColor(lower);
        if (color) span.color = *color;
        // The kind is set even when the colour can't be read; the caller drops the span on false.
        return span.kind = TextSpan::ColorOf, color.has_value();
    }
    if (name == "size") {
        span.kind = TextSpan::SizeOf;
        span.relative = lower.back() == '%';
        // `relative` counts as 1 here and cuts off the "%": "150%" is read as 150 and becomes 1.5,
        // while "48" stays 48.
        const std::optional<double> size =
            core::TryParseDouble(std::string_view(lower).substr(0, lower.size() - span.relative));
        // Infinity and NaN may parse as numbers but would ruin the layout's sums.
        if (!size || !std::isfinite(*size) || *size <= 0) return false;
        span.size = static_cast<float>(std::min(*size, 1000.0)) / (span.relative ? 100 : 1);
        return true;
    }
    if (name == "align") {
        span.kind = TextSpan::Align;
        span.align = lower == "center" ? 1 : lower == "right" ? 2 : 0;
        // An unknown word also gives 0, so "left" has to be checked by name.
        return span.align != 0 || lower == "left";
    }
    if (name == "link") {
        span.kind = TextSpan::Link;
        // Taken as typed, since case can matter in a link.
        span.link = value;
        return true;
    }
    return false;
}

std::optional<TextSpan::Kind> KindOf(std::string_view name) {
    constexpr std::pair<std::string_view, TextSpan::Kind> kinds[] = {
        {"b", TextSpan::Bold},      {"i", TextSpan::Italic},  {"u", TextSpan::Underline}, {"color", TextSpan::ColorOf},
        {"size", TextSpan::SizeOf}, {"link", TextSpan::Link}, {"align", TextSpan::Align}};
    for (const auto& [each, kind] : kinds)
        if (each == name) return kind;
    return {};
}

}  // namespace

// A "<" that already has the joiner behind it gets no second one, so applying this twice changes
// nothing more.
std::string AsLiteral(std::string_view text) {
    constexpr std::string_view kWordJoiner = "\u2060";  // takes no room, and no tag begins with it
    std::string literal;
    for (std::size_t i = 0; i < text.size(); ++i) {
        literal += text[i];
        if (text[i] == '<' && !text.substr(i + 1).starts_with(kWordJoiner)) literal += kWordJoiner;
    }
    return literal;
}

RichText ParseTags(std::string_view text) {
    RichText result;
    result.plain.reserve(text.size());
    // Indexed by kind, so Underline has to remain the last kind.
    std::vector<std::size_t> open[TextSpan::Underline + 1];  // spans not closed yet, by kind
    while (!text.empty()) {
        const std::size_t start = std::min(text.find('<'), text.size());
        result.plain += text.substr(0, start);
        text.remove_prefix(start);
        if (text.empty()) break;
        const std::size_t end = text.substr(0, kLongestTag).find('>');
        if (end == std::string_view::npos) {
            result.plain += '<';
            text.remove_prefix(1);
            continue;
        }
        std::string_view inside = text.substr(1, end - 1);
        const std::uint32_t here = static_cast<std::uint32_t>(result.plain.size());
        bool obeyed = false;
        if (inside.starts_with('/')) {
            const std::optional<TextSpan::Kind> kind = KindOf(Lower(inside.substr(1)));
            // A closing tag with nothing open, perhaps because its opening tag was refused, is
            // shown as text.
            if (kind && !open[*kind].empty()) {
                result.spans[open[*kind].back()].end = here;
                open[*kind].pop_back();
                obeyed = true;
            }
        } else if (const std::string lower = Lower(inside); lower == "br" || lower == "br/" || lower == "br /") {
            result.plain += '\n';
            obeyed = true;
        } else {
            const std::size_t equals = inside.find('=');
            const std::string name = Lower(inside.substr(0, equals));
            std::string_view value = equals == std::string_view::npos ? std::string_view() : inside.substr(equals + 1);
            // Removes one pair of equal quotes; the length check keeps a single quote from
            // counting as both.
            if (value.size() >= 2 && (value.front() == '"' || value.front() == '\'') && value.back() == value.front())
                value = value.substr(1, value.size() - 2);
            TextSpan span;
            if (result.spans.size() < kMostSpans && ReadTag(name, value, span)) {
                span.begin = here;
                // Stands for "still open" until a closing tag or the end of the text sets it.
                span.end = ~0u;
                open[span.kind].push_back(result.spans.size());
                result.spans.push_back(std::move(span));
                obeyed = true;
            }
        }
        // A lone "<" must not swallow a real tag that follows it.
        const std::size_t taken = obeyed ? end + 1 : 1;
        if (!obeyed) result.plain += '<';
        text.remove_prefix(taken);
    }
    for (const auto& ofKind : open)
        for (const std::size_t i : ofKind) result.spans[i].end = static_cast<std::uint32_t>(result.plain.size());
    // Last, because erasing shifts the positions kept in `open`. Spans around nothing, as from
    // "<b></b>", go here.
    std::erase_if(result.spans, [](const TextSpan& span) { return span.begin >= span.end; });
    return result;
}

}  // namespace engine
