#pragma once

#include <string_view>

#include "script/CompileError.h"
#include "script/machine/Compiled.h"

namespace Quelba {

struct Serializer {
    // Compiles source text in UTF-8. `breviary` is the source name in error texts and in the names of unnamed functions
    // and classes; when it is empty, the first ten characters of the text stand for it. Raises LexerException,
    // ParserException, FormatException or OverflowException.
    static SerializeData Serialize(std::string_view breviary, std::string_view text);
};

}  // namespace Quelba
