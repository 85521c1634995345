/*
 * Implements the members of the script string type: those that work on the text they are called on
 * and those that take everything as arguments. A handler fetches its text with This, checks
 * positions with Position and builds its result apart from the original. Searches go through
 * Pattern, which hides whether a text is stored narrow or wide and answers nowhere when nothing
 * fits. Long loops call Script::KeepTime so that the time is looked at while they run. The table
 * near the end ties script names to handlers, and Load registers it.
 */
#include "script/library/ProtoString.h"

#include <algorithm>
#include <vector>

#include "core/CompositeFormat.h"
#include "core/Utf.h"
#include "script/HostBridge.h"
#include "script/library/Functions.h"
#include "script/library/ProtoArray.h"
#include "script/values/Array.h"
#include "script/values/Type.h"

namespace Quelba {

namespace {

constexpr std::string_view DELIM_STR = "{}";

// --- Searching. Positions and lengths count units.

constexpr uint32_t nowhere = UINT32_MAX;

// Gives a view, not a copy, so the text has to outlive it.
std::string_view Latin(const ScriptText& text) {
    return {reinterpret_cast<const char*>(text.LatinUnits()), text.Length()};
}
std::u16string_view Wide(const ScriptText& text) { return {text.WideUnits(), text.Length()}; }

// Searches one text many times: a narrow pattern is widened once to look through a wide text.
class Pattern {
public:
    // Keeps references to both texts, which must outlive the pattern. Callers hold the
    // searched-for text in a TextRef for that long.
    Pattern(const ScriptText& text, const ScriptText& pattern) : text(text), pattern(pattern) {}
    uint32_t Length() const { return pattern.Length(); }

    // Gives the first match that starts at `from` or later. Answering nowhere at once for a wide
    // pattern in a narrow text rests on wide texts holding at least one unit that a narrow one
    // cannot.
    uint32_t Next(uint32_t from) const {
        if (!text.IsWide()) return pattern.IsWide() ? nowhere : First(Latin(text), Latin(pattern), from);
        return First(Wide(text), Units(), from);
    }
    // The last one that ends at `end` or before it.
    uint32_t Last(uint32_t end) const {
        if (!text.IsWide()) return pattern.IsWide() ? nowhere : Last(Latin(text).substr(0, end), Latin(pattern));
        return Last(Wide(text).substr(0, end), Units());
    }
    bool IsAt(uint32_t place) const {
        // The sum is made in size_t, since two 32-bit numbers could wrap around and pass the test.
        if (place + size_t{Length()} > text.Length()) return false;
        if (!text.IsWide()) return !pattern.IsWide() && Latin(text).substr(place, Length()) == Latin(pattern);
        if (pattern.IsWide()) return Wide(text).substr(place, Length()) == Wide(pattern);
        // Narrow and wide units are compared by value here, so one test at one place needs no
        // widened copy.
        return std::equal(pattern.LatinUnits(), pattern.LatinUnits() + Length(), text.WideUnits() + place);
    }

private:
    // Gives the pattern as wide units. A narrow one is widened at the first call and kept, and the
    // view then points into this object.
    std::u16string_view Units() const {
        if (pattern.IsWide()) return Wide(pattern);
        if (widened.empty()) widened.assign(pattern.LatinUnits(), pattern.LatinUnits() + Length());
        return widened;
    }

