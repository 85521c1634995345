/*
 * Builds the path of a file that belongs to the logged-in reader, and puts an unusable file aside,
 * with a failure to do so only logged.
 */
#include "services/ReaderFile.h"

#include <algorithm>
#include <cctype>

#include "core/JsonFile.h"
#include "core/Log.h"
#include "net/account/UserLogic.h"
#include "resource/ResourceManager.h"

std::string ReaderFile(const std::string& before, const std::string& after) {
    const std::string data = Resource::ResourceManager::PersistentPath();
    const std::string& id = UserLogic::instance->userData->userId();
    // The id becomes part of a path, so '/' and '.' must not pass. The limit of 128 keeps letters
    // outside ASCII out, whatever the locale says.
    const auto plain = [](unsigned char c) { return c < 128 && (std::isalnum(c) || c == '-' || c == '_'); };
    return data.empty() || id.empty() || !std::ranges::all_of(id, plain) ? "" : data + "/" + before + id + after;
}

void PutAside(const std::string& file) {
    try {
        core::JsonFile::PutAside(file);
    } catch (const std::exception& error) {
        core::Log::Warning("{}", error.what());
    }
}
