#pragma once

// The app's log.
//
//     Log::Error("The layout {} cannot be read: {}", file, reason);
//     Log::Warning(text);      // a single text is written as it is, whatever braces are in it
//
// Warnings and errors always reach standard error and log.txt in the data folder; plain lines only while `printLines`
// is on, and nothing is formatted for them while it is off. Any thread may log.

#include <fmt/core.h>

#include <string>
#include <string_view>

#include "core/Delegate.h"
#include "core/Enum.h"

namespace core {

ENUM_TYPE(LogKind, Info = 0, Warning = 1, Error = 2)

class Log {
public:
    static inline bool printLines = false;

    // Called for every line that is written, on the thread that opened the log; lines of other threads are left out.
    static inline constinit Signal<LogKind, const std::string&> onLine{"Log.onLine"};

    static void Info(std::string_view line) {
        if (printLines) Write(LogKind::Info, line);
    }
    static void Warning(std::string_view line) { Write(LogKind::Warning, line); }
    static void Error(std::string_view line) { Write(LogKind::Error, line); }

    template <class First, class... More>
    static void Info(fmt::format_string<First, More...> format, First&& first, More&&... more) {
        if (printLines) Format(LogKind::Info, format, fmt::make_format_args(first, more...));
    }
    template <class First, class... More>
    static void Warning(fmt::format_string<First, More...> format, First&& first, More&&... more) {
        Format(LogKind::Warning, format, fmt::make_format_args(first, more...));
    }
    template <class First, class... More>
    static void Error(fmt::format_string<First, More...> format, First&& first, More&&... more) {
        Format(LogKind::Error, format, fmt::make_format_args(first, more...));
    }

    // Keeps the log in this folder from now on, with the warnings and errors that came before. Past 2 MB, log.txt
    // becomes log.old.txt and a new one begins.
    static void Open(const std::string& folder);
    static void Close();

private:
    static void Format(LogKind kind, fmt::string_view format, fmt::format_args arguments);
    static void Write(LogKind kind, std::string_view line);
};

}  // namespace core
