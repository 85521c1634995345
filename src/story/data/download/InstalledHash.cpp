/*
 * Remembers in the device's settings which hash the installed file of each key has, and checks
 * files against it. `RecordFile` writes after a download, `IsOf` compares, and `Forget` blanks the
 * entry.
 */
#include "story/data/download/InstalledHash.h"

#include "core/Digest.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "resource/bundles/BundleFile.h"

namespace {
std::string SettingOfHash(const std::string& key) { return "hash128_" + key; }

}  // namespace

std::string InstalledHash::HashOf(const std::string& file) {
    try {
        return Resource::BundleFile::Open(file)->Hash();
    } catch (const std::exception&) {
        return "";
    }
}

std::string InstalledHash::Parse(std::string_view text) {
    // Text of another length or with other characters than hex digits counts as no hash.
    return text.size() == kNone.size() && core::FromHex(text) ? core::ToLower(text) : std::string(kNone);
}

bool InstalledHash::HasUsableFile(const std::string& file) {
    if (!Resource::BundleFile::HasWholeLength(file)) return false;
    // The length is checked on every call, but a file is opened only until that has succeeded
    // once.
    return opened.contains(file) || (!HashOf(file).empty() && opened.insert(file).second);
}

std::string InstalledHash::Of(const std::string& key) {
    return Parse(engine::Engine::Get().settings.GetText(SettingOfHash(key)));
}

bool InstalledHash::IsOf(const std::string& hash, const std::string& key, const std::string& file) {
    if (Of(key) == hash) return true;
    // A file whose own hash differs from the listed one still counts if it came for that hash;
    // otherwise it would be downloaded again and again.
    if (const auto asked = served.find(file); asked != served.end() && asked->second == hash) return true;
    if (HashOf(file) != hash) return false;
    Record(key, hash);
    return true;
}

void InstalledHash::RecordFile(const std::string& key, const std::string& file, const std::string& hash) {
    Record(key, hash == kNone ? hash : HashOf(file));
    served[file] = hash;
}

void InstalledHash::Record(const std::string& key, const std::string& hash) {
    engine::Engine::Get().settings.SetText(SettingOfHash(key), hash);
}

void InstalledHash::Forget(const std::string& key) {
    if (engine::Engine::Get().settings.Has(SettingOfHash(key))) Record(key, "");
}
