/*
 * Gives scripts the global `json`, whose `encode` asks a value for its own JSON text and whose
 * `decode` reads such text back into script values. Decoding is recursive descent over raw units:
 * ReadObject picks a method by the first unit that is no white space, and ParseArray and ParseMap
 * come back to it for what they contain. The methods share the cursor `at`, which moves forward
 * and is set back by one unit when a method needs the unit that chose it. The parser does not own
 * the text, so Decode keeps it alive meanwhile.
 */
#include "script/library/LibraryJson.h"

#include "core/Numbers.h"
#include "script/library/Functions.h"
#include "script/values/Array.h"
#include "script/values/Convert.h"
#include "script/values/Map.h"

namespace Quelba {
namespace {

// Reads one value. Lenient by tradition: commas may be missing or repeated, what follows the value is ignored, unknown
// escapes are dropped and bad numbers are 0. Strict about words and white space.
//
// Unit is that of the text's storage: one byte for units below 256, else two.
template <class Unit>
class JsonParser {
public:
    JsonParser(Script& script, const Unit* text, uint32_t length, bool supportLong)
        : script(script), at(text), end(text + length), supportLong(supportLong) {}

    // Reads the value at the cursor and leaves the cursor right behind it. Strings, arrays and
    // maps start behind their opening sign, which is already read; numbers and words start at
    // their first unit.
    ScriptValue ReadObject() {
        Script::KeepTime();
        const char16_t first = EatWhiteSpace();
        switch (first) {
            case '"':
                return ParseString();
            case '[':
                return ParseArray();
            case '{':
                return ParseMap();
            // A text that is empty or all white space decodes to null and is no error. Inside an
            // array or map the missing end is reported by the caller's next turn.
            case endCharacter:
                return {};
            default:
                break;
        }
        // Gives the first unit back, since it belongs to the number or word. That is possible only
        // because the end of the text, where nothing was read, has returned above.
        --at;
        if (IsNumberStart(first)) return ParseNumber();
        const std::string word = NextWord();
        if (word == "true") return true;
        if (word == "false") return false;
        if (word == "null") return {};
        throw ExecutionException("Json解析, 未知标识符 : " + Util::Shown(*ScriptText::FromUtf8(word)));
    }

private:
    static constexpr char16_t endCharacter = 0;

    // Neither '+' nor '.' starts a number, so `.5` is taken for a word and throws.
    static bool IsNumberStart(char16_t unit) { return unit == '-' || (unit >= '0' && unit <= '9'); }
    static bool IsWhiteSpace(char16_t unit) { return unit == ' ' || unit == '\t' || unit == '\n' || unit == '\r'; }
    static bool IsWordBreak(char16_t unit) {
        switch (unit) {
            case '{':
            case '}':
            case '[':
            case ']':
            case ',':
            case ':':
            case '"':
                return true;
            default:
                return IsWhiteSpace(unit);
        }
    }

    // The first character that is no white space, already read; endCharacter when there is none.
    char16_t EatWhiteSpace() {
        while (at < end && IsWhiteSpace(*at)) ++at;
        // At the end the cursor stays where it is, so asking again gives endCharacter again.
        return at < end ? *at++ : endCharacter;
    }

    // The unit that ends the word is not consumed, so ParseArray and ParseMap still see their
    // comma or bracket. The word is empty when the cursor already stands on such a unit.
    std::string NextWord() {
        const Unit* const start = at;
        while (at < end && !IsWordBreak(*at)) ++at;
        return TextOf(start, at)->ToUtf8();
    }

    static TextRef TextOf(const Unit* first, const Unit* last) {
        const auto length = static_cast<size_t>(last - first);
        if constexpr (sizeof(Unit) == 1) {
            return ScriptText::FromLatin({reinterpret_cast<const char*>(first), length});
        } else {
            return ScriptText::FromUnits({first, length});
        }
    }

    // Expects the cursor behind the opening quote. A string without escapes is cut out of the
    // source in one piece; `at++` hands over the position of the closing quote and then steps past
    // it.
    TextRef ParseString() {
        const Unit* const start = at;
        while (at < end && *at != '"' && *at != '\\') ++at;
        if (at < end && *at == '"') return TextOf(start, at++);

        // Reached at a backslash or at the end of the text. What was read so far is kept, and the
        // rest is added unit by unit because escapes make the result differ from the source.
        std::u16string text(start, at);
        while (at < end && *at != '"') {
            const char16_t unit = *at++;
            if (unit == '\\') {
                AppendEscape(text);
            } else {
                text += unit;
            }
        }
        if (at == end) throw ExecutionException("Json解析, 未找到 string 结尾 [\"]");
        ++at;
        return ScriptText::FromUnits(text);
    }

