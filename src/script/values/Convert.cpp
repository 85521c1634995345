/*
 * Produces text for JSON output and for messages: quoted strings, readable names of host classes,
 * full error texts and shortened excerpts. It also raises the error for objects nested too deeply.
 * The functions keep no state between calls.
 */
#include "script/values/Convert.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

#include "script/Error.h"
#include "script/Script.h"

namespace Quelba {

// Characters are gathered in a byte string and handed on whenever it exceeds 4096 bytes, so a long
// text does not build up a second time in full.
void Util::WriteJsonString(TextBuilder& out, const ScriptText& text) {
    static constexpr char hex[] = "0123456789abcdef";
    std::string piece = "\"";
    for (uint32_t i = 0; i < text.Length(); ++i) {
        if (piece.size() > 4096) {
            Script::KeepTime();
            out.Append(piece);
            piece.clear();
        }
        const char16_t unit = text.At(i);
        switch (unit) {
            case '\b':
                piece += "\\b";
                break;
            case '\t':
                piece += "\\t";
                break;
            case '\n':
                piece += "\\n";
                break;
            case '\f':
                piece += "\\f";
                break;
            case '\r':
                piece += "\\r";
                break;
            case '"':
                piece += "\\\"";
                break;
            case '\\':
                piece += "\\\\";
                break;
            default:
                if (unit >= 32 && unit < 127) {
                    piece += static_cast<char>(unit);
                } else {
                    piece += {'\\', 'u', hex[unit >> 12], hex[unit >> 8 & 15], hex[unit >> 4 & 15], hex[unit & 15]};
                }
        }
    }
    piece += '"';
    out.Append(piece);
}

// Nothing is parsed here: it returns the quoted form as a new text.
TextRef Util::ParseJsonString(const ScriptText& text) {
    TextBuilder out;
    WriteJsonString(out, text);
    return out.Finish();
}

std::string Util::ClassName(const std::type_info& type) {
    int status = 0;
    // The demangled name is allocated with malloc, hence the release through free.
    std::unique_ptr<char, decltype(&std::free)> plain(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                      &std::free);
    std::string name = status == 0 ? plain.get() : type.name();
    // The first separator stands between the namespace and its class, the others between a class and those inside it.
    const std::string hidden = "(anonymous namespace)::";
    // This has to come before the separators are replaced, or the one inside this marker would be
    // counted as well.
    for (size_t at; (at = name.find(hidden)) != std::string::npos;) name.erase(at, hidden.size());
    // "Quelba::LibraryBasis::print" first becomes "Quelba.LibraryBasis::print", then
    // "Quelba.LibraryBasis+print".
    for (size_t at, first = 1; (at = name.find("::")) != std::string::npos; first = 0) {
        name.replace(at, 2, 1, first ? '.' : '+');
    }
    return name;
}

std::string Util::FullText(const std::exception& error) {
    if (auto* script = dynamic_cast<const ScriptError*>(&error)) return script->FullText();
    // Other errors are wrapped, so their text gets the same form as that of script errors.
    return HostException(error.what()).FullText();
}

void Util::Nesting::Fail() { throw ExecutionException("The objects are nested too deeply, or contain themselves"); }

std::string Util::Shown(const ScriptText& text, uint32_t most) {
    // The limit counts units of the text, not bytes: with 500, a text of 500 stays whole, and one
    // of 501 loses its last unit and gains the ellipsis.
    if (text.Length() <= most) return text.ToUtf8();
    return text.Sub(0, most)->ToUtf8() + "…";
}

}  // namespace Quelba