    // How many places are tried between two looks at the time: where two long texts nearly agree, each takes long.
    static size_t Stride(size_t length) { return std::max<size_t>((size_t{1} << 24) / std::max<size_t>(length, 1), 1); }
    template <class Units>
    uint32_t First(Units units, Units wanted, size_t from) const {
        // For a pattern of 16 units the stride is 1048576 places.
        const size_t stride = Stride(wanted.size());
        for (; from + wanted.size() <= units.size(); from += stride) {
            // The window is one unit short of stride plus pattern length, so a match that starts
            // at the last place of this stride still fits. The next window can then begin a whole
            // stride later without missing a match or trying a place twice.
            const size_t found = units.substr(from, stride + wanted.size() - 1).find(wanted);
            if (found != Units::npos) return static_cast<uint32_t>(from + found);
            Script::KeepTime();
        }
        return nowhere;
    }
    template <class Units>
    uint32_t Last(Units units, Units wanted) const {
        const size_t stride = Stride(wanted.size());
        while (units.size() >= wanted.size()) {
            // Works like First, but from the back: the window covers the last places where a match
            // can start, and rfind takes the rearmost of them.
            const size_t from = units.size() - std::min(units.size(), stride + wanted.size() - 1);
            const size_t found = units.substr(from).rfind(wanted);
            if (found != Units::npos) return static_cast<uint32_t>(from + found);
            if (from == 0) break;
            // Keeps pattern length minus one units of the searched window, because a match that
            // starts before `from` may reach into it.
            units = units.substr(0, from + wanted.size() - 1);
            Script::KeepTime();
        }
        return nowhere;
    }

