#include "hotfix/ScriptTexts.h"

#include <exception>
#include <optional>
#include <sstream>

#include "app/Config.h"
#include "core/Digest.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "sdk/CrashSdk.h"

namespace HotFix {

namespace {

void Refuse(const std::string& bundle, const std::string& reason) {
    const std::string line = "Scripts of the bundle " + bundle + " were refused: " + reason;
    core::Log::Error(line);
    CrashSdk::WriteCustomLog(line);
}

bool IsSigned(const std::string& folder, const std::string& contents) {
    const auto signature = core::Files::Read(folder + "/contents.sig");
    const auto bytes = core::FromBase64(signature.value_or(""));
    const auto key = core::FromBase64(Config::Value("publisherKey").ToText());
    return bytes && key && core::Ed25519::Fits(*bytes, contents, *key);
}

// Nothing when the bundle was not downloaded or does not have the text, so that the shipped one counts.
std::optional<std::string> Downloaded(const std::string& bundle, const std::string& name) {
    const std::string data = engine::Engine::Get().Setup().dataFolder;
    if (data.empty()) return std::nullopt;
    const std::string folder = core::Files::Join(data + "/scripts", bundle);
    const auto contents = core::Files::Read(folder + "/contents");
    if (!contents) return std::nullopt;
    if (!IsSigned(folder, *contents)) {
        Refuse(bundle, "the publisher did not sign them");
        return std::nullopt;
    }
    std::istringstream lines(*contents);
    std::string line;
    std::getline(lines, line);
    if (line != bundle) {
        Refuse(bundle, "they belong to the bundle " + line);
        return std::nullopt;
    }
    while (std::getline(lines, line)) {
        if (line.size() < 66 || line.compare(65, std::string::npos, name) != 0) continue;
        const auto text = core::Files::Read(core::Files::Join(folder, name + ".script"));
        if (text && core::Sha256Text(*text) == line.substr(0, 64)) return text;
        Refuse(bundle, name + " is not what was signed");
        return std::nullopt;
    }
    return std::nullopt;
}

}  // namespace

std::string ScriptTexts::Load(const std::string& bundle, const std::string& name) {
    try {
        if (auto text = Downloaded(bundle, name)) return std::move(*text);
    } catch (const std::exception& error) {
        Refuse(bundle, error.what());
    }
    return Shipped(bundle + "/" + name);
}

std::string ScriptTexts::Shipped(const std::string& path) {
    try {
        return engine::Assets::Get().Read("scripts/" + path + ".script").value_or("");
    } catch (const std::exception& error) {
        core::Log::Error("The script {} cannot be read: {}", path, error.what());
        return {};
    }
}

std::string ScriptTexts::ContentsLine(const std::string& name, const std::string& text) {
    return core::Sha256Text(text) + " " + name + "\n";
}

}  // namespace HotFix
