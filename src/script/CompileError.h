#pragma once

#include "script/Error.h"

// Errors that end a compilation. Their texts name the source, line and column; nothing of the script has run.
namespace Quelba {

class LexerException : public ScriptError {
public:
    using ScriptError::ScriptError;
    const char* TypeName() const override { return "Quelba.LexerException"; }
};

class ParserException : public ScriptError {
public:
    using ScriptError::ScriptError;
    const char* TypeName() const override { return "Quelba.ParserException"; }
};

// A number literal such as 1.2.3 or 1.5L.
class FormatException : public HostException {
public:
    using HostException::HostException;
    const char* TypeName() const override { return "Quelba.FormatException"; }
};

}  // namespace Quelba
