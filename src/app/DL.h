#pragma once

// The log as scripts know it; C++ writes to core::Log. From Init on, errors also reach the crash reporter, whoever logs
// them, and so does each exception that LogException notes.

#include <exception>
#include <span>
#include <string>
#include <string_view>

#include "core/Any.h"

// "{0} of {1}" with these values in place.
std::string FormatText(std::string_view format, std::span<const core::Any> args);

class DL : public core::Object {
    CLASS_TYPE(DL)

public:
    using Args = core::Params<core::Any>;

    static void Init();

    // Written only while Config::printLog is on.
    static void Log(const std::string& log);
    static void LogFormat(const std::string& format, const Args& args);

    static void LogWarning(const std::string& message);
    static void LogWarningFormat(const std::string& format, const Args& args);
    static void LogError(const std::string& message);
    static void LogErrorFormat(const std::string& format, const Args& args);
    static void LogException(const std::exception& exception);
    // For developers' builds; says nothing in the app.
    static void LogAssertion(const std::string& message) {}
    static void LogAssertionFormat(const std::string& format, const Args& args) {}
};
