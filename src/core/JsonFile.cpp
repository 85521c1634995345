/*
 * Stores a JSON object or array with one element per line, and keeps a file that could not be read
 * or parsed from being lost. Text marks a path as unread while it reads, and Read records the text
 * of a damaged one. Write and Remove both go through KeepDamaged first, which refuses an unread
 * path and copies damaged text aside. Both records are globals without a lock.
 */
#include "core/JsonFile.h"

#include <map>
#include <set>
#include <stdexcept>
#include <utility>

#include "core/Log.h"

namespace core {

namespace {

std::map<std::string, std::string> damaged;  // what they hold, by path
std::set<std::string> unread;

// The copy is made from the text in memory. Its entry is erased only after the copy is written:
// when that throws, the caller stops before it touches the file, and the next attempt tries the
// copy again.
void KeepDamaged(const std::string& path) {
    if (unread.contains(path)) throw std::runtime_error(path + " could not be read, and stays as it is");
    const auto found = damaged.find(path);
    if (found == damaged.end()) return;
    Files::Write(path + ".broken", found->second, Files::Access::Private);
    damaged.erase(found);
}

Json WholeLines(std::string_view text, Json into) {
    const auto [begin, end] = into.IsObject() ? std::pair{'{', '}'} : std::pair{'[', ']'};
    // Each line is parsed inside the brackets of `into`, so "a":1, becomes {"a":1}. What follows
    // the last newline is left out, as a number cut from 12 to 1 would still parse.
    for (std::size_t length; (length = text.find('\n')) != text.npos; text.remove_prefix(length + 1)) {
        std::string_view line = text.substr(0, length);
        if (line.ends_with(',')) line.remove_suffix(1);
        try {
            const Json whole = Json::Parse(begin + std::string(line) + end);
            for (const auto& [key, value] : whole.Members()) into.Set(key, value);
            for (const Json& item : whole.Items()) into.Add(item);
        } catch (const JsonError&) {
        }
    }
    return into;
}

}  // namespace

std::optional<std::string> JsonFile::Text(const std::string& path) {
    // Marked beforehand, so that the mark remains when the read throws.
    unread.insert(path);
    std::optional<std::string> text = Files::Read(path);
    unread.erase(path);
    return text;
}

bool JsonFile::IsUnread(const std::string& path) { return unread.contains(path); }

void JsonFile::PutAside(const std::string& path) {
    Files::Remove(path + ".broken");  // either may be a folder
    Files::Move(path, path + ".broken");
    unread.erase(path);
}

Json JsonFile::Read(const std::string& path, const std::string& text, Json empty) {
    damaged.erase(path);
    try {
        Json values = Json::Parse(text);
        if (values.GetKind() == empty.GetKind()) return values;
        // Caught just below, so JSON of the wrong kind is treated like broken text.
        throw JsonError("it holds something else");
    } catch (const JsonError& error) {
        damaged[path] = text;
        Json values = WholeLines(text, std::move(empty));
        Log::Error(
            "The contents of {} are damaged ({}). {} lines could be read; the file is kept with .broken behind it",
            path, error.what(), values.Count());
        return values;
    }
}

bool JsonFile::IsDamaged(const std::string& path) { return damaged.contains(path); }

void JsonFile::Write(const std::string& path, const Json& values, Files::Flush flush) {
    const bool isObject = values.IsObject();
    std::string text(isObject ? "{\n" : "[\n");
    const auto add = [&text](const std::string& line) {
        // The opening bracket and its newline are 2 characters, so the first element gets no comma
        // before it.
        if (text.size() > 2) text += ",\n";
        text += line;
    };
    for (const auto& [key, value] : values.Members()) add(Json(key).ToJson() + ":" + value.ToJson());
    for (const Json& item : values.Items()) add(item.ToJson());
    text += isObject ? "\n}\n" : "\n]\n";
    KeepDamaged(path);
    Files::Write(path, text, Files::Access::Private, flush);
}

void JsonFile::Remove(const std::string& path) {
    KeepDamaged(path);
    Files::Remove(path);
}

}  // namespace core