    const ScriptText& text;
    const ScriptText& pattern;
    // Filled by Units on first need, hence mutable: the searches that need it are const.
    mutable std::u16string widened;
};

// Turns nowhere into the value scripts get for no match, which would otherwise reach them as a
// large number.
ScriptValue Found(uint32_t place) { return place == nowhere ? ScriptValue::InvalidIndex : ScriptValue(double(place)); }

// --- What functions are called with

ScriptText& This(const LibraryCall& call) {
    if (!call.thisObject.IsString()) {
        throw HostException("A text is needed here, not " + call.thisObject.ValueTypeName());
    }
    return call.thisObject.stringValue();
}

// A position from 0 to `highest`.
uint32_t Position(const ScriptValue& value, int64_t highest) {
    // `highest` has 64 bits so that callers can pass length minus one even for an empty text: -1
    // then refuses every position.
    const int32_t position = value.ToInt32();
    if (position < 0 || position > highest) {
        throw HostException("The position " + std::to_string(position) + " lies outside the text");
    }
    return static_cast<uint32_t>(position);
}

// --- Functions that ignore what they are called on

ScriptValue Format(const LibraryCall& call) {
    // ProtoString::Format reads its first argument unchecked, so a call without arguments has to
    // be answered here.
    return call.length ? ProtoString::Format(call.args, call.length) : nullptr;
}

// `text` keeps the characters of what is neither a number nor a truth.
core::FormatArgument ArgumentOf(const ScriptValue& given, std::string& text) {
    // Picks the form in which the formatter can apply number or time patterns, and falls back to
    // characters for the rest.
    const ScriptValue value = given.Value();
    if (value.IsNull()) return {};
    if (value.IsTrue() || value.IsFalse()) return value.IsTrue();
    if (value.valueType() == ScriptValue::doubleValueType) return value.doubleValue();
    if (value.valueType() == ScriptValue::longValueType) return value.longValue();
    if (value.valueType() == ScriptValue::objectValueType) {
        // For UInt64, a negative hostNumber means a value too large for a signed number. It is
        // passed on by its characters instead of as a wrong number.
        const bool isExact =
            value.hostKind() < HostKind::UInt64 || (value.hostKind() == HostKind::UInt64 && value.hostNumber() >= 0);
        if (isExact) return value.hostNumber();
        if (const auto time = HostBridge::Current().TimeOf(value)) return *time;
    }
    text = value.ToUtf8();
    // The argument only views `text`, so the caller must keep that string unmoved until formatting
    // is done.
    return std::string_view(text);
}

// Numbered places with widths and number forms: "{0,5:0.00}".
ScriptValue CsFormat(const LibraryCall& call) {
    if (call.length == 0) return {};
    // With nothing to fill in, the text comes back as it is, braces included.
    if (call.length == 1) return call[0].ToString();
    // Sized once, before the loop, because the arguments view these strings and growing the vector
    // would move them. Slot 0 stays empty: call[0] is the format, so place {0} stands for call[1].
    std::vector<std::string> texts(static_cast<size_t>(call.length));
    std::vector<core::FormatArgument> arguments;
    size_t length = 0;
    for (int i = 1; i < call.length; ++i) {
        std::string& text = texts[static_cast<size_t>(i)];
        arguments.push_back(ArgumentOf(call[i], text));
        length += text.size();
        // Only arguments turned into characters count towards this limit of 16777216 bytes;
        // numbers and truths leave their slot empty.
        if (length > size_t{1} << 24) throw HostException("These texts are too long for csFormat: join them with +");
    }
    return core::CompositeFormat(call[0].ToUtf8(), arguments);
}

ScriptValue IsNullOrEmpty(const LibraryCall& call) {
    // A value that is neither null nor a text gives false, the number 0 for instance.
    return call[0].IsNull() || (call[0].IsString() && call[0].stringValue().Length() == 0);
}

// Scripts pass the separator first and the array second, the reverse of ProtoArray::Join.
ScriptValue Join(const LibraryCall& call) { return ProtoArray::Join(call.Argument<ScriptArray>(1), call[0]); }

// --- Units and pieces

ScriptValue Length(const LibraryCall& call) { return double(This(call).Length()); }

ScriptValue At(const LibraryCall& call) {
    ScriptText& text = This(call);
    // The result is the number of the unit, not a text of one character. In a text of 5 units the
    // highest position is 4.
    return double(text.At(Position(call[0], int64_t{text.Length()} - 1)));
}

ScriptValue Insert(const LibraryCall& call) {
    ScriptText& text = This(call);
    if (call.length != 2) return call.thisObject;
    // The position may equal the length, which puts the new text at the end.
    const uint32_t place = Position(call[0], text.Length());
    TextBuilder out;
    out.Append(*text.Sub(0, place)).Append(*call[1].ToString()).Append(*text.Sub(place, text.Length() - place));
    return out.Finish();
}

ScriptValue Remove(const LibraryCall& call) {
    ScriptText& text = This(call);
    // One argument keeps only what lies before it, and it must name an existing unit.
    if (call.length == 1) return text.Sub(0, Position(call[0], int64_t{text.Length()} - 1));
    if (call.length != 2) return call.thisObject;
    const uint32_t start = Position(call[0], text.Length());
    // The count may not exceed what is left after `start`, so `end` stays within the text. On
    // \"abcdef\", remove(2, 3) gives start 2 and end 5, which leaves \"abf\".
    const uint32_t end = start + Position(call[1], text.Length() - start);
    return ScriptText::Concat(*text.Sub(0, start), *text.Sub(end, text.Length() - end));
}

ScriptValue Sub(const LibraryCall& call) {
    if (call.length == 0) return call.thisObject;
    // Unlike its neighbours, this takes any value by its text, and the TextRef holds that text
    // during the cut. On \"abcd\", sub(1, 2) gives \"bc\".
    const TextRef text = call.thisObject.ToString();
    const uint32_t start = Position(call[0], text->Length());
    const uint32_t rest = text->Length() - start;
    return text->Sub(start, call.length == 1 ? rest : Position(call[1], rest));
}

// --- Letters and white space

template <char32_t (*convert)(char32_t)>
ScriptValue ChangeCase(const LibraryCall& call) {
    ScriptText& text = This(call);
    // One unit becomes exactly one unit, so the length never changes and case forms of several
    // letters cannot arise.
    std::u16string units(text.Length(), u'\0');
    for (uint32_t i = 0; i < text.Length(); ++i) {
        if (i % 65536 == 0) Script::KeepTime();
        // Halves of pairs have no case of their own.
        units[i] = static_cast<char16_t>(convert(text.At(i)));
    }
    return ScriptText::FromUnits(units);
}

template <bool atStart, bool atEnd>
ScriptValue Trim(const LibraryCall& call) {
    ScriptText& text = This(call);
    // `end` lies one past the last kept unit. The two never cross, so a text of nothing but white
    // space ends with both equal and gives an empty piece.
    uint32_t start = 0, end = text.Length();
    while (atStart && start < end && core::IsWhiteSpace(text.At(start))) ++start;
    while (atEnd && end > start && core::IsWhiteSpace(text.At(end - 1))) --end;
    return text.Sub(start, end - start);
}

// --- Searching

ScriptValue Replace(const LibraryCall& call) {
    ScriptText& text = This(call);
    const TextRef old = call[0].ToString(), replacement = call[1].ToString();
    // An empty text would match without moving `read` forward, and the loop below would not end.
    if (old->Length() == 0) throw HostException("replace needs a text to look for");
    const Pattern pattern(text, *old);
    uint32_t found = pattern.Next(0);
    if (found == nowhere) return call.thisObject;
    TextBuilder out;
    uint32_t read = 0;
    for (; found != nowhere; found = pattern.Next(read)) {
        Script::KeepTime();
        out.Append(*text.Sub(read, found - read)).Append(*replacement);
        // The search goes on behind the match in the original, so matches don't overlap and
        // replacements are not searched again: \"aaa\" with \"aa\" replaced by \"b\" gives \"ba\".
        read = found + old->Length();
    }
    out.Append(*text.Sub(read, text.Length() - read));
    return out.Finish();
}

ScriptValue IndexOf(const LibraryCall& call) {
    ScriptText& text = This(call);
    const TextRef wanted = call[0].ToString();
    const bool placed = call.length == 2 || call.length == 3;
    const uint32_t start = placed ? Position(call[1], text.Length()) : 0;
    const uint32_t end = call.length == 3 ? start + Position(call[2], text.Length() - start) : text.Length();
    const uint32_t found = Pattern(text, *wanted).Next(start);
    // The whole match must lie before `end`. Testing the first match is enough, since later ones
    // end even further on. On \"abcabc\", indexOf(\"c\", 1, 2) has start 1 and end 3 and finds 2.
    return Found(found != nowhere && size_t{found} + wanted->Length() <= end ? found : nowhere);
}

// With a start, it looks backwards from the unit there.
ScriptValue LastIndexOf(const LibraryCall& call) {
    ScriptText& text = This(call);
    const TextRef wanted = call[0].ToString();
    const bool placed = call.length == 2 || call.length == 3;
    // The unit at the given position still belongs to the searched part, hence the 1 added; the
    // cap covers a position equal to the length.
    const uint32_t end = placed ? std::min(Position(call[1], text.Length()) + 1, text.Length()) : text.Length();
    // The count runs backwards from `end`. On \"abcabc\", lastIndexOf(\"a\", 4, 3) has end 5 and
    // start 2 and finds 3.
    const uint32_t start = call.length == 3 ? end - Position(call[2], end) : 0;
    const uint32_t found = Pattern(text, *wanted).Last(end);
    return Found(found != nowhere && found >= start ? found : nowhere);
}

ScriptValue StartsWith(const LibraryCall& call) {
    const TextRef wanted = call[0].ToString();
    return Pattern(This(call), *wanted).IsAt(0);
}

ScriptValue EndsWith(const LibraryCall& call) {
    ScriptText& text = This(call);
    const TextRef wanted = call[0].ToString();
    // The lengths are compared first because the unsigned subtraction would wrap around for a
    // longer `wanted`.
    return wanted->Length() <= text.Length() && Pattern(text, *wanted).IsAt(text.Length() - wanted->Length());
}

ScriptValue Contains(const LibraryCall& call) {
    const TextRef wanted = call[0].ToString();
    return Pattern(This(call), *wanted).Next(0) != nowhere;
}

// Cuts at every separator, where several fit at the first given one, or at white space. Empty pieces are left out.
ScriptValue Split(const LibraryCall& call) {
    ScriptText& text = This(call);
    // Keeps the separator texts alive while `patterns` refers to them.
    std::vector<TextRef> separators;
    for (int i = 0; i < call.length; ++i) separators.push_back(call[i].ToString());
    std::vector<Pattern> patterns;
    for (const TextRef& separator : separators) {
        if (separator->Length()) patterns.emplace_back(text, *separator);
    }

    HeapRef<ScriptArray> pieces = new ScriptArray(call.script);
    uint32_t read = 0;
    // Adds the piece from `read` up to `end` unless it is empty, then moves `read` behind the
    // separator. Each branch below cuts through it, so they share the same progress.
    auto cut = [&](uint32_t end, uint32_t width) {
        Script::KeepTime();
        if (end > read) pieces->Add(text.Sub(read, end - read));
        read = end + width;
    };
    // This asks for the separators as given, not the usable ones: with only empty separators no
    // pattern fits and the whole text stays one piece.
    if (separators.empty()) {
        for (uint32_t i = 0; i < text.Length(); ++i) {
            if (core::IsWhiteSpace(text.At(i))) cut(i, 1);
        }
    } else if (patterns.size() == 1) {
        for (uint32_t found; (found = patterns[0].Next(read)) != nowhere;) cut(found, patterns[0].Length());
    } else {
        for (uint32_t i = 0; i < text.Length();) {
            // The order of the arguments decides, not the length: \"xaby\" split at \"a\" and
            // \"ab\" gives \"x\" and \"by\".
            const auto fits = std::find_if(patterns.begin(), patterns.end(), [i](const Pattern& each) {
                Script::KeepTime();
                return each.IsAt(i);
            });
            if (fits != patterns.end()) {
                cut(i, fits->Length());
                i = read;
            } else {
                ++i;
            }
        }
    }
    // What follows the last separator has none behind it, so its width is 0.
    cut(text.Length(), 0);
    return pieces;
}

const LibraryFunction functions[] = {
    {"format", Reads<Format>},
    {"csFormat", Reads<CsFormat>},
    {"isNullOrEmpty", Reads<IsNullOrEmpty>},
    {"join", Reads<Join>},
    {"length", Reads<Length>},
    {"count", Reads<Length>, "length"},
    {"at", Reads<At>},
    {"insert", Reads<Insert>},
    {"remove", Reads<Remove>},
    {"toLower", Reads<ChangeCase<core::ToLower>>},
    {"toUpper", Reads<ChangeCase<core::ToUpper>>},
    {"trim", Reads<Trim<true, true>>},
    {"trimStart", Reads<Trim<true, false>>},
    {"trimEnd", Reads<Trim<false, true>>},
    {"replace", Reads<Replace>},
    {"indexOf", Reads<IndexOf>},
    {"lastIndexOf", Reads<LastIndexOf>},
    {"startsWith", Reads<StartsWith>},
    {"endsWith", Reads<EndsWith>},
    {"contains", Reads<Contains>},
    {"sub", Reads<Sub>},
    {"split", Reads<Split>},
};

}  // namespace

TextRef ProtoString::Format(const ScriptValue* args, int length) {
    const TextRef format = args[0].ToString();
    if (length == 1) return format;
    const TextRef place = ScriptText::Intern(DELIM_STR);
    const Pattern pattern(*format, *place);
    TextBuilder out;
    uint32_t read = 0;
    for (int i = 1; i < length; ++i) {
        // The search moves only through the format, never through inserted text, so an argument
        // that contains \"{}\" stays whole: \"{}-{}\" with \"{}\" and 1 gives \"{}-1\".
        const uint32_t found = pattern.Next(read);
        if (found == nowhere) break;
        out.Append(*format->Sub(read, found - read)).Append(*args[i].ToString());
        read = found + pattern.Length();
    }
    out.Append(*format->Sub(read, format->Length() - read));
    return out.Finish();
}

std::span<const LibraryFunction> ProtoString::Functions() { return functions; }

void ProtoString::Load(Script& script, ScriptType& type) {
    AddFunctions(script, type, "Quelba.ProtoString", functions);
}

}  // namespace Quelba
