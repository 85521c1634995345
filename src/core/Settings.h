#pragma once

// Small values that the app remembers: a login, the text size, the last search. They lie in one file, which is written
// by replacing it, so that a crash leaves the old or the new one. Only for the main thread.

#include <chrono>
#include <string>
#include <string_view>

#include "core/Json.h"

namespace core {

class Settings {
public:
    // Reads the file. A damaged one is kept beside with ".broken" at its name, and what can be read of it counts.
    // Without a name nothing is kept.
    explicit Settings(std::string file);
    ~Settings();
    Settings(const Settings&) = delete;
    Settings& operator=(const Settings&) = delete;

    int GetInt(std::string_view key, int fallback = 0) const { return values.GetInt(key, fallback); }
    float GetFloat(std::string_view key, float fallback = 0) const;
    std::string GetText(std::string_view key, std::string_view fallback = {}) const;

    void SetInt(std::string_view key, int value) { changed |= Set(key, value); }
    void SetFloat(std::string_view key, float value) { changed |= Set(key, value); }
    void SetText(std::string_view key, std::string_view value) { changed |= Set(key, value); }
    // For what changes all the time and may be lost: it is written with the next other change, or by SaveAll.
    void SetTextLater(std::string_view key, std::string_view value) { changedForLater |= Set(key, value); }

    bool Has(std::string_view key) const { return values.Find(key) != nullptr; }
    void Delete(std::string_view key) { changed |= values.Remove(key); }

    // Writes the file if anything changed. The engine calls it at the end of each frame.
    void Save();
    void SaveAll();  // the app is put away

private:
    void Read(const std::string& text);
    bool Set(std::string_view key, Json value);  // true when it is another one

    std::string file;
    Json values = Json::Object();
    bool changed = false, changedForLater = false;
    bool onDevice = true;  // what was written also survives a power cut
    std::chrono::steady_clock::time_point nextFlush{};
};

}  // namespace core
