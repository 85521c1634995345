#include "core/Settings.h"

#include <utility>

#include "core/JsonFile.h"
#include "core/Log.h"

namespace core {

Settings::Settings(std::string path) : file(std::move(path)) {
    if (file.empty()) return;
    try {
        const auto text = JsonFile::Text(file);
        if (text) Read(*text);
    } catch (const std::exception& error) {
        // They may hold the device's id, which is the reader's account: SystemLogic decides what becomes of them.
        Log::Error("The settings are left as they are: {}", error.what());
    }
}

void Settings::Read(const std::string& text) {
    values = JsonFile::Read(file, text, Json::Object());
    changed = JsonFile::IsDamaged(file);
}

float Settings::GetFloat(std::string_view key, float fallback) const {
    return static_cast<float>(values.GetDouble(key, fallback));
}

std::string Settings::GetText(std::string_view key, std::string_view fallback) const {
    const Json* value = values.Find(key);
    return value ? value->ToText() : std::string(fallback);
}

bool Settings::Set(std::string_view key, Json value) {
    Json& place = values.At(key);
    if (place == value) return false;
    place = std::move(value);
    return true;
}

void Settings::Save() {
    // Waiting for the device takes half a frame, too long for each step of a slider. It may come up to a second late:
    // only a power cut could tell, not a crash of the app.
    const auto now = std::chrono::steady_clock::now();
    if (file.empty() || (!changed && (onDevice || now < nextFlush))) return;
    onDevice = now >= nextFlush;
    if (onDevice) nextFlush = now + std::chrono::seconds(1);
    const bool isNew = std::exchange(changed, false);
    changedForLater = false;
    try {
        JsonFile::Write(file, values, onDevice ? Files::Flush::Now : Files::Flush::Later);
    } catch (const std::exception& error) {
        onDevice = false;  // tried again in a second: a full disk may have room by then
        if (isNew) Log::Error("The settings are not saved: {}", error.what());
    }
}

void Settings::SaveAll() {
    changed |= changedForLater;
    nextFlush = {};
    Save();
}

Settings::~Settings() { SaveAll(); }

}  // namespace core
