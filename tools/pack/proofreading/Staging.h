/*
 * Holds a chapter's lines and commands against the names of its book and hands each mistake to a
 * callback, one message at a time. The constructor takes from "download" what the later checks ask
 * for. After that the object does not change, so its methods can be called in any order and as
 * often as needed.
 */
#pragma once

// What a chapter brings onto the stage: its people, places and sounds, and the commands for them.

#include <fmt/core.h>

#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "BookNames.h"
#include "Forms.h"
#include "core/Json.h"

namespace pack {

class StagingReading {
public:
    // `download` is the chapter's, `achievements` are those of book.json.
    StagingReading(const BookNames& book, const core::Json& download, const core::Json& achievements, OnMistake tell,
                   IsVariable isVariable);

    void ReadDownload() const;
    void ReadCommand(const core::Json& command) const;
    void ReadSpeaker(const core::Json& speaker) const;
    void ReadSound(const core::Json& sound) const;
    void ReadSprite(const char* atlas, const std::string& picture) const;
    bool IsPerson(const std::string& name) const;

private:
    // Declared here and defined in the source file, which keeps the table of commands out of sight
    // of those who include this.
    struct Reading;
    static const Reading kReadings[];

    template <class... T>
    void Tell(fmt::format_string<T...> format, T&&... values) const {
        // The format is checked against its values when compiling, so a literal brace in a message
        // must be doubled.
        tell(fmt::format(format, std::forward<T>(values)...));
    }
    void ReadFile(const std::string& kind, const std::string& name) const;
    void ReadWords(const core::Json& given, bool isMail) const;
    void ReadPart(const std::string& name, const std::string& part, const std::string& look) const;
    void ReadColor(const std::string& color, std::string_view instead) const;

    // --- By command
    void ReadBackground(const core::Json& given) const;
    void ReadPulse(const core::Json& given) const;
    void ReadWeather(const core::Json& given) const;
    void ReadLook(const core::Json& given) const;
    void ReadFigure(const core::Json& given) const;
    void ReadOutfit(const std::string& name, const std::string& part, const std::string& value) const;
    void ReadPhone(const core::Json& call) const;
    void ReadAchievement(const core::Json& given) const;
    void ReadSign(const core::Json& given) const;
    void ReadPaths(const core::Json& given) const;

    // Only referred to, so the names must outlive this object.
    const BookNames& book;
    // Held by value, unlike the book, so the arguments need not be kept for later calls.
    const core::Json download, achievements;
    const OnMistake tell;
    const IsVariable isVariable;
    std::set<std::string> listed;  // in "download", in small letters
    // Also true if "download" is empty.
    bool bringsSounds;
};

}  // namespace pack