    // The two tables run in parallel: `n` is at index 8 of `letters`, and index 8 of `meanings` is
    // the line feed. A new escape needs an entry at the same place in both.
    void AppendEscape(std::u16string& text) {
        static constexpr std::u16string_view letters = u"\"'/\\0abfnrtv";
        static constexpr char16_t meanings[] = u"\"'/\\\0\a\b\f\n\r\t\v";
        // A backslash as the last unit adds nothing; ParseString then finds itself at the end and
        // throws.
        if (at == end) return;
        const char16_t escaped = *at++;
        if (escaped == 'u') {
            text += ParseUnit();
        } else if (const size_t known = letters.find(escaped); known != letters.npos) {
            text += meanings[known];
        }
    }

    // Reads exactly four digits, the highest first: `0041` goes 0, 0, 4, 4 * 16 + 1 = 65, which is
    // 'A'. The result is one UTF-16 unit, so a character beyond 16 bits takes two escapes in a
    // row, whose units end up side by side.
    char16_t ParseUnit() {
        uint32_t value = 0;
        for (int i = 0; i < 4; ++i) {
            // A text that ends too early yields endCharacter, which is no digit and so ends in the
            // exception below.
            const char16_t digit = at < end ? static_cast<char16_t>(*at++) : endCharacter;
            value *= 16;
            if (digit >= '0' && digit <= '9') {
                // Setting bit 0x20 turns 'A' to 'F' into 'a' to 'f', so one range check serves
                // both cases.
                value += digit - u'0';
            } else if ((digit | 0x20) >= 'a' && (digit | 0x20) <= 'f') {
                value += (digit | 0x20u) - u'a' + 10;
            } else {
                throw HostException("Four hexadecimal digits are expected after \\u.");
            }
        }
        return static_cast<char16_t>(value);
    }

    ScriptValue ParseNumber() {
        const std::string word = NextWord();
        // With supportLong `5` becomes an int64 and `5.0` a double; without it both are doubles.
        if (supportLong && word.find('.') == std::string::npos) {
            return core::TryParseInteger<int64_t>(word).value_or(0);
        }
        return core::TryParseDouble(word).value_or(0);
    }

    // Commas are merely skipped, so `[1,,2 3]` gives the three elements 1, 2 and 3. Only the
    // closing bracket ends the array.
    ScriptValue ParseArray() {
        // Held until the method returns, so it spans the recursion through ReadObject.
        const Util::Nesting nesting;
        const HeapRef<ScriptArray> array = script.CreateArray();
        for (;;) {
            switch (EatWhiteSpace()) {
                case ',':
                    continue;
                case ']':
                    return array;
                case endCharacter:
                    throw ExecutionException("Json解析, 未找到array结尾 ]");
                default:
                    --at;
                    array->Add(ReadObject());
            }
        }
    }

    // Keys are quoted strings or numbers, and a number becomes a key of the kind that ParseNumber
    // gives it. Commas are skipped as in arrays, but the colon between key and value is required.
    ScriptValue ParseMap() {
        const Util::Nesting nesting;
        const HeapRef<ScriptMap> map = script.CreateMap();
        for (;;) {
            ScriptValue key;
            const char16_t first = EatWhiteSpace();
            if (first == ',') continue;
            if (first == '}') return map;
            if (first == endCharacter) throw ExecutionException("Json解析, 未找到 map 结尾 [}]");
            if (first == '"') {
                key = ParseString();
            } else if (IsNumberStart(first)) {
                --at;
                key = ParseNumber();
            } else {
                throw ExecutionException("Json解析, key值 未知符号 : " + ScriptText::FromUnits({&first, 1})->ToUtf8());
            }
            if (EatWhiteSpace() != ':') throw ExecutionException("Json解析, key值后必须跟 [:] 赋值");
            map->SetValue(key, ReadObject());
        }
    }

    Script& script;
    const Unit* at;
    const Unit* const end;
    const bool supportLong;
};

// The second argument counts as false when it is left out, whereas that of `decode` counts as
// true.
ScriptValue Encode(const LibraryCall& call) { return call[0].ToJson(call.length > 1 && call[1].IsTrue()); }

ScriptValue Decode(const LibraryCall& call) {
    // This reference has to outlive the parser, which holds bare pointers into the text.
    const TextRef text = call[0].ToString();
    const bool supportLong = call.length < 2 || call[1].IsTrue();
    // Each storage width has its own instance of the parser, so the units are read in place and
    // not widened first.
    if (text->IsWide()) return JsonParser(call.script, text->WideUnits(), text->Length(), supportLong).ReadObject();
    return JsonParser(call.script, text->LatinUnits(), text->Length(), supportLong).ReadObject();
}

const LibraryFunction functions[] = {
    {"encode", Reads<Encode>},
    {"decode", Reads<Decode>},
};

}  // namespace

void LibraryJson::Load(Script& script) {
    const HeapRef<ScriptMap> json = script.CreateMap();
    AddFunctions(script, *json, "Quelba.LibraryJson", functions);
    script.OfferGlobal("json", json);
}

}  // namespace Quelba
