#pragma once

#include <exception>
#include <string>
#include <utility>

// Errors of the language. What a script, a library or the host raises ends as one of these; a machine that lets one
// through puts the place in the script in front of its text (ScriptContext).
namespace Quelba {

// Base of all errors with a text in UTF-8 and a type name that error texts show.
class ScriptError : public std::exception {
public:
    explicit ScriptError(std::string message) : message(std::move(message)) {}
    const char* what() const noexcept override { return message.c_str(); }
    const std::string& Message() const { return message; }
    virtual const char* TypeName() const = 0;

    // "Type name: message", the form in which one error quotes another.
    std::string FullText() const { return std::string(TypeName()) + ": " + message; }

private:
    std::string message;
};

// Raised by the value model, the libraries and the machine's own checks.
class ExecutionException : public ScriptError {
public:
    using ScriptError::ScriptError;
    const char* TypeName() const override { return "Quelba.ExecutionException"; }
};

// What was called is no function. The machine adds by what name.
class NoFunctionException : public ExecutionException {
public:
    explicit NoFunctionException(const std::string& type) : ExecutionException("类型[" + type + "]不支持函数调用") {}
};

// An error that already carries a place in a script.
class ExecutionStackException : public ScriptError {
public:
    using ScriptError::ScriptError;
    const char* TypeName() const override { return "Quelba.ExecutionStackException"; }
};

// Errors of the host, not of the language: the machine puts " : " between their place and their text.
class HostException : public ScriptError {
public:
    using ScriptError::ScriptError;
    const char* TypeName() const override { return "Quelba.HostException"; }
};

class IndexException : public HostException {
public:
    explicit IndexException(const std::string& reason = {})
        : HostException("Index was outside the bounds of the array." + reason) {}
    const char* TypeName() const override { return "Quelba.IndexException"; }
};

class OverflowException : public HostException {
public:
    using HostException::HostException;
    const char* TypeName() const override { return "Quelba.OverflowException"; }
};

// Counts how deep one kind of recursion of the host has gone, and raises the text before the host's stack runs out.
template <const char* text>
class NestingLimit {
public:
    NestingLimit() {
        if (depth == depthMax) Fail();
        ++depth;
    }
    ~NestingLimit() { --depth; }
    NestingLimit(const NestingLimit&) = delete;

private:
    [[noreturn, gnu::noinline]] static void Fail() { throw ExecutionException(text); }
    static constexpr int depthMax = 200;
    static inline int depth = 0;
};

}  // namespace Quelba
