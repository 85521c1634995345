#include "core/Settings.h"

#include <filesystem>
#include <utility>

#include "core/Files.h"
#include "core/Log.h"

namespace core {

namespace {

// The file is one JSON object with a member on each line, so that a damaged one still tells the lines that are whole.
Json ReadLines(std::string_view text) {
    Json values = Json::Object();
    for (std::size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1)) {
        std::string_view line = text.substr(0, end);
        if (line.ends_with(',')) line.remove_suffix(1);
        try {
            const Json whole = Json::Parse("{" + std::string(line) + "}");
            for (const auto& [key, value] : whole.Members()) values.Set(key, value);
        } catch (const JsonError&) {
        }
    }
    return values;
}

// What a write leaves that was killed half-way; nobody else uses the folder now.
void RemoveUnfinished(const std::filesystem::path& file) {
    const std::string begin = file.filename().string() + ".";
    try {
        for (const Files::Entry& each : Files::List(file.parent_path()))
            if (each.name.starts_with(begin) && each.name.ends_with(".new"))
                Files::Remove(file.parent_path() / each.name);
    } catch (const std::exception&) {
        // It does no harm.
    }
}

}  // namespace

Settings::Settings(std::string path) : file(std::move(path)) {
    if (file.empty()) return;
    RemoveUnfinished(file);
    try {
        const auto text = Files::Read(file);
        if (text) Read(*text);
    } catch (const std::exception& error) {
        // They hold the device's id, which is the reader's account: going on would put a new one in its place.
        throw std::runtime_error(std::string("the settings, which hold your account, are left as they are: ") +
                                 error.what() + ". Make the file readable, or start with other data: --data DIR.");
    }
}

void Settings::Read(const std::string& text) {
    try {
        values = Json::Parse(text);
        if (values.IsObject()) return;
        throw JsonError("it holds no settings");
    } catch (const JsonError& error) {
        values = ReadLines(text);
        changed = true;
        const std::string broken = file + ".broken";
        Log::Error("The settings in {} are damaged ({}). {} of them could be read; the file is kept as {}", file,
                   error.what(), values.Count(), broken);
        Files::Write(broken, text, Files::Access::Private);
    }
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
    std::string text = "{\n";
    for (const auto& [key, value] : values.Members()) {
        if (text.size() > 2) text += ",\n";
        text += Json(key).ToJson() + ":" + value.ToJson();
    }
    text += "\n}\n";
    try {
        Files::Write(file, text, Files::Access::Private, onDevice ? Files::Flush::Now : Files::Flush::Later);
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
